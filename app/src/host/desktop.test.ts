/*
 * Covers the system proxy and the opening of links without running a command: `systemProxy` gets a
 * made-up process and reader, and refused addresses throw before anything is spawned.
 */
import {expect, test} from 'vitest';
import {openInDefaultBrowser, proxyArguments, systemProxy} from './desktop.ts';

// The second win32 row still names a server, but 0x0 turns it off. On darwin, `HTTPEnable : 0`
// leaves only the https part.
test.each([
  ['linux', {http_proxy: 'http://p:1', HTTPS_PROXY: 'http://q:2'}, '', 'http=http://p:1;https=http://q:2'],
  ['linux', {}, '', undefined],
  [
    'win32',
    {},
    '  ProxyEnable    REG_DWORD    0x1\r\n    ProxyServer    REG_SZ    127.0.0.1:7890\r\n',
    '127.0.0.1:7890',
  ],
  ['win32', {}, '  ProxyEnable    REG_DWORD    0x0\r\n    ProxyServer    REG_SZ    127.0.0.1:7890\r\n', undefined],
  [
    'darwin',
    {},
    '  HTTPEnable : 0\n  HTTPSEnable : 1\n  HTTPSPort : 3128\n  HTTPSProxy : p.corp\n',
    'https=p.corp:3128',
  ],
] as const)('on %s the system proxy is read', async (platform, env, output, proxy) => {
  expect(await systemProxy({platform, env} as unknown as NodeJS.Process, async () => output)).toBe(proxy);
});

test('no proxy is asked for the way to the local network', () => {
  expect(proxyArguments(undefined, ['1.2.3.4'])).toEqual([]);
  const [, bypass] = proxyArguments('p:1', ['1.2.3.4']);
  // Splitting at "=" too parts the flag's name from its first entry.
  expect(bypass.split(/[=,]/)).toEqual(expect.arrayContaining(['192.168.0.0/16', '1.2.3.4']));
});

// The first two parse but have another protocol; `nothing` doesn't parse.
test.each(['file:///etc/passwd', 'javascript:1', 'nothing'])('%s is not opened outside', async url => {
  await expect(openInDefaultBrowser(url)).rejects.toThrow('Not an address of the web');
});
