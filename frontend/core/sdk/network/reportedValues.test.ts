import {once} from 'node:events';
import {createServer} from 'node:http';
import type {AddressInfo} from 'node:net';
import {expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {NetworkManager} from './NetworkManager.ts';
import {headersMapToHeadersArray} from './reportedValues.ts';

test('headers and cookies in UTF-8 read as they were sent', async () => {
  const asBytes = (text: string) => Buffer.from(text).toString('latin1');
  const server = createServer((_, response) => {
    response.setHeader('Content-Disposition', asBytes('inline; filename="茶 🍵.txt"'));
    response.setHeader('Set-Cookie', asBytes('名=值')).end();
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  createSettings();
  registerModels();
  const {target, page} = await attachToPage('basic');
  await page.evaluate(
    `document.cookie = 'tea=茶'; fetch('${url}', {mode: 'no-cors', credentials: 'include'}).then(() => {})`,
  );
  const request = await vi.waitUntil(() => {
    const found = target.model(NetworkManager)?.requestForURL(url);
    return found?.hasExtraRequestInfo() && found.hasExtraResponseInfo() && found;
  });
  server.close();
  expect(request.requestHeaderValue('Cookie')).toBe('tea=茶');
  expect(request.responseHeaderValue('Content-Disposition')).toBe('inline; filename="茶 🍵.txt"');
  expect(request.responseCookies.map(cookie => [cookie.name(), cookie.value()])).toEqual([['名', '值']]);
});

test.each([
  ['UTF-8 in Latin-1', 'è\x8c¶', '茶'],
  ['another charset', 'Thé', 'Thé'],
  ['a text that was decoded before', '茶 é', '茶 é'],
])('a header with %s', (_, value, expected) => {
  expect(headersMapToHeadersArray({name: value})).toEqual([{name: 'name', value: expected}]);
});
