/*
 * Plays a brick game on a copy of a flame chart's track. Attaching the element measures the track,
 * copies it to an image and slides that image to the top; then a BrickGame is made, and each
 * animation frame draws its state and advances it one step. The chart stays the source for where
 * entries are, so positions are converted between its canvas and the field, whose top is the
 * track's top. The ways out, such as Escape, the button, a resize or the end of the game, remove
 * the element, and its removal stops the listeners and the frames.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {WindowBoundsServiceImpl} from '#services/window_bounds/window_bounds.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import {setCanvasSize} from '../canvasSize.ts';
import {type FlameChart, playableTrackName} from '../FlameChart.ts';
import {BALL_RADIUS, BrickGame, PADDLE_HEIGHT} from './BrickGame.ts';
import styles from './brickBreaker.css?inline';
import {randomInteger, throwConfetti} from './confetti.ts';

const UIStrings = {
  gameOver: 'GAME OVER',
  congrats: 'Congratulations, the main thread is clear!',
  ps: 'If only it were that easy in the code.',
  close: 'Close the game',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/perf_ui/brick_game/BrickBreaker', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Each is a part of a theme variable's name, so blue with tone 40 reads --ref-palette-blue40.
 */
const HUES = ['blue', 'cyan', 'green', 'orange', 'pink', 'purple'];
const INTRO_STEP = 4;
const LEFT_KEYS = ['Left', 'ArrowLeft', 'a'];
const RIGHT_KEYS = ['Right', 'ArrowRight', 'd'];

/**
 * Gives the resolved colour, since a canvas fill style can't take a CSS variable.
 */
const themeColor = (name: string): string => ThemeSupport.instance().getComputedValue(name);

/** A game over a flame chart, in which the entries of the main track are the bricks. It starts when it is attached. */
export class BrickBreaker extends HTMLElement {
  readonly #chart: FlameChart;
  readonly #field: HTMLElement;
  readonly #canvas: HTMLCanvasElement;
  readonly #context: CanvasRenderingContext2D;
  readonly #scorePanel: HTMLElement;
  /** The track as it was at the start, with its top at 0. */
  readonly #trackImage = document.createElement('canvas');
  readonly #palette: Record<'dark' | 'mediumDarker' | 'mediumLighter', string>;
  /**
   * Its signal ends the listeners and the pending frames of one stay in the document.
   */
  #session = new AbortController();
  /**
   * Not set until the intro is over; until then the arrow keys and the mouse move nothing.
   */
  #game?: BrickGame;
  /** On the chart's canvas. */
  #trackTop = 0;
  #ratio = 1;

