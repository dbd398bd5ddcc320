/*
 * Tests the formatters in two ways: header lists from made-up pairs, and a page that is really
 * loaded, whose requests and script are then described. The second test follows one chain, from
 * the document to its script to a fetch, and checks indentation, redaction and the cut of long
 * content on it.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {createBindings} from '#testing/bindings.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {NetworkRequestFormatter} from './NetworkRequestFormatter.ts';
import {SourceFileFormatter} from './SourceFileFormatter.ts';

beforeEach(() => {
  createSettings();
  registerModels();
  // The log is a singleton, so without this a test could find the requests of an earlier one.
  NetworkLog.removeInstance();
});

test('headers are listed as long as they fit, and unknown ones without their values', () => {
  const format = (...headers: string[][]) =>
    NetworkRequestFormatter.formatHeaders(
      'Headers:',
      headers.map(([name, value]) => ({name, value})),
      true,
    );
  expect(format(['Accept ', 'a/b'], ['Cookie', 'id=1'], ['X-Token', 't'])).toBe(
    'Headers:\n- Accept : a/b\n- Cookie: <redacted>\n- X-Token: <redacted>',
  );
  // With its prefix and line break this line has 10 + 990 + 1 = 1001 characters, one more than the
  // limit. So te is missing although it would fit, and the list with only this header is empty.
  const long = ['accept', 'x'.repeat(990)];
  expect([format(['age', '1'], long, ['te', '2']), format(long)]).toEqual(['Headers:\n- age: 1', '']);
});

test('a real request and its file are described, without secrets and other origins', async () => {
  const {workspace} = createBindings();
  const log = NetworkLog.instance();
  const {page} = await attachToPage({
    'index.html': '<script src="shop.js"></script>',
    'shop.js': `fetch('/stock.json?all', {headers: {authorization: 'secret', accept: 'application/json'}});
      new Image().src = '{{otherOrigin}}/pixel.png';\n//${' long'.repeat(2000)}`,
    'stock.json': '{}',
  });
  // The log exists by now, so it can record the requests of this second load.
  await page.evaluate('location.reload()');
  const requestOf = (name: string) =>
    vi.waitUntil(() =>
      log.requests().find(request => request.url().includes(name) && request.finished),
    ) as Promise<NetworkRequest>;
  const stock = new NetworkRequestFormatter(await requestOf('stock.json'));
  const {origin} = page;
  const chain = `- URL: ${origin}/\n\t- URL: ${origin}/shop.js\n\t\t- URL: ${origin}/stock.json?all`;
  const text = stock.formatNetworkRequest();
  expect(text).toMatch(new RegExp(`^Request: ${origin}/stock\\.json\\?all\n\nRequest headers:\n`));
  expect(text).toMatch(/^authorization: <redacted>$/im);
  expect(text).toMatch(/^accept: application\/json$/im);
  expect(text).toContain('\n\nResponse status: 200 OK\n\nRequest timing:\nQueued at (timestamp): ');
  expect(text).toMatch(/^Waiting for server response \(duration\): [\d.]+\sms$/m);
  expect(text.endsWith(`\n\nRequest initiator chain:\n${chain}`)).toBe(true);

  // The chain shows only what the log holds so far, so the image must have been requested before
  // the script is described.
  await requestOf('pixel.png');
  const script = new NetworkRequestFormatter(await requestOf('shop.js'));
  expect(script.formatRequestInitiatorChain()).toBe(`${chain}\n\t\t- URL: <redacted cross-origin initiator URL>`);

  const file = await vi.waitUntil(() => workspace.uiSourceCodeForURL(`${origin}/shop.js` as never));
  await file.requestContentData();
  const described = new SourceFileFormatter(file).formatFile();
  // There is no blank line for the missing source map.
  expect(described).toContain(
    `File name: shop.js\nURL: ${origin}/shop.js\nRequest initiator chain:\n- URL: ${origin}/\n`,
  );
  const [, content] = described.split('File content:\n');
  // The opening fence has 4 characters, the content 10,000, the dots 3 and the closing fence 4,
  // which makes 10,011.
  expect([content.slice(0, 10), content.slice(-7), content.length]).toEqual(['```\nfetch(', '...\n```', 10_011]);
});
