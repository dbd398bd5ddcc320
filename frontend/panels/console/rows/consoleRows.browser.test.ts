/*
 * Checks console rows in a browser, where layout, focus and keyboard take part. `beforeEach`
 * prepares new settings, a new engine and a new shadow root, which the helpers reach through
 * module variables, so these helpers work only while a test runs. `log` has the engine evaluate
 * expressions and passes the resulting remote objects to `show`, which builds the message and its
 * row and puts the row into the root. The tests then read the text, classes, geometry or saved
 * form of the row, and poll for what arrives later, such as properties or highlighted code.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {cdp, userEvent} from 'vitest/browser';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DOMModel} from '#core/sdk/ids.ts';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {ConsoleMessage, type ConsoleMessageDetails, type MessageLevel} from '#core/sdk/runtime/ConsoleMessage.ts';
import {IssueResolver} from '#models/issues_manager/IssueResolver.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {RequestResolver} from '#models/logs/RequestResolver.ts';
import {createEngine, type Engine} from '#testing/engine.ts';
import {setUpPage} from '#testing/page.ts';
import {registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import '#ui/components/code_highlighter/CodeHighlighter.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {registerRenderer} from '#ui/legacy/tree/Renderer.ts';
import {ParameterFormatter} from '../format/ParameterFormatter.ts';
import {CurrentConsoleRow} from '../forward/CurrentConsoleRow.ts';
import {ConsoleCommand} from './ConsoleCommand.ts';
import {ConsoleCommandResult} from './ConsoleCommandResult.ts';
import {ConsoleGroupViewMessage} from './ConsoleGroupViewMessage.ts';
import {ConsoleTableMessageView} from './ConsoleTableMessageView.ts';
import {ConsoleViewMessage, getMessageForElement} from './ConsoleViewMessage.ts';
import {RowContext} from './RowContext.ts';
import {rowStyles} from './rowStyles.ts';

/**
 * The constructor type lets a test pass any row class that takes the same four arguments. Groups
 * need one callback more and are built by their own helper.
 */
type RowClass = typeof ConsoleViewMessage;

/**
 * The fields named here are taken out by `show`. Whatever else is given, such as `type`,
 * `parameters` or `stackTrace`, goes on to the message as its details.
 */
interface RowOptions extends ConsoleMessageDetails {
  level?: MessageLevel;
  source?: ConsoleMessage['source'];
  text?: string;
  rowClass?: RowClass;
}

/**
 * Both spies are shared by the tests and cleared before each one, so a count of calls covers a
 * single test.
 */
const onResize = vi.fn();
const onToggle = vi.fn();
let engine: Engine;
let root: ShadowRoot;

beforeEach(() => {
  setUpPage({
    'console-timestamps-enabled': false,
    'console-trace-expand': true,
    'active-keybind-set': 'rorEzuvuDefault',
    'user-shortcuts': [],
  });
  engine = createEngine();
  // The browser's own protocol session answers this request, so the details of an error are those
  // of the error that was thrown there.
  engine.peer.on('Runtime.getExceptionDetails', params => cdp().send('Runtime.getExceptionDetails', params as never));
  // The shortcut registry is built on an action registry that is new as well, so neither instance
  // carries over from the test before.
  ShortcutRegistry.instance({forceNew: true, actionRegistry: ActionRegistry.instance({forceNew: true})});
  // The tests that measure positions and heights depend on the row styles being loaded into this
  // root.
  root = createShadowRootWithCoreStyles(document.body.createChild('div'), {cssFile: rowStyles});
  onResize.mockClear();
  onToggle.mockClear();
});
// Takes away the hosts of the shadow roots, so that rows of one test do not push down those of the
// next.
afterEach(() => document.body.replaceChildren());

/** Shows a row for any message. */
function show<Row extends ConsoleViewMessage = ConsoleViewMessage>({
  level = 'info',
  source = 'console-api',
  text = '',
  rowClass = ConsoleViewMessage,
  ...details
}: RowOptions): Row {
  const message = new ConsoleMessage(engine.model, source, level, text, details);
  const row = new rowClass(message, new RequestResolver(), new IssueResolver(), onResize);
  // The row has to be in the document before it is told that it is shown, because the tests
  // measure it there.
  root.append(row.element());
  row.wasShown();
  return row as Row;
}

/** Shows the row of a console call with these arguments. */
async function log(expressions: readonly string[], options: RowOptions = {}): Promise<ConsoleViewMessage> {
  // The options are spread last, so they win over the evaluated parameters. The `console.trace`
  // case passes `parameters: undefined` and so gets a message without parameters, not one with an
  // empty list.
  return show({parameters: await Promise.all(expressions.map(engine.value)), ...options});
}

/**
 * Turns no-break spaces into plain ones, so that the expected texts can be typed with ordinary
 * spaces.
 */
const textOf = (row: ConsoleViewMessage): string => row.toMessageTextString().replaceAll('\u00A0', ' ');
/**
 * Does not look into nested shadow roots. Tests that need the property tree or the cells of a
 * table step through `shadowRoot` themselves.
 */
