/*
 * Shows the label of an entry and lets the user edit it in place. The text lives in the field,
 * outside the template; after each input it is compared with the stored label, and a difference is
 * stored and announced. Editing starts with focus or a double click and ends with Enter, Escape or
 * the loss of focus, at which point an empty label asks to be removed. Generated text takes the
 * same path as a paste. The owner places the entry's box and supplies its height.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {Directives, html, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './entryLabelOverlay.css?inline';
import {GeneratedLabel, type LabelGenerator} from './GeneratedLabel.ts';

const UIStrings = {
  entryLabel: 'Entry label',
  inputTextPrompt: 'Enter an annotation label',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/overlays/components/EntryLabelOverlay', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * They delete or move, so they still work when no more text is accepted.
 */
const KEYS_OF_A_FULL_LABEL = ['Backspace', 'Delete', 'ArrowLeft', 'ArrowRight', 'Home', 'End', 'Tab'];

/**
 * Doesn't bubble, so the owner has to listen on the label element itself.
 */
export class EmptyEntryLabelRemoveEvent extends Event {
  static readonly eventName = 'emptyentrylabelremoveevent';

  constructor() {
    super(EmptyEntryLabelRemoveEvent.eventName);
  }
}

export class EntryLabelChangeEvent extends Event {
  static readonly eventName = 'entrylabelchangeevent';
  readonly newLabel: string;

  constructor(newLabel: string) {
    super(EntryLabelChangeEvent.eventName);
    this.newLabel = newLabel;
  }
}

export class LabelAnnotationsConsentDialogVisiblityChange extends Event {
  static readonly eventName = 'labelannotationsconsentdialogvisiblitychange';
  readonly isVisible: boolean;

  constructor(isVisible: boolean) {
    super(LabelAnnotationsConsentDialogVisiblityChange.eventName, {bubbles: true, composed: true});
    this.isVisible = isVisible;
  }
}

/**
 * An editable text over an entry, or under it, with a connector and a box around the entry. It asks to be removed if it
 * is left empty.
 */
export class EntryLabelOverlay extends HTMLElement {
  static readonly LABEL_AND_CONNECTOR_SHIFT_LENGTH = 8;
  static readonly LABEL_CONNECTOR_HEIGHT = 7;
  static readonly LABEL_HEIGHT = 17;
  static readonly LABEL_PADDING = 4;
  /**
   * 17 for the text, twice 4 for the padding and 7 for the connector make 32 pixels.
   */
  static readonly LABEL_AND_CONNECTOR_HEIGHT =
    EntryLabelOverlay.LABEL_HEIGHT + 2 * EntryLabelOverlay.LABEL_PADDING + EntryLabelOverlay.LABEL_CONNECTOR_HEIGHT;
  /**
   * Keys are refused once the text is longer than this, so it can reach 101 characters, and a
   * paste is cut to the same length.
   */
  static readonly MAX_LABEL_LENGTH = 100;

