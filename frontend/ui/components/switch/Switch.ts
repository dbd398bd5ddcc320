/*
 * Draws a checkbox as a slider and keeps its state in private fields. Setters render at once, even
 * off the page, and fire nothing; a click of the user goes from the checkbox through `#change` to
 * a `SwitchChangeEvent`.
 */
import {Directives, html, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import styles from './switch.css?inline';

/** The user changed a switch. */
export class SwitchChangeEvent extends Event {
  static readonly eventName = 'switchchange';
  readonly checked: boolean;

  constructor(checked: boolean) {
    // Doesn't bubble, so listeners belong on the switch itself.
    super(SwitchChangeEvent.eventName);
    this.checked = checked;
  }
}

export class Switch extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #checked = false;
  #disabled = false;
  #jslogContext = '';

  get checked(): boolean {
    return this.#checked;
  }

  set checked(checked: boolean) {
    this.#checked = checked;
    this.#render();
  }

  get disabled(): boolean {
    return this.#disabled;
  }

  set disabled(disabled: boolean) {
    this.#disabled = disabled;
    this.#render();
  }

  get jslogContext(): string {
    return this.#jslogContext;
  }

  set jslogContext(jslogContext: string) {
    this.#jslogContext = jslogContext;
    this.#render();
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
    this.#render();
  }

  /**
   * The state is stored before the event goes out, so a listener that reads `checked` gets the new
   * value. Nothing is rendered, as the checkbox has already changed.
   */
  readonly #change = (event: Event): void => {
    this.#checked = (event.target as HTMLInputElement).checked;
    this.dispatchEvent(new SwitchChangeEvent(this.#checked));
  };

  /**
   * `live` compares with the checkbox itself and not with the last rendered value. After rendering
   * `true` and a click that unchecks it, setting `true` again would otherwise look like no change.
   */
  #render(): void {
    const jslog = this.#jslogContext && VisualLogging.toggle(this.#jslogContext).track({change: true});
    // The label forwards a click to the checkbox; only that second click is visible to others.
    render(
      html`<label role="button" jslog=${jslog || nothing}>
        <input
          type="checkbox"
          .checked=${Directives.live(this.#checked)}
          ?disabled=${this.#disabled}
          @change=${this.#change}
        />
        <span class="slider" @click=${(event: Event) => event.stopPropagation()}></span>
      </label>`,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-switch', Switch);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-switch': Switch;
  }

  // Gives listeners for this event name the right event type.
  interface HTMLElementEventMap {
    switchchange: SwitchChangeEvent;
  }
}
