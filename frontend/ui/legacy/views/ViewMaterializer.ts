/*
 * Loads a view's widget and toolbar side by side and hands each to a callback of the owner. Calls
 * to `materialize` share one load until it fails. A failure clears the shared promise, puts a
 * message with a button into the container and still reaches the caller. The button calls
 * `materialize` again, and a success takes the message away.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import type {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import {EmptyWidget} from './EmptyWidget.ts';
import type {View} from './View.ts';

const UIStrings = {
  viewNotLoaded: 'Could not load {PH1}',
  filesMissing: 'Some of its files could not be read.',
  tryAgain: 'Try again',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/ViewMaterializer', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Filled when a view's widget has arrived, so a view that is still loading has no entry. The weak
 * keys let a dropped view be collected.
 */
const materializedWidgets = new WeakMap<View, Widget>();

/** The widget of a view that was loaded. */
export function materializedWidgetOf(view: View): Widget | null {
  return materializedWidgets.get(view) ?? null;
}

export function createToolbar(toolbarItems: readonly ToolbarItem[]): Toolbar | null {
  if (!toolbarItems.length) {
    // Null spares the caller from placing an empty toolbar.
    return null;
  }
  // `Toolbar` is imported as a type only, so the element must have been defined elsewhere for the
  // cast to hold.
  const toolbar = document.createElement('rorezuvu-toolbar') as Toolbar;
  for (const item of toolbarItems) {
    toolbar.appendToolbarItem(item);
  }
  return toolbar;
}

/**
 * Loads the view once, its toolbar beside it. If that fails, the container says so and offers another try, as does the
 * next call.
 */
export class ViewMaterializer {
  readonly #view: View;
  readonly #placeToolbar: (toolbar: Toolbar) => void;
  readonly #placeWidget: (widget: Widget) => void;
  readonly #container: Widget;
  #promise: Promise<void> | null = null;
  #failure: Widget | null = null;

  constructor(
    view: View,
    container: Widget,
    placeToolbar: (toolbar: Toolbar) => void,
    placeWidget: (widget: Widget) => void,
  ) {
    this.#view = view;
    this.#container = container;
    this.#placeToolbar = placeToolbar;
    this.#placeWidget = placeWidget;
  }

  get promise(): Promise<void> | null {
    return this.#promise;
  }

  materialize(): Promise<void> {
    // The handlers run after this assignment, even for a load that fails at once, so the reset to
    // null below is not overwritten.
    this.#promise ??= this.#load().then(
      () => this.hideFailure(),
      error => {
        this.#promise = null;
        this.#showFailure();
        throw error;
      },
    );
    return this.#promise;
  }

  #showFailure(): void {
    // The message stays up during a retry, so a second failure finds it here and doesn't add
    // another.
    if (this.#failure) {
      return;
    }
    // Nobody awaits a retry started by the button, so its error is reported here.
    const failure = createFailedView(
      this.#view.title(),
      () => void this.materialize().catch(error => reportFailedView(this.#view, error)),
    );
    failure.show(this.#container.element);
    this.#failure = failure;
  }

  hideFailure(): void {
    this.#failure?.detach();
    this.#failure = null;
  }

  async #load(): Promise<void> {
    const loadToolbar = async () => {
      const toolbar = createToolbar(await this.#view.toolbarItems());
      if (toolbar) {
        this.#placeToolbar(toolbar);
      }
    };
    const loadWidget = async () => {
      const widget = await this.#view.widget();
      // Recorded before it is placed, so that `materializedWidgetOf` already finds it while the
      // callback runs.
      materializedWidgets.set(this.#view, widget);
      this.#placeWidget(widget);
    };
    // The first rejection fails the whole load, but the other half is not cancelled and may still
    // place its part.
    await Promise.all([loadToolbar(), loadWidget()]);
  }
}

/** Stands in for a view whose files could not be read. */
export function createFailedView(title: string, tryAgain: () => void): Widget {
  const failure = new EmptyWidget(
    i18nString(UIStrings.viewNotLoaded, {PH1: title}),
    i18nString(UIStrings.filesMissing),
  );
  const button = createTextButton(i18nString(UIStrings.tryAgain), tryAgain, {jslogContext: 'try-again'});
  failure.contentElement.append(button);
  // Focusing the message leads straight to the button.
  failure.setDefaultFocusedElement(button);
  return failure;
}

export function reportFailedView(view: View, error: unknown): void {
  console.error(`Could not load the view '${view.viewId()}'`, error);
}
