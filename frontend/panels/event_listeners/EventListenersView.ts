/*
 * Shows event listeners as a tree, with one group per event type and one row per listener. A
 * lookup asks for the listeners of all objects at once, and only then are the old rows replaced,
 * unless another lookup or reset came in between. Groups are made on demand and kept in a map, so
 * one that has lost its rows is hidden rather than discarded. Rows share the view's linkifier and
 * announce a changed passive state through the callback handed down to them. Filtering only sets
 * the hidden flag of rows that already exist.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {compare} from '#core/platform/StringUtilities.ts';
import {DOMDebuggerModel} from '#core/sdk/dom_debugger/DOMDebuggerModel.ts';
import type {EventListener} from '#core/sdk/dom_debugger/EventListener.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {RemoteObjectProperty} from '#core/sdk/runtime/RemoteObjectProperty.ts';
import {Button} from '#ui/components/buttons/Button.ts';
import {
  createPropertyValueWithCustomSupport,
  ObjectPropertiesSectionsTreeOutline,
} from '#ui/legacy/components/object_ui/ObjectPropertiesSection.ts';
import {ObjectPropertyTreeElement} from '#ui/legacy/components/object_ui/ObjectPropertyTreeElement.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {frameworkEventListeners} from './EventListenersUtils.ts';
import styles from './eventListenersView.css?inline';

const UIStrings = {
  noEventListeners: 'No event listeners',
  explanation: 'On this page you will find registered event listeners',
  deleteEventListener: 'Delete event listener',
  togglePassive: 'Toggle Passive',
  toggleWhetherPassive: 'Toggle whether event listener is passive or blocking',
  openInElementsPanel: 'Open in Elements panel',
  passive: 'Passive',
  groupLabel: '{PH1}, event listener',
} as const;
const str_ = i18n.registerUIStrings('panels/event_listeners/EventListenersView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The browser's own listeners of the object, with those of frameworks marked, then those that frameworks report. */
async function listenersOf(object: RemoteObject): Promise<EventListener[]> {
  // Neither lookup needs the other's answer, so they run side by side. Without a DOMDebuggerModel
  // raw falls back to an empty list, and the framework lookup finds nothing either.
  const [raw = [], {eventListeners, internalHandlers}] = await Promise.all([
    object.runtimeModel().target().model(DOMDebuggerModel)?.eventListeners(object),
    frameworkEventListeners(object),
  ]);
  // The call below and the loop after it both use this array, so that the answer at an index
  // belongs to the candidate at that index. A listener without a handler can't be compared and
  // keeps its origin.
  const candidates = raw.filter(listener => listener.handler());
  const isInternal = await internalHandlers?.object().callFunctionJSON(
    function (this: unknown[], ...handlers: unknown[]) {
      // Runs in the page, where `this` is the array of internal handlers and the arguments are the
      // functions themselves, so includes compares by identity. Handlers a, b, c against an array
      // holding b give false, true, false.
      return handlers.map(handler => this.includes(handler));
    },
    candidates.map(listener => RemoteObject.toCallArgument(listener.handler())),
  );
  for (const [index, listener] of candidates.entries()) {
    if (isInternal?.[index]) {
      listener.markAsFramework();
    }
  }
  return [...raw, ...eventListeners];
}

/** The event listeners of some objects of a page, grouped by event type. */
export class EventListenersView extends VBox {
  readonly treeOutline = new ObjectPropertiesSectionsTreeOutline({readOnly: true});
  readonly #emptyHolder = this.element.createChild('div', 'placeholder hidden');
  readonly #linkifier = new Linkifier();
  /** Groups outlive their rows, so that they stay open across refreshes. */
  readonly #groups = new Map<string, EventListenersTreeElement>();
  readonly #changeCallback: () => void;
  readonly #enableDefaultTreeFocus: boolean;
  /** Grows with each reset; answers to an earlier lookup are dropped. */
  #generation = 0;

