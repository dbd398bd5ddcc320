/*
 * Runs the screencast classes in a browser against a simulated protocol peer and checks the
 * commands that reach it. The first test covers the conversion of mouse, wheel and key events, the
 * second the order of starts and stops as the view is shown, hidden, suspended and resumed, and
 * the third the recovery of the navigation bar from a refused history request. Each test connects
 * to a target of its own.
 */
import {expect, test} from 'vitest';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {ScreenCaptureModel} from '#core/sdk/page/ScreenCaptureModel.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {ProtocolFailure} from '#testing/ProtocolPeer.ts';
import {setUpPage} from '#testing/page.ts';
import {createTarget} from '#testing/targets.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {InputModel} from './InputModel.ts';
import {NavigationBar} from './NavigationBar.ts';
import {ScreencastView} from './ScreencastView.ts';

function connect() {
  setUpPage();
  // The zoom manager is created anew for the window of this test.
  ZoomManager.instance({forceNew: true, win: window, frontendHost: InspectorFrontendHostInstance});
  registerModels();
  const connected = createTarget();
  // The navigation bar asks for the history as soon as it is built, so there must be an answer.
  connected.peer.on('Page.getNavigationHistory', {currentIndex: 0, entries: [{id: 1, url: 'http://a.test/'}]});
  return connected;
}

test('events of the picture reach the page as if they were its own', () => {
  const {target, peer} = connect();
  const model = InputModel.forTarget(target)!;
  // The latest command of this kind, since earlier ones stay in the record.
  const sent = (method: string) => peer.sent(`Input.${method}`).at(-1);
  const mouse = (type: string, init: MouseEventInit, offsetTop = 20) =>
    model.emitMouseEvent(new MouseEvent(type, {clientX: 100, clientY: 100, ...init}), offsetTop, 0.5);
  // A click has no counterpart in the protocol. The page derives it from press and release.
  mouse('click', {});
  expect(peer.requests.filter(({method}) => method.startsWith('Input.'))).toEqual([]);
  mouse('mousemove', {ctrlKey: true, altKey: true});
  // Alt is 1 and Control is 2, which makes 3.
  expect(sent('dispatchMouseEvent')).toMatchObject({type: 'mouseMoved', button: 'none', modifiers: 3});
  mouse('mousedown', {button: 2});
  // At zoom 0.5, 100 pixels of the picture are 200 of the page. The offset of 20 is then taken
  // from y, which leaves 180.
  expect(sent('dispatchMouseEvent')).toMatchObject({type: 'mousePressed', button: 'right', x: 200, y: 180});
  // The offset at the press holds for the whole gesture.
  mouse('mousemove', {buttons: 2}, 50);
  expect(sent('dispatchMouseEvent')).toMatchObject({button: 'right', y: 180});
  mouse('mouseup', {button: 2}, 50);
  expect(sent('dispatchMouseEvent')).toMatchObject({type: 'mouseReleased', y: 180});
  mouse('mousemove', {}, 50);
  // After the release the new offset counts: 200 - 50 = 150.
  expect(sent('dispatchMouseEvent')).toMatchObject({y: 150});
  model.emitWheelEvent(new WheelEvent('wheel', {deltaY: 60}), 50, 0.5);
  // Wheel distances are scaled like positions: 60 / 0.5 = 120.
  expect(sent('dispatchMouseEvent')).toMatchObject({type: 'mouseWheel', deltaY: 120});

  const key = (type: string, init: KeyboardEventInit) => model.emitKeyEvent(new KeyboardEvent(type, init));
  key('keydown', {key: 'A', code: 'KeyA', keyCode: 65, shiftKey: true, location: 1});
  expect(sent('dispatchKeyEvent')).toMatchObject({type: 'keyDown', windowsVirtualKeyCode: 65, location: 1});
  expect(sent('dispatchKeyEvent')).not.toHaveProperty('text');
  key('keypress', {key: 'A', charCode: 65, shiftKey: true});
  expect(sent('dispatchKeyEvent')).toMatchObject({type: 'char', text: 'A', unmodifiedText: 'a', modifiers: 8});
  key('keyup', {key: '5', code: 'Numpad5', location: 3});
  expect(sent('dispatchKeyEvent')).toMatchObject({type: 'keyUp', isKeypad: true});
  // A key of the number pad is reported by isKeypad in place of its location.
  expect(sent('dispatchKeyEvent')).not.toHaveProperty('location');
});

test('the page casts only while its picture is shown, and not while all targets are suspended', async () => {
  const {target, peer} = connect();
  const view = new ScreencastView(target.model(ScreenCaptureModel)!);
  view.markAsRoot();
  // Of 400 pixels, 400 - 44 - 30 - 29 = 297 are left for the picture. A negative rest would
  // prevent the start.
  view.element.style.height = '400px';
  const casts = () => peer.methods().filter(method => method.endsWith('Screencast'));
  view.show(document.body);
  view.detach();
  view.show(document.body);
  // Hiding the view cancels the delayed start, so only the second showing leads to a cast.
  await expect.poll(casts).toEqual(['Page.startScreencast']);
  // Hidden at once after a start, before its id is known.
  await TargetManager.instance().suspendAllTargets();
  const resumed = TargetManager.instance().resumeAllTargets();
  view.detach();
  await resumed;
  await peer.settled();
  // The last stop has waited for the id of the start before it, so no cast is left running.
  expect(casts()).toEqual([
    'Page.startScreencast',
    'Page.stopScreencast',
    'Page.startScreencast',
    'Page.stopScreencast',
  ]);
  // The view is hidden now, so resuming must not start a cast.
  await TargetManager.instance().suspendAllTargets();
  await TargetManager.instance().resumeAllTargets();
  expect(casts()).toHaveLength(4);
  view.dispose();
});

test('a page that refuses its history while it is being replaced is asked again after the load', async () => {
  const {target, peer} = connect();
  const bar = new NavigationBar(target, {focusPage() {}, selectTouchInput: () => false});
  const look = () => [
    bar.element.querySelector('input')!.value,
    ...[...bar.element.querySelectorAll('button')].slice(0, 2).map(({disabled}) => disabled),
  ];
  // The only entry is both the first and the last, which disables both buttons.
  await expect.poll(look).toEqual(['a.test/', true, true]);
  const entries = [1, 2].map(id => ({id, url: `http://a.test/${id}`}));
  // The handler replaces itself before it fails: the first request is refused and the next one is
  // answered.
  peer.on('Page.getNavigationHistory', () => {
    peer.on('Page.getNavigationHistory', {currentIndex: 1, entries});
    throw new ProtocolFailure('Not attached to an active page');
  });
  peer.emit('Page.frameNavigated', {frame: {id: 'root', loaderId: 'l2', url: entries[1].url, mimeType: 'text/html'}});
  peer.emit('Page.loadEventFired', {timestamp: 1});
  await expect.poll(look).toEqual(['a.test/2', false, true]);
});
