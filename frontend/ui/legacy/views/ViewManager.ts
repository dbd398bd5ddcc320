/*
 * Keeps views by id, and beside them the name of the location where each registered view lives,
 * and shows a view by way of that location. Construction reads the registrations once, so a view
 * registered later is not picked up by an instance that already exists. Showing goes from the id
 * to the view, to its location name, to the resolver of that name, and to the location, which is
 * revealed and then told to show the view. A move follows the same path and may first store the
 * new name, in memory and in a setting.
 */
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {isExtendedKebabCase} from '#core/platform/StringUtilities.ts';
import {endTyping} from '#ui/legacy/dom/typing.ts';
import type {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import {StackLocation} from './StackLocation.ts';
import {TabbedLocation} from './TabbedLocation.ts';
import type {View} from './View.ts';
import {revealView, ViewLocation} from './ViewLocation.ts';
import {createToolbar, materializedWidgetOf} from './ViewMaterializer.ts';
import {
  getRegisteredLocationResolvers,
  getRegisteredViewExtensions,
  type PreRegisteredView,
} from './ViewRegistration.ts';

export interface MoveViewOptions {
  shouldSelectTab?: boolean;
  /** The view is shown in the location for now, and still belongs to its old one. */
  overrideSaving?: boolean;
}

let viewManager: ViewManager | undefined;

/** Knows every view and where it lives, and shows it there. */
export class ViewManager {
  readonly #views = new Map<string, View>();
  readonly #locationNames = new Map<string, string | undefined>();
  /**
   * Maps a view id to a location name. It starts empty and gains an entry when a view is moved for
   * good.
   */
  readonly #locationOverrideSetting: Setting<Record<string, string>>;

  private constructor() {
    this.#locationOverrideSetting = Settings.instance().createSetting<Record<string, string>>(
      'views-location-override',
      {},
    );
    const overrides = this.#locationOverrideSetting.get();
    // The order here becomes the insertion order of `#views`, which `viewsForLocation` later hands
    // out unchanged.
    for (const view of viewsInOrder()) {
      const id = view.viewId();
      if (this.#views.has(id)) {
        throw new Error(`Duplicate view id '${id}'`);
      }
      if (!isExtendedKebabCase(id)) {
        throw new Error(`Invalid view ID '${id}'`);
      }
      this.#views.set(id, view);
      // A stored override wins: a view registered for 'panel' with the override 'drawer' gets
      // 'drawer'. A view with neither is stored with an undefined name.
      this.#locationNames.set(id, overrides[id] || view.location());
    }
  }

  static instance({forceNew = false}: {forceNew?: boolean} = {}): ViewManager {
    // `forceNew` replaces the shared instance. Whoever still holds the former one goes on working
    // with its separate maps.
    if (!viewManager || forceNew) {
      viewManager = new ViewManager();
    }
    return viewManager;
  }

  static removeInstance(): void {
    viewManager = undefined;
  }

  static createToolbar(toolbarItems: readonly ToolbarItem[]): Toolbar | null {
    return createToolbar(toolbarItems);
  }

  /** Called by locations when they take over a view. */
  addView(view: View): void {
    // An id already known keeps its place in the order, and a new one goes last. The location name
    // is not set here, so `viewsForLocation` doesn't list a view whose id was never registered.
    this.#views.set(view.viewId(), view);
  }

  deleteView(view: View): void {
    // The location name stays behind, so `locationNameForViewId` still answers for this id while
    // `view` throws.
    this.#views.delete(view.viewId());
  }

  /** Fails for an id that no view has. */
  view(viewId: string): View {
    const view = this.#views.get(viewId);
    if (!view) {
      throw new Error(`No view with id ${viewId} found!`);
    }
    return view;
  }

  /** False for a view that this page does not have, too. */
  isViewShowing(viewId: string): boolean {
    // The id is checked first because `materializedWidget` goes through `view`, which throws for
    // an unknown one.
    return this.#views.has(viewId) && Boolean(this.materializedWidget(viewId)?.isShowing());
  }

  locationNameForViewId(viewId: string): string {
    const name = this.#locationNames.get(viewId);
    // An unknown id ends up here, and so does a view that was registered without a location.
    if (!name) {
      throw new Error(`No location name for view with id ${viewId}`);
    }
    return name;
  }

  viewsForLocation(location: string): View[] {
    return [...this.#views.values()].filter(view => this.#locationNames.get(view.viewId()) === location);
  }

  hasViewsForLocation(location: string): boolean {
    return this.viewsForLocation(location).length > 0;
  }

  /** Null while the view isn't loaded. */
  materializedWidget(viewId: string): Widget | null {
    return materializedWidgetOf(this.view(viewId));
  }

  async resolveLocation(location?: string): Promise<ViewLocation | null> {
    if (!location) {
      // `showView` and `#showMovedView` turn this null into an error that names the view.
      return null;
    }
    const registrations = getRegisteredLocationResolvers().filter(({name}) => name === location);
    if (registrations.length > 1) {
      throw new Error(`Duplicate resolver for location: ${location}`);
    }
    if (!registrations.length) {
      throw new Error(`Unresolved location: ${location}`);
    }
    const resolver = await registrations[0].loadResolver();
    return resolver.resolveLocation(location);
  }

  /** Without a user's gesture, the view doesn't take the place of one in which the user is typing. */
  async showView(viewId: string, userGesture?: boolean, omitFocus?: boolean): Promise<void> {
    const view = this.#views.get(viewId);
    if (!view) {
      // Unlike `view`, an unknown id is only logged here, and the promise resolves as usual.
      console.error(`Could not find view for id: '${viewId}' ${new Error().stack}`);
      return;
    }
    if (userGesture) {
      endTyping();
    }
    // A location that already holds the view is used as it is. The resolver is loaded only when
    // there is none.
    const location = ViewLocation.of(view) ?? (await this.resolveLocation(this.#locationNames.get(viewId)));
    if (!location) {
      throw new Error(`Could not resolve location for view: ${viewId}`);
    }
    location.reveal();
    await location.showView(view, undefined, userGesture, omitFocus);
  }

  revealView(view: View): Promise<void> {
    return revealView(view);
  }

  /** Moves the view to another location for good, unless told otherwise. */
  moveView(
    viewId: string,
    locationName: string,
    options: MoveViewOptions = {shouldSelectTab: true, overrideSaving: false},
  ): void {
    // Empty names are ignored without an error, but an unknown id throws below, before anything is
    // stored.
    if (!viewId || !locationName) {
      return;
    }
    const view = this.view(viewId);
    if (!options.overrideSaving) {
      this.#locationNames.set(viewId, locationName);
      // The record is copied so that other moves survive: with {a: 'panel'} stored, moving b to
      // 'drawer' gives {a: 'panel', b: 'drawer'}.
      this.#locationOverrideSetting.set({...this.#locationOverrideSetting.get(), [viewId]: locationName});
    }
    // The caller gets control back before the location is resolved. Options that are passed
    // replace the default as a whole, so {overrideSaving: true} arrives here with no
    // `shouldSelectTab`.
    void this.#showMovedView(view, locationName, options.shouldSelectTab);
  }

  async #showMovedView(view: View, locationName: string, shouldSelectTab?: boolean): Promise<void> {
    const location = await this.resolveLocation(locationName);
    if (!location) {
      throw new Error(`Move view: Could not resolve location for view: ${view.viewId()}`);
    }
    location.reveal();
    // The fixed `true` and `false` are the gesture and `omitFocus`: a move counts as the user's
    // wish and lets the view take focus.
    await location.showView(view, undefined, true, false, shouldSelectTab);
  }

  showViewInLocation(viewId: string, locationName: string, shouldSelectTab = true): void {
    // Nothing is stored, so `locationNameForViewId` still gives the old location.
    this.moveView(viewId, locationName, {shouldSelectTab, overrideSaving: true});
  }

  createTabbedLocation(
    revealCallback?: () => void,
    location?: string,
    restoreSelection?: boolean,
    allowReorder?: boolean,
    defaultTab?: string | null,
  ): TabbedLocation {
    return new TabbedLocation(this, revealCallback, location, restoreSelection, allowReorder, defaultTab);
  }

  createStackLocation(revealCallback?: () => void, location?: string, jslogContext?: string): StackLocation {
    return new StackLocation(this, revealCallback, location, jslogContext);
  }
}

/** Location by location, and there by the order that the views ask for. */
function viewsInOrder(): PreRegisteredView[] {
  // Groups come in the order in which their locations are first met. They follow the registered
  // location, so a stored override doesn't change a view's place here.
  const byLocation = Map.groupBy(getRegisteredViewExtensions(), view => view.location() ?? 'none');
  return [...byLocation.values()].flatMap(views =>
    views.sort((a, b) => {
      // Orders 30 and 10 give 20, which puts the 10 first. If either is missing the two count as
      // equal, and the stable sort leaves equals as they were registered. Comparing with undefined
      // lets 0 be a real order.
      const [orderOfA, orderOfB] = [a.order(), b.order()];
      return orderOfA !== undefined && orderOfB !== undefined ? orderOfA - orderOfB : 0;
    }),
  );
}
