/*
 * Checks the overlay model in two ways. The tests of picking, layout overlays and window controls
 * attach to a page and look at its input, screenshots and layout. Those of rendering aids and
 * highlight timing use a created target, and compare the commands sent to its peer or the calls
 * that reach a substitute highlighter.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {moduleSetting, Settings} from '#core/common/settings/Settings.ts';
import {ResourceTreeModel} from '#core/sdk/ids.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {nodeOf} from '#testing/domNodes.ts';
import {attach, attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {OverlayModel} from './OverlayModel.ts';

beforeEach(() => {
  createSettings();
  registerModels();
});
// The handler is static and fake timers are global, so both would otherwise carry over into the
// next test.
afterEach(() => {
  vi.useRealTimers();
  OverlayModel.setInspectNodeHandler(null);
});

test('a click in inspect mode hands the node over', async () => {
  // The element covers the whole viewport, so a click at 20, 20 is sure to hit it.
  const {target, page} = await attachToPage({'index.html': '<p id="a" style="position: fixed; inset: 0; margin: 0">'});
  const model = target.model(OverlayModel)!;
  const picked = vi.fn();
  OverlayModel.setInspectNodeHandler(node => picked(node.getAttribute('id')));
  const exited = vi.fn();
  model.addEventListener('InspectModeExited', exited);
  await model.setInspectMode('searchForNode');
  // A page ignores input until it has drawn its first frame.
  await vi.waitFor(async () => {
    // The whole click is repeated until it is noticed, since early events may be lost.
    for (const type of ['mouseMoved', 'mousePressed', 'mouseReleased']) {
      await page.send('Input.dispatchMouseEvent', {
        type,
        x: 20,
        y: 20,
        button: type === 'mouseMoved' ? 'none' : 'left',
        clickCount: 1,
      });
    }
    expect(picked).toHaveBeenCalledWith('a');
  });
  expect(exited).toHaveBeenCalled();
});

test('layout overlays are drawn in their colour, come back after a reload or a suspension, and go with their node', async () => {
  const {target, page} = await attachToPage({
    'index.html': '<div id="a" style="display: grid">1</div><div id="b" style="display: flex">2</div>',
  });
  const model = target.model(OverlayModel)!;
  const saved = Settings.instance().createLocalSetting<Array<{type: string}>>('persistent-highlight-setting', []);
  const [a, b] = [await nodeOf(target, 'a'), await nodeOf(target, 'b')];
  // Overlays aren't part of the DOM, so screenshots are compared to see whether something was
  // drawn.
  const picture = async () => JSON.stringify(await page.send('Page.captureScreenshot'));
  const pictures = [await picture()];
  for (const change of [
    () => model.highlightGridInPersistentOverlay(a.id),
    () => model.highlightFlexContainerInPersistentOverlay(b.id),
    () => model.setColorOfGridInPersistentOverlay(a.id, 'blue'),
    () => moduleSetting('show-grid-line-labels').set('none'),
  ]) {
    change();
    // Each change has to give a picture that differs from all earlier ones.
    await expect.poll(async () => pictures.includes(await picture())).toBe(false);
    pictures.push(await picture());
  }
  // This text isn't a colour and is ignored, so `b` keeps #f59794, which is 245, 151, 148, the
  // first entry of the colour cycle. The blue set for the grid of `a` is also what the flex getter
  // returns.
  model.setColorOfFlexInPersistentOverlay(b.id, 'no colour');
  expect([model.colorOfFlexInPersistentOverlay(a.id), model.colorOfFlexInPersistentOverlay(b.id)]).toEqual([
    '#0000ff',
    '#f59794',
  ]);

  const restored = model.once('PersistentFlexContainerOverlayStateChanged');
  target.model(ResourceTreeModel)!.reloadPage();
  await restored;
  // The reloaded document has new node ids, so the node is looked up again each time.
  await expect.poll(async () => model.isHighlightedGridInPersistentOverlay((await nodeOf(target, 'a')).id)).toBe(true);

  await target.suspend();
  const resumed = model.once('PersistentFlexContainerOverlayStateChanged');
  await target.resume();
  await resumed;
  await expect.poll(async () => model.isHighlightedGridInPersistentOverlay((await nodeOf(target, 'a')).id)).toBe(true);
  await page.evaluate('a.remove()');
  // Removing the grid also removes its saved entry; the flex container's stays.
  await expect.poll(() => saved.get().map(({type}) => type)).toEqual(['FLEX']);

  // A later inspector draws them whatever it shows.
  await attach(page.address, Type.FRAME, 'later')
    .model(OverlayModel)!
    .once('PersistentFlexContainerOverlayStateChanged');
});

test('window controls give the title bar its size, and take it back', async () => {
  // The height falls back to 1px as long as the page has no title bar area.
  const sheet = 'p { height: env(titlebar-area-height, 1px); }';
  const {target, page} = await attachToPage({
    'index.html': '<link rel="stylesheet" href="a.css"><p id="a">',
    'a.css': sheet,
  });
  const model = target.model(OverlayModel)!;
  await expect.poll(() => model.hasStyleSheetText(page.url)).toBe(true);
  expect(await model.hasStyleSheetText('https://elsewhere.example/')).toBe(false);
  model.setWindowControlsPlatform('Mac');
  for (const [show, height] of [
    [true, 38],
    [false, 1],
  ] as const) {
    // The emulated area is 38 pixels high for this platform. Hiding the controls brings the
    // fallback back.
    await model.toggleWindowControlsToolbar(show);
    expect(await page.evaluate('a.offsetHeight')).toBe(height);
  }
});

test('rendering aids and the paused banner follow their settings, and are sent again on resumption', async () => {
  const {target, peer} = createTarget();
  await peer.settled();
  moduleSetting('show-fps-counter').set(true);
  await OverlayModel.muteHighlight();
  // Changed while muted, so nothing is sent until highlights are unmuted. That is why this command
  // appears once, but the one for the frame counter twice. Aids that are off aren't sent at all.
  moduleSetting('show-paint-rects').set(true);
  await OverlayModel.unmuteHighlight();
  expect(['FPSCounter', 'PaintRects', 'DebugBorders'].map(name => peer.sent(`Overlay.setShow${name}`))).toEqual([
    [{show: true}, {show: true}],
    [{result: true}],
    [],
  ]);

  const paused = target.model(OverlayModel)!.getDOMModel().runtimeModel().debuggerModel().once('DebuggerPaused');
  peer.emit('Debugger.paused', {callFrames: [], reason: 'other'});
  await paused;
  moduleSetting('disable-paused-state-overlay').set(true);
  // The command without a message takes the banner away, though the debugger is still paused.
  expect(peer.sent('Overlay.setPausedInDebuggerMessage')).toEqual([{message: 'Paused in debugger'}, {}]);
});

test('a highlight cancels a pending hide, and none is drawn over the source order', () => {
  vi.useFakeTimers();
  const model = createTarget().target.model(OverlayModel)!;
  const drawn: unknown[] = [];
  model.setHighlighter({
    highlightInOverlay: ({clear}) => drawn.push(clear ? 'hide' : 'show'),
    setInspectMode: async () => {},
    highlightFrame() {},
  });
  OverlayModel.hideDOMNodeHighlight();
  // Cancels the hide that is due in a later task; otherwise "hide" would come first.
  model.highlightInOverlayForTwoSeconds({});
  vi.advanceTimersByTime(1999);
  expect(drawn).toEqual(['show']);
  vi.advanceTimersByTime(1);
  model.setSourceOrderActive(true);
  // Neither this highlight nor its hide two seconds later is drawn.
  model.highlightInOverlayForTwoSeconds({});
  vi.advanceTimersByTime(2000);
  // Also ends the mode in which highlights are ignored.
  model.hideSourceOrderInOverlay();
  model.highlightInOverlayForTwoSeconds({});
  vi.advanceTimersByTime(2000);
  expect(drawn).toEqual(['show', 'hide', 'show', 'hide']);
});