const find = (row: ConsoleViewMessage, selector: string) => row.element().querySelector<HTMLElement>(selector);
/**
 * Leaves out two general class names, so that the expectations list just what sets a row apart.
 */
const classesOf = (row: ConsoleViewMessage): string[] =>
  [...row.element().classList].filter(name => name !== 'console-message-wrapper' && name !== 'console-from-api');
/**
 * Builds one frame for each number. Protocol lines count from zero while links count from one, so
 * `stackTrace(1)` gives the function `f1` and a link that reads `app.js:2`.
 */
const stackTrace = (...lines: number[]) => ({
  callFrames: lines.map(lineNumber => ({
    functionName: `f${lineNumber}`,
    scriptId: '0',
    url: 'https://a.test/app.js',
    lineNumber,
    columnNumber: 0,
  })),
});

/**
 * The selector fits the clickable line and the trace below it. `querySelector` returns the first
 * in document order, which is the line.
 */
const clickableLineOf = (row: ConsoleViewMessage) => find(row, '.console-message-stack-trace-wrapper > div')!;
/**
 * Tests for the absence of the hiding class, so a row without a stack gives true as well. It says
 * something only about rows that have one.
 */
const isTraceShown = (row: ConsoleViewMessage): boolean => !find(row, '.hidden-stack-trace');

describe('a message says', () => {
  // The cases pin down the formatting rules. A leading string is printed bare and so are later
  // strings, but after a leading number a string keeps its quotes. In the format string `%d` cuts
  // 3.7 to 3, `%O` names the object and `%o` lists its properties. A result leaves `%s` as it
  // stands, in quotes, instead of taking it for a format.
  it.each<[expected: string, expressions: string[], options?: RowOptions]>([
    ['a {b: 1} (2) [1, 2] c', ['"a"', '({b: 1})', '[1, 2]', '"c"']],
    ["1 'a' true null undefined 5n", ['1', '"a"', 'true', 'null', 'undefined', '5n']],
    ['3 of Object and {a: 1}', ['"%d of %O and %o"', '3.7', '({a: 1})', '({a: 1})']],
    ['Object', ['({a: 1})'], {type: 'dir'}],
    ['Assertion failed: x', ['"x"'], {type: 'assert', level: 'error'}],
    ['Assertion failed:', [], {type: 'assert', level: 'error'}],
    ['console.trace', [], {type: 'trace', parameters: undefined}],
    ['Console was cleared', [], {type: 'clear'}],
    ['<b>no</b>', ['"<b>no</b>"']],
    ["'%s'", ['"%s"'], {type: 'result', rowClass: ConsoleCommandResult}],
    ['[Violation] slow', [], {source: 'violation', text: 'slow', parameters: ['slow']}],
    ['Symbol(a) /b/g', ['Symbol("a")', '/b/g']],
  ])('%s', async (expected, expressions, options) => {
    expect(textOf(await log(expressions, options))).toBe(expected);
  });

  it('what a bound function calls', async () => {
    const row = await log(['(function add(a, b) { return a + b }).bind(null)']);
    // The target of a bound function is looked up after the row is drawn, so the note is polled
    // for.
    await expect.poll(() => find(row, '.info-note')?.title).toBe('Function was resolved from bound function.');
    expect(textOf(row)).toBe('ƒ add(a, b) { return a + b }');
  });

  it('nothing of a bound function beside any other one, also when it is drawn again', async () => {
    // The parameter is put together by hand from the type, the id and the description, without the
    // other fields that the engine returned.
    const {objectId, description} = await engine.value('function add() {}');
    const row = show({parameters: [{type: 'function', objectId, description}]});
    await row.whenComplete();
    // After this the element is asked for a second time, and neither drawing may leave a note
    // behind.
    row.dispose();
    root.append(row.element());
    await row.whenComplete();
    expect([textOf(row), find(row, '.info-note')]).toEqual(['ƒ add() {}', null]);
  });

  it('an error with its causes, each once', async () => {
    // The cause of the first error points back to the error itself. The row has to stop there, so
    // `one` is listed once and `two` is not followed by `one` again. The second expression has a
    // longer chain that ends in a plain string instead of an error.
    const row = await log([
      `(() => { const error = new TypeError('one', {cause: new Error('two')}); error.cause.cause = error; return error })()`,
      `new Error('three', {cause: new Error('four', {cause: 'a text'})})`,
    ]);
    await expect
      .poll(() => textOf(row).match(/(Caused by: )?(\w*Error: \w+|a text)/g))
      .toEqual([
        'TypeError: one',
        'Caused by: Error: two',
        'Error: three',
        'Caused by: Error: four',
        'Caused by: a text',
      ]);
    // Three causes are expected, `two`, `four` and the text, each at the start of its own line in
    // the saved form.
    expect(row.toExportString().match(/^Caused by/gm)).toHaveLength(3);
    // The first match is skipped. The next two must touch, the top of one at the bottom of the
    // other, which shows that a cause that is a string gets its own line with no gap above it.
    const [, four, text] = row.element().querySelectorAll('.object-value-error div');
    expect(text.getBoundingClientRect().top).toBe(four.getBoundingClientRect().bottom);
  });

  it('its plain text when it cannot be built', () => {
    // Silences the expected report and counts it, since the failure has to be logged exactly once.
    const consoleError = vi.spyOn(console, 'error').mockImplementation(() => {});
    const broken = {
      type: 'object',
      // Throws as soon as the formatter asks for the subtype, which makes building the row fail.
      // The text is then put together from the plain string and the description.
      get subtype(): never {
        throw new Error('no');
      },
      description: 'Broken',
    };
    expect(textOf(show({parameters: ['it is', broken as never]}))).toBe('it is Broken');
    expect(consoleError).toHaveBeenCalledTimes(1);
    consoleError.mockRestore();
  });
});

