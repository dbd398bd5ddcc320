/*
 * Builds a message bar in a shadow root, with optional action buttons, a close button and rows of
 * details that fold out. The buttons that close it, and Escape, end in `dispose`, which undoes the
 * listeners on the document, removes the element, hands the focus back and then tells the parent
 * view and the owner. The parent view is optional; once set, it is laid out again as the bar
 * changes size. Owners must close the bar through `dispose`, because removing the element alone
 * leaves the document listeners in place.
 */
import type {Setting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import type {Variant} from '#ui/components/buttons/Button.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {RorEzuvuCloseButton} from '#ui/legacy/controls/RorEzuvuCloseButton.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './infobar.css?inline';

const UIStrings = {
  dontShowAgain: "Don't show again",
  close: 'Close',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/Infobar', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export type InfobarType = 'info' | 'warning' | 'issue' | 'error';

const ICONS: Readonly<Record<InfobarType, string>> = {
  info: 'info',
  warning: 'warning',
  issue: 'issue-text-filled',
  error: 'cross-circle',
};

/** By these the user moves the focus. They come before it has moved. */
const INPUT_EVENTS = ['mousedown', 'keydown'] as const;

export interface InfobarAction {
  text: string;
  /**
   * Runs before the bar closes, so it still finds the bar in the page.
   */
  delegate?: () => void;
  /** The bar closes after the press. */
  dismiss: boolean;
  buttonVariant?: Variant;
  jslogContext?: string;
}

/** A message across the top of a view. Its owner places `element`; the bar goes by itself when it is dismissed. */
export class Infobar {
  readonly element = document.createElement('div');
  readonly #contentElement: HTMLElement;
  readonly #mainRow: HTMLElement;
  readonly #infoText: HTMLElement;
  readonly #disableSetting: Setting<boolean> | null;
  #closeCallback: (() => void) | null = null;
  #parentView?: Widget;
  #detailsRows?: HTMLElement;
  /** The element outside the bar that had the focus last. */
  #focusedBefore: HTMLElement | null = null;
  /**
   * Idle until `setParentView` starts the observation.
   */
  readonly #sizeObserver = new ResizeObserver(() => this.#parentView?.doResize());

  constructor(
    type: InfobarType,
    text: string,
    actions?: readonly InfobarAction[],
    disableSetting?: Setting<boolean>,
    jslogContext?: string,
  ) {
    this.element.classList.add('flex-none');
    if (jslogContext) {
      this.element.setAttribute(
        'jslog',
        `${VisualLogging.dialog(jslogContext).track({resize: true, keydown: 'Enter|Escape'})}`,
      );
    }
    const shadowRoot = createShadowRootWithCoreStyles(this.element, {cssFile: styles});
    this.#contentElement = shadowRoot.createChild('div', `infobar infobar-${type}`);
    this.#contentElement.createChild('div', 'icon-container').append(Icon.create(ICONS[type], `${type}-icon`));
    this.#mainRow = this.#contentElement.createChild('div', 'infobar-main-row');
    const infoContainer = this.#mainRow.createChild('div', 'infobar-info-container');
    this.#infoText = infoContainer.createChild('div', 'infobar-info-message').createChild('div', 'infobar-info-text');
    this.#infoText.textContent = text;
    ARIAUtils.markAsAlert(this.#infoText);

    const actionContainer = infoContainer.createChild('div', 'infobar-info-actions');
    this.#disableSetting = disableSetting ?? null;
    if (disableSetting) {
      const disable = createTextButton(i18nString(UIStrings.dontShowAgain), () => this.#onDisable(), {
        className: 'infobar-button',
      });
      actionContainer.append(disable);
    }
    // An empty array also makes the bar a group; only a missing one doesn't.
    if (actions) {
      this.#contentElement.setAttribute('role', 'group');
    }
    for (const action of actions ?? []) {
      const press = () => {
        action.delegate?.();
        if (action.dismiss) {
          this.dispose();
        }
      };
      // Without a variant of its own, an action is tonal beside the "Don't show again" button and
      // outlined otherwise.
      const button = createTextButton(action.text, press, {
        className: 'infobar-button',
        jslogContext: action.jslogContext,
        variant: action.buttonVariant ?? (disableSetting ? 'tonal' : 'outlined'),
      });
      actionContainer.append(button);
    }

    const closeButton = new RorEzuvuCloseButton();
    closeButton.classList.add('icon-container');
    closeButton.setTabbable(true);
    closeButton.setSize('SMALL');
    ARIAUtils.setDescription(closeButton, i18nString(UIStrings.close));
    onInvokeElement(closeButton, () => this.dispose());
    this.#contentElement.append(closeButton);

    // Bars of the other types can be focused as a whole, which lets Escape reach them without a
    // button being focused first.
    if (type !== 'issue') {
      this.#contentElement.tabIndex = 0;
    }
    ARIAUtils.setLabel(this.#contentElement, text);
    // Capturing on the document sees the event before handlers further down can stop it or move
    // the focus.
    for (const type of INPUT_EVENTS) {
      this.element.ownerDocument.addEventListener(type, this.#rememberFocus, true);
    }
    this.#contentElement.addEventListener('keydown', event => {
      if (event.key === 'Escape') {
        this.dispose();
        // Keeps the same Escape from also reaching handlers around the bar, such as one that
        // closes a panel.
        event.stopPropagation();
      }
    });
  }

  /** Null when the user has asked not to see this bar again. */
  static create(
    type: InfobarType,
    text: string,
    actions?: readonly InfobarAction[],
    disableSetting?: Setting<boolean>,
    jslogContext?: string,
  ): Infobar | null {
    // Only a setting that is already true suppresses the bar; without a setting it is always
    // created.
    return disableSetting?.get() ? null : new Infobar(type, text, actions, disableSetting, jslogContext);
  }

  readonly #rememberFocus = (): void => {
    // Focus inside the shadow root counts as within the host. When the user clicks from an editor
    // into the bar, mousedown still finds the editor focused and stores it; a later Tab inside the
    // bar leaves it stored.
    if (!this.element.matches(':focus-within')) {
      this.#focusedBefore = deepActiveElement(this.element.ownerDocument) as HTMLElement | null;
    }
  };

  dispose(): void {
    this.#sizeObserver.disconnect();
    for (const type of INPUT_EVENTS) {
      this.element.ownerDocument.removeEventListener(type, this.#rememberFocus, true);
    }
    // Must be read before the removal, since a removed element loses the focus.
    const hadFocus = this.element.matches(':focus-within');
    this.element.remove();
    if (hadFocus) {
      this.#returnFocus();
    }
    // Laid out only now, when the bar no longer takes up room.
    this.#parentView?.doResize();
    this.#closeCallback?.();
  }

  #returnFocus(): void {
    // Focusing does nothing if the remembered element has meanwhile been removed or hidden. The
    // focus then stays on the body, and the parent view takes it, so that keyboard users don't
    // start again from the top of the page.
    this.#focusedBefore?.focus();
    const {activeElement, body} = this.element.ownerDocument;
    if (!activeElement || activeElement === body) {
      this.#parentView?.focus();
    }
  }

  setText(text: string): void {
    this.#infoText.textContent = text;
    this.#parentView?.doResize();
  }

  setCloseCallback(callback: (() => void) | null): void {
    this.#closeCallback = callback;
  }

  /** The view is laid out again whenever the bar's size changes, also while its details expand. */
  setParentView(parentView: Widget): void {
    this.#parentView = parentView;
    // A first report follows once the bar has a size, so the view also adapts to its arrival.
    this.#sizeObserver.observe(this.element);
  }

  #onDisable(): void {
    // Stored before the bar closes, so the close callback already sees the new value.
    this.#disableSetting?.set(true);
    this.dispose();
  }

  /** Adds a row under the message, folded in at first, and returns the element that holds its text. */
  createDetailsRowMessage(message: Node | string): HTMLElement {
    // The first call rebuilds the bar around a details element; later ones add to the same rows.
    this.#detailsRows ??= this.#createDetails();
    const row = this.#detailsRows.createChild('div', 'infobar-details-row').createChild('span', 'infobar-row-message');
    // A string becomes a text node and is not parsed as HTML.
    row.append(message);
    return row;
  }

  #createDetails(): HTMLElement {
    const details = document.createElement('details');
    const summary = details.createChild('summary');
    summary.createChild('div', 'icon-container').append(Icon.create('arrow-drop-down'));
    // The swap must come first, as it uses the row's place in the bar. Were the row already inside
    // the summary, it would be replaced by its own ancestor, which the DOM refuses with an
    // exception.
    this.#mainRow.replaceWith(details);
    summary.append(this.#mainRow);
    return details.createChild('div', 'infobar-details-rows');
  }
}
