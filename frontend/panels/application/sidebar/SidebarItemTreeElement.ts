import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Capability} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {ResourcesPanel} from '#panels/application/ResourcesPanel.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';

const UIStrings = {
  notReported: 'Not known for a worker',
  onlyPagesReport: 'Workers do not report this. To see it, inspect a page of the same site.',
} as const;
const str_ = i18n.registerUIStrings('panels/application/sidebar/SidebarItemTreeElement', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** What the sidebar's elements need of the panel. */
export type SidebarHost = Pick<
  ResourcesPanel,
  | 'showView'
  | 'scheduleShowView'
  | 'showCategoryView'
  | 'showDOMStorage'
  | 'showExtensionStorage'
  | 'showCookies'
  | 'clearCookies'
  | 'lastSelectedItemPath'
  | 'setLastSelectedItemPath'
>;

/** An element of the sidebar. It shows views in the panel and records the user's selection. */
export abstract class SidebarItemTreeElement extends TreeElement {
  protected readonly resourcesPanel: SidebarHost;

  constructor(panel: SidebarHost, title: string, expandable: boolean, jslogContext: string, iconName?: string) {
    super(title, expandable, jslogContext);
    this.resourcesPanel = panel;
    ARIAUtils.setLabel(this.listItemElement, title);
    this.listItemElement.tabIndex = -1;
    if (iconName) {
      this.setIcon(iconName);
    }
  }

  /** Names the element in the saved selection. */
  abstract get itemURL(): string;

  /** Whether workers report what the element shows, too. */
  protected get isForWorkers(): boolean {
    return false;
  }

  /** This element and its ancestors below the section, innermost first. */
  chain(): SidebarItemTreeElement[] {
    const chain = [];
    for (
      let element: TreeElement | null = this;
      element instanceof SidebarItemTreeElement && element.itemURL;
      element = element.parent
    ) {
      chain.push(element);
    }
    return chain;
  }

  /** Selects as much of the saved path as leads to this element, from the top. */
  restoreSelection(): void {
    const path = this.resourcesPanel.lastSelectedItemPath().toReversed();
    const selected = this.treeOutline?.selectedTreeElement;
    if (selected instanceof SidebarItemTreeElement && selected.itemURL === path.at(-1)) {
      // Frames of other targets may add the same item again, if only for a moment.
      return;
    }
    for (const [depth, element] of this.chain().reverse().entries()) {
      if (path[depth] !== element.itemURL) {
        return;
      }
      const isLast = depth === path.length - 1;
      if (!element.expanded || (isLast && element === this)) {
        if (!isLast) {
          element.expand();
        }
        element.select(true);
      }
    }
  }

  /** Removes the element from the tree. If the selection was in it, the parent is selected instead of a neighbour. */
  remove(): void {
    if (this.treeOutline?.selectedTreeElement?.hasAncestorOrSelf(this)) {
      this.parent?.select(true);
    }
    this.parent?.removeChild(this);
  }

  override onselect(selectedByUser?: boolean): boolean {
    if (selectedByUser) {
      this.resourcesPanel.setLastSelectedItemPath(this.chain().map(({itemURL}) => itemURL));
    }
    this.showSelection();
    return false;
  }

  /** Shows the content, unless the target can't know it: an empty view would say that there is nothing. */
  showSelection(): void {
    const target = TargetManager.instance().scopeTarget();
    if (!target || target.hasAllCapabilities(Capability.DOM) || this.isForWorkers) {
      this.showContent();
    } else {
      const {notReported, onlyPagesReport} = UIStrings;
      this.resourcesPanel.showCategoryView('not-reported', i18nString(notReported), i18nString(onlyPagesReport), null);
    }
  }

  override deselect(): void {
    super.deselect();
    this.listItemElement.tabIndex = -1;
  }

  /** Called on every selection. */
  protected showContent(): void {}

  /** `panelName` is counted in the usage metrics. */
  protected showView(view: Widget, panelName?: string): void {
    this.resourcesPanel.showView(view);
    if (panelName) {
      userMetrics.panelShown(panelName);
    }
  }

  protected setIcon(name: string, className?: string): void {
    this.setLeadingIcons([Icon.create(name, className)]);
  }

  /** Gives the row a context menu with one item. */
  protected setMenuItem(label: string, jslogContext: string, handler: () => unknown): void {
    this.listItemElement.addEventListener('contextmenu', event => {
      const menu = new ContextMenu(event);
      menu.defaultSection().appendItem(label, () => void handler(), {jslogContext});
      void menu.show();
    });
  }
}
