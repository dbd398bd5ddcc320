/*
 * Exercises the selector in a browser with a simulated protocol peer. Events sent by the peer pass
 * through the SDK's models into the selector, and the tests then read its list, drop-down and
 * toolbar element. Before each test a page with a top frame and an embedded one is set up and
 * allowed to settle, and only then is the selector created. Contexts are added through `create`,
 * which relies on that setup.
 */
import {afterEach, beforeEach, expect, it} from 'vitest';
import {DebuggerModel} from '#core/sdk/debugger/DebuggerModel.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {Type} from '#core/sdk/target/Target.ts';
import type {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {setUpPage} from '#testing/page.ts';
import {createTarget} from '#testing/targets.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {ConsoleContextSelector} from './ConsoleContextSelector.ts';

let peer: ProtocolPeer;
let selector: ConsoleContextSelector;

const frame = (id: string, url: string, parentId?: string) => ({
  id,
  parentId,
  url,
  loaderId: id,
  domainAndRegistry: '',
  securityOrigin: new URL(url).origin,
  mimeType: 'text/html',
});

beforeEach(async () => {
  setUpPage();
  registerModels();
  // Gives each test its own flavors and listeners, so that a selector from an earlier test does
  // not react to this one's choices.
  Context.instance({forceNew: true});
  ({peer} = createTarget());
  // Once this has settled, the frames 'top' and 'ad' are known, and contexts can refer to them by
  // id.
  peer.on('Page.getResourceTree', {
    frameTree: {
      frame: frame('top', 'https://shop.example/'),
      childFrames: [{frame: frame('ad', 'https://ads.example/banner', 'top')}],
    },
  });
  await peer.settled();
  selector = new ConsoleContextSelector();
});
afterEach(() => Context.instance().setFlavor(ExecutionContext, null));

/**
 * Not reset between tests, so an id is used once in the whole run.
 */
let lastId = 0;

/**
 * Announces a context as the browser would and returns the object that the selector listed for it.
 * A session id directs the event to a child target, such as a worker.
 */
function create(context: {name?: string; origin?: string; frameId?: string; isDefault?: boolean}, sessionId?: string) {
  const {frameId, isDefault = true, name = '', origin = ''} = context;
  const id = ++lastId;
  peer.emit(
    'Runtime.executionContextCreated',
    {context: {id, uniqueId: String(id), name, origin, auxData: {frameId, isDefault}}},
    sessionId,
  );
  // The assertion holds only for contexts in scope, because others never enter the list.
  return [...selector.items].find(item => item.id === id)!;
}

const describe = (item: ExecutionContext) => [
  selector.titleFor(item),
  selector.subtitleFor(item),
  selector.depthFor(item),
];

// This context has neither a frame nor an origin, so its subtitle falls back to "IFrame". Its
// depth is 0 because it is a default context without a parent frame or parent target.
it('names the one context of an app, and is disabled without any', () => {
  const {element} = selector.toolbarItem();
  expect(element).toMatchObject({disabled: true, title: 'JavaScript context: Not selected'});
  const app = create({name: 'Shop'});
  expect(describe(app)).toEqual(['Shop', 'IFrame', 0]);
  expect(element).toMatchObject({disabled: false});
  Context.instance().setFlavor(ExecutionContext, app);
  expect(element).toMatchObject({title: 'JavaScript context: Shop'});

  // Records changes of the flavor during the renaming. The list must stay empty: a new label
  // updates the toolbar but must not count as a new choice.
  const choices: unknown[] = [];
  Context.instance().addFlavorChangeListener(ExecutionContext, ({data}) => choices.push(data));
  app.setLabel('商城');
  expect(element).toMatchObject({title: 'JavaScript context: 商城'});
  expect(element.querySelector('.title')!.textContent).toBe('商城');
  expect(choices).toEqual([]);
  peer.emit('Runtime.executionContextDestroyed', {executionContextId: app.id, executionContextUniqueId: ''});
  expect(element).toMatchObject({disabled: true, title: 'JavaScript context: Not selected'});
});

// The depth of 1 has three different causes here: 'ad' has a parent frame, 'Helper' is not a
// default context, and the worker's target has a parent target.
it('tells frames, extensions and workers apart, and marks a choice beside the top one', () => {
  const top = create({origin: 'https://shop.example', frameId: 'top'});
  const ad = create({origin: 'https://ads.example', frameId: 'ad'});
  const extension = create({name: 'Helper', origin: 'vavezo-extension://abc', frameId: 'top', isDefault: false});
  const target = top.target();
  const {target: worker} = createTarget({parentTarget: target, type: Type.Worker});
  const inWorker = create({name: 'sync.js', origin: 'https://shop.example'}, `session-${worker.id()}`);
  expect([top, ad, extension, inWorker].map(describe)).toEqual([
    ['top', 'shop.example', 0],
    ['banner', 'ads.example', 1],
    ['Helper', 'Extension', 1],
    ['⚙ sync.js', 'shop.example', 1],
  ]);
  const {classList} = selector.toolbarItem().element;
  // The toolbar is highlighted because a context other than the top one is chosen while a top one
  // is listed.
  selector.dropDown.selectItem(ad);
  expect(classList.contains('highlight')).toBe(true);
  expect(Context.instance().flavor(ExecutionContext)).toBe(ad);
  selector.dropDown.selectItem(top);
  expect(classList.contains('highlight')).toBe(false);
});

it('offers only the context in which the debugger stands', () => {
  const [top, other] = [create({frameId: 'top'}), create({name: 'other', isDefault: false})];
  const debuggerModel = top.target().model(DebuggerModel)!;
  // Stands in for a paused debugger. The selector reads nothing but the script's execution context
  // from the call frame.
  debuggerModel.selectedCallFrame = () => ({script: {executionContext: () => other}}) as never;
  expect([top, other].map(item => selector.isItemSelectable(item))).toEqual([false, true]);
  debuggerModel.selectedCallFrame = () => null;
  expect(selector.isItemSelectable(top)).toBe(true);
});

it('lists only what is inspected now', () => {
  const former = create({name: 'former'});
  // The new target takes over the scope, which empties the list.
  createTarget({id: 'next', type: Type.NODE});
  expect(selector.items.length).toBe(0);
  // The former context is out of scope by now, so the selector has to ignore this flavor and keep
  // its selection empty.
  Context.instance().setFlavor(ExecutionContext, former);
  expect(selector.dropDown.getSelectedItem()).toBe(null);
});
