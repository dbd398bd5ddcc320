/*
 * Tests the listing of changes at two levels. The rows are first compared as compact strings,
 * without any rendering; then a real element is put on the page, and its cells are read after
 * highlighting has finished.
 */
import {beforeEach, expect, it} from 'vitest';
import {lineDiff} from '#models/text_utils/TextDiff.ts';
import {setUpPage} from '#testing/page.ts';
import {buildDiffRows, DiffView} from './DiffView.ts';

beforeEach(() => {
  setUpPage();
  document.body.replaceChildren();
});

const numbers = (from: number, to: number) => Array.from({length: to - from + 1}, (_, index) => `${from + index}`);

/** Each row as its mark and its text, the changed parts of replaced lines in brackets. */
function rowsOf(original: string[], current: string[]): string[] {
  const marks = {equal: ' ', addition: '+', deletion: '-', spacer: '…'};
  // A row with a single token gets no brackets even if that token has a class, as in lines that
  // are added or deleted whole.
  return buildDiffRows(lineDiff(original, current)).rows.map(
    ({type, tokens}) =>
      marks[type] + tokens.map(({text, className}) => (className && tokens.length > 1 ? `[${text}]` : text)).join(''),
  );
}

// Between two changes, 3 + 4 = 7 unchanged lines are the longest stretch shown whole; of 9 lines,
// 9 - 7 = 2 are replaced by the note.
it.each<[string, string[], string[], string[]]>([
  ['nothing of equal texts', ['a', 'b'], ['a', 'b'], []],
  [
    'the lines around a change',
    numbers(1, 20),
    numbers(1, 20).with(9, 'x'),
    [' 6', ' 7', ' 8', ' 9', '-10', '+x', ' 11', ' 12', ' 13'],
  ],
  [
    'a short stretch between changes whole',
    ['a', ...numbers(1, 7), 'b'],
    numbers(1, 7),
    ['-a', ...numbers(1, 7).map(line => ` ${line}`), '-b'],
  ],
  [
    'how many lines of a longer one are missing',
    ['a', ...numbers(1, 9), 'b'],
    numbers(1, 9),
    ['-a', ' 1', ' 2', ' 3', '…( … Skipping 2 matching lines … )', ' 6', ' 7', ' 8', ' 9', '-b'],
  ],
  [
    'the changed words of replaced lines',
    ['let a = 1;', 'f();'],
    ['let abc = 1;', 'g();'],
    ['-let a = 1;', '-[f]();', '+let a[bc] = 1;', '+[g]();'],
  ],
])('lists %s', (_name, original, current, expected) => {
  expect(rowsOf(original, current)).toEqual(expected);
});

it('shows numbers, marks and highlighted code, and only the latest data', async () => {
  const view = new DiffView({diff: lineDiff(['a'], ['b']), mimeType: 'text/x-scala'});
  document.body.append(view);
  const first = view.loaded;
  // Set while the first data is still loading. Both promises are awaited below, so that a late
  // rendering of the first data would show up in the cells.
  view.data = {diff: lineDiff(['var a;', 'f()', 'g()'], ['f()', 'var b;']), mimeType: 'text/javascript'};
  await Promise.all([first, view.loaded]);
  const cells = [...view.shadowRoot!.querySelectorAll<HTMLElement>('.diff-listing > div')];
  // Four cells per row: original number, current number, marker, and content with its hidden
  // label.
  expect(cells.map(cell => cell.textContent)).toEqual([
    ...['1', '', '-', 'Deletion:var a;'],
    ...['2', '1', '', 'f()'],
    ...['3', '', '-', 'Deletion:g()'],
    ...['', '2', '+', 'Addition:var b;'],
  ]);
  const content = cells.filter(cell => cell.matches('.diff-line-content'));
  // The attribute holds the number in the current text, so it is empty for deleted lines.
  expect(content.map(cell => cell.dataset['lineNumber'])).toEqual(['', '1', '', '2']);
  expect(content[0].querySelector('.inner-diff .token-keyword')?.textContent).toBe('var');
});
