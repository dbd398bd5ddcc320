/*
 * Checks the jslog text in both directions, from the builders to text and from text to the parsed
 * config, and then the check of contexts. The first two run as tables of cases without any page;
 * the last replaces the runtime's query parameter and the console.
 */
import {describe, expect, it, vi} from 'vitest';
import {action, item, link, menu, toggle} from './jslog.ts';
import {type LoggingConfig, parseJslog} from './LoggingConfig.ts';

describe('builders write', () => {
  // The cases with Item set the two ways to a context apart: a number given to the builder
  // function is ignored, while context(0) is written.
  it.each([
    [
      toggle().track({click: true}).context('network-log.preserve-log'),
      'Toggle; track: click; context: network-log.preserve-log',
    ],
    [
      menu().parent('mapped').track({resize: true, keydown: 'ArrowUp|ArrowDown'}),
      'Menu; parent: mapped; track: resize, keydown: ArrowUp|ArrowDown',
    ],
    [link('feedback').track({click: true, keydown: 'Enter'}), 'Link; context: feedback; track: click, keydown: Enter'],
    [item(5), 'Item'],
    [item(' ').context(''), 'Item'],
    [item().context(0), 'Item; context: 0'],
  ])('%s', (jslog, text) => {
    expect(`${jslog}`).toBe(text);
  });
});

describe('the parser reads', () => {
  // Of two contexts the first counts, spaces are taken out even within one, and an empty one
  // leaves the key out.
  it.each<[string, LoggingConfig]>([
    [
      'TreeItem;context: foo ;track:click,keydown:Enter|Escape',
      {ve: 1, context: 'foo', track: {click: true, keydown: 'Enter|Escape'}},
    ],
    ['Action; context: a; context: b', {ve: 29, context: 'a'}],
    ['Item; context: ', {ve: 46}],
    ['Action; parent: mapped; track: keydown', {ve: 29, parent: 'mapped', track: {keydown: true}}],
    ['Item; context: two words', {ve: 46, context: 'twowords'}],
  ])('%s', (jslog, config) => {
    expect(parseJslog(jslog)).toEqual(config);
  });

  // The name toString guards against a lookup that finds what objects inherit.
  it.each(['Nothing; context: a', 'toString'])('no unknown kind: %s', jslog => {
    expect(() => parseJslog(jslog)).toThrow(`Unkown VE: ${jslog}`);
  });
});

it('tells once of a context that no source names', async () => {
  const {Runtime} = await import('#core/root/Runtime.ts');
  vi.spyOn(Runtime, 'queryParam').mockReturnValue('true');
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  // Joined at run time, so that the source does not contain the whole context.
  const unknown = ['from', 'an', 'app'].join('-');
  action(unknown);
  action(unknown);
  action('feedback');
  // The check loads its list of contexts asynchronously, so the error comes after the calls.
  await vi.waitFor(() => expect(error).toHaveBeenCalled());
  expect(error.mock.calls.map(([text]) => text.split('\n')[0])).toEqual([
    expect.stringContaining(`Unknown VE context: ${unknown}`),
  ]);
  vi.restoreAllMocks();
});
