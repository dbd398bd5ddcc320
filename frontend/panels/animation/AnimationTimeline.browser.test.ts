/*
 * Runs the animation timeline against a real page. Scripts in the page start or change animations,
 * the view receives the groups, and the tests compare what it shows with what the page reports.
 * openTimeline supplies an attached page, a new view in a host of known size and lookups for
 * groups and elements. A group has to be selected before its bars can be found. Messages between
 * page and view take time, so many checks poll instead of reading once.
 */
import {beforeEach, expect, onTestFinished, test, vi} from 'vitest';
import {registerLinkifier} from '#core/common/registration/Linkifier.ts';
import type {AnimationGroup} from '#core/sdk/animation/AnimationGroup.ts';
import {AnimationModel} from '#core/sdk/animation/AnimationModel.ts';
import {DOMModel} from '#core/sdk/dom/DOMModel.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {linkifyNodeReference} from '#panels/elements/DOMLinkifier.ts';
import {drag} from '#testing/drag.ts';
import {setUpPage} from '#testing/page.ts';
import type {Site} from '#testing/real/siteServer.mjs';
import {attachToPage} from '#testing/realTargets.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import {AnimationTimeline} from './AnimationTimeline.ts';
import {register} from './animation-meta.ts';

register();
registerViewExtension({
  id: 'elements',
  location: 'drawer-view',
  title: () => 'Elements',
  commandPrompt: () => '',
  loadView: async () => new Widget(),
});
// The cast is needed because the registry's linkify function takes a wider type than a DOM node.
registerLinkifier({loadLinkifier: async () => ({linkify: node => linkifyNodeReference(node as never)})});

/**
 * The two classes are extremes: "fast" repeats each millisecond without end, "slow" lasts 864,000
 * s, which is ten days.
 */
const PAGE = `<style>
  @keyframes fade { from {opacity: 0} to {opacity: 1} }
  .fast { animation: fade 1ms infinite }
  .slow { animation: fade 864000s linear }
</style>
<p id="box" style="width: 50px">Box</p><p id="other">Other</p>`;

beforeEach(() => {
  setUpPage();
  // A node selected by an earlier test would otherwise still be the current one.
  Context.instance({forceNew: true});
  registerModels();
});

async function openTimeline(site: Site = {'index.html': PAGE}) {
  const {target, page} = await attachToPage(site);
  const view = AnimationTimeline.instance({forceNew: true});
  const host = new Widget();
  host.markAsRoot();
  // Of the 950 pixels, 150 go to the controls, which leaves 800 for the time axis. The tests that
  // drag rely on this.
  host.element.style.cssText = 'display: flex; width: 950px; height: 400px';
  host.show(document.body);
  view.show(host.element);
  // Detaching hides the view, which makes it stop listening to the models.
  onTestFinished(() => host.detach());
  // Waits until the page's group has arrived. An animation is found by its name, which for a
  // transition is the property, as in "width".
  const groupOf = (name: string): Promise<AnimationGroup> =>
    vi.waitUntil(() => view.groupBuffer().find(group => group.animations().some(each => each.name() === name)));
  const find = <T extends Element = HTMLElement>(selector: string) => [
    ...view.contentElement.querySelectorAll<T>(selector),
  ];
  return {target, page, view, model: target.model(AnimationModel)!, groupOf, find};
}

