/*
 * Lists the event listeners of the node that is the current DOMNode flavor and, depending on a
 * setting, those of its ancestors and its window. A refresh turns these into remote objects, hands
 * them to the view and then applies the filters. A change of the flavor, of the ancestors setting
 * or of the dispatch filter runs a whole refresh, while the framework setting only filters again.
 * The remote objects share one object group, so that the next refresh can release them together.
 */
import {moduleSetting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {EventListenersView} from '#panels/event_listeners/EventListenersView.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarSettingCheckbox} from '#ui/legacy/toolbar/ToolbarCheckbox.ts';
import {ToolbarSettingComboBox} from '#ui/legacy/toolbar/ToolbarComboBox.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {ThrottledWidget} from '#ui/legacy/widget/ThrottledWidget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

const UIStrings = {
  frameworkListeners: 'Framework listeners',
  resolveFramework: 'Resolve event listeners bound with framework',
  ancestors: 'Ancestors',
  showOnAncestors: 'Show listeners on the ancestors',
  category: 'Event listeners category',
  all: 'All',
  passive: 'Passive',
  blocking: 'Blocking',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/sidebars/EventListenersWidget', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const OBJECT_GROUP = 'event-listeners-panel';

/**
 * Evaluates "self" in the default context of the node's frame, or in the first context if that
 * frame has none. Without a context, or after a failed evaluation or an exception, the result is
 * null, which doUpdate() passes on to the view among the other objects.
 */
async function windowOf(node: DOMNode): Promise<RemoteObject | null> {
  const contexts = node.domModel().runtimeModel().executionContexts();
  const context =
    contexts.findLast(({frameId, isDefault}) => isDefault && frameId === node.frameId()) ?? contexts.at(0);
  const result = await context?.evaluateGlobal(
    {expression: 'self', objectGroup: OBJECT_GROUP, silent: true},
    false,
    false,
  );
  return result && 'object' in result && !result.exceptionDetails ? result.object : null;
}

let instance: EventListenersWidget | undefined;

/** The listeners of the selected node and, if wanted, of its ancestors and its window. */
export class EventListenersWidget extends ThrottledWidget {
  readonly #view = new EventListenersView(() => this.update());
  readonly #showAncestors = moduleSetting<boolean>('show-event-listeners-for-ancestors');
  readonly #dispatchFilter = Settings.instance().createSetting('event-listener-dispatch-filter-type', 'All');
  // Misspelled on purpose: users have this name stored.
  readonly #showFramework = Settings.instance().createSetting('show-frameowkr-listeners', true);
  /**
   * The node whose runtime holds the objects of the last refresh. By the next one, the selection
   * may be in another runtime.
   */
  #lastRequestedNode: DOMNode | null = null;

  constructor() {
    super();
    this.element.setAttribute('jslog', `${VisualLogging.pane('elements.event-listeners').track({resize: true})}`);
    this.#view.element.classList.add('roomy');
    this.#view.show(this.element);
    this.#showFramework.setTitle(i18nString(UIStrings.frameworkListeners));
    this.#showFramework.addChangeListener(this.#applyFilters, this);
    this.#showAncestors.addChangeListener(this.update, this);
    this.#dispatchFilter.addChangeListener(this.update, this);
    Context.instance().addFlavorChangeListener(DOMNode, this.update, this);
    this.update();
  }

  static instance({forceNew = false}: {forceNew?: boolean} = {}): EventListenersWidget {
    // With forceNew, the new widget also takes the place of the shared one, so later calls and the
    // refresh action reach the new one.
    if (!instance || forceNew) {
      instance = new EventListenersWidget();
    }
    return instance;
  }

  toolbarItems(): ToolbarItem[] {
    const options = [
      {value: 'All', label: i18nString(UIStrings.all)},
      {value: 'Passive', label: i18nString(UIStrings.passive)},
      {value: 'Blocking', label: i18nString(UIStrings.blocking)},
    ];
    const filter = new ToolbarSettingComboBox(options, this.#dispatchFilter, i18nString(UIStrings.category));
    filter.setMaxWidth(200);
    filter.element.setAttribute('jslog', `${VisualLogging.filterDropdown().track({change: true})}`);
    filter.element.style.setProperty('field-sizing', 'content');
    const items = [
      new ToolbarSettingCheckbox(
        this.#showAncestors,
        i18nString(UIStrings.showOnAncestors),
        i18nString(UIStrings.ancestors),
      ),
      filter,
      new ToolbarSettingCheckbox(this.#showFramework, i18nString(UIStrings.resolveFramework)),
    ];
    // So they fit in one line of a sidebar with its default width, whatever is chosen.
    for (const {element} of items) {
      element.style.margin = '0';
    }
    // Must come after the loop, which includes this element and would set the margin back to 0.
    filter.element.style.marginLeft = '4px';
    filter.element.style.paddingInline = '2px';
    return [Toolbar.createActionButton('elements.refresh-event-listeners'), ...items];
  }

  /**
   * The widget is a flavor of the context only while it is visible; willHide() takes it out again.
   */
  override wasShown(): void {
    Context.instance().setFlavor(EventListenersWidget, this);
    super.wasShown();
  }

  override willHide(): void {
    Context.instance().setFlavor(EventListenersWidget, null);
  }

  override async doUpdate(): Promise<void> {
    // The old objects live in the runtime of the previous node, so they are released there, before
    // the field is overwritten.
    this.#lastRequestedNode?.domModel().runtimeModel().releaseObjectGroup(OBJECT_GROUP);
    const node = Context.instance().flavor(DOMNode);
    this.#lastRequestedNode = node;
    // Collects promises rather than results, so the requests run side by side. Promise.all() keeps
    // their order: the node, its ancestors from the nearest outwards, and the window last.
    const objects = node ? [node.resolveToObject(OBJECT_GROUP)] : [];
    if (node && this.#showAncestors.get()) {
      for (let ancestor = node.parentNode; ancestor; ancestor = ancestor.parentNode) {
        objects.push(ancestor.resolveToObject(OBJECT_GROUP));
      }
      objects.push(windowOf(node));
    }
    await this.#view.addObjects(await Promise.all(objects));
    // Has to follow addObjects(), so that the new listeners are filtered, too.
    this.#applyFilters();
  }

  #applyFilters(): void {
    const filter = this.#dispatchFilter.get();
    // The last two flags let passive and blocking listeners through, and each is switched off by
    // the opposite choice: "Passive" gives true and false, "Blocking" gives false and true, "All"
    // gives true twice.
    this.#view.showFrameworkListeners(this.#showFramework.get(), filter !== 'Blocking', filter !== 'Passive');
  }
}

/** Serves the action "elements.refresh-event-listeners". */
export class ActionDelegate {
  /**
   * Goes through instance(), which creates the widget if there is none yet. The result true
   * reports the action as handled.
   */
  handleAction(): boolean {
    EventListenersWidget.instance().update();
    return true;
  }
}
