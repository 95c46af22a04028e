// Where this computer is to be found by phones in its network.
import { networkInterfaces } from "node:os";

/** This computer's addresses on its networks, home networks first. */
function networkAddresses(): string[] {
  const isHome = (address: string) => address.startsWith("192.168.") || address.startsWith("10.");
  return Object.values(networkInterfaces())
    .flatMap((list) => list ?? [])
    .filter((one) => one.family === "IPv4" && !one.internal)
    .map((one) => one.address)
    .sort((a, b) => Number(isHome(b)) - Number(isHome(a)));
}

/** The table's addresses for phones, home networks first; none without a network. */
export const networkOrigins = (port: number): string[] =>
  networkAddresses().map((address) => `http://${address}:${port}`);
