/*
 * Checks the accessibility model in two ways: against real pages, whose trees the browser builds,
 * and against a scripted protocol peer that can refuse a request and count what was sent. The page
 * tests load nodes through the model and compare their roles and names with the markup, also while
 * an element is hidden and shown again. Settings and model registration are renewed before each
 * test.
 */
import {beforeEach, expect, test} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {nodeOf} from '#testing/domNodes.ts';
import {ProtocolFailure, ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {AccessibilityModel} from './AccessibilityModel.ts';

beforeEach(() => {
  createSettings();
  registerModels();
});

test('loads the path from a DOM node to the root, and children on request', async () => {
  const {target} = await attachToPage({'index.html': '<nav><button id="a">Go</button><a href="#">Away</a></nav>'});
  const model = target.model(AccessibilityModel)!;
  const node = await nodeOf(target, 'a');
  const chain = (await model.requestAndLoadSubTreeToNode(node))!;
  // Ignored nodes are part of the chain as well, so they are filtered out before comparing roles.
  expect(chain.filter(each => !each.ignored()).map(each => each.role()?.value)).toEqual([
    'button',
    'navigation',
    'RootWebArea',
  ]);
  expect(chain[0].getFrameId()).toBe(node.frameId());
  expect(await chain[0].deferredDOMNode()?.resolvePromise()).toBe(node);
  // Only the button has been loaded below the navigation so far, so one of two children is missing
  // and this call has to ask the browser.
  expect((await model.requestAXChildren(chain[1].id())).map(child => child.name()?.value)).toEqual(['Go', 'Away']);
  await expect(model.requestAXChildren('none')).rejects.toThrow('Cannot request children before parent');
});

test('knows which loaded nodes are hidden or shown, although the browser only reports a node around them', async () => {
  const {target, page} = await attachToPage({
    'index.html': '<nav><section id="a" aria-label="A"><p aria-label="P"><a href="#">Away</a></p></section></nav>',
  });
  const model = target.model(AccessibilityModel)!;
  const root = (await model.requestRootNode())!.id();
  // Walks depth first and gives roles in tree order. An ignored node adds no role of its own, but
  // its children are still visited.
  const shown = async (id: string): Promise<string[]> => {
    const node = model.axNodeForId(id)!;
    const below = await Promise.all((await model.requestAXChildren(id)).map(child => shown(child.id())));
    return [...(node.ignored() ? [] : [String(node.role()?.value)]), ...below.flat()];
  };
  const all = await shown(root);
  expect(all).toEqual(['RootWebArea', 'navigation', 'region', 'paragraph', 'link', 'StaticText', 'InlineTextBox']);
  for (const isHidden of [true, false, true, false]) {
    // Listens before the change is made, as the event could otherwise pass unnoticed.
    const updated = model.once('TreeUpdated');
    await page.evaluate(`a.ariaHidden = ${isHidden}`);
    await updated;
    // The tree asks again for each update, also while answers are on their way.
    const seen = isHidden ? all.slice(0, 2) : all;
    expect(await Promise.all([shown(root), shown(root)])).toEqual([seen, seen]);
  }
});

test('callers share a request for children, and a refused one is repeated only for a new document', async () => {
  const peer = new ProtocolPeer().on('Accessibility.getChildAXNodes', () => {
    throw new ProtocolFailure('Busy');
  });
  const model = createTarget({peer}).target.model(AccessibilityModel)!;
  // The repeated child id must count once, or the last list of ids would be '2', '2'.
  peer.emit('Accessibility.loadComplete', {root: {nodeId: '1', ignored: false, childIds: ['2', '2']}});
  await Promise.all([model.requestAXChildren('1'), model.requestAXChildren('1')]);
  peer.on('Accessibility.getChildAXNodes', {nodes: [{nodeId: '2', parentId: '1', ignored: false}]});
  // The peer would answer now, but the refused request is still remembered, so nothing is sent.
  expect(await model.requestAXChildren('1')).toEqual([]);
  peer.emit('DOM.documentUpdated');
  expect((await model.requestAXChildren('1')).map(child => child.id())).toEqual(['2']);
  expect(peer.sent('Accessibility.getChildAXNodes')).toHaveLength(2);
});
