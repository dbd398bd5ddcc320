import {beforeEach, expect, test} from 'vitest';
import {Console} from '#core/common/events/Console.ts';
import {ServerTiming} from './ServerTiming.ts';

beforeEach(() => void Console.instance({forceNew: true}));

const parse = (value: string) =>
  ServerTiming.parseHeaders([{name: 'Server-Timing', value}])?.map(timing => Object.values(timing));
const warnings = () =>
  Console.instance()
    .messages()
    .map(({text}) => text.replace('ServerTiming: ', ''));

test('metrics are sorted by name, whatever their case', () => {
  expect(parse('db;dur=53, App;dur=47.2;desc="Main \\"app\\", fast"')).toEqual([
    ['App', 47.2, 'Main "app", fast'],
    ['db', 53, ''],
  ]);
  expect(warnings()).toEqual([]);
  expect(ServerTiming.parseHeaders([{name: 'x', value: 'db'}])).toBeNull();
});

test.each([
  ['cache;desc=hit;desc=miss', ['cache', null, 'hit'], ['Duplicate parameter "desc" ignored.']],
  ['total;dur', ['total', 0, ''], ['No value found for parameter "dur".']],
  ['total;dur=abc', ['total', 0, ''], ['Unable to parse "dur" value "abc".']],
  ['total;desc="open', ['total', null, ''], ['No value found for parameter "desc".']],
  ['total;size=1;;dur=2', ['total', 2, ''], ['Unrecognized parameter "size".']],
  [
    'metric=1',
    ['metric', null, ''],
    [
      'Deprecated syntax found. Please use: <name>;dur=<duration>;desc=<description>',
      'Extraneous trailing characters.',
    ],
  ],
])('%s', (header, metric, expectedWarnings) => {
  expect(parse(header)).toEqual([metric]);
  expect(warnings()).toEqual(expectedWarnings);
});
