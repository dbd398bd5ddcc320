/*
 * Runs a `PopoverHelper` in a real page with fake timers, to check when popovers appear, give way
 * and disappear. `mouse` and `keyUp` send events to the places in the container, `requestFor`
 * turns the event's target into a request, `wait` moves the clock, and `shown` reads which panes
 * are on the screen. The requests note their hiding in `hidden`, so a test can check both the
 * screen and the calls. Each test starts with a fresh container and helper.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {setUpPage} from '#testing/page.ts';
import {GlassPanePanes} from './GlassPane.ts';
import {PopoverHelper, type PopoverRequest} from './PopoverHelper.ts';

/** Two places side by side, 100 by 100 pixels each, at the middle of the page. */
let container: HTMLElement;
let helper: PopoverHelper;
let hidden: string[];

/**
 * Takes the text to show from `data-text` of the event's target. The container has none, so an
 * event on its padding gives null and asks for no popover.
 */
function requestFor(event: Event): PopoverRequest | null {
  const place = event.target as HTMLElement;
  if (!place.dataset.text) {
    return null;
  }
  return {
    box: place.boxInWindow(),
    async show(popover) {
      popover.contentElement.textContent = place.dataset.text!;
      return place.dataset.text !== 'nothing';
    },
    hide: () => hidden.push(place.dataset.text!),
  };
}

beforeEach(() => {
  vi.useFakeTimers();
  setUpPage();
  hidden = [];
  container = document.body.createChild('div');
  container.style.cssText = 'position: absolute; left: 400px; top: 300px; display: flex; padding: 50px';
  for (const text of ['one', 'two', 'nothing']) {
    const place = container.createChild('div');
    place.dataset.text = text;
    place.style.cssText = 'width: 100px; height: 100px';
  }
  helper = new PopoverHelper(container, requestFor, 'test');
});

afterEach(() => {
  // `dispose` only removes the listeners of the container, so an open popover and a running timer
  // must be ended first. Otherwise the module's record of the visible helper would carry over into
  // the next test.
  helper.hidePopover();
  helper.dispose();
  container.remove();
  vi.useRealTimers();
});

const place = (index: number): Element => container.children[index]!;
const shown = (): string[] => [...GlassPanePanes].map(pane => pane.contentElement.textContent!);
/**
 * The async variant also lets promises settle between timers. `#show` awaits the request before
 * the pane appears, so even a click needs a `wait(0)`.
 */
const wait = (time: number): Promise<unknown> => vi.advanceTimersByTimeAsync(time);

function mouse(type: string, target: Element, init: MouseEventInit = {}): void {
  const {x, y, width, height} = target.getBoundingClientRect();
  // Places are hit in the middle. The container is hit at its top left corner, which lies in its
  // padding and outside the box of every place; its middle would fall into the box of 'two'.
  const clientX = target === container ? x : x + width / 2;
  const clientY = target === container ? y : y + height / 2;
  target.dispatchEvent(new MouseEvent(type, {bubbles: true, composed: true, clientX, clientY, ...init}));
}

/**
 * Tells whether the event bubbled up to the body, which is false when the helper stopped it.
 */
function keyUp(key: string, init: KeyboardEventInit = {}): boolean {
  const passedOn = vi.fn();
  document.body.addEventListener('keyup', passedOn, {once: true});
  place(0).dispatchEvent(new KeyboardEvent('keyup', {key, bubbles: true, ...init}));
  document.body.removeEventListener('keyup', passedOn);
  return passedOn.mock.calls.length > 0;
}

it('shows once the mouse rests, and hides a while after it has left', async () => {
  mouse('mousemove', place(0));
  await wait(900);
  // Moving again restarts the full 1000 ms, so the popover is due at 1900 and not at 1000.
  mouse('mousemove', place(0));
  await wait(999);
  expect(shown()).toEqual([]);
  await wait(1);
  expect([shown(), helper.isPopoverVisible()]).toEqual([['one'], true]);
  const popover = [...GlassPanePanes][0]!.contentElement.getBoundingClientRect();
  expect(popover.bottom).toBeLessThanOrEqual(place(0).getBoundingClientRect().top);

  mouse('mousemove', container);
  await wait(400);
  // A second wish to hide doesn't put it off.
  mouse('mousemove', container);
  await wait(99);
  expect(shown()).toEqual(['one']);
  await wait(1);
  expect([shown(), hidden]).toEqual([[], ['one']]);
});