it('links addresses, in texts of up to 10000 characters', async () => {
  // Describes each link as tag, text and address. `JSON.stringify` turns the text into a string
  // literal that the engine can evaluate.
  const links = async (text: string) =>
    [...(await log([JSON.stringify(text)])).element().querySelectorAll('.rorezuvu-link')].map(
      link => `${link.tagName} ${link.textContent} ${link.getAttribute('href')}`,
    );
  expect(await links('see www.a.test/x. javascript://%0aalert(1) /no/file.ts:3')).toEqual([
    'BUTTON www.a.test/x http://www.a.test/x',
  ]);
  // These are 15 characters with the space, so 9985 more make a text of exactly 10000, the longest
  // that still gets links.
  const address = 'https://a.test ';
  expect(await links(address + 'x'.repeat(10_000 - address.length))).toHaveLength(1);
  // One character above the limit the shown text is cut to 5000. The filter still finds a run of
  // 6000 letters, so it must work on the whole text and not on what is displayed.
  const longRow = await log([JSON.stringify(address + 'x'.repeat(10_001 - address.length))]);
  expect([textOf(longRow).length, longRow.matchesFilterText(`${'x'.repeat(6000)}`)]).toEqual([5000, true]);
});

it('an object opens to its properties, and the view hears of it', async () => {
  const row = await log(['"a"', '({list: [1], n: 2})']);
  const section = find(row, '.console-view-object-properties-section')!;
  find(row, '.console-object')!.click();
  // The properties are fetched after the click, so the tree fills a little later.
  await expect.poll(() => section.shadowRoot!.textContent).toContain('n: 2');
  expect(onResize).toHaveBeenCalled();
  expect(find(row, '.info-note')!.title).toMatch(/^This value was evaluated upon first expanding/);
});

it('a closed object gets its tree under the pointer, and does not change its look', async () => {
  const row = await log(['"a"', '({list: [1], n: 2})', '"b"']);
  const section = find(row, '.console-view-object-properties-section')!;
  // Compares position and size of the section and of the object in it, as a shift of either would
  // be seen under the pointer.
  const look = () =>
    [section, find(row, '.console-object')!]
      .map(element => element.getBoundingClientRect())
      .map(({x, y, width, height}) => [x, y, width, height]);
  const before = look();
  expect(section.shadowRoot).toBe(null);
  expect(section.querySelector('[role="treeitem"]')!.ariaExpanded).toBe('false');

  await userEvent.hover(section);
  expect(section.shadowRoot!.querySelectorAll('li')).toHaveLength(1);
  expect(section.querySelector('[role="treeitem"]')).toBe(null);
  expect(look()).toEqual(before);
});

it('a saved row has its long texts in full, a line for each open property, and its count', async () => {
  // Ten characters 3030 times are 30300, far above the length at which the shown text is cut.
  const long = 'long text '.repeat(3030);
  const row = await log([JSON.stringify(long), `({list: [1, 2], closed: [3], text: "x".repeat(20000)})`, '"end"']);
  find(row, '.console-object')!.click();
  const tree = find(row, '.console-view-object-properties-section')!.shadowRoot!;
  // Looks for the name with its colon at the start of the item. The items `0` and `1` do not exist
  // until `list` has been opened, hence the poll before each use.
  const item = (name: string) => [...tree.querySelectorAll('li')].find(li => li.textContent.startsWith(`${name}:`));
  await expect.poll(() => item('list')).toBeDefined();
  item('list')!.click();
  await expect.poll(() => item('1')).toBeDefined();
  row.setRepeatCount(3);
  // The first line has the long text and the preview of the object, and the lines after it come
  // from the open tree.
  const [title, ...lines] = row.toExportString().split('\n');
  expect(title.startsWith(`${long} {list: `)).toBe(true);
  // Entries of `list` lie one level deeper and are indented by four spaces, direct properties by
  // two. `arrayContaining` accepts further lines and any order. The long `text` property must come
  // out with its full 20000 characters.
  expect(lines).toEqual(expect.arrayContaining(['    0: 1', '    1: 2', `  text: "${'x'.repeat(20000)}"`]));
  // The argument after the object follows the lines of the tree, and the repeat count closes the
  // whole entry.
  expect(lines.at(-1)).toMatch(/^ '?end'? \(Repeated 3 times\)$/);

  // A click on the topmost item closes the object, and the saved row shrinks to a single line.
  tree.querySelector('li')!.click();
  expect(row.toExportString()).not.toContain('\n');
});

