/*
 * Presents the request switches as one toolbar button with a checkbox menu and a badge that counts
 * the active ones. The settings behind the switches are the only filter state. Choosing an item
 * flips a setting, whose listener refreshes the badge and then raises `FilterChanged`; a change
 * made elsewhere takes the same path, so the button stays in step.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Adorner} from '#ui/components/adorners/Adorner.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import type {FilterUI, FilterUIEventTypes} from '#ui/legacy/toolbar/FilterBar.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarMenuButton} from '#ui/legacy/toolbar/ToolbarMenuButton.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {createRequestSwitches, type RequestSwitch} from './requestSwitches.ts';

const UIStrings = {
  showOnlyHideRequests: 'Show only/hide requests',
  moreFilters: 'More filters',
  showOnlyHideRequestsDropdown: 'Show only/hide requests dropdown',
} as const;
const str_ = i18n.registerUIStrings('panels/network/MoreFiltersDropDownUI', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The menu with the filters that have no room in the filter bar. */
export class MoreFiltersDropDownUI extends ObjectWrapper<FilterUIEventTypes> implements FilterUI {
  readonly #element = document.createElement('div');
  readonly #button: ToolbarMenuButton;
  readonly #count = document.createElement('span');
  readonly #countAdorner = new Adorner();
  /**
   * Also holds switches that are not offered. They get no menu item, yet they are listened to and
   * counted while their setting is on.
   */
  readonly #switches: readonly RequestSwitch[] = createRequestSwitches();

  constructor() {
    super();
    ARIAUtils.setLabel(this.#element, i18nString(UIStrings.showOnlyHideRequestsDropdown));
    this.#element.setAttribute('role', 'group');
    this.#element.setAttribute('jslog', `${VisualLogging.dropDown('more-filters').track({click: true})}`);

    this.#button = new ToolbarMenuButton(
      menu => this.showMoreFiltersContextMenu(menu),
      false,
      true,
      undefined,
      undefined,
      true,
    );
    this.#button.setText(i18nString(UIStrings.moreFilters));
    this.#countAdorner.data = {name: 'countWrapper', content: this.#count};
    this.#countAdorner.classList.add('active-filters-count');
    this.#button.setAdorner(this.#countAdorner);
    const toolbar = new Toolbar();
    toolbar.style.borderBottom = 'none';
    toolbar.appendToolbarItem(this.#button);
    this.#element.append(toolbar);

    for (const {setting} of this.#switches) {
      setting.addChangeListener(() => {
        // Runs before the event, so that listeners already find the new count and title.
        this.#update();
        this.dispatchEventToListeners('FilterChanged');
      });
    }
    // Settings may be on from the start, and the listeners report only later changes.
    this.#update();
  }

  element(): HTMLElement {
    return this.#element;
  }

  isActive(): boolean {
    return this.selectedFilters().length > 0;
  }

  /** The labels of the active filters. */
  selectedFilters(): string[] {
    return this.#switches.filter(({setting}) => setting.get()).map(({label}) => label());
  }

  showMoreFiltersContextMenu(menu: ContextMenu): void {
    for (const {setting, label, tooltip, menuContext, isOffered, endsBlock} of this.#switches) {
      if (isOffered) {
        // The handler reads the setting again when the item is chosen, so it flips the value of
        // that moment.
        menu.defaultSection().appendCheckboxItem(label(), () => setting.set(!setting.get()), {
          checked: setting.get(),
          tooltip: tooltip(),
          jslogContext: menuContext,
        });
        // Nested in the check for `isOffered`: a switch without an item draws no separator either.
        if (endsBlock) {
          menu.defaultSection().appendSeparator();
        }
      }
    }
  }

  #update(): void {
    const selected = this.selectedFilters();
    this.#count.textContent = String(selected.length);
    // With nothing selected the badge is hidden and the title falls back to the general one. Two
    // active switches show 2 and a title with both labels, separated by a comma.
    this.#countAdorner.classList.toggle('hidden', !selected.length);
    this.#button.setTitle(selected.join(', ') || i18nString(UIStrings.showOnlyHideRequests));
  }
}
