import * as i18n from '#core/i18n/i18n.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {isEditing} from '#ui/legacy/dom/ElementHelpers.ts';
import {isText} from '#ui/legacy/dom/typing.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import type {View} from './View.ts';
import {materializedWidgetOf, reportFailedView, ViewMaterializer} from './ViewMaterializer.ts';

const UIStrings = {
  sPanel: '{PH1} panel',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/ContainerWidget', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The content of a tab: it loads its view when it is first shown. */
export class ContainerWidget extends VBox {
  readonly #view: View;
  readonly #materializer: ViewMaterializer;
  /** What had the focus when the view was to get it, which was still loading then. */
  #focusedBefore: HTMLElement | null = null;

  constructor(view: View) {
    super();
    this.#view = view;
    this.element.classList.add('flex-auto', 'view-container', 'overflow-auto');
    this.element.tabIndex = -1;
    ARIAUtils.markAsTabpanel(this.element);
    ARIAUtils.setLabel(this.element, i18nString(UIStrings.sPanel, {PH1: view.title()}));
    this.setDefaultFocusedElement(this.element);
    this.#materializer = new ViewMaterializer(
      view,
      this,
      toolbar => {
        toolbar.wrappable = true;
        this.element.insertBefore(toolbar, this.element.firstChild);
      },
      widget => {
        const before = this.#focusedBefore;
        // The command menu closes meanwhile and gives the focus back to where it was opened.
        const isWaiting = before !== null && (before === deepActiveElement(document) || !before.isConnected);
        const getsFocus = isWaiting || this.element.hasFocus();
        this.#focusedBefore = null;
        this.setDefaultFocusedElement(null);
        widget.show(this.element);
        if (getsFocus) {
          widget.focus();
          if (!widget.hasFocus()) {
            // A text keeps the keys if the view has nothing to focus. Otherwise Tab goes on in the view.
            (isText(before) && before.isConnected ? before : this.element).focus();
          }
          this.#focusIfLost();
        }
      },
    );
  }

  override focus(): void {
    if (!materializedWidgetOf(this.#view) && !this.element.hasFocus()) {
      this.#focusedBefore = deepActiveElement(document) as HTMLElement | null;
      if (isEditing()) {
        // A text keeps the keys until there is another place for them.
        return;
      }
    }
    super.focus();
    // The command menu closes first, and gives the focus back to where it was opened, which may be hidden by now.
    queueMicrotask(() => this.#focusIfLost());
  }

  /** Not every view has something to focus. Without it, Tab would start at the top of the window. */
  #focusIfLost(): void {
    if (this.isShowing() && document.activeElement === document.body) {
      this.element.focus();
    }
  }

  materialize(): Promise<void> {
    return this.#materializer.materialize();
  }

  override wasShown(): void {
    this.materialize().then(
      () => {
        if (this.isShowing()) {
          materializedWidgetOf(this.#view)?.show(this.element);
        }
      },
      error => reportFailedView(this.#view, error),
    );
  }
}