// In the first five values a remote address sits behind comments, quotes or an escape inside a
// `var` fallback, and the style is expected to be dropped. An inline `data:` image that refers to
// a part of itself and a plain gradient are expected to stay.
it.each([
  [`var(--no,/*"*/image-set('http://a.test/x' 1x)/*"*/)`, false],
  [`var(--no,/*url(data:*/url(http://a.test/x))`, false],
  [`var(--no,/*url("data:*/url(http://a.test/x)/*")*/)`, false],
  [`var(--no,f('"'),image-set('http://a.test/x' 1x),f('"'))`, false],
  [`var(--no,\\75rl(http://a.test/x))`, false],
  [`url('data:image/svg+xml,<svg fill="url(%23a)"/>')`, true],
  ['linear-gradient(var(--no, red), blue)', true],
])('the background %s is kept: %s', async (image, isKept) => {
  const row = await log(['"%cx"', JSON.stringify(`background-image:${image}`)]);
  // The attribute selector looks at inline styles, so a match means that the declaration reached
  // an element of the row.
  expect(find(row, '[style*=background-image]') !== null).toBe(isKept);
});

it('a style of the app dresses its text, and nothing beyond the row', async () => {
  // Mixes harmless declarations with some that reach beyond the text. The color and the text
  // stroke must survive, while the fixed position and both remote images must not.
  const style = `color: red !important; position: fixed; margin: -500px; padding: 500px; background: url("https://a.test/x.png");
    -webkit-text-stroke: 1px blue; border-image: image-set("https://a.test/y.png" 1x)`;
  const above = await log(['"above"']);
  const row = await log([`"%c${'x'}%c y"`, JSON.stringify(style), '""']);
  const styled = find(row, '.console-message-text > span')!;
  expect(styled.style.cssText).toContain('color: red !important');
  expect(styled.style.cssText).toContain('-webkit-text-stroke');
  expect(styled.style.cssText).not.toMatch(/position: fixed|a\.test/);
  const {left, top} = above.element().getBoundingClientRect();
  // With a margin of -500 pixels and a padding of 500 the styled text could cover the row above.
  // The element found 15 pixels right and 10 down from the corner of that row must still belong to
  // it. The shadow root is asked because the document would return just the host.
  expect(above.element().contains(root.elementFromPoint(left + 15, top + 10))).toBe(true);
});

// Two ways to color text, terminal codes and `%c`, and in both the colored part spans a line
// break.
it.each([['"\\x1b[31mred one\\nred two\\x1b[0m\\nplain"'], ['"%cred one\\nred two%c\\nplain"', '"color: red"', '""']])(
  '%s keeps its lines when it is saved',
  async (...expressions) => {
    const row = await log(expressions);
    expect(row.toExportString()).toBe('red one\nred two\nplain');
    const tops = [...find(row, '.console-message-text')!.children].map(line => line.getBoundingClientRect().top);
    // Tops more than 10 pixels apart show that the first two children stand on different lines on
    // screen too.
    expect(tops[1] - tops[0]).toBeGreaterThan(10);
  },
);

it('a wide value and its link begin on the same line', async () => {
  const row = await log(['Array.from({length: 500}, (_, i) => i)'], {stackTrace: stackTrace(1)});
  const [value, link] = ['.console-object', '.console-message-anchor'].map(part =>
    find(row, part)!.getBoundingClientRect(),
  );
  // Makes sure that the value really wraps over several lines, without which the comparison of the
  // tops would prove little.
  expect(value.height).toBeGreaterThan(link.height);
  // Half the height of the link is allowed as a difference, since the two need not have the same
  // box.
  expect(Math.abs(value.top - link.top)).toBeLessThan(link.height / 2);
  expect(value.right).toBeLessThanOrEqual(link.left);
});

// Each text is 495 characters long and reaches the row as a different kind of value.
it.each([
  '"long ".repeat(99)',
  'RegExp("long ".repeat(99))',
  'Symbol("long ".repeat(99))',
  'trustedTypes.createPolicy("wrapped", {createHTML: text => text}).createHTML("long ".repeat(99))',
])('%s wraps beside another value', async text => {
  const row = await log(['7', text]);
  // A range measures the laid out text itself, so it would reveal letters that stick out of an
  // element whose own box fits.
  const range = document.createRange();
  range.selectNodeContents(find(row, '.console-message-text')!);
  expect(range.getBoundingClientRect().right).toBeLessThanOrEqual(row.element().getBoundingClientRect().right);
});

it('a node stands in one line with the other values', async () => {
  // Hides the global `Node` inside this test. The renderer is registered for this class, and the
  // DOM model below returns instances of it.
  class Node {}
  const render = async () => {
    const node = document.createElement('div');
    node.className = 'tree';
    node.textContent = '<p>';
    return {node, tree: null};
  };
  registerRenderer({contextTypes: () => [Node], loadRenderer: async () => ({render})});
  const domModel = {pushObjectAsNodeToFrontend: async () => new Node()};
  const target = engine.model.target();
  // Bound before the spy is installed. The mock passes other ids on to this function, and if it
  // read `target.model` then, it would call itself.
  const model = target.model.bind(target) as (id: unknown) => unknown;
  vi.spyOn(target, 'model').mockImplementation(id => (id === DOMModel ? domModel : model(id)) as never);
  const row = await log(['"a"', 'document.createComment("")', 'document.body', '2']);
  // Two of the four arguments, the comment and the body, are nodes and get a tree each.
  await vi.waitFor(() => expect(row.element().querySelectorAll('.tree')).toHaveLength(2));
  // The tree is a block element, so without special styling it would break the line and make this
  // row higher than one with a single text.
  expect(row.element().offsetHeight).toBe((await log(['"a"'])).element().offsetHeight);
});