  constructor(timelineFlameChart: FlameChart) {
    super();
    this.#chart = timelineFlameChart;
    const shadow = this.attachShadow({mode: 'open'});
    adoptStyles(shadow, styles);
    this.#field = shadow.appendChild(document.createElement('div'));
    this.#field.className = 'field';
    this.#canvas = this.#field.createChild('canvas', 'fill') as HTMLCanvasElement;
    this.#context = this.#canvas.getContext('2d')!;
    this.#scorePanel = this.#field.createChild('div', 'scorePanel');

    const hue = HUES[randomInteger(0, HUES.length)];
    const tone = (value: number): string => themeColor(`--ref-palette-${hue}${value}`);
    this.#palette = {dark: tone(40), mediumDarker: tone(60), mediumLighter: tone(80)};
    // Passes the colours on to the stylesheet, so the field matches what is drawn on the canvas.
    for (const [name, color] of Object.entries(this.#palette)) {
      this.#field.style.setProperty(`--override-${name}`, color);
    }

    const closeButton = this.#field.createChild('div', 'game-close-button');
    closeButton.textContent = 'x';
    ARIAUtils.markAsButton(closeButton);
    ARIAUtils.setLabel(closeButton, i18nString(UIStrings.close));
    closeButton.addEventListener('click', () => this.remove());
  }

  connectedCallback(): void {
    // An aborted controller can't be used again, so an element that is attached a second time
    // needs a new one.
    this.#session = new AbortController();
    this.#ratio = window.devicePixelRatio;
    setCanvasSize(this.#canvas, this.offsetWidth, this.offsetHeight);
    const imageContext = this.#trackImage.getContext('2d')!;
    // This first drawing serves to learn the top and the visible entries; its pixels are lost when
    // the canvas gets its size below.
    const measured = this.#chart.drawTrackOnCanvas(playableTrackName(), imageContext, BALL_RADIUS);
    if (!measured?.visibleEntries.size) {
      console.error('Could not draw game');
      this.remove();
      return;
    }
    // Now that its top is known, the track is drawn where the game has it.
    setCanvasSize(this.#trackImage, this.offsetWidth, this.offsetHeight);
    // Sizing a canvas resets its transform, so the scale and the shift have to follow it.
    imageContext.scale(this.#ratio, this.#ratio);
    imageContext.translate(0, -measured.top);
    this.#chart.drawTrackOnCanvas(playableTrackName(), imageContext, BALL_RADIUS);
    // From the chart's content to its visible canvas: a track at 300 with the chart scrolled by
    // 120 starts at 180.
    this.#trackTop = measured.top - this.#chart.getScrollOffset();

    this.#listen();
    // Without a tab index the element can't take the focus, and the next line would do nothing.
    this.tabIndex = 1;
    this.focus();
    this.#nextFrame(() => this.#playIntro(this.#trackTop, measured.visibleEntries));
  }

  disconnectedCallback(): void {
    // Comes before the event, so that whoever hears of the close finds the keys free again.
    this.#session.abort();
    this.dispatchEvent(new Event('gameclosed'));
  }

  #listen(): void {
    const options = {signal: this.#session.signal};
    const onKey = (event: KeyboardEvent): void => {
      const isDown = event.type === 'keydown';
      // Done for every key and not just those of the game, so that shortcuts of the page behind
      // don't run meanwhile.
      event.preventDefault();
      event.stopImmediatePropagation();
      if (isDown && event.key === 'Escape') {
        this.remove();
      } else if (this.#game && LEFT_KEYS.includes(event.key)) {
        // The key's state is stored instead of moving the paddle here, so a held key doesn't
        // depend on the keyboard's repeat rate.
        this.#game.isLeftPressed = isDown;
      } else if (this.#game && RIGHT_KEYS.includes(event.key)) {
        this.#game.isRightPressed = isDown;
      }
    };
    WindowBoundsServiceImpl.instance().getRorEzuvuBoundingElement().addEventListener('keydown', onKey, options);
    document.addEventListener('keydown', onKey, options);
    document.addEventListener('keyup', onKey, options);
    document.addEventListener('keypress', event => event.consume(true), options);
    document.addEventListener(
      'mousemove',
      event => this.#game?.movePaddleTo(event.clientX - this.getBoundingClientRect().left),
      options,
    );
    // The canvases and the track image have the size of the start, so a resize ends the game.
    window.addEventListener('resize', () => this.remove(), options);
  }

  #nextFrame(work: () => void): void {
    // Taken when the frame is asked for: a frame of an ended session must see its own signal, even
    // if the element has been attached again since.
    const {signal} = this.#session;
    requestAnimationFrame(() => signal.aborted || work());
  }

  #drawTrack(top: number): void {
    // Clears the canvas and also its scale, which would otherwise multiply from frame to frame.
    this.#context.reset();
    // The image is already in device pixels, so it is drawn unscaled: at a ratio of 2, a top of 30
    // goes to 60. The scale is set afterwards, for shapes given in CSS pixels.
    this.#context.drawImage(this.#trackImage, 0, top * this.#ratio);
    this.#context.scale(this.#ratio, this.#ratio);
  }

  #playIntro(top: number, bricks: ReadonlySet<number>): void {
    this.#drawTrack(top);
    if (top > 0) {
      // Moves up by one step per frame and never past the edge: from 10 the tops are 6, 2 and 0.
      // The game starts in the frame that draws the last one.
      this.#nextFrame(() => this.#playIntro(Math.max(top - INTRO_STEP, 0), bricks));
      return;
    }
    // The game counts y from the top of the track and the chart from the top of its canvas, so the
    // difference is added for each lookup.
    const entryAt = (x: number, y: number): number => this.#chart.coordinatesToEntryIndex(x, y + this.#trackTop);
    this.#game = new BrickGame(this.offsetWidth, this.offsetHeight, bricks, entryAt);
    this.#playFrame(this.#game);
  }

  #playFrame(game: BrickGame): void {
    this.#drawTrack(0);
    this.#drawBrokenBricks(game);
    this.#drawBallAndPaddle(game);
    this.#scorePanel.textContent = `❤️ ${game.lives}\n🧱 ${game.bricksLeft}`;
    // The state is drawn before it is judged, so the last count is on the panel when the message
    // comes. Lives are checked first: with neither lives nor bricks left, the game is lost.
    if (!game.lives) {
      this.#end(i18nString(UIStrings.gameOver));
    } else if (!game.bricksLeft) {
      throwConfetti(this.#field, this.#session.signal, () =>
        this.#end(`${i18nString(UIStrings.congrats)}\n${i18nString(UIStrings.ps)}`),
      );
    } else if (window.devicePixelRatio === this.#ratio) {
      // Reached only while the pixel ratio is the one that both canvases were made for; otherwise
      // no further frame is asked for.
      game.step();
      this.#nextFrame(() => this.#playFrame(game));
    }
  }