  readonly #shadow = this.attachShadow({mode: 'open'});
  readonly #field: HTMLElement;
  readonly #drawsBelow: boolean;
  #label: string;
  #isEditable: boolean;
  /**
   * Null until the owner has placed the label for the first time.
   */
  #visibleHeight: number | null = null;
  /**
   * Stays set, because Enter and the loss of focus that it causes both end the edit and would each
   * send the request.
   */
  #isRemovalSent = false;
  readonly #generated = new GeneratedLabel({
    render: () => this.#render(),
    startEditing: () => this.setLabelEditabilityAndRemoveEmptyLabel(true),
    consentDialogVisibilityChanged: isVisible =>
      this.dispatchEvent(new LabelAnnotationsConsentDialogVisiblityChange(isVisible)),
    labelGenerated: label => {
      // What the user has typed meanwhile stays.
      if (!this.#label) {
        this.#setText(label);
      }
    },
  });

  constructor(label: string, drawsBelow = false) {
    super();
    this.#label = label;
    this.#drawsBelow = drawsBelow;
    this.#isEditable = !label;
    adoptStyles(this.#shadow, styles);
    // Must come before the lookup, as it creates the field. Later renders reuse that element, so
    // the reference holds.
    this.#render();
    this.#field = this.#shadow.querySelector('.input-field')!;
    // Set by hand, since the template has no text for the field and so can't overwrite what is
    // being typed.
    this.#field.textContent = label;
  }

  /** The owner sizes it. */
  entryHighlightWrapper(): HTMLElement {
    return this.#shadow.querySelector('.entry-highlight-wrapper')!;
  }

  set labelGenerator(generator: LabelGenerator | null) {
    this.#generated.generator = generator;
    this.#render();
  }

  /** A new label takes the focus when it is first placed. */
  set entryLabelVisibleHeight(height: number) {
    // Read before the height is stored, after which it could no longer be told.
    const isFirst = this.#visibleHeight === null;
    if (height !== this.#visibleHeight) {
      this.#visibleHeight = height;
      this.#render();
    }
    if (isFirst && this.#isEditable) {
      this.setLabelEditabilityAndRemoveEmptyLabel(true);
    }
  }

  /** Moves the text sideways as far as needed to read it. The connector stays. */
  keepTextWithin({left, right}: Pick<DOMRect, 'left' | 'right'>): void {
    // The shift goes into translate because render sets the wrapper's transform, and the two add
    // up.
    const {style} = this.#field.parentElement!;
    // The shift of the last call is taken out of the measurements, so that repeated calls settle
    // on the same place.
    const offset = Number.parseFloat(style.translate) || 0;
    const text = this.#field.getBoundingClientRect();
    // If there isn't room for all of it, the beginning is shown.
    const wanted = Math.max(left - (text.left - offset), Math.min(0, right - (text.right - offset)));
    style.translate = `${wanted}px`;
  }

  setLabelEditabilityAndRemoveEmptyLabel(isEditable: boolean): void {
    // While consent is being asked for, a loss of focus must not end the edit or discard the empty
    // label.
    if (!isEditable && this.#generated.isAskingForConsent) {
      return;
    }
    this.#isEditable = isEditable;
    if (isEditable) {
      this.dataset.userEditingLabel = 'true';
    } else {
      delete this.dataset.userEditingLabel;
    }
    // The field has to be editable in the DOM before it gets the focus and the caret.
    this.#render();
    if (isEditable) {
      this.#field.focus({preventScroll: true});
      this.#putCaretAtEnd();
    } else if (!this.#label && !this.#isRemovalSent) {
      // Set before the event, since a listener that removes the label at once can cause another
      // loss of focus.
      this.#isRemovalSent = true;
      this.dispatchEvent(new EmptyEntryLabelRemoveEvent());
    }
  }

  #putCaretAtEnd(): void {
    // Text that arrives while the focus is elsewhere must not take the selection away from there.
    if (this.#shadow.activeElement === this.#field) {
      getSelection()?.collapse(this.#field, this.#field.childNodes.length);
    }
  }

  #setText(text: string): void {
    // Assigning the text loses the caret and sends no input event, so both are made up for below.
    this.#field.textContent = text;
    this.#putCaretAtEnd();
    this.#commit();
  }

  #commit(): void {
    const label = this.#field.textContent?.trim() ?? '';
    // Compared after trimming, so a space typed at the end announces nothing.
    if (label !== this.#label) {
      this.#label = label;
      this.dispatchEvent(new EntryLabelChangeEvent(label));
      // An editable span sends no change event of its own, and the field's logging tracks one.
      this.#field.dispatchEvent(new Event('change', {bubbles: true, composed: true}));
      this.#render();
    }
  }

  #onKeyDown(event: KeyboardEvent): void {
    // During composition, Enter may only confirm the composed text.
    if (event.isComposing) {
      return;
    }
    if (this.#isEditable && (event.key === 'Enter' || event.key === 'Escape')) {
      // Escape would also open or close the drawer.
      event.consume(true);
      this.#field.blur();
      this.setLabelEditabilityAndRemoveEmptyLabel(false);
      return;
    }
    // Shortcuts with Ctrl or Meta still pass below, so a full label can be copied.
    const isFull = (this.#field.textContent?.length ?? 0) > EntryLabelOverlay.MAX_LABEL_LENGTH;
    if (isFull && !KEYS_OF_A_FULL_LABEL.includes(event.key) && !event.ctrlKey && !event.metaKey) {
      event.preventDefault();
    }
  }

  #onPaste(event: ClipboardEvent): void {
    event.preventDefault();
    // Plain text is added after what is there: 95 characters and 20 more are cut to 101.
    const text = `${this.#field.textContent}${event.clipboardData?.getData('text/plain') ?? ''}`;
    this.#setText(text.slice(0, EntryLabelOverlay.MAX_LABEL_LENGTH + 1));
  }

  #onFocusOut(): void {
    // The focus may be on its way to the label's own button.
    requestAnimationFrame(() => {
      if (!this.#shadow.activeElement) {
        this.setLabelEditabilityAndRemoveEmptyLabel(false);
      }
    });
  }

  #render(): void {
    const {LABEL_AND_CONNECTOR_SHIFT_LENGTH: shift, LABEL_CONNECTOR_HEIGHT: connector} = EntryLabelOverlay;
    const height = this.#visibleHeight ?? 0;
    // Below an entry that is 17 high, the text moves down by 17 + 32 + 7 = 56 pixels and the
    // connector by 24, turned around so that its circle is at the entry's side.
    const [rowShift, connectorShift] = this.#drawsBelow
      ? [
          `translate(${shift}px, ${height + EntryLabelOverlay.LABEL_AND_CONNECTOR_HEIGHT + connector}px)`,
          `translateY(${height + connector}px) rotate(180deg)`,
        ]
      : [`translateX(${-shift}px)`, undefined];
    const startEditing = (): void => {
      // Focusing the field in code also ends up here; the check keeps that from starting the edit
      // again.
      if (!this.#isEditable) {
        this.setLabelEditabilityAndRemoveEmptyLabel(true);
      }
    };
    render(
      html`<span class="label-parts-wrapper" role="region" aria-label=${i18nString(UIStrings.entryLabel)} @focusout=${() => this.#onFocusOut()}>
        <span class="label-button-input-wrapper" style=${Directives.styleMap({transform: rowShift})}>
          <span
            class="input-field ${this.#generated.isAskingForConsent ? 'fake-focus-state' : ''}"
            role="textbox"
            tabindex="0"
            contenteditable=${this.#isEditable ? 'plaintext-only' : 'false'}
            aria-label=${this.#label || i18nString(UIStrings.inputTextPrompt)}
            jslog=${VisualLogging.textField('timeline.annotations.entry-label-input').track({keydown: true, click: true, change: true})}
            @focus=${startEditing}
            @dblclick=${startEditing}
            @keydown=${(event: KeyboardEvent) => this.#onKeyDown(event)}
            @paste=${(event: ClipboardEvent) => this.#onPaste(event)}
            @input=${() => this.#commit()}></span>
          ${this.#label ? nothing : this.#generated.template()}
        </span>
        <svg class="connectorContainer" width=${2 * shift} height=${connector} style=${Directives.styleMap({transform: connectorShift})}>
          <line x1="0" y1="0" x2=${shift} y2=${connector}></line>
          <circle cx=${shift} cy=${connector} r="3"></circle>
        </svg>
        <div class="entry-highlight-wrapper"></div>
      </span>`,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-entry-label-overlay', EntryLabelOverlay);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-entry-label-overlay': EntryLabelOverlay;
  }
  // Gives listeners the fields of these events. The keys have to equal the event names above.
  interface HTMLElementEventMap {
    entrylabelchangeevent: EntryLabelChangeEvent;
    labelannotationsconsentdialogvisiblitychange: LabelAnnotationsConsentDialogVisiblityChange;
  }
}