test('drags and arrow keys retime the animation in the page', async () => {
  const {page, view, groupOf, find} = await openTimeline();
  await page.evaluate('box.style.cssText = "width: 90px; transition: width 800ms"');
  await view.selectAnimationGroup(await groupOf('width'));
  // An empty result gives 0, which keeps waitUntil waiting; otherwise the elements themselves are
  // returned.
  const ends = await vi.waitUntil(() => find('.animation-endpoint').length && find('.animation-endpoint'));
  const timing = () => page.evaluate('box.style.transitionDuration + " after " + box.style.transitionDelay');
  // One pixel is one millisecond.
  drag(ends[1], [
    [400, 10],
    [350, 10],
    [300, 10],
  ]);
  // The end handle went 100 pixels to the left, so 800 ms become 700 ms.
  await expect.poll(timing).toBe('700ms after 0s');
  drag(ends[0], [
    [10, 10],
    [110, 10],
  ]);
  const times = async () =>
    String(await timing())
      .match(/[\d.]+/g)!
      .map(Number);
  // The new duration may have changed the scale, so the delay isn't compared with an exact number;
  // the sum below is.
  await expect.poll(async () => (await times())[1]).toBeGreaterThan(0);
  const [duration, delay] = await times();
  // The end doesn't move.
  expect(duration + delay).toBeCloseTo(700);
  ends[0].dispatchEvent(new KeyboardEvent('keydown', {key: 'ArrowLeft'}));
  // One key press moves the start 50 ms earlier: the delay shrinks by that much and the duration
  // grows, so the end stays.
  await expect.poll(times).toEqual([duration + 50, delay - 50]);
});

test('each step of a held arrow key counts', async () => {
  const {page, view, groupOf, find} = await openTimeline({
    'index.html': `<style>
      @keyframes turn { from {rotate: 0deg} 50% {rotate: 9deg} to {rotate: 90deg} }
      #box { animation: turn 12s 1s both }
    </style><p id="box">Box</p>`,
  });
  const group = await groupOf('turn');
  await view.selectAnimationGroup(group);
  await vi.waitUntil(() => find('.animation-keyframe-point').length);
  const hold = async (selector: string, key: string) => {
    for (let i = 0; i < 8; i++) {
      // The handle is looked up for each key, in case a redraw has replaced the element.
      find(selector)[0].dispatchEvent(new KeyboardEvent('keydown', {key}));
      // The keys follow each other faster than the page may answer, as with a key held down.
      await new Promise(done => setTimeout(done, 30));
    }
  };
  await hold('.animation-endpoint', 'ArrowLeft');
  const times = '(({animationDuration, animationDelay}) => [animationDuration, animationDelay])(getComputedStyle(box))';
  // Eight steps of 50 ms are 400 ms: 12 s grow to 12.4 s, and the delay of 1 s shrinks to 0.6 s.
  await expect.poll(() => page.evaluate(times)).toEqual(['12.4s', '0.6s']);

  await hold('.animation-keyframe-point', 'ArrowRight');
  // 400 ms of 12.4 s.
  const key = 'document.styleSheets[0].cssRules[0].cssRules[1].keyText';
  // That is 3.23%, added to the 50% at which the keyframe started.
  await expect.poll(() => page.evaluate(key)).toBe('53.23%');

  // Somebody else moves it in the meantime.
  const steps = hold('.animation-keyframe-point', 'ArrowRight');
  // Lands between the key presses that are already under way.
  await page.evaluate(`${key} = '20%'`);
  await steps;
  // A missing rule gives NaN, which fails the comparison below and so keeps it polling.
  const shown = () => group.animations()[0].source().keyframesRule()?.keyframes()[1].offsetAsNumber() ?? NaN;
  // Which change wins is left open. What counts is that the view ends with the value that the page
  // has; it keeps a fraction, the page a percentage.
  await expect.poll(async () => shown() - parseFloat(await page.evaluate(key)) / 100).toBeCloseTo(0, 4);
});

