/*
 * Checks when a growing list stays at its end. Each case acts on a follower that was drawn at its
 * end of 1000, then the list grows to 1300, and the answer must be the same before and after. The
 * clock is fake, so a former end expires only when a case advances it.
 */
import {beforeEach, expect, it, vi} from 'vitest';
import {EndFollower} from './EndFollower.ts';

let follower: EndFollower;

/** A list that ends at 1000, and is drawn there. */
beforeEach(() => {
  vi.useFakeTimers();
  follower = new EndFollower();
  follower.drawn(1000, 1000);
  return () => void vi.useRealTimers();
});

/**
 * Draws at the new end while following, else at 500, too far from it to start following again.
 */
const grow = (end: number) => follower.drawn(follower.isFollowing ? end : 500, end);

it.each<[string, boolean, (follower: EndFollower) => void]>([
  ['nobody scrolls', true, () => {}],
  ['one has scrolled up', false, () => follower.scrolled(900)],
  ['one is about to scroll up', false, () => follower.willScroll(true)],
  ['one scrolls up and back', true, () => [900, 950, 1000].forEach(top => void follower.scrolled(top))],
  [
    'a smooth scroll ends where the list ended before it grew',
    true,
    () => {
      follower.scrolled(500);
      follower.willScroll(false);
      follower.scrolled(800);
      follower.drawn(800, 1200);
      follower.scrolled(1000);
    },
  ],
  [
    'the list has ended there long ago',
    false,
    () => {
      follower.scrolled(500);
      follower.drawn(500, 1200);
      // A former end counts for 1000 ms after the list has grown, so 1000 is no end any more, and
      // 1200 is not reached.
      vi.advanceTimersByTime(2000);
      follower.scrolled(1000);
    },
  ],
  ['a row is chosen', false, () => follower.hold()],
  [
    'a row was chosen before one scrolled to the end',
    true,
    () => {
      follower.scrolled(800);
      follower.hold();
      follower.scrolled(1000);
    },
  ],
])('follows the end when %s: %s', (_, isFollowing, act) => {
  act(follower);
  expect(follower.isFollowing).toBe(isFollowing);
  grow(1300);
  expect(follower.isFollowing).toBe(isFollowing);
});
