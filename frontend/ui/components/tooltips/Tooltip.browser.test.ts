/*
 * Checks when a tooltip opens and closes by pointer, focus, hot key and click, where it is placed,
 * and which mistakes in its setup it reports. A fake clock runs by default, so the delay of 200
 * milliseconds can be tested exactly; tests that send real input or wait for layout go back to
 * real time first. `add` connects the tooltip to the anchor that was made before the test.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {setUpPage} from '#testing/page.ts';
import {Tooltip, type TooltipOptions} from './Tooltip.ts';

let container: HTMLElement;
let anchor: HTMLButtonElement;
let tooltip: Tooltip;

beforeEach(() => {
  setUpPage();
  vi.useFakeTimers();
  container = document.body.createChild('div');
  container.style.cssText = 'position: absolute; left: 300px; top: 200px';
  anchor = container.createChild('button');
  anchor.textContent = 'anchor';
});

afterEach(() => {
  container.remove();
  // This static value outlives the elements. Left at 'tip', it could make the next test's tooltip
  // pass for one that was made anew while open.
  Tooltip.lastOpenedTooltipId = null;
  vi.useRealTimers();
});

function add(options: TooltipOptions = {}, attributes: string[] = []): void {
  // The anchor has to name the id before the tooltip is attached, because connecting fails if no
  // anchor is found.
  anchor.setAttribute('aria-details', 'tip');
  tooltip = new Tooltip({id: 'tip', ...options});
  tooltip.innerHTML = 'Some text <button>more</button>';
  for (const attribute of attributes) {
    tooltip.setAttribute(attribute, '');
  }
  container.append(tooltip);
}

function mouse(type: string, target: Element, init: MouseEventInit = {}): void {
  target.dispatchEvent(new MouseEvent(type, init));
}

/** Whether it is open just before the time has passed, and then. */
function openAfter(time: number): boolean[] {
  // For 200 this goes to 199 and then to 200, so [false, true] proves that the tooltip opens
  // neither early nor late.
  vi.advanceTimersByTime(time - 1);
  const before = tooltip.open;
  vi.advanceTimersByTime(1);
  return [before, tooltip.open];
}

describe('the pointer', () => {
  it('opens it after a moment, and closes it a moment after leaving', () => {
    add();
    mouse('mouseenter', anchor);
    // Leaving after 150 of the 200 milliseconds has to cancel the opening, however long one waits
    // then.
    vi.advanceTimersByTime(150);
    mouse('mouseleave', anchor);
    vi.advanceTimersByTime(1000);
    expect(tooltip.open).toBe(false);
    // A pressed button means that something is being dragged or selected, and that must not open a
    // tooltip.
    mouse('mouseenter', anchor, {buttons: 1});
    vi.advanceTimersByTime(1000);
    expect(tooltip.open).toBe(false);
    mouse('mouseenter', anchor);
    expect(openAfter(200)).toEqual([false, true]);
    mouse('mouseleave', anchor);
    expect(openAfter(200)).toEqual([true, false]);
  });

  it.each([
    ['rich', true],
    ['simple', false],
  ] as const)('may enter a %s one: %s', (variant, staysOpen) => {
    add({variant});
    mouse('mouseenter', anchor);
    vi.advanceTimersByTime(200);
    // `relatedTarget` is where the pointer goes, here the button inside of the tooltip. A rich
    // tooltip stays open for it, a simple one closes as for any other target.
    mouse('mouseleave', anchor, {relatedTarget: tooltip.firstElementChild});
    vi.advanceTimersByTime(1000);
    expect(tooltip.open).toBe(staysOpen);
  });

  it('may reach a rich one by a detour', () => {
    add({variant: 'rich'});
    mouse('mouseenter', anchor);
    vi.advanceTimersByTime(200);
    mouse('mouseleave', anchor, {relatedTarget: container});
    // Half of the closing delay has passed when the pointer arrives, so entering the tooltip must
    // call off the pending closing.
    vi.advanceTimersByTime(100);
    mouse('mouseenter', tooltip);
    vi.advanceTimersByTime(1000);
    expect(tooltip.open).toBe(true);
  });
});

