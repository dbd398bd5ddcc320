import type {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import type {View} from './View.ts';

const materializedWidgets = new WeakMap<View, Widget>();

/** The widget of a view that was loaded. */
export function materializedWidgetOf(view: View): Widget | null {
  return materializedWidgets.get(view) ?? null;
}

export function createToolbar(toolbarItems: readonly ToolbarItem[]): Toolbar | null {
  if (!toolbarItems.length) {
    return null;
  }
  const toolbar = document.createElement('rorezuvu-toolbar') as Toolbar;
  for (const item of toolbarItems) {
    toolbar.appendToolbarItem(item);
  }
  return toolbar;
}

/** Loads the view once, its toolbar beside it. What failed is tried again the next time. */
export class ViewMaterializer {
  readonly #view: View;
  readonly #placeToolbar: (toolbar: Toolbar) => void;
  readonly #placeWidget: (widget: Widget) => void;
  #promise: Promise<void> | null = null;

  constructor(view: View, placeToolbar: (toolbar: Toolbar) => void, placeWidget: (widget: Widget) => void) {
    this.#view = view;
    this.#placeToolbar = placeToolbar;
    this.#placeWidget = placeWidget;
  }

  get promise(): Promise<void> | null {
    return this.#promise;
  }

  materialize(): Promise<void> {
    this.#promise ??= this.#load().catch(error => {
      this.#promise = null;
      throw error;
    });
    return this.#promise;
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
      materializedWidgets.set(this.#view, widget);
      this.#placeWidget(widget);
    };
    await Promise.all([loadToolbar(), loadWidget()]);
  }
}

export function reportFailedView(view: View, error: unknown): void {
  console.error(`Could not load the view '${view.viewId()}'`, error);
}
