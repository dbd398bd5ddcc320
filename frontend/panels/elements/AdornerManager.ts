/*
 * Creates the badges for rows of a DOM tree, sorts them, and decides which kinds are visible.
 * `AdornerManager` keeps one map from badge name to on or off, loaded from a setting and completed
 * with the defaults. Trees register their live badges with it and deregister them later; a change
 * to the map is saved and applied to the registered badges at once. The functions for names and
 * order work without the manager.
 */
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Adorner} from '#ui/components/adorners/Adorner.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';

const UIStrings = {
  badgeSettings: 'Badge settings',
  reveal: 'reveal',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/AdornerManager', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const RegisteredAdorners = Object.freeze({
  GRID: 'grid',
  SUBGRID: 'subgrid',
  FLEX: 'flex',
  AD: 'ad',
  SCROLL_SNAP: 'scroll-snap',
  CONTAINER: 'container',
  SLOT: 'slot',
  TOP_LAYER: 'top-layer',
  REVEAL: 'reveal',
  MEDIA: 'media',
  SCROLL: 'scroll',
});
export type AdornerName = (typeof RegisteredAdorners)[keyof typeof RegisteredAdorners];

/**
 * The position in this list is the rank for sorting: Security 0, Layout 1, Default 2.
 */
const CATEGORY_ORDER = ['Security', 'Layout', 'Default'] as const;
export type AdornerCategory = (typeof CATEGORY_ORDER)[number];
/**
 * Holds just the exceptions; a name that isn't listed counts as Layout.
 */
const CATEGORIES: Record<string, AdornerCategory> = {ad: 'Security', reveal: 'Default', media: 'Default'};

export interface AdornerSetting {
  adorner: string;
  isEnabled: boolean;
}

/**
 * Answers for unknown names as well: they count as Layout and enabled. Of the registered kinds,
 * only 'media' starts disabled.
 */
export function getRegisteredAdorner(name: string): {
  name: string;
  category: AdornerCategory;
  enabledByDefault: boolean;
} {
  return {name, category: CATEGORIES[name] ?? 'Layout', enabledByDefault: name !== RegisteredAdorners.MEDIA};
}

export const AdornerDefaults: readonly AdornerSetting[] = Object.values(RegisteredAdorners).map(adorner => ({
  adorner,
  isEnabled: getRegisteredAdorner(adorner).enabledByDefault,
}));

/**
 * Negative if `a` comes first. For 'ad' and 'reveal' the result is 0 - 2 = -2, and for 'grid' and
 * 'flex' it is 0, which leaves the order to the caller.
 */
export function compareAdornerNamesByCategory(a: string, b: string): number {
  const rank = (name: string): number => CATEGORY_ORDER.indexOf(getRegisteredAdorner(name).category);
  return rank(a) - rank(b);
}

/**
 * Within a category the names decide, so 'flex' comes before 'grid'.
 */
export function adornerComparator(a: Adorner, b: Adorner): number {
  return compareAdornerNamesByCategory(a.name, b.name) || a.name.localeCompare(b.name);
}

export function createAdorner(name: AdornerName): Adorner {
  const adorner = new Adorner();
  const content = document.createElement('span');
  content.textContent = name;
  adorner.data = {name, content, jslogContext: name};
  return adorner;
}

/** A badge that leads to another place. Pressing the badge doesn't select the row. */
export function createLinkAdorner(
  name: AdornerName,
  open: () => void,
  {text = name as string, label = i18nString(UIStrings.reveal) as string, iconLast = false} = {},
): Adorner {
  const adorner = new Adorner();
  const content = document.createElement('span');
  content.className = 'adorner-with-icon';
  content.append(text);
  content[iconLast ? 'append' : 'prepend'](Icon.create('select-element'));
  adorner.data = {name, content, jslogContext: name};
  adorner.addInteraction(open, {ariaLabelDefault: label, ariaLabelActive: label});
  adorner.addEventListener('mousedown', event => event.consume());
  return adorner;
}

let instance: AdornerManager | undefined;

/** Knows which kinds of badges the user wants, and shows or hides the live badges of all DOM trees accordingly. */
export class AdornerManager {
  readonly #setting: Setting<AdornerSetting[]>;
  readonly #adorners = new Set<Adorner>();
  #enabled = new Map<string, boolean>();

  constructor(setting: Setting<AdornerSetting[]>) {
    this.#setting = setting;
    const enabled = new Map<string, boolean>();
    // Stored entries come before the defaults and the first entry for a name wins, so the user's
    // choice beats the default. Names that are no longer registered are dropped. With a stored
    // 'grid' off and an unknown 'old' on, the map has 'grid' off, no 'old', and the defaults for
    // the rest.
    for (const {adorner, isEnabled} of [...setting.get(), ...AdornerDefaults]) {
      if (!enabled.has(adorner) && AdornerDefaults.some(known => known.adorner === adorner)) {
        enabled.set(adorner, isEnabled);
      }
    }
    // Writes the merged list back to the setting, so creating a manager already stores a value.
    this.updateSettings(enabled);
  }

  static instance(): AdornerManager {
    instance ??= new AdornerManager(
      Settings.instance().createListSetting('adorner-settings', {adorner: 'string', isEnabled: 'boolean'}, 'Synced'),
    );
    return instance;
  }

  /**
   * Hands out the live map, not a copy. Changing it directly would neither save the choice nor
   * update the badges, so pass a changed copy to `updateSettings`.
   */
  getSettings(): Map<string, boolean> {
    return this.#enabled;
  }

  updateSettings(enabled: Map<string, boolean>): void {
    // Has to come before the loop, because `#showOrHide` reads the new map.
    this.#enabled = enabled;
    this.#setting.set([...enabled].map(([adorner, isEnabled]) => ({adorner, isEnabled})));
    for (const adorner of this.#adorners) {
      this.#showOrHide(adorner);
    }
  }

  isAdornerEnabled(name: string): boolean {
    return this.#enabled.get(name) ?? false;
  }

  /**
   * The badge gets its visibility right away and follows later changes until it is deregistered.
   * The set holds on to it that long.
   */
  registerAdorner(adorner: Adorner): void {
    this.#adorners.add(adorner);
    this.#showOrHide(adorner);
  }

  deregisterAdorner(adorner: Adorner): void {
    this.#adorners.delete(adorner);
  }

  populateAdornerSettingsContextMenu(menu: ContextMenu): void {
    const submenu = menu
      .viewSection()
      .appendSubMenuItem(i18nString(UIStrings.badgeSettings), false, 'show-adorner-settings');
    for (const [name, checked] of this.#enabled) {
      // Works on a copy and flips the state that the menu shows. Setting an existing key keeps its
      // place, so the order of the items stays the same.
      const flip = (): void => this.updateSettings(new Map(this.#enabled).set(name, !checked));
      submenu.defaultSection().appendCheckboxItem(name, flip, {checked, jslogContext: name});
    }
  }

  #showOrHide(adorner: Adorner): void {
    adorner[this.isAdornerEnabled(adorner.name) ? 'show' : 'hide']();
  }
}
