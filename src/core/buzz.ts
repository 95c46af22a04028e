/**
 * Vibrates the device whatever it prefers, for what nobody should miss. Until the page has been touched a browser lets it do
 * nothing, and complains.
 */
export function buzz(ms: number | number[]): void {
  if (navigator.userActivation?.hasBeenActive !== false) navigator.vibrate?.(ms);
}
