/*
 * Checks how the dock controller repairs, toggles and announces sides, in a page whose settings
 * are seeded by create. Fake timers run around each test, so the delayed announcement comes when a
 * test moves the clock or when the clean-up flushes it.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {moduleSetting, Settings} from '#core/common/settings/Settings.ts';
import {setUpPage} from '#testing/page.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {DockController} from './DockController.ts';

const current = () => moduleSetting<string>('currentDockState').get();
const last = () => Settings.instance().createSetting('last-dock-state', '').get();
/**
 * Either of the two elements may hold the message, so both are read.
 */
const announcement = (): string => {
  const {one, two} = ARIAUtils.getOrCreateAlertElements();
  return `${one.textContent}${two.textContent}`;
};

/**
 * Both settings must be written before the controller is built, since its constructor reads and
 * repairs them.
 */
function create(side: string, lastSide: string, canDock = true): DockController {
  setUpPage({currentDockState: side});
  Settings.instance().createSetting('last-dock-state', 'bottom').set(lastSide);
  return DockController.instance({forceNew: true, canDock});
}

beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  // Must run while the clock is still the fake one, so that no announcement is left over for a
  // later test.
  vi.runAllTimers();
  vi.useRealTimers();
  document.body.classList.remove('right', 'bottom', 'left', 'undocked');
});

it('without docking is undocked for good', () => {
  const controller = create('left', 'bottom', false);
  controller.initialize();
  expect([controller.dockSide(), current(), controller.closeButton.visible()]).toEqual(['undocked', 'left', false]);
});

it('repairs stored values that are no sides', () => {
  const controller = create('top', 'top');
  expect([controller.dockSide(), current(), last()]).toEqual(['right', 'right', 'bottom']);
  // A valid current side survives, while the unknown last side is replaced on its own.
  create('left', 'top');
  expect([current(), last()]).toEqual(['left', 'bottom']);
});

describe('toggling', () => {
  // In the last row both stored sides are 'undocked', so the first toggle moves on to 'right' and
  // the second one comes back.
  it.each([
    ['right', 'bottom', ['bottom', 'right', 'bottom']],
    ['right', 'right', ['bottom', 'right']],
    ['undocked', 'undocked', ['right', 'undocked']],
  ])('from %s with %s before goes to %j', (side, lastSide, sides) => {
    const controller = create(side, lastSide);
    controller.initialize();
    for (const expected of sides) {
      controller.toggleDockSide();
      expect(controller.dockSide()).toBe(expected);
    }
  });
});

it('tells of a change in order, and a screen reader a little later', () => {
  const controller = create('right', 'bottom');
  const events: unknown[] = [];
  for (const name of ['AfterDockSideChanged', 'DockSideChanged', 'BeforeDockSideChanged'] as const) {
    controller.addEventListener(name, ({data}) => events.push([name, data.from, data.to]));
  }
  controller.initialize();
  vi.advanceTimersByTime(0);
  // This is the current side already, so it must add nothing to the list.
  controller.setDockSide('right');
  controller.setDockSide('undocked');
  vi.advanceTimersByTime(0);
  expect(events).toEqual([
    ['BeforeDockSideChanged', undefined, 'right'],
    ['DockSideChanged', undefined, 'right'],
    ['AfterDockSideChanged', undefined, 'right'],
    ['BeforeDockSideChanged', 'right', 'undocked'],
    ['DockSideChanged', 'right', 'undocked'],
    ['AfterDockSideChanged', 'right', 'undocked'],
  ]);
  expect([...document.body.classList]).toContain('undocked');
  expect([...document.body.classList]).not.toContain('right');
  expect(controller.closeButton.visible()).toBe(false);
  // The text is made when the timer fires, so even the announcement scheduled at 'right' tells of
  // 'undocked'.
  vi.advanceTimersByTime(2000);
  expect(announcement()).toBe('RorEzuvu is undocked');
});
