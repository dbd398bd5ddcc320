/*
 * Checks the prompts built for Console rows, mostly with a real page that logs a real error.
 * failingPage serves a script, calls its start function and wraps the first error in a row, from
 * which the tests build their prompts. Settings, model registrations and the network log are
 * shared state, so they are set up anew before each test. The cutting of code and the reading of
 * indentation are also checked with plain strings.
 */
import {beforeEach, expect, it, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import type {ConsoleMessage} from '#core/sdk/runtime/ConsoleMessage.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {IssueResolver} from '#models/issues_manager/IssueResolver.ts';
import {LogManager} from '#models/logs/LogManager.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {RequestResolver} from '#models/logs/RequestResolver.ts';
import {ConsoleViewMessage} from '#panels/console/rows/ConsoleViewMessage.ts';
import {bindWorkspace} from '#testing/bindWorkspace.ts';
import {setUpPage} from '#testing/page.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {formatRelatedCode, lineWhitespace, PromptBuilder, SourceType} from './PromptBuilder.ts';

beforeEach(() => {
  // The stack is read from the DOM of the row, hence the expanded traces.
  setUpPage({'console-timestamps-enabled': false, 'console-trace-expand': true});
  SDKModel.registeredModels.clear();
  registerModels();
  NetworkLog.removeInstance();
});

/** The Console row of the first error of a page with this script. */
async function failingPage(script: string): Promise<{row: ConsoleViewMessage; message: ConsoleMessage}> {
  bindWorkspace();
  // The logs exist before the page is attached, so that its first requests and messages find them
  // there.
  NetworkLog.instance();
  LogManager.instance({forceNew: true});
  const {target, page} = await attachToPage({'index.html': '<script src="shop.js"></script>', 'shop.js': script});
  // The scripts fail after start() has returned, from a timer or a request, so the evaluation
  // itself succeeds.
  await page.evaluate('start()');
  const model = target.model(ConsoleModel)!;
  const message = await vi.waitUntil(() => model.messages().find(({level}) => level === 'error'));
  const row = new ConsoleViewMessage(message, new RequestResolver(), new IssueResolver(), () => {});
  document.body.append(row.element());
  return {row, message};
}

it('sends an error with its stack and the code that threw it', async () => {
  const {row} = await failingPage(`
function start() {
  setTimeout(sell);
}
function sell() {
  const price = {};
  throw new Error('No price for ' + typeof price.tea);
}`);
  // The links in the trace may be filled in later than the row, so the test waits for the file
  // name.
  await expect.poll(() => row.contentElement().deepTextContent()).toContain('shop.js');
  const {prompt, sources, isPageReloadRecommended} = await new PromptBuilder(row).buildPrompt();
  expect(sources.map(({type}) => type)).toEqual([SourceType.MESSAGE, SourceType.STACKTRACE, SourceType.RELATED_CODE]);
  const [message, stack, code] = sources.map(({value}) => value);
  expect(message).toContain('Error: No price for undefined');
  expect(stack).toMatch(/^sell\s@\s(.*)shop\.js:7/);
  expect(code).toContain("  throw new Error('No price for ' + typeof price.tea);\n}");
  expect(prompt).toBe(
    `Please explain the following console error or warning:\n\n\`\`\`\n${message}\n${stack}\n\`\`\`\n` +
      `For the following code:\n\n\`\`\`\n${code}\n\`\`\``,
  );
  expect(isPageReloadRecommended).toBe(false);
});

it('sends the request that failed, and asks for a reload when the log does not have it', async () => {
  // The header value is put together at run time, so the script's text doesn't contain it and the
  // check for 'tea' below concerns the header alone.
  const {row} = await failingPage(
    `const start = () => void fetch('missing.json', {headers: {'X-Secret': 'te' + 'a'}});`,
  );
  const builder = new PromptBuilder(row);
  // Waits for the end of the request, because the prompt is to contain its status.
  await vi.waitUntil(async () => (await builder.getNetworkRequest())?.finished);
  const {prompt} = await builder.buildPrompt();
  expect(prompt).toMatch(/For the following network request:\n\n```\nRequest: http.*missing\.json\n/);
  expect(prompt).toContain('Response status: 404');
  expect(prompt).not.toContain('tea');

  // Empties the log while the message still names its request, which is the case that calls for a
  // reload.
  NetworkLog.instance().reset(true);
  expect((await builder.buildPrompt()).isPageReloadRecommended).toBe(true);
  // A request that wasn't asked for isn't missed.
  const withoutRequest = await builder.buildPrompt([SourceType.MESSAGE]);
  expect([withoutRequest.isPageReloadRecommended, withoutRequest.sources.length]).toEqual([false, 1]);
});

it('takes the surroundings of a place in minified code', async () => {
  // The 80 functions make 1980 characters without a line break, which is enough for the script to
  // be formatted.
  const padding = Array.from({length: 80}, (_, index) => `function f${index}(){return ${index}}`).join('');
  const {row} = await failingPage(`${padding}function start(){setTimeout(()=>{throw new Error("far away")})}`);
  const {text, lineNumber} = await new PromptBuilder(row).getMessageSourceCode();
  expect(text.split('\n')[lineNumber]).toContain('throw new Error("far away")');
  const excerpt = formatRelatedCode({text, lineNumber, columnNumber: 0});
  expect(excerpt).toContain('far away');
  expect(excerpt.length).toBeLessThanOrEqual(1000);
});

it.each([
  ['the lines around a place without their shared indentation', '  a\n\n    b\n  c', 2, 'a\n\n  b\nc'],
  ['a part of a line that is too long', `${'x'.repeat(2000)}HERE${'y'.repeat(2000)}`, 0, /^x{500}HERE/],
])('takes %s', (_, text, lineNumber, expected) => {
  // Only the long line depends on the column: the cut starts at 2000 - 500 = 1500, which leaves
  // 500 times x before HERE. The short lines ignore it.
  const excerpt = formatRelatedCode({text, lineNumber, columnNumber: 2000});
  expect(excerpt).toEqual(typeof expected === 'string' ? expected : expect.stringMatching(expected));
});

it('knows indentation from empty lines', () => {
  expect(['\t  a', 'a', '   ', ''].map(lineWhitespace)).toEqual(['\t  ', '', null, null]);
});
