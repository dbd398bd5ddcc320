/*
 * Checks the animation model in two ways: most tests load a small site in a real browser page, and
 * those from the group that starts again to the two screencasts feed hand-written protocol events
 * to a simulated peer. The real ones change something in the page, wait for the group that the
 * model makes of it, act on that group and then read the effect back from the page. Groups appear
 * only after a collecting time and commands are sent without waiting for an answer, so nearly
 * every check polls instead of looking once.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {DOMModel} from '#core/sdk/dom/DOMModel.ts';
import {ScreenCaptureModel} from '#core/sdk/page/ScreenCaptureModel.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Capability} from '#core/sdk/target/Target.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {AnimationModel} from './AnimationModel.ts';

/**
 * The order of the rules matters, since a test reaches the 50% keyframe of `spin` as
 * `cssRules[0].cssRules[1]`. `fade` is used twice, by time on the wheel and by scrolling on the
 * bar. The box and its `::after` each have a width transition of their own, 300 ms and 1 s long.
 */
const PAGE = `<style>
  @keyframes spin { 0% {rotate: 0deg} 50% {rotate: 90deg} to {rotate: 360deg} }
  @keyframes fade { from {opacity: 0} to {opacity: 1} }
  #wheel { animation: fade 1s 100ms, spin 2s infinite }
  #box { width: 50px; transition: width 300ms }
  #box::after { content: ''; display: block; width: 50px; transition: width 1s }
  .wide::after { width: 200px !important }
  @keyframes removed { from {opacity: 0} }
  .removed, .removed::after { content: ''; animation: removed 2s }
  #list { height: 100px; overflow: auto }
  #bar { animation: fade linear; animation-timeline: scroll(nearest) }
</style>
<p id="wheel">Wheel</p><p id="box">Box</p>
<div id="list"><p id="bar">Bar</p><p style="height: 1000px">Text</p></div>`;

beforeEach(() => {
  createSettings();
  registerModels();
  SDKModel.register(AnimationModel, {capabilities: Capability.DOM, autostart: true});
});

async function attach(site: Record<string, string> = {'index.html': PAGE}) {
  const {target, page} = await attachToPage(site);
  const model = target.model(AnimationModel)!;
  // Polls until some group has an animation of that name, and returns the oldest such group.
  // `test` narrows the choice by whether scrolling drives the group, which matters for a name like
  // `fade` that occurs in both kinds.
  const groupOf = (name: string, test = (_isScrollDriven: boolean) => true) =>
    vi.waitUntil(() =>
      [...model.animationGroups.values()].find(
        group => test(group.isScrollDriven()) && group.animations().some(each => each.name() === name),
      ),
    );
  return {target, page, model, groupOf};
}

test('groups animations that start together, and plays, seeks and records the group', async () => {
  const {page, groupOf} = await attach();
  const group = await groupOf('spin');
  const lengths = group.animations().map(animation => [animation.name(), animation.finiteDuration()]);
  // `fade` counts its delay, 100 + 1000 = 1100. `spin` never ends, so three rounds of it are
  // counted, 3 × 2000 = 6000.
  expect(Object.fromEntries(lengths)).toEqual({fade: 1100, spin: 6000});

  await page.evaluate('box.style.width = "200px"');
  const transition = await groupOf('width');
  // Without the pause, the time would run on after each seek and hardly ever be read as exactly
  // 150.
  transition.togglePause(true);
  // A pause takes effect in the page's next frame.
  await vi.waitFor(async () => {
    transition.seekTo(150);
    expect(await transition.currentTimePromise()).toBe(150);
  });
  // 150 of 300 ms lies inside the transition, so the width must be strictly between its two ends,
  // 50 and 200.
  await expect.poll(() => page.evaluate('box.offsetWidth > 50 && box.offsetWidth < 200')).toBe(true);
  // Each call turns newly arrived frames into images and adds them to the same array, so polling
  // loses none.
  await vi.waitUntil(() => group.screenshots().length > 1);
});