  /** The empty state is one line, unless the owner gives the element the class "roomy". */
  constructor(changeCallback: () => void, enableDefaultTreeFocus = false) {
    super();
    this.#changeCallback = changeCallback;
    this.#enableDefaultTreeFocus = enableDefaultTreeFocus;
    this.element.classList.add('event-listeners-view');
    this.registerRequiredCSS(styles);

    const header = i18nString(UIStrings.noEventListeners);
    // Lets focus() reach the holder by script while the Tab key passes over it.
    this.#emptyHolder.tabIndex = -1;
    this.#emptyHolder.createChild('span', 'gray-info-message').textContent = header;
    new EmptyWidget(header, i18nString(UIStrings.explanation)).show(this.#emptyHolder);

    this.treeOutline.registerRequiredCSS(styles);
    this.treeOutline.hideOverflow();
    this.treeOutline.setShowSelectionOnKeyboardFocus(true);
    this.element.append(this.treeOutline.element);
  }

  /**
   * Has an effect only if the owner asked for it in the constructor. The focus then goes to the
   * tree or to the empty holder, whichever is showing.
   */
  override focus(): void {
    if (!this.#enableDefaultTreeFocus) {
      return;
    }
    if (this.#emptyHolder.classList.contains('hidden')) {
      this.treeOutline.forceSelect();
    } else {
      this.#emptyHolder.focus();
    }
  }

  /** Replaces the rows by the listeners of these objects. */
  async addObjects(objects: ReadonlyArray<RemoteObject | null>): Promise<void> {
    // Taken before the first await, so the number identifies this lookup. If two calls overlap,
    // with 1 and 2, the first one finds 2 after its await and leaves without touching the rows.
    const generation = ++this.#generation;
    const found = await Promise.all(
      objects.filter(object => object !== null).map(async object => ({object, listeners: await listenersOf(object)})),
    );
    if (generation !== this.#generation) {
      return;
    }
    // The old rows stay until the new listeners are known. From here to the end nothing is
    // awaited, so the rows of two lookups can't mix.
    this.reset();
    // Rows are inserted at the top, and those of the first object should come first.
    for (const {object, listeners} of found.reverse()) {
      for (const listener of listeners) {
        this.#group(listener.type()).addObjectEventListener(listener, object);
      }
    }
    this.addEmptyHolderIfNeeded();
  }

  /**
   * Exactly one of the two framework origins is hidden: with showFramework the rows marked
   * 'Framework', without it those marked 'FrameworkUser'. Independently of that, a passive
   * listener needs showPassive and any other needs showBlocking. With showFramework and
   * showPassive alone, a passive 'FrameworkUser' row is shown and a blocking one is not.
   */
  showFrameworkListeners(showFramework: boolean, showPassive: boolean, showBlocking: boolean): void {
    const hiddenOrigin = showFramework ? 'Framework' : 'FrameworkUser';
    for (const group of this.#groups.values()) {
      for (const row of group.children() as ObjectEventListenerBar[]) {
        const listener = row.eventListener();
        row.hidden = listener.origin() === hiddenOrigin || !(listener.passive() ? showPassive : showBlocking);
      }
      // Must follow the loop, because it judges the group by the hidden flags just set.
      group.hideIfEmpty();
    }
  }

  reset(): void {
    // Counting here as well makes a pending lookup drop its answer; otherwise its rows would turn
    // up after the reset.
    this.#generation++;
    for (const group of this.#groups.values()) {
      group.removeChildren();
    }
    // The links it made were part of the rows just removed.
    this.#linkifier.reset();
  }

  /**
   * Call this after changing the rows: it shows the groups that have children, swaps the tree with
   * the empty holder and selects the first group shown. With no such group the tree also stops
   * being focusable.
   */
  addEmptyHolderIfNeeded(): void {
    const groups = this.treeOutline.rootElement().children();
    for (const group of groups) {
      group.hidden = !group.childCount();
    }
    const first = groups.find(group => !group.hidden);
    this.#emptyHolder.classList.toggle('hidden', Boolean(first));
    this.treeOutline.element.classList.toggle('hidden', !first);
    first?.select(true);
    this.treeOutline.setFocusable(Boolean(first));
  }

  /**
   * Creates a group on first use and inserts it in the order of the type names, so 'keydown' goes
   * between 'click' and 'scroll'. Later calls return the same instance from the map, also after a
   * reset.
   */
  #group(type: string): EventListenersTreeElement {
    let group = this.#groups.get(type);
    if (!group) {
      group = new EventListenersTreeElement(type, this.#linkifier, this.#changeCallback);
      this.#groups.set(type, group);
      this.treeOutline.appendChild(group, EventListenersTreeElement.comparator);
    }
    return group;
  }
}

/** The listeners of one event type. */
export class EventListenersTreeElement extends TreeElement {
  readonly #linkifier: Linkifier;
  readonly #changeCallback: () => void;

  constructor(type: string, linkifier: Linkifier, changeCallback: () => void) {
    super(type);
    this.toggleOnClick = true;
    this.#linkifier = linkifier;
    this.#changeCallback = changeCallback;
    ARIAUtils.setLabel(this.listItemElement, i18nString(UIStrings.groupLabel, {PH1: type}));
  }

  /**
   * Handed over as a bare function, so it must not use `this`.
   */
  static comparator(a: TreeElement, b: TreeElement): number {
    return compare(a.titleAsText(), b.titleAsText());
  }

