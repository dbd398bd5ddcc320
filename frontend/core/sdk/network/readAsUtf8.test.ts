import {once} from 'node:events';
import {createServer} from 'node:http';
import type {AddressInfo} from 'node:net';
import {expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {NetworkManager} from './NetworkManager.ts';
import {readAsUtf8} from './readAsUtf8.ts';

test('headers, cookies and a body in UTF-8 read as they were sent, although nothing names the charset', async () => {
  const asBytes = (text: string) => Buffer.from(text).toString('latin1');
  const server = createServer(({url}, response) => {
    if (url === '/json') {
      response.setHeader('Access-Control-Allow-Origin', '*');
      response.setHeader('Content-Type', 'application/json').end('"CafÃ©"');
      return;
    }
    response.setHeader('X-Drink', asBytes('茶 🍵'));
    response.setHeader('Set-Cookie', asBytes('名=值'));
    response.setHeader('Content-Type', 'text/plain').end(Buffer.from('zwei Cafés\n一杯茶'));
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  createSettings();
  registerModels();
  const {target, page} = await attachToPage('basic');
  await page.evaluate(
    `document.cookie = 'tea=茶'; fetch('${url}', {mode: 'no-cors', credentials: 'include'}).then(response => response.text())`,
  );
  const request = await vi.waitUntil(() => {
    const found = target.model(NetworkManager)?.requestForURL(url);
    return found?.hasExtraRequestInfo() && found.hasExtraResponseInfo() && found.finished && found;
  });
  expect(request.requestHeaderValue('Cookie')).toBe('tea=茶');
  expect(request.responseHeaderValue('X-Drink')).toBe('茶 🍵');
  expect(request.responseCookies.map(cookie => [cookie.name(), cookie.value()])).toEqual([['名', '值']]);
  expect(ContentData.textOr(await request.requestContentData(), null)).toBe('zwei Cafés\n一杯茶');
  for (const [query, line] of [
    ['茶', '一杯茶'],
    ['zwei', 'zwei Cafés'],
  ]) {
    expect(await request.searchInContent(query, false, false)).toMatchObject([{lineContent: line}]);
  }

  // A text that was encoded twice is a fault of the server, which its developer wants to see.
  await page.evaluate(`fetch('${url}json').then(response => response.text())`);
  const json = await vi.waitUntil(() => {
    const found = target.model(NetworkManager)?.requestForURL(`${url}json`);
    return found?.finished && found;
  });
  expect(ContentData.textOr(await json.requestContentData(), null)).toBe('"CafÃ©"');
  server.close();
});

test.each([
  ['UTF-8 in Latin-1', 'è\x8c¶', '茶'],
  ['another charset', 'Thé', 'Thé'],
  ['a text that was decoded before', '茶 é', '茶 é'],
])('corrects no more than it should: %s', (_, text, expected) => {
  expect(readAsUtf8(text)).toBe(expected);
});
