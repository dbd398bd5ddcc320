/*
 * Checks in a browser that the text used for filters and searches agrees with what a row displays.
 * The first test compares the two forms right after formatting, the second compares complete rows
 * after their late parts have arrived, and the last covers numbers with more digits than
 * JavaScript can hold.
 */
import {expect, it} from 'vitest';
import {ConsoleMessage, type ConsoleMessageDetails} from '#core/sdk/runtime/ConsoleMessage.ts';
import {IssueResolver} from '#models/issues_manager/IssueResolver.ts';
import {RequestResolver} from '#models/logs/RequestResolver.ts';
import {bindWithStack} from '#testing/bindWorkspace.ts';
import {createEngine} from '#testing/engine.ts';
import {setUpPage} from '#testing/page.ts';
import {ConsoleCommand} from '../rows/ConsoleCommand.ts';
import {ConsoleTableMessageView} from '../rows/ConsoleTableMessageView.ts';
import {ConsoleViewMessage} from '../rows/ConsoleViewMessage.ts';
import {RowContext} from '../rows/RowContext.ts';
import {MessageFormatter} from './MessageFormatter.ts';

// Each case lists the arguments of one console call as source text, which the engine evaluates to
// remote values.
it.each([
  [['"Cart updated"', '3', '({items: 3, title: "New shoes", " odd": null})']],
  [['"%d of %s %o %O"', '7', '"ten"', '[1]', '({a: 1})', '"more"']],
  [['"\\x1b[31mred\\n\\x1b[0mdish %cbig"', '"font-size: 20px"']],
  [['1', '"a\\nb"', 'true', 'null', 'undefined', '5n', 'Symbol("mark")']],
  [['[1, , 3]', '({text: "a\\nb", get g() { return 1 }})', '[[1], {}]', 'Array.from({length: 200}, (_, i) => i)']],
  [['"x"', 'new Map([["key", {deep: 1}]])', 'new Set(["one"])', 'new (class Shop { open = true; #till = 1 })()']],
  [['"x"', 'function add(a) { return a }', 'new Error("boom")', '/pattern/g', 'new Date(0)', 'Promise.resolve(9)']],
  [['document.createElement("p")', 'new Uint8Array(2)', 'new WeakRef(globalThis.kept = {a: 1})', 'new Number(7)']],
])('the text that filters and searches see is that of the row: %j', async call => {
  setUpPage();
  const engine = createEngine();
  const parameters = await Promise.all(call.map(engine.value));
  for (const type of ['log', 'assert', 'dir', 'trace']) {
    const message = new ConsoleMessage(engine.model, 'console-api', 'info', '', {parameters, type});
    // The null callback gives the text-only row, the function gives the row with elements. Both
    // texts are read synchronously, before any late content can arrive.
    const [text, shown] = [null, () => {}].map(onTextChanged => {
      const row = new RowContext(message, undefined, onTextChanged);
      return new MessageFormatter(row).buildMessageText().textContent;
    });
    expect(text).toBe(shown);
  }
});

/**
 * The repeated part alone has 200 characters, so the link shows a shortened address.
 */
const address = `https://shop.example/${'very/'.repeat(40)}long`;
/**
 * Its 32 hexadecimal digits in a row satisfy the pattern for hashes, which asks for 20.
 */
const hash = 'https://shop.example/0123456789abcdef0123456789abcdef.js';

it('a row out of view is searched for just what it will show, and found by its original file', async () => {
  // Each case covers a way in which elements may show something other than the raw text. The long
  // one has 25,000 characters, well above the default limit of 10,000.
  const cases: Array<[name: string, call: string[], ConsoleMessageDetails & {rowClass?: typeof ConsoleViewMessage}]> = [
    ['a call, with the original name of its file', ['"cart"', '({items: 3})'], {}],
    ['a stack, with its asynchronous part', ['"cart"'], {type: 'trace'}],
    ['an address that is cut', [`"see ${address}"`, '"and more"'], {}],
    ['an address with a hash', [`"see ${hash}"`], {}],
    ['the beginning of a long text', [`"${'long '.repeat(5000)}"`], {}],
    ['an error that was logged as a text', ['"Error: no\\n    at cart (https://shop.example/app.js:1:1)"'], {}],
    ['a request', ['"GET failed"'], {affectedResources: {requestId: '1' as never}}],
    ['a table', ['[{name: "apple"}]'], {type: 'table', rowClass: ConsoleTableMessageView}],
    ['a command', [], {type: 'command', rowClass: ConsoleCommand, parameters: undefined, stackTrace: undefined}],
  ];
  setUpPage({'console-timestamps-enabled': true, 'console-trace-expand': false});
  const engine = createEngine();
  const {callFrames} = await bindWithStack(engine.model.target());
  for (const [name, call, {rowClass = ConsoleViewMessage, ...details}] of cases) {
    // The details are spread last so that a case can override the defaults; the command uses this
    // to drop parameters and stack.
    const message = new ConsoleMessage(engine.model, 'console-api', 'info', 'let a = "%s"', {
      parameters: await Promise.all(call.map(engine.value)),
      stackTrace: {callFrames, parent: {callFrames, description: 'setTimeout'}},
      ...details,
    });
    // Two rows share one message: the first never enters the document, the second shows what the
    // first has to predict.
    const [unseen, shown] = [1, 2].map(
      () => new rowClass(message, new RequestResolver(), new IssueResolver(), () => {}),
    );
    document.body.append(shown.element());
    // Late parts, such as function names, must be in place before the text is read.
    await shown.whenComplete();
    const text = shown.contentElement().deepTextContent();
    // A command is not a format string, so its "%s" has to survive.
    expect(text, name).toContain(rowClass === ConsoleCommand ? '%s' : 'cart.ts:11');
    expect(unseen.matchesFilterText('cart.ts:11'), name).toBe(rowClass !== ConsoleCommand);
    // With the s flag the dot matches line breaks too, so there is one match per character and the
    // count must equal the length of the text.
    unseen.setSearchRegex(/./gs);
    expect(unseen.searchCount(), name).toBe(text.length);
    // Removed so that the next case starts without this row.
    shown.element().remove();
  }
});

it('numbers that JavaScript would round are formatted with all their digits', () => {
  setUpPage();
  const {model} = createEngine();
  // The first lies above 2 to the power of 53, the second has more decimals than a double can
  // keep.
  const [id, price] = ['1234567890123456789', '0.12345678901234567890'];
  const parameters = [
    model.createRemoteObject({type: 'string', value: '%d %i %f %s'}),
    ...[id, price, price, id].map(text => model.createRemoteObject({type: 'number', unserializableValue: text})),
  ];
  const message = new ConsoleMessage(model, 'console-api', 'info', '', {parameters, type: 'log'});
  const row = new RowContext(message);
  // "%i" cuts the price to 0, while the other placeholders keep their digits.
  expect(new MessageFormatter(row).buildMessageText().textContent).toBe(`${id} 0 ${price} ${id}`);
  // Copied objects are made of these values.
  expect(JSON.stringify(parameters.slice(1).map(({value}) => value))).toBe(`[${id},${price},${price},${id}]`);
});
