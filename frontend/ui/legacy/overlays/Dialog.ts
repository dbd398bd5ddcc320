import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {openDialogs} from '#ui/components/dialogs/openDialogs.ts';
import {RorEzuvuCloseButton} from '#ui/legacy/controls/RorEzuvuCloseButton.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {KeyboardShortcut, Keys} from '#ui/legacy/dom/KeyboardShortcut.ts';
import {isTyping} from '#ui/legacy/dom/typing.ts';
import {WidgetFocusRestorer} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './dialog.css?inline';
import {GlassPane, GlassPanePanes} from './GlassPane.ts';

export interface DialogEvents {
  hidden: undefined;
}

/** What happens to the tab stops outside an open dialog. */
export type OutsideTabIndexBehavior =
  | 'DisableAllTabIndex'
  /** The inspected page's side of the window keeps its tab stops. */
  | 'PreserveMainViewTabIndex'
  | 'PreserveTabIndex';

let currentDialog: Dialog | null = null;
let inspectedPageSide: () => Node | null | undefined = () => null;

/**
 * A modal glass pane: one at a time, it keeps the focus inside, gives it back when it hides, and closes by Escape and by
 * a click outside.
 */
export class Dialog extends eventMixin<DialogEvents, typeof GlassPane>(GlassPane) {
  #outsideTabIndexBehavior: OutsideTabIndexBehavior = 'DisableAllTabIndex';
  readonly #savedTabIndexes = new Map<HTMLElement, number>();
  #focusRestorer: WidgetFocusRestorer | null = null;
  #closesOnEscape = true;
  #onEscape: ((event: KeyboardEvent) => void) | null = null;
  #document: Document | null = null;

  /** Screen readers announce the title. It is not shown. */
  constructor(title: string, jslogContext?: string) {
    super();
    this.registerRequiredCSS(styles);
    this.contentElement.tabIndex = 0;
    this.contentElement.addEventListener('focus', () => this.widget().focus());
    if (jslogContext) {
      this.setJsLog(`${VisualLogging.dialog(jslogContext).track({resize: true, keydown: 'Escape'})}`);
    }
    this.widget().setDefaultFocusedElement(this.contentElement);
    this.setPointerEventsBehavior('BlockedByGlassPane');
    this.setOutsideClickCallback(event => {
      this.hide();
      event.consume(true);
    });
    ARIAUtils.markAsModalDialog(this.contentElement);
    this.setTitle(title);
  }

  static hasInstance(): boolean {
    return Boolean(currentDialog);
  }

  static getInstance(): Dialog | null {
    return currentDialog;
  }

  /** Whether the element lies behind an open dialog. */
  static covers(element: Element | null): boolean {
    return Boolean(element && currentDialog?.isShowing() && !currentDialog.isBelowOrHolds(element));
  }

  /** The main view names the part of the window that "PreserveMainViewTabIndex" leaves alone. */
  static setInspectedPageSide(side: () => Node | null | undefined): void {
    inspectedPageSide = side;
  }

  /** Shows the dialog in the given document or the element's one; by default in the page's own. */
  override show(where?: Document | Element | null): void {
    if (this.isShowing()) {
      return;
    }
    const target = where instanceof Element ? where.ownerDocument : (where ?? document);
    this.#document = target;
    target.addEventListener('keydown', this.#onKeyDown, true);
    currentDialog?.hide();
    if (!isTyping(document)) {
      for (const dialog of openDialogs) {
        dialog.closeAtOnce();
      }
    }
    currentDialog = this;
    this.#disableOutsideTabStops(target);
    super.show(target);
    ARIAUtils.setModalAlertContainer(this.contentElement);
    this.#focusRestorer = new WidgetFocusRestorer(this.widget());
  }

  override hide(): void {
    if (!this.isShowing()) {
      return;
    }
    if (currentDialog === this) {
      // Before the focus goes back, and before the announcement, so that a listener may open the next dialog.
      currentDialog = null;
      ARIAUtils.setModalAlertContainer(null);
    }
    this.#focusRestorer?.restore();
    super.hide();
    this.#document?.removeEventListener('keydown', this.#onKeyDown, true);
    for (const [element, tabIndex] of this.#savedTabIndexes) {
      element.tabIndex = tabIndex;
    }
    this.#savedTabIndexes.clear();
    this.dispatchEventToListeners('hidden');
  }

  setTitle(title: string): void {
    ARIAUtils.setLabel(this.contentElement, title);
  }

  setCloseOnEscape(close: boolean): void {
    this.#closesOnEscape = close;
  }

  /** Called first on Escape; an event that it consumes doesn't close the dialog. */
  setEscapeKeyCallback(callback: ((event: KeyboardEvent) => void) | null): void {
    this.#onEscape = callback;
  }

  setOutsideTabIndexBehavior(behavior: OutsideTabIndexBehavior): void {
    this.#outsideTabIndexBehavior = behavior;
  }

  addCloseButton(): void {
    const button = new RorEzuvuCloseButton();
    button.classList.add('dialog-close-button');
    button.addEventListener('click', () => this.hide());
    this.contentElement.append(button);
  }

  #disableOutsideTabStops(target: Document): void {
    if (this.#outsideTabIndexBehavior === 'PreserveTabIndex') {
      return;
    }
    const exempt = this.#outsideTabIndexBehavior === 'PreserveMainViewTabIndex' ? inspectedPageSide() : null;
    this.#savedTabIndexes.clear();
    for (let node: Node | null = target; node; node = node.traverseNextNode(target)) {
      if (!(node instanceof HTMLElement) || exempt?.isSelfOrAncestor(node)) {
        continue;
      }
      const {tabIndex} = node;
      if (tabIndex >= 0) {
        this.#savedTabIndexes.set(node, tabIndex);
        node.tabIndex = -1;
      } else if (node.hasAttribute('contenteditable')) {
        // An editable element is a tab stop even though its tab index reads -1.
        this.#savedTabIndexes.set(node, Number(node.getAttribute('tabindex') ?? 0));
        node.tabIndex = -1;
      }
    }
  }

  readonly #onKeyDown = (event: KeyboardEvent): void => {
    if (event.keyCode !== Keys.Esc.code || !KeyboardShortcut.hasNoModifiers(event)) {
      return;
    }
    const path = event.composedPath();
    if ([...GlassPanePanes].some(pane => pane !== this && path.includes(pane.element))) {
      // Meant for a menu that was opened from the dialog.
      return;
    }
    if (path.some(node => node instanceof Element && node.hasAttribute('data-takes-escape'))) {
      // It ends an edit inside the dialog.
      return;
    }
    this.#onEscape?.(event);
    if (!event.handled && this.#closesOnEscape) {
      event.consume(true);
      this.hide();
    }
  };
}
