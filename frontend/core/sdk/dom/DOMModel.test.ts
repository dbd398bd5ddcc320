/*
 * Exercises the mirrored DOM tree, its frames, its markers and the undo stack against two kinds of
 * targets. Tests that use attachToPage run a real page, change it by script or through the nodes,
 * and compare the mirror with what the page itself reports. Those that use createTarget talk to a
 * scripted peer instead, which records requests, so the number and order of messages can be
 * checked. The page's changes reach the model as events at some later time, so comparisons after a
 * page script poll until both sides agree.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {FrameManager} from '#core/sdk/page/FrameManager.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {nodeOf} from '#testing/domNodes.ts';
import {ProtocolFailure, ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {DOMModel} from './DOMModel.ts';
import {DOMModelUndoStack} from './DOMModelUndoStack.ts';
import type {DOMNode} from './DOMNode.ts';

beforeEach(() => {
  createSettings();
  registerModels();
  // These managers are shared instances, so they are made anew for each test; otherwise frames and
  // undo steps of an earlier test's targets would still be in them.
  FrameManager.instance({forceNew: true});
  DOMModelUndoStack.instance({forceNew: true});
});
afterEach(() => vi.restoreAllMocks());

/**
 * The random numbers come from a fixed seed, so each run makes the same choices: the first state
 * is 7 * 16807 = 117649, and random(12) then gives 1. Candidates come from the page's body and the
 * frame's body, without the frame element and the script, which must survive. A node is moved only
 * if the new parent isn't inside it, since insertBefore would throw. The page's own picture
 * function must list the same things in the same order as the one below, because their results are
 * compared directly.
 */
const CHANGING_PAGE = `<!doctype html><style>.on::before { content: "x" }</style><body><iframe srcdoc="<p>in</p>"></iframe><p>a</p><script>
  let seed = 7;
  const random = count => (seed = (seed * 16807) % 2147483647) % count;
  const pick = list => list[random(list.length)];
  const frame = document.querySelector('iframe');
  const below = node => [node, ...[...(node.shadowRoot ? [node.shadowRoot] : []), ...node.childNodes].flatMap(below)];
  function change() {
    const nodes = [document.body, frame.contentDocument.body].flatMap(below).filter(node => node !== frame && node.nodeName !== 'SCRIPT' && node.parentNode?.nodeName !== 'SCRIPT');
    const parent = pick(nodes.filter(node => node.append));
    const element = pick(nodes.filter(node => node.tagName));
    const movable = pick(nodes.filter(node => node.parentNode && node.nodeName !== 'BODY'));
    const put = node => parent.insertBefore(node, pick([...parent.childNodes, null]));
    const text = 't' + random(99);
    const insert = () => put(Object.assign(document.createElement('div'), {innerHTML: pick(['', text, '<span>a</span><!--b--><p>c</p>'])}));
    pick([
      insert, insert, insert,
      () => put(new Text(text)),
      () => movable && !below(movable).includes(parent) && put(movable),
      () => movable?.remove(),
      () => element.setAttribute(pick(['id', 'title']), text),
      () => element.removeAttribute(pick(['id', 'title'])),
      () => element.classList.toggle('on'),
      () => { element.style.order = random(9); },
      () => { (pick(nodes.filter(node => node.data)) ?? {}).data = text; },
      () => element.nodeName !== 'BODY' && !element.shadowRoot && element.attachShadow({mode: 'open'}).append(text),
    ])();
  }
  const picture = node => [node.nodeName, node.nodeValue ?? '', [...(node.attributes ?? [])].map(({name, value}) => name + value).sort(),
    [node.shadowRoot, node.contentDocument, ...node.childNodes].filter(Boolean).map(picture)];
</script>`;

