// The sample maps, in the order of the library.
import { bridge } from "./bridge";
import { cave } from "./cave";
import { clearing } from "./clearing";
import { crossroads } from "./crossroads";
import { crypt } from "./crypt";
import type { Plan } from "./plan";
import { tavern } from "./tavern";
import { temple } from "./temple";

export const plans: readonly Plan[] = [crypt, cave, clearing, tavern, bridge, temple, crossroads];
