import {once} from 'node:events';
import {createServer} from 'node:http';
import type {AddressInfo} from 'node:net';
import {expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {MultitargetNetworkManager} from './MultitargetNetworkManager.ts';
import {NetworkManager} from './NetworkManager.ts';

test.each([
  ['Set-Cookie', [], ['a=1', 'b=2', 'a=3'], []],
  ['set-cookie', ['Set-Cookie: b=4'], ['a=1', 'a=3', 'b=4'], ['headers']],
  ['Set-Cookie', ['X-Shop: open'], ['a=1', 'b=2', 'a=3'], ['headers']],
])('an overridden response keeps the cookies of its server: %s, with %j', async (name, added, cookies, overridden) => {
  const server = createServer((_, response) => {
    response.setHeader(name, ['a=1', 'b=2', 'a=3']);
    response.end('tea');
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  createSettings();
  registerModels();
  const {target, page} = await attachToPage({'index.html': ''});
  const patterns = [{urlPattern: `${url}*`, requestStage: 'Response' as const}];
  await MultitargetNetworkManager.instance().setInterceptionHandlerForPatterns(patterns, async request => {
    const headers = added.map(header => header.split(': ')).map(([name, value]) => ({name, value}));
    await request.continueRequestWithContent(
      new Blob(['tea']),
      false,
      [...request.responseHeaders!, ...headers],
      false,
    );
  });
  await page.evaluate(`fetch('${url}', {mode: 'no-cors'}).then(response => response.text())`);
  const request = await vi.waitUntil(() => {
    const found = target.model(NetworkManager)?.requestForURL(url);
    return found?.finished && found.hasExtraResponseInfo() && found;
  });
  expect(request.responseCookies.map(cookie => `${cookie.name()}=${cookie.value()}`)).toEqual(cookies);
  expect(request.overrideTypes).toEqual(overridden);
  server.close();
});