  addObjectEventListener(listener: EventListener, object: RemoteObject): void {
    // Each new row goes on top, so the listeners a, b, c of one object are listed as c, b, a.
    this.insertChild(new ObjectEventListenerBar(listener, object, this.#linkifier, this.#changeCallback), 0);
  }

  /**
   * True for a group without rows too, since `every` holds for an empty list.
   */
  hideIfEmpty(): void {
    this.hidden = this.children().every(row => row.hidden);
  }
}

/** One listener on one object. */
export class ObjectEventListenerBar extends TreeElement {
  readonly #listener: EventListener;
  readonly #object: RemoteObject;
  readonly #changeCallback: () => void;
  readonly #value: HTMLElement;

  constructor(listener: EventListener, object: RemoteObject, linkifier: Linkifier, changeCallback: () => void) {
    // The title stays empty until the end of the constructor, when the finished element replaces
    // it. The row is expandable because onpopulate supplies its children.
    super('', true);
    this.#listener = listener;
    this.#object = object;
    this.#changeCallback = changeCallback;

    const title = document.createElement('span');
    title.className = 'event-listener-details';
    this.#value = createPropertyValueWithCustomSupport(object, false, false).element;
    title.append(this.#value);
    // Appends a button to the title and returns it, so that the caller can set its look. Consuming
    // the click keeps it from also acting on the row around the button.
    const addButton = (run: () => void): Button => {
      const button = title.appendChild(new Button());
      button.addEventListener('click', event => {
        event.consume();
        run();
      });
      return button;
    };
    if (listener.canRemove()) {
      addButton(() => this.removeListener()).data = {
        variant: 'icon',
        size: 'MICRO',
        iconName: 'bin',
        title: i18nString(UIStrings.deleteEventListener),
        jslogContext: 'delete-event-listener',
      };
    }
    // The button needs both conditions, whereas the context menu offers its Passive entry for
    // other types too and looks at canTogglePassive alone.
    if (listener.isScrollBlockingType() && listener.canTogglePassive()) {
      const button = addButton(() => this.togglePassiveListener());
      button.textContent = i18nString(UIStrings.togglePassive);
      button.data = {variant: 'text', size: 'SMALL', title: i18nString(UIStrings.toggleWhetherPassive)};
      button.setAttribute('jslog', `${VisualLogging.action('passive').track({click: true})}`);
    }
    const link = linkifier.linkifyRawLocation(listener.location(), listener.sourceURL());
    title.createChild('span', 'event-listener-tree-subtitle').append(link);
    this.title = title;
    this.listItemElement.addEventListener('contextmenu', event => this.#showMenu(event, link));
  }

  eventListener(): EventListener {
    return this.#listener;
  }

  /**
   * Builds the children on demand: three flags and, if there is one, the handler. Each name
   * doubles as the method to call on the listener, so a name added to the list needs a method of
   * the same name.
   */
  override async onpopulate(): Promise<void> {
    const listener = this.#listener;
    const runtimeModel = listener.domDebuggerModel().runtimeModel();
    const properties = (['useCapture', 'passive', 'once'] as const).map(name =>
      runtimeModel.createRemotePropertyFromPrimitiveValue(name, listener[name]()),
    );
    const handler = listener.handler();
    if (handler) {
      properties.push(new RemoteObjectProperty('handler', handler));
    }
    ObjectPropertyTreeElement.populateWithProperties(this, properties, [], true, true);
  }

  override onenter(): boolean {
    this.#value.click();
    return true;
  }

  override ondelete(): boolean {
    // Deleting by key obeys the same condition as the button and the menu entry; false says that
    // nothing was done.
    if (!this.#listener.canRemove()) {
      return false;
    }
    this.removeListener();
    return true;
  }

  /**
   * Takes the row out at once and doesn't wait for the removal in the page.
   */
  removeListener(): void {
    // Read first, because removing the row detaches it from its group. For a row without a group
    // the steps below do nothing, and the listener is still removed.
    const group = this.parent as EventListenersTreeElement | null;
    group?.removeChild(this);
    if (!group?.childCount()) {
      group?.collapse();
    }
    // Also hides a group whose remaining rows are all filtered out.
    group?.hideIfEmpty();
    void this.#listener.remove();
  }

  togglePassiveListener(): void {
    // The row doesn't update itself. The owner is told once the change has gone through, and isn't
    // told if it fails.
    void this.#listener.togglePassive().then(this.#changeCallback);
  }

  #showMenu(event: Event, link: HTMLElement): void {
    const menu = new ContextMenu(event);
    if (event.target !== link) {
      menu.appendApplicableItems(link);
    }
    const section = menu.defaultSection();
    // Only a DOM node has a place in the Elements panel.
    if (this.#object.subtype === 'node') {
      // The revealer reports it when the node is gone.
      section.appendItem(i18nString(UIStrings.openInElementsPanel), () => void reveal(this.#object).catch(() => {}), {
        jslogContext: 'reveal-in-elements',
      });
    }
    section.appendItem(i18nString(UIStrings.deleteEventListener), () => this.removeListener(), {
      disabled: !this.#listener.canRemove(),
      jslogContext: 'delete-event-listener',
    });
    section.appendCheckboxItem(i18nString(UIStrings.passive), () => this.togglePassiveListener(), {
      checked: this.#listener.passive(),
      disabled: !this.#listener.canTogglePassive(),
      jslogContext: 'passive',
    });
    void menu.show();
  }
}