test('animations that have ended can be played again after the page has collected its garbage', async () => {
  const {page, model, groupOf} = await attach();
  // The class changes only the pseudo-element, so the one transition that starts belongs to
  // `::after` and not to the box itself.
  await page.evaluate('box.className = "wide"');
  const transition = await groupOf('width');
  // The final width shows that the transition is over. From here on, the page has no reason of its
  // own to keep it.
  await expect.poll(() => page.evaluate('parseFloat(getComputedStyle(box, "::after").width)')).toBe(200);
  // The page answers in order, and the model keeps an animation with two commands.
  await transition.currentTimePromise();
  await transition.currentTimePromise();
  await page.send('HeapProfiler.collectGarbage');
  transition.togglePause(true);
  // Asks for each animation by its id, as the page reports an error for one it no longer has. The
  // single `undefined` also shows that the group has just one animation.
  const times = transition.animationIds().map(async id => (await model.agent.invoke_getCurrentTime({id})).getError());
  expect(await Promise.all(times)).toEqual([undefined]);
  await vi.waitFor(async () => {
    transition.seekTo(150);
    expect(await transition.currentTimePromise()).toBe(150);
  });
});

test('a removed element leaves the memory although it was animated, and the rest of its group still plays', async () => {
  const {page, groupOf} = await attach();
  // The block keeps `removed` out of the global scope, where it would hold the element for good.
  // Starting everything in one script gives the animations the same start time, so they form one
  // group.
  await page.evaluate(`{
    const removed = document.body.appendChild(document.createElement("p"));
    globalThis.reference = new WeakRef(removed);
    removed.className = "removed";
    for (const pseudoElement of [null, "::after"]) {
      removed.animate({opacity: [0, 1]}, {duration: 2000, id: "removed", pseudoElement});
    }
    box.animate({opacity: [0, 1]}, {duration: 1000, id: "kept"});
  }`);
  const group = await groupOf('removed');
  const removed = group.animations().filter(animation => animation.name() === 'removed');
  expect(removed.map(animation => animation.type()).sort()).toEqual([
    'CSSAnimation',
    'CSSAnimation',
    'WebAnimation',
    'WebAnimation',
  ]);
  // A node counts as removed only if it has been asked for before; otherwise `isNodeRemoved` stays
  // false and the wait below would never end.
  await Promise.all(removed.map(animation => animation.source().node()));
  await page.evaluate('reference.deref().remove()');
  await vi.waitUntil(() => removed.every(animation => animation.source().isNodeRemoved()));
  await expect
    .poll(async () => {
      // Collects anew on each attempt, because references to the element may go away only after an
      // earlier collection.
      await page.send('HeapProfiler.collectGarbage');
      return page.evaluate('reference.deref() === undefined');
    })
    .toBe(true);
  // The group sends the ids of removed nodes last, so the page reaches the kept animation before
  // it stops at one that is gone.
  group.togglePause(true);
  await vi.waitFor(async () => {
    group.seekTo(500);
    expect(await group.currentTimePromise()).toBe(500);
  });
  // The removed animations last 2000 ms and the kept one 1000 ms, yet the time is taken from the
  // kept one. At 500 of 1000 ms, its opacity is halfway from 0 to 1.
  expect(await page.evaluate('getComputedStyle(box).opacity')).toBe('0.5');
});

test('a page survives that its scripts take the target from their animations', async () => {
  const {page, groupOf} = await attach();
  // The effects vanish one by one from 0 to 49 × 4 = 196 ms, so that some go while the model is
  // still holding and grouping the animations.
  await page.evaluate(`{
    const animations = Array.from({length: 50}, () => box.animate({opacity: [0, 1]}, 9000));
    animations.forEach((animation, index) => setTimeout(() => (animation.effect = null), index * 4));
    globalThis.last = wheel.animate({opacity: [0, 1]}, {duration: 9000, id: "last"});
  }`);
  const last = (await groupOf('last')).animations().find(animation => animation.name() === 'last')!;
  expect(await last.remoteObjectPromise()).not.toBeNull();
  await page.evaluate('last.effect = null');
  // An edit of an animation without a target must do no harm; the later answers show that the page
  // is still alive.
  last.setTiming(500, 0);
  expect(await last.remoteObjectPromise()).toBeNull();

  // Repeats the check for a transition, which is recognized among the held animations by its
  // property, whereas scripted ones are looked up with the name `null`. The global variable lets
  // the page take the effect away later.
  await page.evaluate(`box.style.width = "200px";
    globalThis.transition = box.getAnimations().find(each => each.transitionProperty)`);
  const [transition] = (await groupOf('width')).animations();
  expect(await transition.remoteObjectPromise()).not.toBeNull();
  await page.evaluate('transition.effect = null');
  transition.setTiming(500, 0);
  expect(await transition.remoteObjectPromise()).toBeNull();
  expect(await page.evaluate('box.isConnected')).toBe(true);
});

