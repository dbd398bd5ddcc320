/*
 * Draws the sidebar row of one profile and turns what the user does there into calls on the
 * profile, its type or the delegate. Status comes in the other way, as UpdateStatus events that
 * change the subtitle, the spinner and the failure mark. The title shown may differ from the
 * profile's title, since a row in a group is labelled as a run. The row listens to its profile
 * from construction on, so whoever takes it out of the tree must also dispose it.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {Button} from '#ui/components/buttons/Button.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Config, type Controller, InplaceEditor} from '#ui/legacy/editing/InplaceEditor.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {DataDisplayDelegate, ProfileHeader, StatusUpdate} from './ProfileHeader.ts';
import {handleProfileAction} from './profileActions.ts';

const UIStrings = {
  profileOptions: 'Profile options',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/ProfileSidebarTreeElement', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The title block that all rows of the sidebar share. */
export function createTitles(text: string): {titles: HTMLElement; container: HTMLElement; title: HTMLElement} {
  const titles = document.createElement('div');
  // The class no-subtitle holds until #updateStatus gets a subtitle that is not empty.
  titles.className = 'titles no-subtitle';
  const container = titles.createChild('span', 'title-container');
  const title = container.createChild('span', 'title');
  title.textContent = text;
  return {titles, container, title};
}

/** The row of one profile. */
export class ProfileSidebarTreeElement extends TreeElement {
  readonly profile: ProfileHeader;
  readonly #delegate: DataDisplayDelegate;
  readonly #icon: HTMLElement;
  readonly #titles: HTMLElement;
  readonly #title: HTMLElement;
  readonly #subtitle: HTMLElement;
  /**
   * Set while the title is being edited, which keeps a second double click from starting another
   * editor. Commit and cancel both clear it.
   */
  #editing: Controller | null = null;

  constructor(delegate: DataDisplayDelegate, profile: ProfileHeader, className: string) {
    super('', false);
    this.#delegate = delegate;
    this.profile = profile;

    const {titles, container, title} = createTitles(profile.title);
    titles.setAttribute('jslog', `${VisualLogging.value('title').track({dblclick: true, change: true})}`);
    this.#titles = titles;
    this.#title = title;
    this.#subtitle = container.createChild('span', 'subtitle');

    const menuButton = new Button();
    menuButton.iconName = 'dots-vertical';
    menuButton.variant = 'icon';
    menuButton.size = 'SMALL';
    menuButton.title = i18nString(UIStrings.profileOptions);
    menuButton.className = 'menu-button';
    // Takes the button out of the tab order. The contextmenu event of the row opens the same menu.
    menuButton.tabIndex = -1;
    menuButton.setAttribute('jslog', `${VisualLogging.dropDown('profile-options').track({click: true})}`);
    menuButton.addEventListener('click', event => this.#showMenu(event));

    const row = this.listItemElement;
    row.classList.add(className);
    this.#icon = row.createChild('div', 'icon');
    row.append(titles, menuButton);
    // Listens in the capture phase, so the row handles the event before the elements inside it do.
    row.addEventListener('contextmenu', event => this.#showMenu(event), true);
    ARIAUtils.setDescription(row, profile.profileType().name);
    profile.addEventListener('UpdateStatus', this.#updateStatus, this);
  }

  /**
   * Must pass the same event, method and receiver as the constructor did, or the listener would
   * stay on the profile.
   */
  dispose(): void {
    this.profile.removeEventListener('UpdateStatus', this.#updateStatus, this);
  }

  /**
   * Each field is optional in its own way: a null subtitle keeps the old text, an empty one clears
   * it, and an undefined wait leaves the spinner alone. For a profile "load", the subtitle "12 kB"
   * shows as "(12 kB)" and gives the row the label "load, 12 kB".
   */
  #updateStatus({data: {subtitle, wait}}: {data: StatusUpdate}): void {
    const row = this.listItemElement;
    if (subtitle !== null) {
      this.#subtitle.textContent = subtitle && `(${subtitle})`;
      this.#titles.classList.toggle('no-subtitle', !subtitle);
      ARIAUtils.setLabel(row, subtitle ? `${this.profile.title}, ${subtitle}` : this.profile.title);
    }
    if (wait !== undefined) {
      this.#icon.classList.toggle('spinner', wait);
      row.classList.toggle('wait', wait);
    }
    // The failure is read from the profile, not from the event, so a status update has to follow
    // for the row to show it.
    if (this.profile.failure !== null) {
      row.classList.add('failed');
      this.tooltip = this.profile.failure;
    }
  }

  setSmall(small: boolean): void {
    this.listItemElement.classList.toggle('small', small);
  }

  /** Leaves the profile's own title as it is. */
  setMainTitle(text: string): void {
    this.#title.textContent = text;
  }

  override onselect(): boolean {
    this.#delegate.showProfile(this.profile);
    return true;
  }

  override ondelete(): boolean {
    // Leaves the tree alone. The type announces the removal, and the panel then has the section
    // take out this row.
    this.profile.profileType().removeProfile(this.profile);
    return true;
  }

  override ondblclick(event: Event): boolean {
    // Double clicks beside the title, such as on the icon or subtitle, do not start editing.
    if (!this.#editing && this.#title.contains(event.target as Node)) {
      const cancel = () => {
        this.#editing = null;
      };
      const commit = (_: Element, newText: string, oldText: string | null) => {
        cancel();
        // A blank name is refused. Otherwise the text is stored as typed, with any spaces around
        // it.
        if (newText.trim()) {
          this.profile.setTitle(newText);
          ARIAUtils.setLabel(this.listItemElement, `${newText} ${this.#subtitle.textContent}`);
        } else {
          // The text from before the edit may be a run label such as "Run 2", so it is preferred
          // to the profile's title.
          this.setMainTitle(oldText ?? this.profile.title);
        }
      };
      this.#editing = InplaceEditor.startEditing(this.#title, new Config(commit, cancel));
      // With the whole title selected, typing replaces it.
      this.#title.getComponentSelection()?.selectAllChildren(this.#title);
    }
    return false;
  }

  #showMenu(event: Event): void {
    const menu = new ContextMenu(event);
    menu.appendItemsAtLocation('profilerMenu');
    // By default the actions apply to the profile that is shown, which may be a different one.
    for (const item of menu.defaultSection().items) {
      const {actionId} = item;
      if (actionId) {
        // Only saving depends on the profile. The other actions in this section are enabled
        // regardless.
        item.setEnabled(actionId !== 'profiler.save-to-file' || this.profile.canSaveToFile());
        menu.setHandler(item.id(), () => handleProfileAction(this.profile, actionId));
      }
    }
    void menu.show();
  }
}
