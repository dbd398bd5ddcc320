import {expect, it} from 'vitest';
import {ConsoleMessage} from '#core/sdk/runtime/ConsoleMessage.ts';
import {IssueResolver} from '#models/issues_manager/IssueResolver.ts';
import {RequestResolver} from '#models/logs/RequestResolver.ts';
import {createEngine} from '#testing/engine.ts';
import {setUpPage} from '#testing/page.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {ConsoleViewMessage} from '../rows/ConsoleViewMessage.ts';
import {isWord, saysWord} from './saysWord.ts';

const CALLS = [
  ['"Cart updated"', '3', '({items: 3, title: "New shoes"})'],
  ['"%d of %s"', '7', '"ten"'],
  ['"\\x1b[31mred\\x1b[0mdish"'],
  ['1', '"a\\nb"', 'true', 'null', 'undefined', '5n', 'Symbol("mark")'],
  ['[1, , 3]', '({text: "a\\nb"})', '[[1], {}]'],
  ['"x"', 'new Map([["key", {deep: 1}]])', 'new Set(["one"])', 'new (class Shop { open = true })()'],
  ['"x"', 'function add(a) { return a }', 'new Error("boom")', '/pattern/g', 'new Date(0)', 'Promise.resolve(9)'],
  ['"x"', `({long: "${'start '.repeat(30)}middle${' end'.repeat(30)}"})`, 'Array.from({length: 200}, (_, i) => i)'],
];
const WORDS =
  'cart dat three 3 7 ten of d red reddish 31 nb b null true 5n mark empty object items title shoes deep key'
    .split(' ')
    .concat('one shop open add boom pattern 1970 9 fulfilled middle start end 199 200 99 x zzz'.split(' '));

it('what is told from the logged values alone is what the row says', async () => {
  setUpPage({'console-timestamps-enabled': false, 'console-trace-expand': false});
  const engine = createEngine();
  let toldCount = 0;
  for (const call of CALLS) {
    const parameters = await Promise.all(call.map(engine.value));
    const message = new ConsoleMessage(engine.model, 'console-api', 'info', '', {parameters});
    const row = new ConsoleViewMessage(message, new Linkifier(), new RequestResolver(), new IssueResolver(), () => {});
    // An expression that is no plain word is matched against the whole text.
    const says = (word: string) => row.matchesFilterRegex(new RegExp(`(?:${word})`, 'i'));
    const told = WORDS.filter(word => isWord(word) && saysWord(message, word) !== null);
    expect(told.map(word => [word, saysWord(message, word)])).toEqual(told.map(word => [word, says(word)]));
    toldCount += told.length;
  }
  expect(toldCount).toBeGreaterThan(80);
});
