/*
 * Stacks views in one vertical box, each wrapped in an expandable container that is kept by view
 * id. Views come in through the constructor, when it is given a location name, or later through
 * appendView and showView; showView also expands the section and waits for that. Adding takes the
 * view from the location that held it before, and removal gives it up both here and in the
 * manager.
 */
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {ExpandableViewContainer} from './ExpandableViewContainer.ts';
import type {View} from './View.ts';
import {ViewLocation} from './ViewLocation.ts';
import type {ViewManager} from './ViewManager.ts';

/** Views as expandable sections, one below the other. */
export class StackLocation extends ViewLocation {
  readonly #stack: VBox;
  readonly #sections = new Map<string, ExpandableViewContainer>();

  constructor(manager: ViewManager, revealCallback?: () => void, location?: string, jslogContext?: string) {
    const stack = new VBox();
    super(manager, stack, revealCallback);
    this.#stack = stack;
    stack.element.setAttribute('jslog', `${VisualLogging.pane(jslogContext || 'sidebar').track({resize: true})}`);
    ARIAUtils.markAsTree(stack.element);
    if (location) {
      this.appendApplicableItems(location);
    }
  }

  appendView(view: View, insertBefore?: View | null): void {
    // Adding a view twice keeps its first section and place, so showView can call this for a view
    // that is already here.
    if (this.#sections.has(view.viewId())) {
      return;
    }
    this.takeOverView(view);
    const section = new ExpandableViewContainer(view);
    // A neighbour that has no section here gives undefined, and the new section is then shown
    // without an anchor.
    const next = insertBefore ? this.#sections.get(insertBefore.viewId()) : undefined;
    this.#sections.set(view.viewId(), section);
    section.show(this.#stack.contentElement, next?.element);
  }

  override async showView(view: View, insertBefore?: View | null): Promise<void> {
    this.appendView(view, insertBefore);
    await this.#sections.get(view.viewId())?.expand();
  }

  override removeView(view: View): void {
    const section = this.#sections.get(view.viewId());
    if (section) {
      section.detach();
      this.#sections.delete(view.viewId());
      this.releaseView(view);
    }
  }

  appendApplicableItems(location: string): void {
    for (const view of this.manager.viewsForLocation(location)) {
      this.appendView(view);
    }
  }
}