it('an empty entry has the height of a line', async () => {
  const heightOf = (row: ConsoleViewMessage) => row.element().offsetHeight;
  // The height of an ordinary row with one letter serves as the measure for the empty string and
  // the empty table.
  const line = heightOf(await log(['"a"']));
  expect(heightOf(await log(['""']))).toBe(line);
  expect(heightOf(await log(['[]'], {type: 'table', rowClass: ConsoleTableMessageView}))).toBe(line);
});

// A deprecation at `info` level carries the class of a warning besides its own, yet gets no icon.
// Icons appear here just for the levels `warning` and `error`.
it.each<[RowOptions, classes: string[], icon: string | null]>([
  [{level: 'verbose'}, ['console-verbose-level'], null],
  [{level: 'info'}, ['console-info-level'], null],
  [{level: 'info', type: 'system'}, ['console-info-level', 'console-system-type'], null],
  [{level: 'warning'}, ['console-warning-level'], 'Warning'],
  [{level: 'error'}, ['console-error-level'], 'Error'],
  [{level: 'info', source: 'deprecation'}, ['console-info-level', 'console-warning-level'], null],
  [{level: 'info', type: 'startGroup'}, ['console-group-title', 'console-info-level'], null],
])('%o looks like %o', (options, classes, icon) => {
  const row = show({text: 'said', ...options});
  expect(classesOf(row)).toEqual(classes);
  expect(find(row, '.message-level-icon')?.ariaLabel ?? null).toBe(icon);
  // The role `log` goes along with the icon, and rows without one have no role.
  expect([row.element().ariaLabel, row.element().role]).toEqual(['said', icon ? 'log' : null]);
  expect(getMessageForElement(row.element())).toBe(row);
});

it('counts repeats', () => {
  const row = show({text: 'x', level: 'verbose'});
  const bubble = () => find(row, 'dt-small-bubble');
  expect(bubble()).toBeNull();
  // A row counts itself, so two repeats make 3.
  row.incrementRepeatCount();
  row.incrementRepeatCount();
  row.updateMessageElement();
  expect([bubble()?.textContent, bubble()?.ariaLabel]).toEqual(['3', 'Repeated 3 times']);
  expect(bubble()?.nextElementSibling).toBe(row.contentElement());
  // Puts the count back to 1, at which the bubble disappears. The next repeat therefore shows 2
  // and not 4.
  row.resetIncrementRepeatCount();
  expect(bubble()).toBeNull();
  row.incrementRepeatCount();
  expect(bubble()?.textContent).toBe('2');
});

it('shows when it was, if wanted', () => {
  // Made from local date parts, where month 0 is January, so the expected text does not depend on
  // the time zone of the machine.
  const timestamp = new Date(2026, 0, 2, 3, 4, 5, 6).getTime();
  const row = show({text: 'x', level: 'error', timestamp});
  expect(find(row, '.console-timestamp')).toBeNull();
  moduleSetting('console-timestamps-enabled').set(true);
  // The test changes the setting first and then asks the row to read it again.
  row.updateTimestamp();
  const element = row.contentElement().firstElementChild as HTMLElement;
  expect([element.textContent, element.title]).toEqual(['03:04:05.006 ', '2026-01-02 03:04:05.006']);
  moduleSetting('console-timestamps-enabled').set(false);
  row.updateTimestamp();
  expect(find(row, '.console-timestamp')).toBeNull();
});

