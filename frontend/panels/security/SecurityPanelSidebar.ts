/*
 * Shows the panel's navigation tree: an optional privacy section with the cookie pages, then a
 * security section with the overview and the origins in their groups. Each item carries an id and
 * a callback; when the user selects it, the id is stored and the callback asks the owner to swap
 * the view. Data comes the other way, as the panel calls addOrigin, updateOrigin, clearOrigins and
 * toggleOriginsList. mainOrigin has to be set before its origin is added, since grouping reads it
 * at that moment.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {TreeOutlineInShadow} from '#ui/legacy/tree/TreeOutline.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import lockIconStyles from './lockIcon.css?inline';
import type {SecurityState} from './SecurityModel.ts';
import {
  createHighlightedUrl,
  getSecurityStateIconForDetailedView,
  getSecurityStateIconForOverview,
} from './securityElements.ts';
import styles from './sidebar.css?inline';

const UIStrings = {
  privacy: 'Privacy',
  security: 'Security',
  controls: 'Controls',
  cookieReport: 'Third-party cookies',
  overview: 'Overview',
  mainOrigin: 'Main origin',
  nonSecureOrigins: 'Non-secure origins',
  secureOrigins: 'Secure origins',
  unknownCanceled: 'Unknown / canceled',
  reloadToViewDetails: 'Reload to view details',
} as const;
const str_ = i18n.registerUIStrings('panels/security/SecurityPanelSidebar', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** What the sidebar's items show. */
export interface SidebarOwner {
  /** Null shows the overview. */
  showOrigin(origin: string | null): void;
  showCookieControls(): void;
  showCookieReport(): void;
}

type OriginGroup = 'MainOrigin' | 'NonSecure' | 'Secure' | 'Unknown';

const lastSelectedSetting = () => Settings.instance().createSetting('security-last-selected-element-path', '');

class SidebarItem extends TreeElement {
  /** Stored to select the item again later. Origins share the overview's, since the next page has others. */
  readonly elemId: string;
  readonly showElement: () => void;

  constructor(title: string, elemId: string, showElement: () => void, jslogContext?: string) {
    super(title, false, jslogContext);
    this.elemId = elemId;
    this.showElement = showElement;
    this.listItemElement.ariaLabel = title;
  }

  /**
   * A selection made by code, such as restoring the last item or regrouping an origin, neither
   * stores the id nor opens a view. Callers that want the view run showElement themselves.
   */
  override onselect(selectedByUser?: boolean): boolean {
    if (selectedByUser) {
      lastSelectedSetting().set(this.elemId);
      this.showElement();
    }
    return false;
  }
}

/** The origins of the page, grouped by how secure they are. */
export class SecurityPanelSidebar extends VBox {
  readonly sidebarTree = new TreeOutlineInShadow('NavigationTree');
  /**
   * Undefined unless the privacy section is enabled, and SecurityRevealer throws in that case.
   */
  readonly cookieReportTreeElement?: SidebarItem;
  /**
   * Changing this does not move items that are already listed; an item is regrouped on its next
   * updateOrigin.
   */
  mainOrigin: string | null = null;
  readonly #owner: SidebarOwner;
  readonly #controls?: SidebarItem;
  readonly #overview: SidebarItem;
  readonly #groups: Record<OriginGroup, TreeElement>;
  /**
   * Shown while no origin is listed. It is hidden but never taken out of the main group, which
   * therefore always has a child.
   */
  readonly #reloadMessage = new TreeElement(i18nString(UIStrings.reloadToViewDetails));
  readonly #items = new Map<string, SidebarItem>();

  constructor(owner: SidebarOwner) {
    super();
    this.#owner = owner;
    this.setMinimumSize(100, 25);
    this.element.classList.add('panel-sidebar');
    this.element.setAttribute('jslog', `${VisualLogging.pane('sidebar').track({resize: true})}`);
    this.sidebarTree.registerRequiredCSS(lockIconStyles, styles);
    this.sidebarTree.element.classList.add('security-sidebar', 'overflow-auto');
    this.contentElement.append(this.sidebarTree.element);

    if (hostConfig.rorEzuvuPrivacyUI?.enabled) {
      const privacy = this.#addSection(UIStrings.privacy, 'privacy');
      const add = (iconName: string, item: SidebarItem) => {
        const icon = new Icon();
        icon.name = iconName;
        icon.className = 'cookie-icon';
        item.setLeadingIcons([icon]);
        privacy.appendChild(item);
        return item;
      };
      this.#controls = add(
        'gear',
        new SidebarItem(
          i18nString(UIStrings.controls),
          'controls',
          () => owner.showCookieControls(),
          'cookie-flag-controls',
        ),
      );
      this.cookieReportTreeElement = add(
        'cookie',
        new SidebarItem(i18nString(UIStrings.cookieReport), 'report', () => owner.showCookieReport(), 'cookie-report'),
      );
      // Makes the controls the starting page when nothing has been stored yet. An id that is
      // already stored is left alone.
      if (!lastSelectedSetting().get()) {
        lastSelectedSetting().set('controls');
      }
    }

