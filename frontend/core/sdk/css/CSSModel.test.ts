/*
 * Tests how the model follows the sheets of a page, forces states, waits for loading and replaces
 * text. The first three tests attach to pages that run scripts and lay out elements, so their
 * results arrive late and are polled or awaited. The refused replacement needs a failure on
 * demand, so it uses a peer whose events and replies the test sets itself. The last test calls a
 * static function and needs no target.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {ResourceTreeModel} from '#core/sdk/ids.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {nodeOf} from '#testing/domNodes.ts';
import {ProtocolFailure} from '#testing/ProtocolPeer.ts';
import {attach, attachToPage, openSite} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {CSSModel} from './CSSModel.ts';

beforeEach(() => {
  createSettings();
  registerModels();
});

test('finds the sheet at a position of the document, and knows only the sheets of the current one', async () => {
  const {target, page} = await attachToPage({
    'index.html': '<style>a {}</style><style>\nb {}</style>',
    'next.html': '<style>i {}</style>',
  });
  const model = target.model(CSSModel)!;
  // Reads the list of sheets anew at each poll, so it also sees those that appear after a
  // navigation.
  const texts = () => Promise.all(model.allStyleSheets().map(({id}) => model.getStyleSheetText(id)));
  await expect.poll(texts).toEqual(['a {}', '\nb {}']);
  const [first, second] = model.allStyleSheets();
  const url = first.resourceURL();
  const sheetsAt = ([line, column]: number[]) =>
    model.createRawLocationsByURL(url, line, column).map(({styleSheetId}) => styleSheetId);
  expect(
    [
      [0, 6],
      [0, 11],
      [0, 12],
      [1, 0],
    ].map(sheetsAt),
  ).toEqual([[], [first.id], [], [second.id]]);

  await target.model(ResourceTreeModel)!.navigate(`${page.origin}/next.html` as never);
  await expect.poll(texts).toEqual(['i {}']);
  // Going back must bring the sheets of the first document back and drop that of the second.
  await page.evaluate('history.back()');
  await expect.poll(texts).toEqual(['a {}', '\nb {}']);
});

test('forces states, and reports the nodes that get a tracked value', async () => {
  const {target, page} = await attachToPage({'index.html': '<style>p:hover { display: grid }</style><p id="a">'});
  const model = target.model(CSSModel)!;
  const node = await nodeOf(target, 'a');
  const tracker = model.createCSSPropertyTracker([{name: 'display', value: 'grid'}]);
  const updates: unknown[] = [];
  tracker.addEventListener('TrackedCSSPropertiesUpdated', ({data}) => updates.push(...data.map(each => each?.id)));
  tracker.start();
  // The second call returns false because the state is already forced.
  expect([true, true].map(enable => model.forcePseudoState(node, 'hover', enable))).toEqual([true, false]);
  expect(await model.getLayoutPropertiesFromComputedStyle(node.id)).toMatchObject({isGrid: true, isFlex: false});
  await vi.waitFor(() => expect(updates).toEqual([node.id]));
  model.forcePseudoState(node, 'hover', false);
  // The node is reported a second time when it loses the tracked value, not only when it gains it.
  await vi.waitFor(() => expect(updates).toEqual([node.id, node.id]));
  expect([node.marker('pseudo-state-marker'), await page.evaluate('getComputedStyle(a).display')]).toEqual([
    null,
    'block',
  ]);
});

test('a request for styles waits until the page has loaded its sheets', async () => {
  const page = await openSite({'index.html': '<p id="a">'});
  // The page fetches its document again before it enables the domain. The test delays that request.
  await page.send('Fetch.enable');
  const target = attach(page.address, Type.FRAME);
  const model = target.model(CSSModel)!;
  const node = await nodeOf(target, 'a');
  // Not awaited here, because the answers can't arrive until the delayed request goes on below.
  const asked = Promise.all([model.getInlineStyles(node.id), model.getPlatformFonts(node.id)]);
  await import('./CSSStyleDeclaration.ts');
  // Asking the agent directly skips the model's waiting, and the error proves that the domain is
  // still off at this point.
  const early = await model.agent.invoke_getMatchedStylesForNode({nodeId: node.id});
  expect(early.getError()).toMatch(/not enabled/);
  await page.send('Fetch.disable');
  const [styles, fonts] = await asked;
  // The paragraph has no text, so no fonts are used for it.
  expect([styles?.inlineStyle.type, fonts]).toEqual(['Inline', []]);
});

test('a refused replacement keeps the source map and is not announced', async () => {
  const {target, peer} = createTarget();
  const model = target.model(CSSModel)!;
  model.sourceMapManager().setEnabled(false);
  peer.emit('CSS.styleSheetAdded', {
    header: {styleSheetId: '1', sourceURL: 'a.css', hasSourceURL: true, sourceMapURL: 'a.map'},
  });
  peer.on('CSS.setStyleSheetText', () => {
    throw new ProtocolFailure('Read only');
  });
  const changed = vi.fn();
  model.addEventListener('StyleSheetChanged', changed);
  expect(await model.setStyleSheetText('1', 'a {}\n/*# sourceURL=old.css */', true)).toBe(
    'Error in CSS.setStyleSheetText',
  );
  // The model swaps the comment in the new text for one with the sheet's own URL, so `old.css`
  // becomes `a.css` before the text is sent.
  expect(peer.sent('CSS.setStyleSheetText')[0].text).toBe('a {}\n/*# sourceURL=a.css */');
  expect([
    model.styleSheetHeaderForId('1')?.sourceMapURL,
    changed.mock.calls,
    peer.sent('DOM.markUndoableState'),
  ]).toEqual(['a.map', [], []]);
});

// The comment goes only if it has a line of its own after other text; one line break then remains.
// At the very start, or behind a rule on the same line, it stays.
test.each([
  ['/*# sourceURL=a */\nb {}', '/*# sourceURL=a */\nb {}'],
  ['a {}\n /*@ sourceURL=a*/ \nb {}', 'a {}\nb {}'],
  ['a {}\nb {} /*# sourceURL=a */', 'a {}\nb {} /*# sourceURL=a */'],
])('%j without its sourceURL comment is %j', (text, trimmed) => {
  expect(CSSModel.trimSourceURL(text)).toBe(trimmed);
});