describe('a stack', () => {
  it('opens and closes by keyboard; inside it the arrows move from link to link', async () => {
    const row = show({text: 'x', level: 'error', stackTrace: stackTrace(1, 2)});
    row.element().focus();
    // When the focus is inside a nested shadow root, `root.activeElement` gives its host, so one
    // more step leads to the focused element itself.
    const focused = () => (root.activeElement as HTMLElement).shadowRoot?.activeElement ?? root.activeElement;
    const press = async (key: string) => {
      await userEvent.keyboard(`{${key}}`);
      return [isTraceShown(row), focused() === row.element() ? 'row' : focused()?.textContent];
    };
    // The first press opens the stack and leaves the focus on the row, and the second enters the
    // links.
    expect(await press('ArrowRight')).toEqual([true, 'row']);
    expect(await press('ArrowRight')).toEqual([true, expect.stringMatching(/app.js:2/)]);
    // The first ArrowDown still ends on a link that reads `app.js:2`, the second on `app.js:3`.
    expect(await press('ArrowDown')).toEqual([true, expect.stringMatching(/app.js:2/)]);
    expect(await press('ArrowDown')).toEqual([true, expect.stringMatching(/app.js:3/)]);
    // From a link ArrowLeft goes back to the row with the stack still open, and a second press
    // closes it.
    expect(await press('ArrowLeft')).toEqual([true, 'row']);
    expect(await press('ArrowLeft')).toEqual([false, 'row']);
    // The stack is closed by now, so its last link, `app.js:3`, must not receive the focus.
    row.focusLastChildOrSelf();
    expect(focused()?.textContent).toMatch(/app.js:2/);
  });

  it('opens with a click, unless text is being selected', () => {
    const row = show({text: 'some text', level: 'warning', stackTrace: stackTrace(1)});
    // The selection has to exist before the click, because the click handler asks for it and then
    // leaves the stack alone.
    document.getSelection()!.selectAllChildren(find(row, '.console-message-text')!);
    clickableLineOf(row).click();
    expect(isTraceShown(row)).toBe(false);
    const button = find(row, '[role="button"][aria-label="Stack trace"]')!;
    expect([button.ariaExpanded, row.element().ariaLabel]).toEqual(['false', 'some text Stack table collapsed']);
    document.getSelection()!.removeAllRanges();
    // The same click as before, now without a selection, opens the stack.
    clickableLineOf(row).click();
    expect(isTraceShown(row)).toBe(true);
    // Compares just the end, as the text of the message element may hold more than the message.
    expect(find(row, '.console-message-stack-trace-wrapper')!.ariaLabel).toMatch(/some text Stack table expanded$/);
    expect([button.ariaExpanded, row.element().ariaLabel]).toEqual(['true', 'some text Stack table expanded']);
  });

  it('is there for errors, and open at once where the app asked for it', () => {
    const trace = stackTrace(1);
    // At the default level `info` a stack trace alone does not make the row expandable.
    expect(find(show({text: 'x', stackTrace: trace}), '.console-message-stack-trace-toggle')).toBeNull();
    // The setting `console-trace-expand` is on in `beforeEach`, which is why this stack is open
    // without a click.
    expect(isTraceShown(show({text: 'x', type: 'trace', parameters: ['x'], stackTrace: trace}))).toBe(true);
  });
});

it('highlights what is searched for, also once more text has come', async () => {
  const row = await log(['"one two one"', 'new Error("one")']);
  row.setSearchRegex(/one/g);
  // Two matches lie in the string and one in the message of the error.
  expect(row.searchCount()).toBe(3);
  await expect.poll(() => find(row, '.formatted-stack-frame, .formatted-builtin-stack-frame')).not.toBeNull();
  // The stack frames have replaced part of the row by now. The third match must belong to an
  // element that is still in the document, so the highlights were made again.
  expect([row.searchCount(), row.searchHighlightNode(2)?.isConnected]).toEqual([3, true]);
  const text = textOf(row);
  // This expression matches the empty string. It must neither produce highlights nor change the
  // text.
  row.setSearchRegex(/x*/g);
  expect([row.searchCount(), textOf(row)]).toEqual([0, text]);
});

it('is found by its text, its place and its stack, without being built', async () => {
  const row = await log(['"total: %s"', '({price: 3})', '"left"'], {
    level: 'error',
    url: 'https://a.test/cart.ts',
    line: 6,
    stackTrace: stackTrace(41),
  });
  // Shares the message with the first row, but nobody asks it for its element.
  const unbuilt = new ConsoleViewMessage(row.message, row.requestResolver, row.issueResolver, () => {});
  const filters = ['TOTAL: Object left', 'cart.ts:7', 'f41', 'nothing'];
  expect(filters.map(text => unbuilt.matchesFilterText(text))).toEqual([true, true, true, false]);
  // The place does not stand at the start of what is searched, so `^cart` finds nothing although
  // `cart.ts:7` did.
  expect([/^total/i, /^cart/].map(regex => unbuilt.matchesFilterRegex(regex))).toEqual([true, false]);
  unbuilt.setSearchRegex(/nothing/g);
  // Shows that filtering and searching above did not build the row.
  expect(unbuilt.getContentElement()).toBeNull();
});

it('leads to the request that it is about', () => {
  const request = NetworkRequest.create('r', 'https://a.test/cart', '', null, '', null);
  request.requestMethod = 'POST';
  // Ties any message to this request without filling the network log.
  const requestForMessage = vi.spyOn(NetworkLog, 'requestForConsoleMessage').mockReturnValue(request);
  const about = {source: 'network', text: 'POST https://a.test/cart is slow, see https://b.test'} as const;
  request.failed = true;
  // A failed request is described by its failure. Once `failed` is false again, the status code
  // and its text take that place.
  request.localizedFailDescription = 'net::ERR_TIMED_OUT';
  expect(textOf(show({...about, level: 'error'}))).toBe('POST https://a.test/cart net::ERR_TIMED_OUT');
  request.failed = false;
  request.statusCode = 404;
  expect(textOf(show({...about, level: 'error'}))).toBe('POST https://a.test/cart 404 (Not Found)');
  const links = [...show(about).element().querySelectorAll('.console-message-text .rorezuvu-link')];
  // At `info` level the original text stays, and its first link leads to the request. The second
  // address has nothing to reveal.
  expect(links.map(link => Linkifier.linkInfo(link)?.revealable)).toEqual([request, null]);
  // Without a request an error falls back to its own text.
  requestForMessage.mockReturnValue(null);
  expect(textOf(show({...about, level: 'error'}))).toBe(about.text);
  requestForMessage.mockRestore();
});

