import {spawn} from 'node:child_process';

/** How long to wait for a command to report that it can't open an address. */
const OPEN_FAILS_WITHIN_MS = 2000;

/** Rejects for addresses other than http and https, and when the system has no browser for them. */
export async function openInDefaultBrowser(url: string): Promise<void> {
  if (!URL.canParse(url) || !/^https?:$/.test(new URL(url).protocol)) {
    throw new Error(`Not an address of the web: ${url}`);
  }
  const [command, ...args] =
    process.platform === 'win32'
      ? ['rundll32.exe', 'url.dll,FileProtocolHandler', url]
      : process.platform === 'darwin'
        ? ['open', url]
        : ['xdg-open', url];
  const child = spawn(command, args, {stdio: 'ignore', detached: true});
  child.unref();
  await new Promise<void>((resolve, reject) => {
    // On some systems the command ends at once, on others only with the browser.
    const timer = setTimeout(resolve, OPEN_FAILS_WITHIN_MS);
    const settle = (error?: Error) => {
      clearTimeout(timer);
      if (error) {
        reject(error);
      } else {
        resolve();
      }
    };
    child.once('error', settle);
    child.once('exit', code => settle(code ? new Error(`${command} ended with status ${code}`) : undefined));
  });
}

const PRIVATE_ADDRESSES = [
  '<local>',
  '*.local',
  '10.0.0.0/8',
  '100.64.0.0/10',
  '169.254.0.0/16',
  '172.16.0.0/12',
  '192.168.0.0/16',
  'fc00::/7',
  'fe80::/10',
].join(',');

/**
 * Browser arguments that use the system's proxy, except for addresses of this machine and the local network: a proxy
 * could not reach the debug server.
 */
export function proxyArguments(proxy: string | undefined, ownAddresses: readonly string[]): string[] {
  return proxy
    ? [`--proxy-server=${proxy}`, `--proxy-bypass-list=${[PRIVATE_ADDRESSES, ...ownAddresses].join(',')}`]
    : [];
}

/** The system-wide proxy in the form that `--proxy-server` takes. Proxy scripts (PAC) aren't supported. */
export async function systemProxy({platform, env} = process, read = outputOf): Promise<string | undefined> {
  if (platform === 'win32') {
    const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings';
    const text = await read('reg.exe', ['query', key]);
    return /ProxyEnable\s+REG_DWORD\s+0x1\b/.test(text) ? /ProxyServer\s+REG_SZ\s+(\S+)/.exec(text)?.[1] : undefined;
  }
  if (platform === 'darwin') {
    const text = await read('scutil', ['--proxy']);
    const value = (name: string) => new RegExp(`\\b${name} : (\\S+)`).exec(text)?.[1];
    const kinds = ['HTTP', 'HTTPS'].filter(kind => value(`${kind}Enable`) === '1');
    return (
      kinds.map(kind => `${kind.toLowerCase()}=${value(`${kind}Proxy`)}:${value(`${kind}Port`)}`).join(';') || undefined
    );
  }
  const named = (name: string) => env[name] || env[name.toUpperCase()];
  const proxies = ['http', 'https'].map(kind => [kind, named(`${kind}_proxy`) || named('all_proxy')]);
  return proxies.flatMap(([kind, proxy]) => (proxy ? `${kind}=${proxy}` : [])).join(';') || undefined;
}

/** The output of a system command; empty when it fails. */
function outputOf(command: string, args: string[]): Promise<string> {
  return new Promise(resolve => {
    const child = spawn(command, args, {stdio: ['ignore', 'pipe', 'ignore'], windowsHide: true});
    let text = '';
    child.stdout.setEncoding('utf8').on('data', chunk => {
      text += chunk;
    });
    child.once('error', () => resolve(''));
    child.once('close', () => resolve(text));
  });
}
