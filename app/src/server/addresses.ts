import {createServer} from 'node:net';
import {hostname, networkInterfaces} from 'node:os';

/** What the choice of an address needs to know of a network interface. */
export interface NetworkInterface {
  ip4: string;
  internal: boolean;
  virtual: boolean;
  default: boolean;
  operstate: string;
}

/**
 * The IPv4 address at which other machines most likely reach this one. Virtual adapters rank lower but are not
 * excluded, because some systems mark real ones as virtual.
 */
export function selectNetworkAddress(interfaces: readonly NetworkInterface[]): string | undefined {
  const score = (entry: NetworkInterface) =>
    (entry.virtual ? 0 : 4) + (entry.default ? 2 : 0) + (entry.operstate === 'up' ? 1 : 0);
  return interfaces
    .filter(
      ({ip4, internal, operstate}) =>
        ip4 && ip4 !== '127.0.0.1' && !ip4.startsWith('169.254.') && internal !== true && operstate !== 'down',
    )
    .sort((a, b) => score(b) - score(a))[0]?.ip4;
}

/** The inventory of this machine's interfaces. It is only made again when an address has come or gone. */
export async function readNetworkInterfaces(): Promise<NetworkInterface[]> {
  const {networkInterfaces: list} = await import('systeminformation');
  const known = await list('', false);
  // A failed inventory is empty, and would otherwise be kept like a good one.
  return known.length > 0 ? known : list();
}

/** Finds a free port on the host: `first` or one of the next 100. */
export async function findFreePort(first: number, host: string): Promise<number> {
  const last = Math.min(first + 100, 65535);
  for (let port = first; port <= last; port++) {
    if (await isFree(port, host)) {
      return port;
    }
  }
  throw new Error(`No free port from ${first} to ${last} on ${host}`);
}

function isFree(port: number, host: string): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const probe = createServer();
    probe.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE' || error.code === 'EACCES') {
        resolve(false);
      } else {
        reject(error);
      }
    });
    probe.listen({port, host, exclusive: true}, () => probe.close(() => resolve(true)));
  });
}

const loopbackPeers = new Set(['127.0.0.1', '::1', '::ffff:127.0.0.1']);

export function isLoopbackPeer(address: string | undefined): boolean {
  return address !== undefined && loopbackPeers.has(address);
}

/** Whether a connection comes from this machine, over any of its interfaces. */
export function isOwnPeer(address: string | undefined): boolean {
  return (
    address !== undefined && (isLoopbackPeer(address) || isOwnAddress(address.replace(/^::ffff:(?=\d+\.)|%.*$/g, '')))
  );
}

function isOwnAddress(address: string): boolean {
  return Object.values(networkInterfaces()).some(entries => entries?.some(entry => entry.address === address));
}

/** Whether a host name from a URL or a `Host` header always means this machine. */
export function isLoopbackName(hostname: string): boolean {
  return /^(?:localhost|.+\.localhost|127(?:\.\d{1,3}){3}|\[::1\])$/i.test(hostname);
}

/** Whether a URL's host is this machine, by address or by its name in the local network. */
export function isOwnHost(host: string): boolean {
  const name = hostname().toLowerCase();
  const [label] = name.split('.');
  return [name, label, `${label}.local`].includes(host) || isOwnAddress(host.replace(/^\[|\]$/g, ''));
}
