/** Milliseconds of the processor that something takes. Unlike a clock, they do not count what other programs do meanwhile. */
export function effortOf(run: () => unknown): number {
  const before = process.cpuUsage();
  run();
  const { user, system } = process.cpuUsage(before);
  return (user + system) / 1000;
}
