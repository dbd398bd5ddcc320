/*
 * Builds the report's navigation: a toolbar button that asks for a reset, and a tree of items that
 * can be picked by mouse or keyboard. A click or a handled key goes through one private method,
 * which marks the item and then tells listeners about it. The owner can also mark an item through
 * the public select method, which sends no event.
 */
import '#ui/legacy/toolbar/Toolbar.ts';
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './cssOverviewSidebarPanel.css?inline';

const UIStrings = {
  clearOverview: 'Clear overview',
  cssOverviewPanelSidebar: 'CSS overview panel sidebar',
} as const;
const str_ = i18n.registerUIStrings('panels/css_overview/CSSOverviewSidebarPanel', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface SidebarEvents {
  /** The user selected an item, by mouse or with `key`. */
  ItemSelected: {id: string; isMouseEvent: boolean; key: string | undefined};
  Reset: undefined;
}

/** The names of the report's sections. */
export class CSSOverviewSidebarPanel extends eventMixin<SidebarEvents, typeof VBox>(VBox) {
  readonly #list: HTMLElement;
  readonly #items = new Map<string, HTMLElement>();

  constructor() {
    super(true);
    this.registerRequiredCSS(styles);
    const toolbar = this.contentElement.createChild('rorezuvu-toolbar');
    const clear = new ToolbarButton(
      i18nString(UIStrings.clearOverview),
      'clear',
      undefined,
      'css-overview.clear-overview',
    );
    clear.addEventListener('Click', () => this.dispatchEventToListeners('Reset'));
    toolbar.appendToolbarItem(clear);
    this.#list = this.contentElement.createChild('div', 'overview-sidebar-panel');
    this.#list.role = 'tree';
    ARIAUtils.setLabel(this.#list, i18nString(UIStrings.cssOverviewPanelSidebar));
  }

  /**
   * The order of the calls is the order on screen and also the order in which the arrow keys move.
   */
  addItem(name: string, id: string): void {
    const item = this.#list.createChild('div', 'overview-sidebar-panel-item');
    item.role = 'treeitem';
    item.tabIndex = 0;
    item.textContent = name;
    item.setAttribute(
      'jslog',
      `${VisualLogging.item(`css-overview.${id}`).track({click: true, keydown: 'Enter|ArrowUp|ArrowDown'})}`,
    );
    item.addEventListener('click', () => this.#onSelect(id, false));
    item.addEventListener('keydown', event => {
      // Keys that are not listed give undefined and keep their normal effect.
      const step = {Enter: 0, ArrowDown: 1, ArrowUp: -1}[event.key];
      if (step !== undefined) {
        const ids = [...this.#items.keys()];
        // The selection wraps at both ends. With five items, ArrowDown on the last gives (4 + 1) %
        // 5 = 0, the first; ArrowUp on the first gives -1, which at() reads as the last. Enter has
        // step 0, so it picks the item itself and leaves the focus alone.
        this.#onSelect(ids.at((ids.indexOf(id) + step) % ids.length)!, step !== 0, event.key);
        event.consume(true);
      }
    });
    this.#items.set(id, item);
  }

  /**
   * The event is sent even if the item was selected already, so picking it again still reaches the
   * listeners.
   */
  #onSelect(id: string, focus: boolean, key?: string): void {
    this.select(id, focus);
    this.dispatchEventToListeners('ItemSelected', {id, isMouseEvent: !key, key});
  }

  select(id: string, focus: boolean): void {
    const selected = this.#items.get(id);
    // Unknown ids are ignored, and an item that is selected already does not take the focus again.
    if (!selected || selected.classList.contains('selected')) {
      return;
    }
    for (const item of this.#items.values()) {
      item.classList.toggle('selected', item === selected);
      ARIAUtils.setSelected(item, item === selected);
    }
    if (focus) {
      selected.focus();
    }
  }
}
