/*
 * Keeps the chosen message levels as bits of one number and offers them in a dropdown.
 * `itemSelected` changes the number, renames the button, redraws the items and then calls
 * `onChange`; whoever shows the messages can ask `shows` whether a level is on. The button's text
 * and the checkmarks are derived from the number, so it is the one state to keep right.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {ListModel} from '#ui/legacy/lists/ListModel.ts';
import {SoftDropDown, type SoftDropDownDelegate} from '#ui/legacy/menus/SoftDropDown.ts';
import {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import styles from './messageLevelMenu.css?inline';

const UIStrings = {
  /** The levels that are shown unless others are chosen. */
  default: 'Default',
  custom: 'Custom',
  all: 'All',
  error: 'Error',
  warning: 'Warning',
  info: 'Info',
  debug: 'Debug',
  logLevel: 'Log level:',
} as const;
const str_ = i18n.registerUIStrings('panels/media/MessageLevelMenu', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface MenuItem {
  title: string;
  /**
   * One bit for an item with a level, the whole set of bits for one without.
   */
  value: number;
  /** The level that the item shows or hides. An item without a level sets all of them. */
  level?: Protocol.Media.PlayerMessageLevel;
}

/**
 * 7 is 1 + 2 + 4, which leaves out debug; 15 adds its 8. The first item is also the initial
 * choice.
 */
const ITEMS: readonly MenuItem[] = [
  {title: UIStrings.default, value: 7},
  {title: UIStrings.all, value: 15},
  {title: UIStrings.error, value: 1, level: 'error'},
  {title: UIStrings.warning, value: 2, level: 'warning'},
  {title: UIStrings.info, value: 4, level: 'info'},
  {title: UIStrings.debug, value: 8, level: 'debug'},
];

const ROW_HEIGHT = 18;

/** Chooses which levels of messages are shown. Its button names them. */
export class MessageLevelMenu implements SoftDropDownDelegate<MenuItem> {
  readonly #onChange: () => void;
  readonly #dropDown = new SoftDropDown<MenuItem>(new ListModel([...ITEMS]), this, 'log-level');
  #bitFieldValue = ITEMS[0].value;

  constructor(onChange: () => void) {
    this.#onChange = onChange;
    this.#dropDown.setRowHeight(ROW_HEIGHT);
    this.#showTitle();
  }

  static label(): string {
    return i18nString(UIStrings.logLevel);
  }

  createToolbarItem(): ToolbarItem {
    const item = new ToolbarItem(this.#dropDown.element);
    const title = i18nString(UIStrings.default);
    item.element.classList.add('toolbar-has-dropdown');
    item.setEnabled(true);
    item.setTitle(title);
    item.element.ariaLabel = `${MessageLevelMenu.label()} ${title}`;
    return item;
  }

  shows(level: Protocol.Media.PlayerMessageLevel): boolean {
    return ITEMS.some(item => item.level === level && this.#isOn(item));
  }

  /**
   * With 7 set, 7 & 8 is 0, so debug is off. Items without a level never count as on and get no
   * checkmark.
   */
  #isOn({level, value}: MenuItem): boolean {
    return level !== undefined && (this.#bitFieldValue & value) !== 0;
  }

  #showTitle(): void {
    // 6 matches no item and reads Custom; 4 reads Info, even if it was reached by switching others
    // off.
    const item = ITEMS.find(({value}) => value === this.#bitFieldValue);
    this.#dropDown.setPlaceholderText(i18nString(item?.title ?? UIStrings.custom));
  }

  titleFor({title}: MenuItem): string {
    return i18nString(title);
  }

  createElementForItem(item: MenuItem): Element {
    const element = document.createElement('div');
    const root = createShadowRootWithCoreStyles(element, {cssFile: styles});
    root.createChild('span', 'checkmark').textContent = this.#isOn(item) ? '✓' : '';
    root.createChild('span').textContent = this.titleFor(item);
    return element;
  }

  isItemSelectable(): boolean {
    return true;
  }

  itemSelected(item: MenuItem | null): void {
    // Null stands for no selection, as set below, and must not change the levels.
    if (!item) {
      return;
    }
    // A level is toggled: 7 ^ 1 is 6, and choosing error again gives 7. Default and All replace
    // the number.
    this.#bitFieldValue = item.level ? this.#bitFieldValue ^ item.value : item.value;
    // No item stays selected, so that each can be chosen again.
    this.#showTitle();
    this.#dropDown.selectItem(null);
    // One choice may change several checkmarks, so none of the items is skipped.
    for (const shown of ITEMS) {
      this.#dropDown.refreshItem(shown);
    }
    this.#onChange();
  }

  highlightedItemChanged(): void {}
}
