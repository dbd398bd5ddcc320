/*
 * Runs a game of ball, paddle and bricks in whole frames. A frame looks for a brick, then for
 * walls and paddle, and moves paddle and ball last, so both tests start from the place the
 * previous frame left. Bricks are plain numbers that a callback finds at a place. The set of
 * broken ones is the sole measure of progress, and speed and paddle length are derived from it on
 * every read.
 */
import {clamp} from '#core/platform/NumberUtilities.ts';

export const BALL_RADIUS = 10;
export const PADDLE_HEIGHT = 15;

const BASE_SPEED = 10;
const EXTRA_SPEED = 6;
const PADDLE_LENGTH = 150;
const PADDLE_SHRINKING = 65;
const BRICKS_PER_LIFE = 17;

const DIAGONAL = Math.SQRT1_2;
/** The points around the ball at which it can hit a brick, in radii. */
const PROBES = [
  [0, 1],
  [0, -1],
  [1, 0],
  [-1, 0],
  [DIAGONAL, DIAGONAL],
  [-DIAGONAL, DIAGONAL],
  [DIAGONAL, -DIAGONAL],
  [-DIAGONAL, -DIAGONAL],
];

/** The rules of the game, without a picture. Places are CSS pixels of the field. */
export class BrickGame {
  readonly ball = {x: 0, y: 0, dx: 0, dy: 0};
  readonly broken = new Set<number>();
  paddleX = 0;
  lives: number;
  isLeftPressed = false;
  isRightPressed = false;
  readonly #width: number;
  readonly #height: number;
  readonly #bricks: ReadonlySet<number>;
  readonly #entryAt: (x: number, y: number) => number;

  constructor(width: number, height: number, bricks: ReadonlySet<number>, entryAt: (x: number, y: number) => number) {
    this.#width = width;
    this.#height = height;
    this.#bricks = bricks;
    this.#entryAt = entryAt;
    // 100 bricks give 100 / 17, rounded to 6 lives; 20 would give 1 and are raised to 2.
    this.lives = Math.max(Math.round(bricks.size / BRICKS_PER_LIFE), 2);
    this.#serve();
  }

  get bricksLeft(): number {
    return this.#bricks.size - this.broken.size;
  }

  get speed(): number {
    // A field 1500 pixels high plays at full speed, one of 825 at half. The floor of 0.1 keeps the
    // ball moving on very low fields.
    return (BASE_SPEED + EXTRA_SPEED * this.#progress) * Math.max(0.1, (this.#height - 150) / 1350);
  }

  get paddleLength(): number {
    return PADDLE_LENGTH - PADDLE_SHRINKING * this.#progress;
  }

  get #progress(): number {
    return this.broken.size / this.#bricks.size;
  }

  movePaddleTo(centerX: number): void {
    // Takes the centre but stores the left edge. The inner maximum keeps the range valid when the
    // field is narrower than the paddle.
    this.paddleX = clamp(centerX - this.paddleLength / 2, 0, Math.max(this.#width - this.paddleLength, 0));
  }

  /** One frame. */
  step(): void {
    this.#hitBrick();
    this.#bounce();
    const direction = this.isRightPressed ? 1 : this.isLeftPressed ? -1 : 0;
    // Runs without a pressed key too, because a broken brick shortens the paddle; its left edge
    // then stays in place. A field 600 wide gives 10 pixels a frame.
    this.movePaddleTo(this.paddleX + this.paddleLength / 2 + direction * Math.round(this.#width / 60));
    this.ball.x += Math.round(this.ball.dx);
    this.ball.y += Math.round(this.ball.dy);
  }

  #serve(): void {
    const y = this.#height - PADDLE_HEIGHT - BALL_RADIUS;
    Object.assign(this.ball, {x: this.#width / 2, y, dx: 0, dy: -Math.SQRT2 * this.speed});
    this.movePaddleTo(this.#width / 2);
  }

  #hitBrick(): void {
    const {ball} = this;
    // The first probe that finds an unbroken brick wins, so a frame breaks one at most. A side
    // probe turns dx, an upper or lower one dy, a diagonal one both.
    for (const [x, y] of PROBES) {
      const entry = this.#entryAt(ball.x + x * BALL_RADIUS, ball.y + y * BALL_RADIUS);
      if (this.#bricks.has(entry) && !this.broken.has(entry)) {
        this.broken.add(entry);
        ball.dx *= x ? -1 : 1;
        ball.dy *= y ? -1 : 1;
        return;
      }
    }
  }

  #bounce(): void {
    const {ball, speed, paddleX, paddleLength} = this;
    if (ball.x + ball.dx > this.#width - BALL_RADIUS || ball.x + ball.dx < BALL_RADIUS) {
      ball.dx = -ball.dx;
    }
    if (ball.y + ball.dy < BALL_RADIUS) {
      ball.dy = Math.abs(ball.dy);
    } else if (ball.dy > 0 && ball.y + ball.dy > this.#height - BALL_RADIUS) {
      if (ball.x >= paddleX - BALL_RADIUS && ball.x <= paddleX + paddleLength + BALL_RADIUS) {
        // Where the ball lands steers it: the left end gives dx = -speed, the middle 0, the right
        // end speed. The clamp covers a ball that touches just beyond an end, and so keeps the
        // root below from going under speed ** 2.
        const contact = clamp(ball.x - paddleX, 0, paddleLength);
        ball.dx = -speed + (2 * speed * contact) / paddleLength;
        // Keeps the total velocity at speed times the root of 2, as in a serve, so the ball leaves
        // at 45 degrees or steeper.
        ball.dy = -Math.sqrt(2 * speed ** 2 - ball.dx ** 2);
      } else {
        this.lives--;
        this.#serve();
      }
    }
  }
}
