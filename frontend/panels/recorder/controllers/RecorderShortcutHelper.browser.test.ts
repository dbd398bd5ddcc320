/*
 * Follows three actions through one helper on a fake clock: the second replaces the first and runs
 * on key release, the third runs when its delay is over.
 */
import {afterEach, expect, it, vi} from 'vitest';
import {isMac} from '#core/host/Platform.ts';
import {RecorderShortcutHelper} from './RecorderShortcutHelper.ts';

afterEach(() => vi.useRealTimers());

it('runs the last action once, when its key is let go or soon after', () => {
  vi.useFakeTimers();
  const helper = new RecorderShortcutHelper(100);
  const letGo = () => document.dispatchEvent(new KeyboardEvent('keyup', isMac() ? {metaKey: true} : {ctrlKey: true}));
  const [first, second, third] = [vi.fn(), vi.fn(), vi.fn()];
  helper.handleShortcut(first);
  helper.handleShortcut(second);
  // A key release that carries neither Ctrl nor Meta must leave the action waiting.
  document.dispatchEvent(new KeyboardEvent('keyup'));
  expect(second).not.toHaveBeenCalled();
  letGo();
  letGo();
  vi.advanceTimersByTime(200);
  helper.handleShortcut(third);
  vi.advanceTimersByTime(200);
  letGo();
  expect([first, second, third].map(action => action.mock.calls.length)).toEqual([0, 1, 1]);
});
