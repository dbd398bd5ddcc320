import type {Widget} from '#ui/legacy/widget/Widget.ts';
import type {View} from './View.ts';
import type {ViewManager} from './ViewManager.ts';

const holders = new WeakMap<View, ViewLocation>();

/** A container widget that shows views, as tabs or as sections. A view is in one location at a time. */
export abstract class ViewLocation {
  protected readonly manager: ViewManager;
  readonly #widget: Widget;
  readonly #revealCallback?: () => void;

  constructor(manager: ViewManager, widget: Widget, revealCallback?: () => void) {
    this.manager = manager;
    this.#widget = widget;
    this.#revealCallback = revealCallback;
  }

  static of(view: View): ViewLocation | undefined {
    return holders.get(view);
  }

  widget(): Widget {
    return this.#widget;
  }

  /** Brings the location itself into sight: opens the drawer, shows the panel with the sidebar. */
  reveal(): void {
    this.#revealCallback?.();
  }

  abstract showView(
    view: View,
    insertBefore?: View | null,
    userGesture?: boolean,
    omitFocus?: boolean,
    shouldSelectTab?: boolean,
  ): Promise<void>;

  abstract removeView(view: View): void;

  protected holdView(view: View): void {
    holders.set(view, this);
  }

  /** Removes the view from its previous location. */
  protected takeOverView(view: View): void {
    const holder = holders.get(view);
    if (holder !== this) {
      holder?.removeView(view);
    }
    this.holdView(view);
    this.manager.addView(view);
  }

  protected releaseView(view: View): void {
    holders.delete(view);
    this.manager.deleteView(view);
  }
}

/** Shows the view in the location that holds it. */
export async function revealView(view: View): Promise<void> {
  const location = ViewLocation.of(view);
  location?.reveal();
  await location?.showView(view);
}

export interface ViewLocationResolver {
  resolveLocation(name: string): ViewLocation | null;
}