it('is explained where explanations are offered', async () => {
  const explained = vi.fn(() => true);
  // No action is registered yet, so even an error offers no button.
  expect(find(show({text: 'x', level: 'error'}), '.hover-button')).toBeNull();
  registerActionExtension({
    actionId: 'explain.console-message.hover',
    loadActionDelegate: async () => ({handleAction: explained}),
  });
  // The registry is created again so that it takes in the action registered just before.
  ActionRegistry.instance({forceNew: true});
  // At `info` level there is no button even with the action in place.
  expect(find(show({text: 'x'}), '.hover-button')).toBeNull();
  const row = show({text: 'x', level: 'warning'});
  expect(find(row, '.hover-button')!.textContent).toBe('Understand this warning');
  find(row, '.hover-button')!.click();
  await expect.poll(() => explained.mock.calls.length).toBe(1);
  // The action gets no row as an argument here. It can learn from the context which row was meant.
  expect(Context.instance().flavor(CurrentConsoleRow)).toBe(row);

  const insights = [
    document.createElement('rorezuvu-console-insight'),
    document.createElement('rorezuvu-console-insight'),
  ];
  // The second insight replaces the first, which must leave the document, while the row keeps one
  // `has-insight` class.
  for (const insight of insights) {
    row.setInsight(insight);
  }
  expect([insights[0].isConnected, classesOf(row)]).toEqual([false, ['console-warning-level', 'has-insight']]);
  // The insight asks to be closed by an event, and the row then removes both the element and the
  // class.
  insights[1].dispatchEvent(new Event('close'));
  expect([insights[1].isConnected, classesOf(row)]).toEqual([false, ['console-warning-level']]);
  ActionRegistry.reset();
});

it('similar messages have one key', () => {
  // Quoted words, addresses and numbers are replaced by placeholders. The 1 and 22 in the paths
  // vanish with their addresses, but `events` instead of `event` is ordinary text and gives
  // another key.
  const keyOf = (text: string) => show({text, source: 'network', level: 'warning'}).groupKey();
  const key = keyOf("'click' event at https://a.test/1 took 20ms");
  expect(keyOf("'scroll' event at https://b.test/22 took 7ms")).toBe(key);
  expect(keyOf("'scroll' events at https://b.test/22 took 7ms")).not.toBe(key);
  expect(key).toMatch(/<some> event at <URL> took <N>ms$/);
});

describe('a group', () => {
  // Stands apart from `show` because a group also takes the callback for folding. The message gets
  // no runtime model.
  const group = (type: string): ConsoleGroupViewMessage => {
    const message = new ConsoleMessage(null, 'console-api', 'info', 'title', {type});
    const row = new ConsoleGroupViewMessage(message, new RequestResolver(), new IssueResolver(), onToggle, onResize);
    root.append(row.element());
    return row;
  };

  it('folds by click and by keyboard, with all that is in it', async () => {
    const outer = group('startGroupCollapsed');
    const inner = group('startGroup');
    inner.setConsoleGroup(outer);
    // The inner group is open itself, but counts as hidden through the closed group around it.
    expect([outer.messagesHidden(), inner.messagesHidden()]).toEqual([true, true]);
    outer.element().click();
    // One click opens the outer group, shows what is in the inner one too, and reports a single
    // toggle.
    expect([inner.messagesHidden(), onToggle.mock.calls.length]).toEqual([false, 1]);
    outer.element().focus();
    // The group is open already, and ArrowRight must leave it so instead of toggling it.
    await userEvent.keyboard('{ArrowRight}');
    expect(outer.collapsed()).toBe(false);
    await userEvent.keyboard('{ArrowLeft}');
    expect(outer.collapsed()).toBe(true);
  });

  it('has one end', () => {
    const row = group('startGroup');
    const end = show({type: 'endGroup'});
    // A message of another type is refused and not stored, so the valid end can still be set
    // afterwards.
    expect(() => row.setGroupEnd(show({}))).toThrow('Invalid console message as group end');
    row.setGroupEnd(end);
    expect(() => row.setGroupEnd(end)).toThrow('Console group already has an end');
  });

  it('keeps its icon when it is counted and drawn anew', () => {
    const row = group('startGroup');
    // Names the element that holds the icon, which moves between the row and the bubble with the
    // count.
    const parentOfIcon = () => find(row, '.expand-group-icon')?.parentElement?.localName;
    expect(parentOfIcon()).toBe('div');
    row.setRepeatCount(5);
    // A second count and an update follow, because each could lose the icon while the bubble is
    // renewed.
    row.setRepeatCount(6);
    row.updateMessageElement();
    expect([parentOfIcon(), find(row, 'dt-small-bubble')?.textContent]).toEqual(['dt-small-bubble', '6']);
    // At 1 the bubble goes, and the icon has to move out of it first or it would go too.
    row.setRepeatCount(1);
    expect(parentOfIcon()).toBe('div');
  });
});