function picture(node: DOMNode): unknown {
  const children = node.children() ?? [];
  // For the first child children[-1] is undefined, and for the last one so is the entry after it;
  // both become null, which is what the sibling links must hold there.
  const isLinked = (child: DOMNode, index: number) =>
    child.parentNode === node &&
    child.index === index &&
    child.previousSibling === (children[index - 1] ?? null) &&
    child.nextSibling === (children[index + 1] ?? null);
  if (!children.every(isLinked)) {
    // This string can't equal the page's nested arrays, so a broken link fails the comparison with
    // a readable cause.
    return 'wrongly linked children';
  }
  // A missing content document becomes an empty array, which flat() removes. Shadow roots come
  // first, then the document, then the children, as in the page's version.
  const below = [...node.shadowRoots(), node.contentDocument() ?? [], ...children].flat();
  return [
    node.nodeName(),
    node.nodeValue(),
    node
      .attributes()
      .map(({name, value}) => name + value)
      .sort(),
    below.map(picture),
  ];
}

/**
 * Loads the tree level by level: a node's children must have arrived before nodesBelow can list
 * them for the next step. Nodes with a child count of zero cause no request.
 */
async function loadAll(node: DOMNode): Promise<void> {
  if (node.childNodeCount()) {
    await node.getChildNodesPromise();
  }
  await Promise.all(node.nodesBelow().map(loadAll));
}

test('after hundreds of random changes the mirror equals the page, and holds nothing else', async () => {
  const {target, page} = await attachToPage({'index.html': CHANGING_PAGE});
  const model = target.model(DOMModel)!;
  const errors = vi.spyOn(console, 'error');
  const document = (await model.requestDocument())!;
  for (let round = 0; round < 10; round++) {
    // New nodes arrive without their children, so some changes affect loaded parents and some unloaded ones.
    await loadAll(document);
    // Ten rounds of 60 make 600 changes. Reading offsetTop forces a layout, so pseudo-elements for
    // the toggled class are brought up to date within the round, too.
    await page.evaluate('for (let i = 0; i < 60; i++) change(); document.body.offsetTop');
  }
  const expected = await page.evaluate('picture(document)');
  // Events of the last round may still be on their way, and nodes they insert can lack their
  // children, so loading is repeated before each comparison.
  await vi.waitFor(async () => {
    await loadAll(document);
    expect(picture(document)).toEqual(expected);
  });

  const all = (node: DOMNode): DOMNode[] => [node, ...node.nodesBelow().flatMap(all)];
  expect(all(document).length).toBeGreaterThan(100);
  // Equal sizes show that removed nodes have left the id map and that the reachable ones are
  // registered in it.
  expect(model.idToDOMNode.size).toBe(all(document).length);
  // The last shadow tree node in tree order has a path that leads through a shadow root. Resolving
  // it must give the id the mirror already uses, not a new one.
  const deepest = all(document)
    .filter(node => node.isInShadowTree() && !node.pseudoType())
    .at(-1)!;
  expect(await model.pushNodeByPathToFrontend(deepest.path())).toBe(deepest.id);
  // The model logs an error when an event names a node it doesn't know, so silence means that the
  // events always fitted the mirror.
  expect(errors).not.toHaveBeenCalled();
});

test('a node is found even if the page replaces its document while it answers', async () => {
  const {target} = await attachToPage({'index.html': '<p id="a">a</p>'});
  const model = target.model(DOMModel)!;
  const id = (await nodeOf(target, 'a')).backendNodeId();
  // Bound before the spy is installed; the mock would otherwise call itself instead of sending the
  // request.
  const ask = model.agent.invoke_pushNodesByBackendIdsToFrontend.bind(model.agent);
  vi.spyOn(model.agent, 'invoke_pushNodesByBackendIdsToFrontend').mockImplementationOnce(request => {
    const answer = ask(request);
    // The document is dropped after the request has been sent but before its answer is used. The
    // mock applies once, so the repeated request goes straight to the page.
    model.documentUpdated();
    return answer;
  });
  const node = (await model.pushNodesByBackendIdsToFrontend([id]))?.get(id);
  expect(node?.getAttribute('id')).toBe('a');
});

