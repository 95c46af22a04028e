/**
 * Loads a module that comes later. Some browsers remember for the page's life that one could not be fetched, so it is then
 * asked for by another address, which most failures name. `has` is something that the module exports.
 */
export async function loadLate<Module extends object>(
  load: () => Promise<Module>,
  has: string & keyof Module,
): Promise<Module> {
  try {
    return await load();
  } catch (failure) {
    const [address] = `${failure}`.match(/https?:\S+\.js/) ?? [];
    if (!address) throw failure;
    const again = await import(/* @vite-ignore */ `${address}?again=${Date.now()}`).catch(() => null);
    if (!again?.[has]) throw failure;
    return again;
  }
}
