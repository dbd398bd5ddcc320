/*
 * Checks which rows of a small fixed log pass the filter, by text, field, level and execution
 * context. The rows are stubs around real messages, and most filter texts go through the real
 * parser, so the syntax is covered together with the matching. Commands and results turn up in
 * nearly every expectation, because only the execution context can hide them.
 */
import {expect, it} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {
  ConsoleMessage,
  FrontendMessageType,
  type MessageLevel,
  type MessageSource,
} from '#core/sdk/runtime/ConsoleMessage.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {FilterParser} from '#models/text_utils/FilterParser.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import type {ConsoleViewMessage} from '../rows/ConsoleViewMessage.ts';
import {ConsoleFilter, FilterType} from './ConsoleFilter.ts';

interface Logged {
  level?: MessageLevel;
  source?: MessageSource;
  type?: string;
  url?: string;
  context?: string;
  group?: ConsoleViewMessage;
}

/**
 * Provides just the four methods that the filter calls, hence the cast. The text serves both as
 * the message and as what the row is matched against.
 */
function row(
  text: string,
  {level = 'info', source = 'console-api', group, ...details}: Logged = {},
  runtimeModel: RuntimeModel | null = null,
) {
  const message = new ConsoleMessage(runtimeModel, source, level, text, details);
  return {
    consoleMessage: () => message,
    consoleGroup: () => group ?? null,
    matchesFilterRegex: (regex: RegExp) => regex.test(text),
    matchesFilterText: (part: string) => text.includes(part),
  } as unknown as ConsoleViewMessage;
}

const cart = row('cart', {type: 'startGroup'});
/**
 * 'price 7' lies in 'lines', which lies in 'cart'. The group 'lines' is not in the list itself and
 * can be noticed only through its child.
 */
const rows = [
  cart,
  row('price 7', {group: row('lines', {group: cart})}),
  row('price 8', {url: 'https://Shop.example/cart.ts'}),
  row('GET /cart', {source: 'network', context: 'worker'}),
  row('trace', {level: 'verbose'}),
  row('typed', {type: FrontendMessageType.Command}),
  row('answer', {type: FrontendMessageType.Result, level: 'error'}),
];

function shown(filter: ConsoleFilter): string[] {
  return rows
    .filter(candidate => filter.shouldBeVisible(candidate))
    .map(({consoleMessage}) => consoleMessage().messageText);
}

// '/CART$/' shows 'price 7' because of its outer group. With '-price' the row itself fails, but
// the title 'lines' passes the negated filter and keeps it visible. A source must match as a
// whole, so 'net' finds nothing, while 'work' is enough for the context 'worker'. 'trace' is
// absent throughout, since verbose is off by default.
it.each([
  ['', ['cart', 'price 7', 'price 8', 'GET /cart']],
  ['price', ['price 7', 'price 8']],
  ['-price', ['cart', 'price 7', 'GET /cart']],
  ['/CART$/', ['cart', 'price 7', 'GET /cart']],
  ['-/cart$/', ['price 7', 'price 8']],
  ['price -8', ['price 7']],
  ['url:shop', ['price 8']],
  ['-url:shop', ['cart', 'price 7', 'GET /cart']],
  ['source:NETWORK', ['GET /cart']],
  ['source:net', []],
  ['context:work', ['GET /cart']],
  ['URL:shop', []],
])('"%s" shows %j, and always what was typed and answered', (text, expected) => {
  const filters = new FilterParser(Object.values(FilterType)).parse(text);
  expect(shown(new ConsoleFilter('', filters, null))).toEqual([...expected, 'typed', 'answer']);
});

it('a filter for a field without a text shows what has nothing there', () => {
  // No text is given at all, so the filter asks for an empty address, which 'price 8' does not
  // have.
  const filter = new ConsoleFilter('', [{key: FilterType.Url, negative: false}], null);
  expect(shown(filter)).not.toContain('price 8');
  // Negated, it asks for an address of some kind, and 'price 8' is the one row that has it.
  filter.parsedFilters = [{key: FilterType.Url, negative: true}];
  expect(shown(filter)).toEqual(['price 8', 'typed', 'answer']);
});

it('shows the levels of its mask', () => {
  expect(shown(new ConsoleFilter('', [], null, ConsoleFilter.singleLevelMask('verbose')))).toEqual([
    'trace',
    'typed',
    'answer',
  ]);
});

it('hides even commands of other execution contexts, and those of earlier pages', () => {
  createSettings();
  registerModels();
  const {target} = createTarget();
  const runtimeModel = target.model(RuntimeModel)!;
  const inContext = (id: number): ConsoleViewMessage => {
    // The message gets a runtime model here, because the filter compares the scope of ids as well
    // as the id.
    const command = row('typed', {type: FrontendMessageType.Command}, runtimeModel);
    command.consoleMessage().setExecutionContextId(id);
    return command;
  };
  const filter = new ConsoleFilter('', [], {id: 2, runtimeModel} as never);
  const commands = [inContext(1), inContext(2)];
  expect(commands.map(command => filter.shouldBeVisible(command))).toEqual([false, true]);
  // After clearing, the command of context 2 is hidden too, although its id still equals the
  // filter's.
  runtimeModel.executionContextsCleared();
  expect(commands.map(command => filter.shouldBeVisible(command))).toEqual([false, false]);
});
