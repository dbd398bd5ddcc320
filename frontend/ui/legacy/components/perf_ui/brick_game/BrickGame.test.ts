/*
 * Plays the brick game without a screen, with a callback standing for the picture: it gets a place
 * and returns the number of the brick there, or -1 for none. The cases cover the number of lives,
 * one broken brick, and the paddle.
 */
import {expect, it} from 'vitest';
import {BrickGame} from './BrickGame.ts';

const bricks = (count: number): Set<number> => new Set(Array.from({length: count}, (_, index) => index));

it.each([
  [100, 6],
  [20, 2],
])('gives %i bricks %i lives', (count, lives) => {
  expect(new BrickGame(600, 1500, bricks(count), () => -1).lives).toBe(lives);
});

it('breaks one brick in a frame, turns the ball, and gets harder', () => {
  // The ball is served at x = 600 / 2 = 300, so the first probe, straight below it, finds brick 0
  // and turns dy alone.
  const game = new BrickGame(600, 1500, bricks(2), x => (x === 300 ? 0 : 1));
  game.step();
  expect([...game.broken]).toEqual([0]);
  expect(game.ball.dy).toBeGreaterThan(0);
  // Half the bricks are broken: 150 - 65 / 2 = 117.5 and 10 + 6 / 2 = 13.
  expect([game.paddleLength, game.speed]).toEqual([117.5, 13]);
});

it('returns the ball from the paddle, and takes a life when the paddle is elsewhere', () => {
  const game = new BrickGame(600, 1500, bricks(1), () => -1);
  // At 14 pixels a frame the ball needs about 105 frames each way, so after 300 it has met the
  // centred paddle once and is rising again.
  for (let frame = 0; frame < 300; frame++) {
    game.step();
  }
  expect([game.lives, Math.sign(game.ball.dy)]).toEqual([2, -1]);
  game.movePaddleTo(0);
  for (let frame = 0; frame < 150; frame++) {
    game.step();
  }
  expect(game.lives).toBe(1);
});