test('new times and offsets reach the page, for that animation only', async () => {
  const {page, groupOf} = await attach();
  const group = await groupOf('spin');
  const spin = group.animations().find(animation => animation.name() === 'spin')!;
  // `spin` is second in the wheel's animation list, so only the second duration and delay may
  // change; `fade` keeps 1s and 0.1s.
  spin.setTiming(1500, 50);
  await expect
    .poll(() => page.evaluate('((s) => s.animationDuration + " after " + s.animationDelay)(getComputedStyle(wheel))'))
    .toBe('1s, 1.5s after 0.1s, 0.05s');

  spin.source().keyframesRule()!.keyframes()[1].setOffset(0.7);
  await expect.poll(() => page.evaluate('document.styleSheets[0].cssRules[0].cssRules[1].keyText')).toBe('70%');

  // `void` keeps the `Animation` object out of the script's result. The three keyframes have no
  // offsets, so they lie at 0, 0.5 and 1 until the middle one is moved.
  await page.evaluate('void wheel.animate({width: ["0px", "9px", "50px"]}, {duration: 9000, id: "grow"})');
  const scripted = (await groupOf('grow')).animations()[0];
  scripted.source().keyframesRule()!.keyframes()[1].setOffset(0.2);
  const offsets =
    'wheel.getAnimations().find(a => a.id === "grow").effect.getKeyframes().map(k => k.computedOffset).join()';
  await expect.poll(() => page.evaluate(offsets)).toBe('0,0.2,1');

  await page.evaluate('void box.animate({height: "9px"}, {duration: 9000, id: "after", pseudoElement: "::after"})');
  const [renamed] = (await groupOf('after')).animations();
  // The model still knows the animation as `after`. The new times must arrive nevertheless, so the
  // page's current id can't be what finds it.
  await page.evaluate('box.getAnimations({subtree: true}).find(a => a.id === "after").id = "renamed"');
  renamed.setTiming(4000, 50);
  const duration = 'box.getAnimations({subtree: true}).find(a => a.id === "renamed").effect.getTiming().duration';
  await expect.poll(() => page.evaluate(duration)).toBe(4000);
});

test('animations that start together can each be retimed, also in a frame', async () => {
  const {page, model} = await attach({
    'index.html': '<p>Text</p><iframe src="frame.html"></iframe>',
    'frame.html': '<p>Text</p>',
  });
  // Each text gets two animations that look alike, so an edit that picked the wrong one of a pair
  // would leave another at 9000.
  await page.evaluate(`{
    const texts = [document, frames[0].document].map(each => each.querySelector("p"));
    globalThis.animations = [...texts, ...texts].map(text => text.animate({opacity: [0, 1]}, 9000));
  }`);
  // Collects from all groups, so it doesn't matter whether the frame's animations share a group
  // with those of the main document.
  const animations = () => [...model.animationGroups.values()].flatMap(group => group.animations());
  await vi.waitUntil(() => animations().length === 4);
  for (const animation of animations()) {
    animation.setTiming(5000, 0);
  }
  const durations = 'animations.map(animation => animation.effect.getTiming().duration).join()';
  await expect.poll(() => page.evaluate(durations)).toBe('5000,5000,5000,5000');
});

