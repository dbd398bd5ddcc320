/*
 * Runs a new guard on fake time for each test and reads verdicts from objects that its callback
 * fills in, so an undefined answer means that a token still waits.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {TokenGuard} from './TokenGuard.ts';

let guard: TokenGuard;
let right: string;

beforeEach(() => {
  vi.useFakeTimers();
  right = 'right';
  // Reads `right` at each call, so a test can change the right token by assignment.
  guard = new TokenGuard(token => token === right);
  return () => vi.useRealTimers();
});

/** The answer, or undefined while it is being waited for. */
function check(token: unknown, address = 'a') {
  const check = {answer: undefined as string | undefined};
  guard.check(token, address, verdict => {
    check.answer = verdict;
  });
  return check;
}

test('guesses wait after ten different wrong tokens, and a right one waits among them', () => {
  for (let i = 0; i < 10; i++) {
    expect(check(`${i}`).answer).toBe('wrong');
  }
  const [guess, paired] = [check('10'), check('right')];
  expect([guess.answer, check('right', 'b').answer]).toEqual([undefined, 'right']);
  vi.advanceTimersByTime(5000);
  expect([guess.answer, paired.answer]).toEqual(['wrong', undefined]);
  vi.advanceTimersByTime(5000);
  expect(paired.answer).toBe('right');

  // Seven of these wait, for 5 to 35 seconds; then the next check is over 30 seconds off and the
  // rest are busy.
  const answers = Array.from({length: 1000}, (_, i) => check(`more ${i}`));
  expect(answers.filter(({answer}) => answer === undefined).length).toBeLessThan(10);
  expect(answers.at(-1)!.answer).toBe('busy');
  // The last waiting one fails after 35 seconds, and the 665 left exceed the 600 for which a peer
  // is remembered.
  vi.advanceTimersByTime(700_000);
  expect(check('right').answer).toBe('right');
});

test('an app that sends its old token again and again holds up nobody', () => {
  for (let i = 0; i < 1000; i++) {
    expect(check('old').answer).toBe('wrong');
  }
  expect(check('right').answer).toBe('right');
  right = 'old';
  guard.reset();
  expect(check('old').answer).toBe('right');
});