test('the document of a cross-site frame is attached to its element, even after navigations and reloads', async () => {
  const {target, page} = await attachToPage({
    'index.html': '<iframe id="a" src="{{otherOrigin}}/one.html"></iframe>',
    'one.html': 'one',
    'two.html': 'two',
  });
  // Returns a function, as expect.poll needs one to call repeatedly. It yields false while there
  // is no document or its parent link doesn't lead back to the element.
  const addressBelow = (node: DOMNode) => () =>
    node.contentDocument()?.parentNode === node && node.contentDocument()?.documentURL;
  const owner = await nodeOf(target, 'a');
  await expect.poll(addressBelow(owner)).toBe(`${page.otherOrigin}/one.html`);
  const frame = FrameManager.instance().getFrame(owner.frameOwnerFrameId()!)!;
  expect(await frame.getOwnerDOMNodeOrDocument()).toBe(owner);
  // The element belongs to the parent frame, while the nodes of the document inside it belong to
  // the child frame.
  expect([owner.contentDocument()?.body?.frameId(), owner.frameId()]).toEqual([frame.id, frame.parentFrame()?.id]);

  await page.evaluate(`a.src = '${page.otherOrigin}/two.html'`);
  await expect.poll(addressBelow(owner)).toBe(`${page.otherOrigin}/two.html`);

  await TargetManager.instance().suspendAllTargets();
  await TargetManager.instance().resumeAllTargets();
  // Suspending drops the mirrored documents, so the element has to be looked up again instead of
  // using the old node object.
  await expect.poll(addressBelow(await nodeOf(target, 'a'))).toBe(`${page.otherOrigin}/two.html`);
});

test('edits change the page and can be undone one by one; refused ones are not recorded', async () => {
  const {target, page} = await attachToPage({'index.html': '<body><p id="a" title="t">x</p><div id="b"></div>'});
  const [a, b] = [await nodeOf(target, 'a'), await nodeOf(target, 'b')];
  const markup = () => page.evaluate('document.body.innerHTML');
  // Moving and renaming hand a new node to their callbacks. The later edits read this variable
  // when they run, so they act on the current node.
  let moved = a;
  // Each pair holds an edit and the body's markup after it. The edits build on each other, so
  // their order matters.
  const edits: Array<[() => Promise<string | null>, string]> = [
    [() => a.setAttribute('title', 'lang="en" hidden'), '<p id="a" lang="en" hidden="">x</p><div id="b"></div>'],
    [() => a.removeAttribute('hidden'), '<p id="a" lang="en">x</p><div id="b"></div>'],
    [() => a.firstChild!.setNodeValue('y'), '<p id="a" lang="en">y</p><div id="b"></div>'],
    [
      () =>
        a.moveTo(b, null, (_, node) => {
          moved = node!;
        }),
      '<div id="b"><p id="a" lang="en">y</p></div>',
    ],
    [
      () =>
        moved.setNodeName('i', (_, node) => {
          moved = node!;
        }),
      '<div id="b"><i id="a" lang="en">y</i></div>',
    ],
    [() => moved.setOuterHTML('<u></u>'), '<div id="b"><u></u></div>'],
    [() => b.copyTo(b.parentNode!, b), '<div id="b"><u></u></div><div id="b"><u></u></div>'],
    [() => b.removeNode(), '<div id="b"><u></u></div>'],
  ];
  const before: unknown[] = [];
  for (const [edit, expected] of edits) {
    // The newest state goes to the front, which is the order in which undoing must bring the
    // states back.
    before.unshift(await markup());
    expect([await edit(), await markup()]).toEqual([null, expected]);
  }
  // The node was removed by the last edit, so this one fails with an error text. Had it been
  // recorded, the first undo below would revert nothing and its comparison would fail.
  expect(await b.setNodeValue('gone')).toEqual(expect.any(String));
  for (const expected of before) {
    await DOMModelUndoStack.instance().undo();
    expect(await markup()).toBe(expected);
  }
});

