/*
 * Checks how messages are split into typed tokens, and that the splitting stays fast on long,
 * repetitive input. A small helper writes tokens in brackets, which makes the expected results
 * readable as text.
 */
import {expect, it} from 'vitest';
import {tokenizeMessageText} from './messageTokens.ts';

/** Returns the text with the typed tokens in brackets. */
const run = (text: string): string =>
  tokenizeMessageText(text)
    .map(({text, type}) => (type ? `[${type} ${text}]` : text))
    .join('');

// In "data:,x" just two characters follow the scheme, below the minimum of three, so it stays
// plain text.
it.each([
  ['see https://a.test/b?c=d#e.', 'see [url https://a.test/b?c=d#e].'],
  ['(www.a.test/x), http://b.test!', '([url www.a.test/x]), [url http://b.test]!'],
  ['"https://a.test" \'blob:https://a.test/1\'', '"[url https://a.test]" \'[url blob:https://a.test/1]\''],
  ['at f (file:///src/app.ts:12:5)', 'at f ([url file:///src/app.ts:12:5])'],
  ['1http://a.test ab://cde x-y.z+1://host', '1[url http://a.test] ab://cde [url x-y.z+1://host]'],
  ['data:,x data:text/plain,hi', 'data:,x [url data:text/plain,hi]'],
  ['in /src/a-b/app.ts:12 and ./x:1:2 at 12:30', 'in [url /src/a-b/app.ts:12] and .[url /x:1]:2 at 12:30'],
  ["'click' event took 150ms", "[event 'click' event] [time took 150ms]"],
  ['removed in M67 (suggested: "new-password")', 'removed in[milestone  M67] [autofill (suggested: "new-password")]'],
  ['冬季 https://店.test/冬季。', '冬季 [url https://店.test/冬季。]'],
  ['', ''],
])('%s', (text, expected) => {
  expect(run(text)).toBe(expected);
});

// Each piece is the start of some pattern, or nearly a match, repeated so that a search that
// backtracks or rescans would become slow.
it.each(['a', '/', '/a', 'a:', "'", 'data:', 'www.', 'x://', '://', ':1', 'http://a..', '(suggested: "'])(
  'takes time in proportion to a text of "%s"',
  piece => {
    const measure = (length: number): number => {
      const text = piece.repeat(length / piece.length);
      const start = performance.now();
      tokenizeMessageText(text);
      return performance.now() - start;
    };
    // A first, smaller run whose result is dropped lets the engine warm up.
    measure(100_000);
    // An algorithm with quadratic time would take minutes here.
    expect(measure(1_000_000)).toBeLessThan(2000);
  },
);