it('a command is highlighted, its result marked', async () => {
  // The undefined level makes `show` use its default, `info`. The text contains a control
  // character right after the name.
  const command = show({level: undefined, text: 'let a\u0001 = 1', type: 'command', rowClass: ConsoleCommand});
  command.setSearchRegex(/a/g);
  await expect.poll(() => find(command, '.token-keyword')?.textContent).toBe('let');
  // The content element leads back to its row as well, not just the outer element.
  expect([command.searchCount(), getMessageForElement(command.contentElement())]).toEqual([1, command]);
  const icons = (level: MessageLevel) =>
    [...show({text: 'x', level, type: 'result', rowClass: ConsoleCommandResult}).contentElement().children]
      .map(({className}) => className)
      .slice(0, -1);
  expect([icons('info'), icons('error')]).toEqual([['command-result-icon'], ['message-level-icon']]);
});

describe('a table', () => {
  const cellsOf = (row: ConsoleViewMessage): string[][] => {
    // The table lives in a shadow root. If there is none, as for an empty array, the result is an
    // empty list.
    const lines = find(row, '.console-message-formatted-table > span')?.shadowRoot?.querySelectorAll('tr') ?? [];
    const texts = [...lines].map(line => [...line.querySelectorAll('th, td')].map(cell => cell.textContent).join('|'));
    // Cuts the last cell from each line and drops lines without any text. Cell texts must not
    // contain `|`, which serves as the separator here.
    return texts.map(text => text.split('|').slice(0, -1)).filter(cells => cells.some(Boolean));
  };

  /** Only `console.table` sends previews of the rows. */
  const logTable = async (expression: string): Promise<ConsoleViewMessage> => {
    const {preview, objectId} = await engine.value(expression);
    // Evaluates each nested object by itself and adds its preview to the outer one. The expression
    // runs several times, so it must give the same value each time.
    for (const property of preview!.properties.filter(({type}) => type === 'object')) {
      property.valuePreview = (await engine.value(`(${expression})[${JSON.stringify(property.name)}]`)).preview;
    }
    const parameter = {type: 'object', objectId, preview} as Protocol.Runtime.RemoteObject;
    return show({parameters: [parameter], type: 'table', rowClass: ConsoleTableMessageView});
  };

  // The columns are the union of the properties of the rows, and a missing one leaves an empty
  // cell. A getter is shown as `(...)` without being called, and a plain value such as 3 goes to
  // the column `Value`.
  it.each([
    [
      '[{id: 1, name: "a"}, {id: 2, get x() { return 7 }}, 3]',
      [
        ['(index)', 'id', 'name', 'x', 'Value'],
        ['0', '1', "'a'", '', ''],
        ['1', '2', '', '(...)', ''],
        ['2', '', '', '', '3'],
      ],
    ],
    [
      '({a: "", b: null})',
      [
        ['(index)', 'Value'],
        ['a', "''"],
        ['b', 'null'],
      ],
    ],
    ['[]', []],
  ])('of %s', async (expression, cells) => {
    expect(cellsOf(await logTable(expression))).toEqual(cells);
  });

  it('is saved line by line', async () => {
    const row = await logTable('[{id: 1, name: "a"}, {name: "b"}]');
    // Cells are separated by tabs. The second row has no `id`, which leaves two tabs next to each
    // other.
    expect(row.toExportString().split('\n')).toEqual(['(index)\tid\tname', "0\t1\t'a'", "1\t\t'b'"]);
  });

  it.each([
    ['apple', 1],
    ['price', 1],
    ['pear', 0],
  ])('that was never shown is found by the filter and the search: %s', async (word, count) => {
    const {message} = await logTable('[{name: "apple", price: 3}]');
    // A new row for the same message, which is not put into the document. `apple` is found in a
    // cell and `price` in a column title, once each.
    const row = new ConsoleTableMessageView(message, new RequestResolver(), new IssueResolver(), onResize);
    expect(row.matchesFilterText(word)).toBe(count > 0);
    row.setSearchRegex(new RegExp(word, 'gi'));
    expect(row.searchCount()).toBe(count);
  });

  it('has at most 20 columns', async () => {
    // Five rows with five different keys each make 25 possible columns, from `k00` to `k44`.
    const rows = Array.from({length: 5}, (_, row) => Array.from({length: 5}, (_, i) => `k${row}${i}: ${i}`));
    const [titles, ...lines] = cellsOf(await logTable(`[${rows.map(cells => `{${cells}}`)}]`));
    // The title of the index column and 20 keys make 21, and the twentieth key is `k34`. The fifth
    // row has none of these keys but is still listed.
    expect([titles.length, titles.at(-1), lines.length]).toEqual([21, 'k34', 5]);
  });

  it('calls a getter when asked', async () => {
    const object = await engine.value('[{get x() { return "got" }}]');
    const getter = {name: 'x', type: 'accessor'} as const;
    const cell = new ParameterFormatter(
      new RowContext(show({}).message, onResize, onResize),
    ).renderPropertyPreviewOrAccessor(object, getter, [{name: '0', type: 'object'}, getter]);
    cell.querySelector('span')!.click();
    await expect.poll(() => cell.textContent).toBe("'got'");
  });
});