// The new time must go to the entry that governs the moved property: the shorthand `border-radius`
// for one corner, or `all` for `height`. In the second row it is `inline-size`, which means the
// height in vertical writing and overrides the earlier `all`.
test.each([
  ['border-radius 1s, transform 2s', 'border-top-left-radius', '500ms, 2s'],
  ['all 1s, inline-size 2s, opacity 3s', 'height', '1s, 500ms, 3s'],
  ['width 1s, all 2s', 'height', '1s, 500ms'],
])('with the transition "%s", new times of %s leave those of the others alone', async (transition, moved, times) => {
  const {page, groupOf} = await attach({
    'index.html': `<style>
      #box { writing-mode: vertical-rl; height: 50px; transition: ${transition} }
      .changed { height: 90px !important; border-radius: 9px; transform: rotate(9deg); opacity: 0.5 }
    </style><p id="box">Box</p>`,
  });
  // Reading `offsetWidth` makes the page compute the old style first; a transition needs a value
  // to start from.
  await page.evaluate('box.offsetWidth; box.className = "changed"');
  const group = await groupOf(moved);
  group
    .animations()
    .find(animation => animation.name() === moved)!
    .setTiming(500, 0);
  // Reads the rule and not the computed style, because the edit has to end up in the style sheet.
  const rule = 'document.styleSheets[0].cssRules[0].style.transitionDuration';
  await expect.poll(() => page.evaluate(rule)).toBe(times);
});

test('an animation that scrolling drives is measured in pixels, and its scroller can be followed and moved', async () => {
  const {page, groupOf} = await attach();
  const group = await groupOf('fade', isScrollDriven => isScrollDriven);
  const scroller = (await group.scrollNode())!;
  const range = await scroller.verticalScrollRange();
  expect(range).toBe(await page.evaluate('list.scrollHeight - list.clientHeight'));
  // With 0 digits, the two may differ by less than 0.5, which leaves room for fractions of a
  // pixel.
  expect(group.animations()[0].iterationDuration()).toBeCloseTo(range!, 0);

  const seen: number[] = [];
  const id = await scroller.addScrollEventListener(({scrollTop}) => seen.push(scrollTop));
  await scroller.setScrollTop(40);
  await vi.waitUntil(() => seen.includes(40));
  await scroller.removeScrollEventListener(id!);
  await scroller.setScrollTop(60);
  // Waits 100 ms in the page before reading, so that an event for the second scroll would have had
  // time to arrive.
  expect(await page.evaluate('new Promise(done => setTimeout(() => done(list.scrollTop), 100))')).toBe(60);
  expect(seen).not.toContain(60);
});

test('one scroller can be observed while another is released', async () => {
  const scroller = '<div><p>Bar</p><p style="height: 1000px">Text</p></div>';
  const {model} = await attach({
    'index.html': `<style>
      @keyframes fade { to {opacity: 0} }
      div { height: 100px; overflow: auto }
      p:first-child { animation: fade linear; animation-timeline: scroll(nearest) }
    </style>${scroller}${scroller}`,
  });
  // The timelines have different source nodes, so the animations make two groups although their
  // names and axes are equal.
  await vi.waitUntil(() => model.animationGroups.size === 2);
  const [first, second] = await Promise.all([...model.animationGroups.values()].map(group => group.scrollNode()));
  const id = await first!.addScrollEventListener(() => {});
  const seen: number[] = [];
  // Both run at once on purpose: ending the observation of the first scroller must not take the
  // events from the second.
  await Promise.all([
    first!.removeScrollEventListener(id!),
    second!.addScrollEventListener(({scrollTop}) => seen.push(scrollTop)),
  ]);
  await second!.setScrollTop(40);
  await vi.waitUntil(() => seen.includes(40));
});

test('the playback rate is restored when the page resumes', async () => {
  const {page, model, groupOf} = await attach();
  await groupOf('spin');
  // Rate 0 makes the animations stand still. Suspending forgets the groups but not this rate, and
  // resuming sends it again because it isn't 1.
  model.setPlaybackRate(0);
  await model.suspendModel();
  await model.resumeModel();
  const time = () => page.evaluate('wheel.getAnimations()[0].currentTime');
  const start = await time();
  await new Promise(done => setTimeout(done, 100));
  expect(await time()).toBe(start);
});

/**
 * A start event for the simulated peer. Different start times keep animations in separate groups,
 * and a shared `cssId` marks a new id as a later run of the same animation.
 */
const started = (id: string, startTime: number, cssId = id) => ({
  animation: {
    id,
    cssId,
    startTime,
    name: 'a',
    type: 'CSSAnimation',
    source: {backendNodeId: 1, duration: 100, delay: 0, endDelay: 0},
  },
});