test('the middle of each handle responds', async () => {
  const {page, view, groupOf, find} = await openTimeline();
  await page.evaluate(`void box.animate({width: ["1px", "9px", "50px"]},
    {duration: 9000, delay: 5000, endDelay: 5000, iterations: 2, fill: "both", id: "a"})`);
  await view.selectAnimationGroup(await groupOf('a'));
  const handles = await vi.waitUntil(() => {
    const found = find('.animation-endpoint, .animation-keyframe-point');
    return found.length > 4 && found;
  });
  const isCovered = (handle: Element) => {
    const {x, y, width, height} = handle.getBoundingClientRect();
    const root = handle.getRootNode() as ShadowRoot;
    // The shadow root has to be asked, because the document would answer with the host element for
    // whatever lies inside it.
    return root.elementFromPoint(x + width / 2, y + height / 2) !== handle;
  };
  expect(handles.filter(isCovered)).toEqual([]);
  // Two segments with three handles. Those of the second iteration change nothing.
  expect(find('.animation-ui [tabindex]')).toHaveLength(5);
});

test('what is selected while a page loads belongs to the loaded page, too', async () => {
  const {target, page, view, groupOf, find} = await openTimeline('slow');
  // The new page stays in loading until "/go" is fetched further down. void keeps the assignment
  // from being the result of the evaluation.
  await page.evaluate('void (location = "/halting")');
  await view.selectAnimationGroup(await groupOf('fade'));
  const keyframe = () => page.evaluate('document.styleSheets[0].cssRules[0].cssRules[1].keyText');
  const [point] = await vi.waitUntil(
    () => find('.animation-keyframe-point').length && find('.animation-keyframe-point'),
  );
  // The same element is used before and after loading, so the bar must survive the change of
  // document.
  const press = (key: string) => point.dispatchEvent(new KeyboardEvent('keydown', {key}));
  press('ArrowRight');
  await expect.poll(keyframe).toBe('50.05%');

  await page.evaluate('fetch("/go")');
  await expect.poll(() => page.evaluate('document.readyState')).toBe('complete');
  const domModel = target.model(DOMModel)!;
  // Makes the loaded document's #box the current node. A row is marked for it only if the timeline
  // has exchanged its old nodes for the new ones.
  const selectedRows = async () => {
    const root = await domModel.requestDocument();
    const id = await domModel.querySelector(root!.id, '#box');
    Context.instance().setFlavor(DOMNode, domModel.nodeForId(id));
    return find('.animation-node-selected').length;
  };
  await expect.poll(selectedRows).toBe(1);
  press('ArrowRight');
  // The second step adds another 0.05 to the 50.05% from before, so the first one was not lost.
  await expect.poll(keyframe).toBe('50.1%');
});

test('nodes keep the order in which they were met, and a finished group the time of its end', async () => {
  const {page, view, groupOf, find} = await openTimeline();
  const animate = (id: string, name: string) =>
    `${id}.animate({width: ["1px", "9px"]}, {duration: 200, id: "${name}"})`;
  await page.evaluate(`void [${animate('box', 'a')}, ${animate('other', 'b')}, ${animate('box', 'c')}]`);
  await view.selectAnimationGroup(await groupOf('a'));
  const barsOfRows = () => find('.animation-node-row').map(row => row.querySelectorAll('.animation-name').length);
  // "a" and "c" share the row of #box, which was met first; "b" is alone in the row of #other.
  await expect.poll(barsOfRows).toEqual([2, 1]);

  const time = () => find('.animation-timeline-current-time')[0].textContent;
  await expect.poll(time).toBe('200\u00A0ms');
  await new Promise(done => setTimeout(done, 100));
  // A new width makes the view ask the page for the time, which has gone past 200 ms by now. The
  // display must stay at the end.
  view.element.parentElement!.style.width = '800px';
  await new Promise(done => setTimeout(done, 300));
  expect(time()).toBe('200\u00A0ms');
});

test('neither days nor endless milliseconds make more than can be seen', async () => {
  const {page, view, groupOf, find} = await openTimeline();
  await page.evaluate('box.className = "slow", other.className = "fast"');
  await view.selectAnimationGroup(await groupOf('fade'));
  await vi.waitUntil(() => find('.animation-line').length > 1);
  // The ten days of "slow" in milliseconds; the endless animation must not stretch this.
  await expect.poll(() => view.duration()).toBe(864_000_000);
  // One line for each animation, although "fast" repeats about 864 million times in this span.
  expect(find('.animation-line')).toHaveLength(2);
  expect(find('.animation-timeline-grid-line').length).toBeLessThan(200);
});