    const security = this.#addSection(UIStrings.security, 'security');
    this.#overview = new SidebarItem(i18nString(UIStrings.overview), 'overview', () => owner.showOrigin(null));
    this.#overview.listItemElement.classList.add('security-main-view-sidebar-tree-item');
    security.appendChild(this.#overview);
    this.setOverviewState('unknown');
    const addGroup = (title: string, state?: SecurityState) => {
      const group = createGroup(title, 'security-sidebar-origins');
      if (state) {
        group.setLeadingIcons([getSecurityStateIconForDetailedView(state, `lock-icon lock-icon-${state}`)]);
      }
      security.appendChild(group);
      group.expand();
      return group;
    };
    this.#groups = {
      MainOrigin: addGroup(UIStrings.mainOrigin),
      NonSecure: addGroup(UIStrings.nonSecureOrigins, 'insecure'),
      Secure: addGroup(UIStrings.secureOrigins, 'secure'),
      Unknown: addGroup(UIStrings.unknownCanceled, 'unknown'),
    };
    this.#reloadMessage.selectable = false;
    this.#reloadMessage.listItemElement.classList.add('security-main-view-reload-message');
    this.#groups.MainOrigin.appendChild(this.#reloadMessage);
    // There are no items to remove yet, so this call just sets the starting visibility: the main
    // group with its reload message is shown and the other groups are hidden.
    this.clearOrigins();
  }

  #addSection(title: string, jslogContext: string): TreeElement {
    const section = createGroup(title, 'security-group-list-item', jslogContext);
    section.listItemElement.role = 'heading';
    section.listItemElement.ariaLevel = '3';
    this.sidebarTree.appendChild(section);
    section.setCollapsible(false);
    return section;
  }

  override focus(): void {
    this.sidebarTree.focus();
  }

  showLastSelectedElement(): void {
    const id = lastSelectedSetting().get();
    // A stored id whose item does not exist, such as "controls" while the privacy section is off,
    // falls back to the overview.
    const item = [this.#controls, this.cookieReportTreeElement].find(item => item?.elemId === id) ?? this.#overview;
    // Selecting without the user flag keeps onselect from acting, so the view is opened by the
    // explicit call and the stored id stays unchanged.
    item.select(true);
    item.showElement();
  }

  setOverviewState(state: SecurityState): void {
    this.#overview.setLeadingIcons([getSecurityStateIconForOverview(state)]);
  }

  addOrigin(origin: string, state: SecurityState): void {
    this.#reloadMessage.hidden = true;
    const item = new SidebarItem(origin, 'overview', () => this.#owner.showOrigin(origin));
    item.listItemElement.classList.add('security-sidebar-tree-item');
    // Stored before updateOrigin, which looks the item up and returns early if it is missing. A
    // new item has no parent yet, so that call also puts it into its group.
    this.#items.set(origin, item);
    this.updateOrigin(origin, state);
  }

  updateOrigin(origin: string, state: SecurityState): void {
    const item = this.#items.get(origin);
    if (!item) {
      return;
    }
    item.title = createHighlightedUrl(origin, state);
    item.tooltip = origin;
    item.setLeadingIcons([getSecurityStateIconForDetailedView(state)]);
    // "secure" and "unknown" have groups of their own; "info", "neutral", "insecure" and
    // "insecure-broken" all go under the non-secure origins. The main origin goes to its own group
    // whatever its state, and that state also sets the group's icon.
    let group = this.#groups[state === 'secure' ? 'Secure' : state === 'unknown' ? 'Unknown' : 'NonSecure'];
    if (origin === this.mainOrigin) {
      group = this.#groups.MainOrigin;
      group.setLeadingIcons([getSecurityStateIconForOverview(state)]);
    }
    const previous = item.parent;
    if (previous !== group) {
      // Read before the move, because taking the item out of the tree can lose its selection.
      // Selecting it again without the user flag leaves the open view and the stored id alone.
      const wasSelected = this.sidebarTree.selectedTreeElement === item;
      if (previous) {
        previous.removeChild(item);
        // A group that has just lost its last origin disappears with it.
        previous.hidden = !previous.childCount();
      }
      group.appendChild(item);
      group.hidden = false;
      if (wasSelected) {
        item.select(true);
      }
    }
  }

  clearOrigins(): void {
    for (const item of this.#items.values()) {
      // Items are removed one by one, not by emptying the groups, so that the reload message stays
      // in the main group.
      item.parent?.removeChild(item);
    }
    this.#items.clear();
    for (const group of Object.values(this.#groups)) {
      group.hidden = group !== this.#groups.MainOrigin;
    }
    this.#reloadMessage.hidden = false;
  }

  toggleOriginsList(hidden: boolean): void {
    for (const group of Object.values(this.#groups)) {
      // Showing the list again is selective: groups without origins stay hidden, except the main
      // group, where the reload message counts as a child.
      group.hidden = hidden || !group.childCount();
    }
  }
}

/**
 * Takes an untranslated UIStrings value and localizes it for both the visible title and the label
 * of the child list. The group is only a caption for its children, so it cannot be selected and
 * has no view to open.
 */
function createGroup(title: string, className: string, jslogContext?: string): TreeElement {
  const group = new TreeElement(i18nString(title), true, jslogContext);
  group.selectable = false;
  group.listItemElement.classList.add(className);
  group.childrenListElement.ariaLabel = i18nString(title);
  return group;
}