test('markers are counted up the tree and leave it with their node; a burst of changes is one mutation', async () => {
  const {target, page} = await attachToPage({'index.html': '<div><p id="a"><b id="b"></b></p></div>'});
  const [a, b] = [await nodeOf(target, 'a'), await nodeOf(target, 'b')];
  const model = a.domModel();
  const marked = () => {
    const names: string[] = [];
    model.existingDocument()?.traverseMarkers((node, name) => names.push(`${node.nodeName()} ${name}`));
    return names;
  };
  a.setMarker('one', 1);
  b.setMarker('two', 1);
  // Setting the same marker again replaces its value, so it is listed once.
  b.setMarker('two', 2);
  expect(marked()).toEqual(['P one', 'B two']);
  await page.evaluate('b.remove()');
  await vi.waitUntil(() => !b.isRegistered());
  expect(marked()).toEqual(['P one']);

  const mutated = vi.fn();
  model.addEventListener('DOMMutated', ({data}) => mutated(data.nodeName()));
  // Both calls happen in one task, first for the DIV and then for the P, so only the P is
  // announced.
  model.attributeModified(a.parentNode!.id, 'title', '');
  model.attributeModified(a.id, 'title', '');
  // The announcement was queued as a microtask before this one, so it has run when the test goes
  // on.
  await Promise.resolve();
  expect(mutated.mock.calls).toEqual([['P']]);
  expect(
    await a.callFunction(
      function (this: Element, suffix: string) {
        return this.id + suffix;
      },
      ['!'],
    ),
  ).toEqual({value: 'a!'});
});

test.each(['a new document', 'a resumption'])('a refused document is not asked for again before %s', async reason => {
  const peer = new ProtocolPeer().on('DOM.getDocument', () => {
    throw new ProtocolFailure('Not yet');
  });
  const {target} = createTarget({peer});
  const model = target.model(DOMModel)!;
  // The second call resolves to null without a message to the backend, as the count at the end
  // confirms.
  expect([await model.requestDocument(), await model.requestDocument()]).toEqual([null, null]);
  peer.on('DOM.getDocument', {root: {nodeId: 1, nodeType: 9, nodeName: '#document'}});
  if (reason === 'a resumption') {
    await target.suspend();
    await target.resume();
  } else {
    peer.emit('DOM.documentUpdated');
  }
  expect((await model.requestDocument())?.id).toBe(1);
  // One refused request and one successful one; the second call above would make it three.
  expect(peer.sent('DOM.getDocument')).toHaveLength(2);
});

test('undo reverts the latest edit of all targets, and forgets targets whose document is gone', async () => {
  const {target, peer} = createTarget();
  const child = createTarget({parentTarget: target, id: 'child'}).target;
  const [one, two] = [target, child].map(each => each.model(DOMModel)!);
  const stack = DOMModelUndoStack.instance();
  stack.markUndoableState(one, false);
  stack.markUndoableState(two, true);
  // A minor change to the same target right after another one joins its undo step, which is why
  // 'mark 2' appears once below.
  stack.markUndoableState(two, true);
  stack.markUndoableState(one, false);
  await stack.undo();
  await stack.undo();
  // This discards the child target's step, so the first redo goes to target 1 and the second finds
  // nothing left.
  two.documentUpdated();
  await stack.redo();
  await stack.redo();
  const steps = peer.requests
    .filter(({method}) => /undo|redo/i.test(method))
    .map(({method, sessionId}) => `${method.slice(4, 8)} ${sessionId ? 2 : 1}`);
  expect(steps).toEqual(['mark 1', 'mark 2', 'mark 1', 'undo 1', 'undo 2', 'redo 1']);
});
