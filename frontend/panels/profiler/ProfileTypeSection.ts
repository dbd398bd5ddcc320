/*
 * Arranges the sidebar: a row for the launcher, and a section for each type with the rows of its
 * profiles. Profiles added under the same title are gathered below a group row as soon as there
 * are two, and the group row goes away when one is left. The section remembers for each profile
 * its row and the group it joined, so a later change of title does not affect where it is found.
 * Rows that change parent go through one helper that preserves the selection.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import type {DataDisplayDelegate, ProfileHeader} from './ProfileHeader.ts';
import {createTitles, type ProfileSidebarTreeElement} from './ProfileSidebarTreeElement.ts';
import type {ProfileType} from './ProfileType.ts';

const UIStrings = {
  runD: 'Run {PH1}',
  profiles: 'Profiles',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/ProfileTypeSection', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The first row of the sidebar. It leads to the launcher. */
export class LauncherTreeElement extends TreeElement {
  readonly #panel: {showLauncherView(): void};

  constructor(panel: {showLauncherView(): void}) {
    super('', false);
    this.#panel = panel;
    this.setLeadingIcons([Icon.create('tune')]);
    this.listItemElement.classList.add('profile-launcher-view-tree-item');
    this.listItemElement.append(createTitles(i18nString(UIStrings.profiles)).titles);
  }

  override onselect(): boolean {
    this.#panel.showLauncherView();
    return true;
  }
}

/**
 * Only opens and closes. It cannot be selected, as it stands for no single profile.
 */
class RunGroupTreeElement extends TreeElement {
  constructor(title: string) {
    super('', true);
    this.selectable = false;
    this.toggleOnClick = true;
    this.expand();
    this.listItemElement.classList.add('profile-group-sidebar-tree-item');
    this.listItemElement.createChild('div', 'icon');
    this.listItemElement.append(createTitles(title).titles);
  }
}

/** The profiles that were added under one title. From two on they stand under a row of their own. */
interface RunGroup {
  items: ProfileSidebarTreeElement[];
  /**
   * Between calls this is set exactly while the group has two or more items.
   */
  element: RunGroupTreeElement | null;
}

/** The profiles of one type in the sidebar. Hidden while there are none. */
export class ProfileTypeSection extends TreeElement {
  readonly #delegate: DataDisplayDelegate;
  readonly #items = new Map<ProfileHeader, {item: ProfileSidebarTreeElement; group?: RunGroup}>();
  /**
   * Keyed by the title at the time of adding. An emptied group stays here and is used again for
   * the next profile with that title.
   */
  readonly #groups = new Map<string, RunGroup>();

  constructor(delegate: DataDisplayDelegate, type: ProfileType) {
    super(type.treeItemTitle, true);
    this.#delegate = delegate;
    this.selectable = false;
    this.hidden = true;
    this.expand();
    this.setCollapsible(false);
    this.listItemElement.classList.add('profiles-tree-section');
  }

  addProfileHeader(profile: ProfileHeader): void {
    this.hidden = false;
    const item = profile.createSidebarTreeElement(this.#delegate);
    // Profiles from files and the one being recorded stand alone. The type marks a profile as
    // being recorded before it announces it, so the check already holds here.
    const isGrouped = !profile.fromFile() && profile.profileType().profileBeingRecorded() !== profile;
    const group = isGrouped
      ? getWithDefault(this.#groups, profile.title, (): RunGroup => ({items: [], element: null}))
      : undefined;
    this.#items.set(profile, {item, group});
    group?.items.push(item);
    // The first profile of a title looks like an ungrouped one and goes straight into the section.
    if (!group || group.items.length === 1) {
      this.appendChild(item);
      return;
    }
    if (!group.element) {
      const [first] = group.items;
      const element = new RunGroupTreeElement(profile.title);
      group.element = element;
      // The group row takes the place of the first profile, which then moves into it. With "load"
      // and "other" listed, a second "load" puts the group at index 0, and "other" stays below it.
      this.insertChild(element, this.indexOfChild(first));
      move(first, element, 0);
      showAsRun(first, 1);
      this.treeOutline?.element.classList.add('some-expandable');
    }
    showAsRun(item, group.items.length);
    group.element.appendChild(item);
  }

  /** True when the section has become empty. */
  removeProfileHeader(profile: ProfileHeader): boolean {
    const {item, group} = this.#items.get(profile) ?? {};
    if (!item) {
      return false;
    }
    this.#items.delete(profile);
    // The parent is the group row or this section, depending on how many runs there are.
    item.parent?.removeChild(item);
    item.dispose();
    if (group) {
      group.items = group.items.filter(other => other !== item);
      if (group.element && group.items.length === 1) {
        const [last] = group.items;
        // The index must be read while the group row is still in the tree, so that the last run
        // takes over its position.
        move(last, this, this.indexOfChild(group.element));
        last.setSmall(false);
        // Uses the profile's present title, which may have been edited since the group was formed.
        last.setMainTitle(last.profile.title);
        this.removeChild(group.element);
        group.element = null;
      }
    }
    this.hidden = !this.childCount();
    return this.hidden;
  }

  sidebarElementForProfile(profile: ProfileHeader): ProfileSidebarTreeElement | null {
    return this.#items.get(profile)?.item ?? null;
  }
}

function showAsRun(item: ProfileSidebarTreeElement, number: number): void {
  item.setSmall(true);
  item.setMainTitle(i18nString(UIStrings.runD, {PH1: number}));
}

/** Keeps the item selected. Removing it would otherwise select and show a neighbour. */
function move(item: TreeElement, parent: TreeElement, index: number): void {
  const wasSelected = item.selected;
  // Must come before the removal: a row that is no longer selected has no selection to pass on to
  // a neighbour.
  item.deselect();
  item.parent?.removeChild(item);
  parent.insertChild(item, index);
  if (wasSelected) {
    item.revealAndSelect(true);
  }
}
