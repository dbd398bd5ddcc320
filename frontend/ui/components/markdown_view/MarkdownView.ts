/*
 * Renders parser tokens through a renderer into a shadow root and can reveal the blocks in turn.
 * While animation is on, the renderer marks new blocks as `pending`; after a render, or when an
 * animation ends, the next of them becomes `animating`. The progress is kept in the classes of the
 * elements alone.
 */
import type {Token} from 'marked';
import {html, render} from '#ui/lit/lit.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import {scheduleRender} from '../helpers/ScheduledRender.ts';
import {type CustomClasses, MarkdownLitRenderer} from './MarkdownLitRenderer.ts';
import styles from './markdownView.css?inline';

const PENDING: CustomClasses = {paragraph: 'pending', heading: 'pending', list_item: 'pending', code: 'pending'};

export interface MarkdownViewData {
  tokens: Token[];
  /** The one before it stays while none is given. */
  renderer?: MarkdownLitRenderer;
  /** Shows the blocks one after another, as if they were typed. */
  animationEnabled?: boolean;
}

/** Shows what the markdown parser has read. */
export class MarkdownView extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #tokens: Token[] = [];
  #renderer = new MarkdownLitRenderer();
  #animationEnabled = false;

  constructor() {
    super();
    adoptStyles(this.#shadow, styles);
  }

  set data({tokens, renderer, animationEnabled}: MarkdownViewData) {
    this.#tokens = tokens;
    this.#renderer = renderer ?? this.#renderer;
    if (animationEnabled) {
      this.#animationEnabled = true;
      this.#renderer.addCustomClasses(PENDING);
    } else {
      this.#finishAnimations();
    }
    void scheduleRender(this, this.#render);
  }

  #render(): void {
    render(
      html`<div class="message">${this.#tokens.map(token => this.#renderer.renderToken(token))}</div>`,
      this.#shadow,
    );
    // The class map touches only what differs from its own last render, so a block that lost
    // `pending` below isn't marked again when more tokens arrive. A block still animating will go
    // on to the next one by itself.
    if (this.#animationEnabled && !this.#shadow.querySelector('.animating')) {
      this.#showNextBlock();
    }
  }

  #showNextBlock(): void {
    const block = this.#shadow.querySelector('.pending');
    if (!block) {
      return;
    }
    const proceed = () => {
      // `#finishAnimations` may have taken the class off meanwhile; the chain then stops here.
      if (block.classList.contains('animating')) {
        block.classList.remove('animating');
        this.#showNextBlock();
      }
    };
    block.classList.replace('pending', 'animating');
    // Without animation, as with reduced motion, the block shows at once.
    if (getComputedStyle(block).animationName === 'none') {
      proceed();
    } else {
      block.addEventListener('animationend', proceed, {once: true});
    }
  }

  #finishAnimations(): void {
    // A new render wouldn't remove `animating`, since that class never came from the renderer.
    for (const block of this.#shadow.querySelectorAll('.pending, .animating')) {
      block.classList.remove('pending', 'animating');
    }
    this.#animationEnabled = false;
    this.#renderer.removeCustomClasses(PENDING);
  }
}

customElements.define('rorezuvu-markdown-view', MarkdownView);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-markdown-view': MarkdownView;
  }
}