test('a group that starts again stays the same group, and the page may forget its earlier run', async () => {
  const {target, peer} = createTarget();
  const model = target.model(AnimationModel)!;
  peer.emit('Animation.animationStarted', started('1', 5, 'x'));
  const group = await vi.waitUntil(() => model.animationGroups.get('1'));
  // The same id comes again, as after a seek. The group is matched with itself, so there is
  // nothing to let go and the list of released animations is empty.
  peer.emit('Animation.animationStarted', started('1', 8, 'x'));
  await vi.waitUntil(() => group.startTime() === 8);
  await expect.poll(() => peer.sent('Animation.releaseAnimations')).toEqual([{animations: []}]);
  peer.emit('Animation.animationStarted', started('2', 9, 'x'));
  await vi.waitUntil(() => group.animationIds().includes('2'));
  await peer.settled();
  // The second run has a new id but the same `cssId`. The group adopts animation 2, releases 1,
  // and stays in the map under its first id.
  expect(peer.sent('Animation.releaseAnimations').at(-1)).toEqual({animations: ['1']});
  expect([...model.animationGroups.keys()]).toEqual(['1']);
});

test('while no view is open, old animations of the page are released', async () => {
  const {target, peer} = createTarget();
  const model = target.model(AnimationModel)!;
  for (let i = 1; i <= 60; i++) {
    peer.emit('Animation.animationStarted', started(String(i), i));
  }
  await vi.waitUntil(() => model.animationGroups.has('60'));
  // Nobody listens for new groups, so the oldest is released whenever there are more than 50. Of
  // 60 groups, the first 10 go and 11 becomes the oldest.
  expect([...model.animationGroups.keys()][0]).toBe('11');
});

test('recording a group takes no frames from another screencast', async () => {
  const {target, peer} = createTarget();
  const screen = target.model(ScreenCaptureModel)!;
  const model = target.model(AnimationModel)!;
  const cast = await screen.startScreencast(
    'jpeg',
    50,
    1,
    1,
    1,
    () => {},
    () => {},
  );
  peer.emit('Animation.animationStarted', started('1', 1));
  // The recording is requested in the same step that adds the group, so it has begun by the time
  // the map has an entry.
  await vi.waitUntil(() => model.animationGroups.size);
  screen.stopScreencast(cast);

  peer.emit('Animation.animationStarted', started('2', 2));
  // The first screencast has been stopped, so what is casting now is the recording of the second
  // group.
  await vi.waitUntil(() => screen.isCasting());
  const later = await screen.startScreencast(
    'jpeg',
    50,
    1,
    1,
    1,
    () => {},
    () => {},
  );
  // Ends the recording while the later screencast is still running, which then has to be stopped
  // by its own id.
  model.reset();
  await peer.settled();
  screen.stopScreencast(later);
  peer.emit('Page.screencastFrame', {data: '', metadata: {}, sessionId: 1});
  await vi.waitUntil(() => !screen.isCasting());
});

test('a rule whose animation runs while the page is attached can be edited, and its node leads to the group', async () => {
  const {target, model, groupOf} = await attach({
    'index.html': '<link rel="stylesheet" href="a.css"><p>Text</p>',
    'a.css': '@keyframes spin { to {rotate: 360deg} }\np { animation: spin 2s infinite }',
  });
  const group = await groupOf('spin');
  const domModel = target.model(DOMModel)!;
  const root = await domModel.requestDocument();
  const node = domModel.nodeForId((await domModel.querySelector(root!.id, 'p'))!)!;
  const matched = await domModel.cssModel().cachedMatchedCascadeForNode(node);
  const style = matched?.nodeStyles().find(({parentRule}) => parentRule?.header()?.sourceURL.endsWith('a.css'));
  // The range is known only if the style sheet was known before the animation was announced, which
  // is why the model waits for the CSS domain before it enables its own.
  expect(style?.range).toBeTruthy();
  expect(await model.getAnimationGroupForAnimation('spin', node.id)).toBe(group);
  // The name alone isn't enough: the root has no animation called `spin`, so no group is found for
  // it.
  expect(await model.getAnimationGroupForAnimation('spin', root!.id)).toBeNull();
});
