import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import type {TreeElement, TreeElementComparator} from '#ui/legacy/tree/TreeElement.ts';
import {type SidebarHost, SidebarItemTreeElement} from './SidebarItemTreeElement.ts';

export interface Category {
  name: string;
  /** The logging context; it also names the setting that keeps the category expanded. */
  key: string;
  emptyHeadline?: string;
  description?: string;
  link?: string;
  icon?: string;
  isForWorkers?: boolean;
}

/** A group of elements. Selecting it shows what the group lists. */
export class SidebarCategoryTreeElement extends SidebarItemTreeElement {
  readonly #category: Category;
  readonly #expandedSetting: Setting<boolean>;

  constructor(panel: SidebarHost, category: Category) {
    super(panel, category.name, false, category.key, category.icon);
    this.#category = category;
    this.#expandedSetting = Settings.instance().createSetting(`resources-${category.key}-expanded`, false);
  }

  override get itemURL(): string {
    return `category://${this.#category.name}`;
  }

  protected override get isForWorkers(): boolean {
    return Boolean(this.#category.isForWorkers);
  }

  protected override showContent(): void {
    const {name, key, emptyHeadline = '', description = '', link = null} = this.#category;
    this.resourcesPanel.showCategoryView(key, this.childCount() ? name : emptyHeadline, description, link);
  }

  override appendChild(child: TreeElement, comparator?: TreeElementComparator | null): void {
    super.appendChild(child, comparator);
    if (this.childCount() === 1) {
      // Without children it could not be expanded when it was attached.
      this.onattach();
      this.#updateHeadline();
    }
  }

  override removeChild(child: TreeElement): void {
    super.removeChild(child);
    if (!this.childCount()) {
      this.setExpandable(false);
      this.#updateHeadline();
    }
  }

  override onattach(): void {
    if (this.#expandedSetting.get()) {
      this.expand();
    }
  }

  override onexpand(): void {
    this.#expandedSetting.set(true);
  }

  override oncollapse(): void {
    // A category that loses its last child collapses by itself. That is not stored as a choice of the user.
    if (this.isExpandable()) {
      this.#expandedSetting.set(false);
    }
  }

  #updateHeadline(): void {
    if (this.selected) {
      this.showContent();
    }
  }
}