test('all bars are drawn, however late a frame comes', async () => {
  const {page, view, groupOf, find} = await openTimeline();
  let time = performance.now();
  // Each reading is a second later than the one before, so the time allowed for drawing is over at
  // the first check. Each frame must still draw one bar.
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (time += 1000));
  onTestFinished(() => clock.mockRestore());
  await page.evaluate('box.className = other.className = "slow"');
  await view.selectAnimationGroup(await groupOf('fade'));
  await expect.poll(() => find('.animation-line').length).toBe(2);
});

test('a selection that is still loading leaves nothing in the next one', async () => {
  const {page, view, groupOf, find} = await openTimeline();
  await page.evaluate('void box.animate({width: ["1px", "9px"]}, {duration: 9000, id: "first"})');
  const first = await groupOf('first');
  await page.evaluate('void other.animate({width: ["1px", "9px"]}, {duration: 9000, id: "second"})');
  const second = await groupOf('second');
  // The four calls start without waiting for each other, so the first three become outdated while
  // they load. The last one alone may leave bars.
  await Promise.all([first, second, first, second].map(group => view.selectAnimationGroup(group)));
  expect(view.uiAnimations().map(bar => bar.animation().name())).toEqual(['second']);
  expect(find('.animation-node-row')).toHaveLength(1);
});

test('"Pause all" holds for animations of the whole page until it is released, whatever speed is chosen', async () => {
  const {page, view, groupOf} = await openTimeline();
  // 9e6 ms are two and a half hours, so the animation can't end during the test.
  await page.evaluate('void box.animate({width: ["1px", "9px"]}, {duration: 9e6, id: "a"})');
  await groupOf('a');
  /** Compared with real time, which a busy machine may need much of. */
  const speed = async () => {
    const times = () =>
      page.evaluate('[box.getAnimations()[0].currentTime, performance.now()]') as Promise<[number, number]>;
    const [start, realStart] = await times();
    await new Promise(done => setTimeout(done, 200));
    const [end, realEnd] = await times();
    // 1 is normal speed and 0 is standstill. Both times are read in the page, so delays of the
    // messages cancel out.
    return (end - start) / (realEnd - realStart);
  };
  view.togglePauseAll();
  // Choosing a speed during the pause must not set the page in motion. The speed takes effect on
  // release, as the last check shows.
  view.setPlaybackRate(0.1);
  await expect.poll(speed).toBe(0);
  view.togglePauseAll();
  await expect.poll(speed).toBeGreaterThan(0);
  expect(await speed()).toBeLessThan(0.5);
});

test('animations that the page has let go of, as for a heap snapshot, have no tiles', async () => {
  const {page, view, model, groupOf} = await openTimeline();
  await page.evaluate('void box.animate({width: ["1px", "9px"]}, {duration: 9000, id: "a"})');
  await view.selectAnimationGroup(await groupOf('a'));
  // The page keeps running; the release alone has to empty strip and timeline.
  await model.releaseAllAnimations();
  expect([view.groupBuffer().length, view.uiAnimations().length]).toEqual([0, 0]);
});

test('what the page drops while the view is hidden is gone when it is shown again', async () => {
  const {page, view, model, groupOf} = await openTimeline();
  await page.evaluate('void box.animate({width: ["1px", "9px"]}, {duration: 9000, id: "a"})');
  await view.selectAnimationGroup(await groupOf('a'));
  const host = view.element.parentElement!;
  view.detach();
  // The view is detached and doesn't hear of this reset, so it has to notice the loss when it is
  // shown again.
  model.reset();
  view.show(host);
  expect([view.groupBuffer().length, view.uiAnimations().length]).toEqual([0, 0]);
});
