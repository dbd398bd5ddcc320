/*
 * Checks the completions of filter words against one small set of keys and values, which the cases
 * share and only read.
 */
import {expect, it} from 'vitest';
import {FilterSuggestionBuilder} from './FilterSuggestionBuilder.ts';

const builder = new FilterSuggestionBuilder(['method', 'mime-type', 'a+b']);
// The second "GET" adds nothing and the empty value is dropped, which leaves `method` with three
// values.
for (const value of ['POST', 'GET', 'PUT', 'GET', '']) {
  builder.addItem('method', value);
}

it.each([
  ['', false, []],
  ['', true, ['method:', 'mime-type:', 'a+b:']],
  ['M', false, ['method:', 'mime-type:']],
  ['-mi', false, ['-mime-type:']],
  ['a+', false, ['a+b:']],
  ['method:', false, ['method:GET', 'method:POST', 'method:PUT']],
  ['-Method:p', false, ['-method:POST', '-method:PUT']],
  ['method:GET', false, []],
  ['unknown:', false, []],
])('completes "%s" (forced: %s)', async (word, force, expected) => {
  expect((await builder.completions('ignored ', word, force)).map(({text}) => text)).toEqual(expected);
});