it('the mouse may travel into the popover and hold it open', async () => {
  mouse('mousemove', place(0));
  await wait(1000);
  const {contentElement} = [...GlassPanePanes][0]!;
  mouse('mouseout', container);
  await wait(400);
  mouse('mousemove', contentElement);
  await wait(5000);
  expect(shown()).toEqual(['one']);
  // Without a `relatedTarget` the popover can't tell where the mouse went, and stays open.
  mouse('mouseout', contentElement, {relatedTarget: null});
  await wait(5000);
  expect(shown()).toEqual(['one']);
  mouse('mouseout', contentElement, {relatedTarget: document.body});
  await wait(500);
  expect(shown()).toEqual([]);
});

it('shows nothing once the mouse has left the container', async () => {
  mouse('mousemove', place(0));
  await wait(900);
  mouse('mouseout', place(0), {relatedTarget: place(1)});
  mouse('mousemove', place(1));
  await wait(900);
  mouse('mouseout', place(1), {relatedTarget: document.body});
  await wait(5000);
  expect(shown()).toEqual([]);
});

it('the next place shows its popover sooner', async () => {
  mouse('mousemove', place(0));
  await wait(1000);
  // Counted from here, the old popover goes after 500 ms and the new one comes after 1000 * 0.6 =
  // 600 ms.
  mouse('mousemove', place(1));
  await wait(499);
  expect(shown()).toEqual(['one']);
  await wait(1);
  expect(shown()).toEqual([]);
  await wait(100);
  expect(shown()).toEqual(['two']);
});

it.each([
  [300, undefined, 150],
  [0, 100, 100],
])('shows after %i ms and, told %s, hides after %i', async (show, hideTimeout, hide) => {
  helper.setTimeout(show, hideTimeout);
  mouse('mousemove', place(0));
  await wait(show);
  expect(shown()).toEqual(['one']);
  mouse('mouseout', container);
  await wait(hide - 1);
  expect(shown()).toEqual(['one']);
  await wait(1);
  expect(shown()).toEqual([]);
});

it('a click asks for a popover at once, or closes it if the owner wants so', async () => {
  mouse('mousedown', place(0));
  await wait(0);
  expect(shown()).toEqual(['one']);
  mouse('mousedown', place(1));
  await wait(0);
  expect(shown()).toEqual(['two']);
  helper.setDisableOnClick(true);
  mouse('mousedown', place(0));
  mouse('mousemove', place(0), {buttons: 1});
  await wait(5000);
  expect(shown()).toEqual([]);
});

it('works by keyboard', async () => {
  expect(keyUp('Escape')).toBe(true);
  expect(keyUp('ArrowDown', {altKey: true})).toBe(false);
  await wait(0);
  expect(shown()).toEqual(['one']);
  expect(keyUp('Escape')).toBe(false);
  expect(shown()).toEqual([]);
});

it('shows nothing that comes too late', async () => {
  const answers: Array<(show: boolean) => void> = [];
  const hide = vi.fn();
  const slow = new PopoverHelper(container, event => ({
    box: (event.target as Element).boxInWindow(),
    show: () => new Promise(resolve => answers.push(resolve)),
    hide,
  }));
  slow.setTimeout(0, 0);
  // Both helpers listen on the same container, so the first must stop or it would answer the moves
  // too.
  helper.dispose();
  mouse('mousemove', place(0));
  await wait(0);
  mouse('mousemove', place(1));
  await wait(0);
  // By now the second request is the latest, so the first one's content is dropped and its `hide`
  // called.
  answers[0]!(true);
  await wait(0);
  expect([shown(), hide.mock.calls.length]).toEqual([[], 1]);
  // Its view was scrolled or closed meanwhile.
  slow.hidePopover();
  answers[1]!(true);
  await wait(0);
  expect([shown(), hide.mock.calls.length]).toEqual([[], 2]);
  slow.dispose();
});

it('shows no popover without content, and one in the whole page', async () => {
  mouse('mousedown', place(0));
  await wait(0);
  const other = new PopoverHelper(place(1) as HTMLElement, requestFor);
  helper.dispose();
  mouse('mousedown', place(1));
  await wait(0);
  expect([shown(), hidden, helper.isPopoverVisible()]).toEqual([['two'], ['one'], false]);
  other.hidePopover();
  other.dispose();
  helper = new PopoverHelper(container, requestFor);
  mouse('mousedown', place(2));
  await wait(0);
  // An answer of false ends the request without calling its `hide`, so 'nothing' isn't in the
  // list.
  expect([shown(), hidden]).toEqual([[], ['one', 'two']]);
});
