// What the table display does besides painting its canvases: the picture's settings, turn strips, the world map,
// calibration, keys, and keeping the screen on.
export { checkCalibDpr, rememberCalibDpr, updateCalReadout } from "./output/calibration";
export { wireControls } from "./output/controls";
export { sayWhenCutOff } from "./output/cutoff";
export { applyOutputFilter } from "./output/picture";
export { syncTurnStrip } from "./output/strips";
export { toast } from "./output/toast";
export { requestWake, wake } from "./output/wake";
export { syncWorldView } from "./output/worldview";
