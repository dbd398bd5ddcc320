/*
 * Defines a badge element that shows its content through a slot and can become a button. The
 * pressed state has no field of its own: it lives in `aria-pressed`, which `toggle` writes and
 * `isActive` reads. `data` should be set before the element is connected, because connecting
 * derives the label and the logging attribute from it, and `addInteraction` reads the logging
 * context once, when called.
 */
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import styles from './adorner.css?inline';

export interface AdornerData {
  /** What the badge stands for; its accessible label unless another is given. */
  name: string;
  content?: HTMLElement;
  jslogContext?: string;
}

export interface InteractionOptions {
  isToggle?: boolean;
  shouldPropagateOnKeydown?: boolean;
  ariaLabelDefault: string;
  ariaLabelActive?: string;
}

/** A small badge. `addInteraction` makes it a button, and a toggle if wanted. */
export class Adorner extends HTMLElement {
  name = '';
  #content?: HTMLElement;
  #jslogContext?: string;
  #isToggle = false;
  #ariaLabelDefault = '';
  #ariaLabelActive = '';

  constructor() {
    super();
    const shadow = this.attachShadow({mode: 'open'});
    adoptStyles(shadow, styles);
    shadow.append(document.createElement('slot'));
  }

  set data({name, content, jslogContext}: AdornerData) {
    this.name = name;
    this.#jslogContext = jslogContext;
    // Data without content leave the present content in place; new content replaces the old node,
    // which is removed first.
    if (content) {
      this.#content?.remove();
      this.append(content);
      this.#content = content;
    }
  }

  /** The copy has a copy of the content. */
  override cloneNode(_deep?: boolean): Node {
    // A shallow copy, as `data` appends the copied content itself; a deep one would bring the
    // content twice. Attributes such as the label and `aria-pressed` come along, but listeners and
    // the toggle setting do not, so the copy is not interactive until `addInteraction` is called
    // on it.
    const clone = super.cloneNode(false) as Adorner;
    const content = this.#content?.cloneNode(true) as HTMLElement | undefined;
    clone.data = {name: this.name, content, jslogContext: this.#jslogContext};
    return clone;
  }

  /**
   * Attributes wait until here because a custom element's constructor must not add them when it is
   * made by `createElement`. Those already present win, so moving the badge keeps the label of its
   * current state.
   */
  connectedCallback(): void {
    if (!this.hasAttribute('aria-label')) {
      this.setAttribute('aria-label', this.name);
    }
    if (this.#jslogContext && !this.hasAttribute('jslog')) {
      this.setAttribute('jslog', `${VisualLogging.adorner(this.#jslogContext)}`);
    }
  }

  adoptedCallback(): void {
    adoptStyles(this.shadowRoot!, styles);
  }

  isActive(): boolean {
    return this.getAttribute('aria-pressed') === 'true';
  }

  toggle(forcedState?: boolean): void {
    // Until `addInteraction` has asked for a toggle, calls are ignored, forced or not.
    if (!this.#isToggle) {
      return;
    }
    const isActive = forcedState ?? !this.isActive();
    this.setAttribute('aria-pressed', String(isActive));
    // An empty label falls back to the name: without `ariaLabelActive`, a pressed "grid" badge is
    // labelled "grid".
    this.setAttribute('aria-label', (isActive ? this.#ariaLabelActive : this.#ariaLabelDefault) || this.name);
  }

  show(): void {
    this.classList.remove('hidden');
  }

  hide(): void {
    this.classList.add('hidden');
  }

  /** To be called once. The action sees the state after the click. */
  addInteraction(action: (event: Event) => void, options: InteractionOptions): void {
    const {isToggle = false, shouldPropagateOnKeydown = false, ariaLabelDefault, ariaLabelActive = ''} = options;
    this.#isToggle = isToggle;
    this.#ariaLabelDefault = ariaLabelDefault;
    this.#ariaLabelActive = ariaLabelActive;
    this.setAttribute('aria-label', ariaLabelDefault);
    // Overwrites the attribute set on connection, since clicks are to be logged from now on.
    if (this.#jslogContext) {
      this.setAttribute('jslog', `${VisualLogging.adorner(this.#jslogContext).track({click: true})}`);
    }
    if (isToggle) {
      // Has to be registered before `action`: listeners on one element run in the order they were
      // added, and the action relies on `isActive` being up to date.
      this.addEventListener('click', () => this.toggle());
      this.toggle(false);
    }
    this.addEventListener('click', action);
    this.classList.add('clickable');
    this.setAttribute('role', 'button');
    this.tabIndex = 0;
    this.addEventListener('keydown', event => {
      if (event.code === 'Enter' || event.code === 'Space') {
        // Keys go through a click, so toggle and action run just as they do for the mouse.
        this.click();
        if (!shouldPropagateOnKeydown) {
          event.stopPropagation();
        }
      }
    });
  }
}

customElements.define('rorezuvu-adorner', Adorner);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-adorner': Adorner;
  }
}