describe('the keyboard', () => {
  it('opens it by moving the focus, also into a rich one', () => {
    add({variant: 'rich'});
    anchor.focus();
    expect(openAfter(200)).toEqual([false, true]);
    // The focus leaves the anchor but stays within the tooltip, which therefore remains open. The
    // button made next is outside and starts the delay for closing.
    tooltip.querySelector('button')!.focus();
    vi.advanceTimersByTime(1000);
    expect(tooltip.open).toBe(true);
    const next = container.createChild('button');
    next.focus();
    expect(openAfter(200)).toEqual([true, false]);
  });

  it('opens it by a hot key if told so, and closes it by Escape', async () => {
    add({}, ['use-hotkey']);
    const escaped = vi.fn();
    // Listens on the parent to see which keys get past the tooltip. An Escape that closes it must
    // stop there, or a dialog around it might close as well.
    container.addEventListener('keydown', escaped);
    anchor.focus();
    // With 'use-hotkey' the focus alone opens nothing, even long after the usual delay.
    vi.advanceTimersByTime(1000);
    vi.useRealTimers();
    expect(tooltip.open).toBe(false);
    for (const [keys, isOpen] of [
      ['{Alt>}{ArrowDown}{/Alt}', true],
      ['{Alt>}{ArrowDown}{/Alt}', false],
      ['{Alt>}{ArrowDown}{/Alt}', true],
      ['{Escape}', false],
    ] as const) {
      await userEvent.keyboard(keys);
      expect(tooltip.open).toBe(isOpen);
    }
    expect(escaped.mock.calls.map(([event]) => event.key)).not.toContain('Escape');
  });
});

it('opens and closes by a click if told so', async () => {
  vi.useRealTimers();
  add({variant: 'rich'}, ['use-click']);
  // Ends with an open tooltip, so that Escape has something to close.
  for (const isOpen of [true, false, true]) {
    await userEvent.click(anchor);
    await expect.poll(() => tooltip.open).toBe(isOpen);
  }
  await userEvent.keyboard('{Escape}');
  expect(tooltip.open).toBe(false);
});

it('follows its anchor, and goes with it', async () => {
  vi.useRealTimers();
  add({variant: 'rich'}, ['use-click']);
  tooltip.showPopover();
  const box = tooltip.getBoundingClientRect();
  // Placed right below the anchor, with their left edges in line.
  expect([box.left, box.top]).toEqual([anchor.getBoundingClientRect().left, anchor.getBoundingClientRect().bottom]);
  // Moves the anchor down to 780 pixels. The tooltip has to end above that now, so it must both
  // notice the move and change to the other side of its anchor.
  container.style.top = '780px';
  await expect.poll(() => tooltip.getBoundingClientRect().bottom).toBeLessThanOrEqual(780);
  anchor.remove();
  await expect.poll(() => tooltip.open).toBe(false);
});

it('keeps working with a new id, and made anew while open is open', () => {
  add();
  // The attribute is changed first, so that the new id already has an anchor when the tooltip
  // looks for it.
  anchor.setAttribute('aria-details', 'other');
  tooltip.id = 'other';
  mouse('mouseenter', anchor);
  vi.advanceTimersByTime(200);
  expect(tooltip.open).toBe(true);
  tooltip.remove();
  tooltip = new Tooltip({id: 'other', anchor});
  container.append(tooltip);
  // No time passes after attaching: the new element takes over the open state at once, without
  // another delay.
  expect(tooltip.open).toBe(true);
});

describe('refuses', () => {
  /** Errors of an element's callbacks go to the page. */
  function errorOf(connect: () => void): string {
    const messages: string[] = [];
    const listener = (event: ErrorEvent): void => {
      // Keeps the expected error from being reported, and the next call keeps it from other
      // listeners on the window, such as the test runner's, which would count it as a failure.
      // Listening in the capture phase puts this one ahead of them.
      event.preventDefault();
      event.stopImmediatePropagation();
      messages.push(event.error.message);
    };
    window.addEventListener('error', listener, true);
    connect();
    // Can be removed right away, because `append` runs the element's callback, and reports its
    // error, before it returns.
    window.removeEventListener('error', listener, true);
    return messages.join();
  }

  it('an anchor that names another one, or none at all', () => {
    // The anchor has neither attribute here, as `add` wasn't called. This check is made in the
    // constructor, so the error is thrown directly.
    expect(() => new Tooltip({id: 'tip', anchor})).toThrow(
      'aria-details or aria-describedby must be set on the anchor',
    );
    expect(errorOf(() => container.append(new Tooltip()))).toBe('<rorezuvu-tooltip> must have an id.');
    expect(errorOf(() => container.append(new Tooltip({id: 'tip'})))).toBe('No anchor for tooltip with id tip found.');
    // Depends on the line before: the element that found no anchor is still in the container, so a
    // second one with its id is a duplicate.
    expect(errorOf(() => container.append(new Tooltip({id: 'tip'})))).toBe('Duplicate <rorezuvu-tooltip> ids found.');
  });
});