  #end(message: string): void {
    // Blocks until it is dismissed, so the field stays visible behind the message.
    window.alert(message);
    this.remove();
  }

  /**
   * Paints over the broken entries with a plain colour. The track image is never changed, so the
   * whole set is covered again in each frame.
   */
  #drawBrokenBricks({broken}: BrickGame): void {
    const chart = this.#chart;
    const origin = chart.canvasBoundingClientRect();
    this.#context.fillStyle = themeColor('--sys-color-neutral-container');
    for (const entry of broken) {
      const place = chart.entryIndexToCoordinates(entry);
      if (place) {
        // From the page to the field: y = 400 with the chart at 100 and the track at 180 gives
        // 120. An entry that begins left of the chart is painted from 0.
        const [x, y] = [Math.max(place.x - origin.left, 0), place.y - origin.top - this.#trackTop];
        // The half pixels widen the patch to the left and upwards, while its right and lower edges
        // stay at the entry's own.
        this.#context.fillRect(x - 0.5, y - 0.5, chart.entryWidth(entry) + 0.5, chart.getBarHeight() + 0.5);
      }
    }
  }

  #drawBallAndPaddle({ball: {x, y}, paddleX, paddleLength}: BrickGame): void {
    const context = this.#context;
    const {dark, mediumDarker, mediumLighter} = this.#palette;
    // The centre of the shading lies up and to the right of the ball's, which makes the ball look
    // lit from there.
    const ballShade = context.createRadialGradient(x + 2.5, y - 2.5, 0, x + 2.5, y - 2.5, BALL_RADIUS);
    ballShade.addColorStop(0.3, mediumLighter);
    ballShade.addColorStop(0.6, mediumDarker);
    ballShade.addColorStop(1, dark);
    context.fillStyle = ballShade;
    context.beginPath();
    context.arc(x, y, BALL_RADIUS, 0, 2 * Math.PI);
    context.fill();

    const top = this.offsetHeight - PADDLE_HEIGHT;
    const [lightX, lightY] = [paddleX + paddleLength / 3, top - 3.75];
    // Beyond the radius the last colour goes on. A paddle at 90 with length 60 is lit around x =
    // 110, and from about 140 to its end at 150 it has the plain medium tone.
    const paddleShade = context.createRadialGradient(lightX, lightY, 0, lightX, lightY, paddleLength / 2);
    paddleShade.addColorStop(0.3, dark);
    paddleShade.addColorStop(1, mediumDarker);
    context.fillStyle = paddleShade;
    context.fillRect(paddleX, top, paddleLength, PADDLE_HEIGHT);
  }
}

// Has to run before an instance is made, because the constructor of an unregistered element
// throws.
customElements.define('rorezuvu-brick-breaker', BrickBreaker);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-brick-breaker': BrickBreaker;
  }
}
