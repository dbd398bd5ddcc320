/*
 * Shows folders and groups as expandable rows of the navigator. A folder gets its row at the first
 * treeNode call, and a chain of folders that each hold just one folder shares a single row, whose
 * node field points to the deepest one. Adding a child can lengthen the chain or split it, before
 * the base class places the child's row. A group has its row from the start and never joins a
 * chain.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {FileSystemWorkspaceBinding} from '#models/persistence/FileSystemWorkspaceBinding.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import type {Project} from '#models/workspace/Project.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {NavigatorItem, RANKS} from './NavigatorItem.ts';
import {type NavigatorHost, NavigatorNode, NavigatorNodeType} from './NavigatorNode.ts';

/**
 * Types without an entry show as plain folders.
 */
const ICONS: Partial<Record<NavigatorNodeType, string>> = {
  domain: 'cloud',
  frame: 'frame',
  worker: 'gears',
  authored: 'code',
  deployed: 'deployed',
};

/** The row of a group, of a folder, or of a chain of folders that each hold only the next. */
class NavigatorFolderItem extends NavigatorItem {
  /** For a chain, this is the deepest folder. */
  node: NavigatorFolderNode | NavigatorGroupNode;

  constructor(host: NavigatorHost, node: NavigatorFolderNode | NavigatorGroupNode) {
    const iconName = ICONS[node.type];
    super('', true, iconName ? node.type : 'folder');
    this.node = node;
    this.rank = RANKS[node.type];
    this.listItemElement.classList.add(`navigator-${node.type}-tree-item`, 'navigator-folder-tree-item');
    this.setLeadingIcons([Icon.create(iconName ?? 'folder')]);
    // this.node is read when the menu opens, as merging and splitting change it.
    this.listItemElement.addEventListener('contextmenu', event => {
      this.select();
      host.handleFolderContextMenu(event, this.node);
    });
  }

  override async onpopulate(): Promise<void> {
    this.node.populate();
  }

  override onattach(): void {
    this.node.updateTitle();
  }

  update(title: string, tooltip: string, isIgnoreListed = false): void {
    this.describe(title, tooltip, isIgnoreListed);
  }
}

/**
 * An empty folderPath asks about the whole project root.
 */
function hasMappedFiles(project: Project, folderPath = ''): boolean {
  const root = FileSystemWorkspaceBinding.fileSystemPath(project.id());
  return PersistenceImpl.instance().filePathHasBindings(folderPath ? `${root}/${folderPath}` : root);
}

export class NavigatorFolderNode extends NavigatorNode {
  readonly project: Project;
  /** Encoded, from the root of the project or origin. */
  readonly folderPath: string;
  readonly url: string;
  readonly title: string;
  readonly #host: NavigatorHost;
  #item: NavigatorFolderItem | null = null;

  constructor(host: NavigatorHost, project: Project, id: string, path: readonly string[], baseURL: string) {
    super(id, project.type() === 'filesystem' ? NavigatorNodeType.FileSystemFolder : NavigatorNodeType.NetworkFolder);
    this.#host = host;
    this.project = project;
    // For the path ['src', 'app'] this is src/app and the title comes from app; url puts baseURL
    // in front without adding a slash.
    this.folderPath = path.join('/');
    this.url = baseURL + this.folderPath;
    this.title = project.readableName(ParsedURL.encodedPathToRawPathString(path.at(-1) ?? ''));
  }

  treeNode(): NavigatorFolderItem {
    if (!this.#item) {
      this.#item = new NavigatorFolderItem(this.#host, this);
      // Runs once the item is stored, because the folders below take it over; the title comes
      // last, since it names the whole chain.
      this.#mergeOnlyChild();
      this.#item.node.updateTitle();
    }
    return this.#item;
  }

  /** The folders that share this one's item, from the top one down to this one. */
  chain(): NavigatorFolderNode[] {
    const {parent} = this;
    const isMerged = this.#item && parent instanceof NavigatorFolderNode && parent.#item === this.#item;
    return isMerged ? [...parent.chain(), this] : [this];
  }

  #mergeOnlyChild(): void {
    const child = this.firstChild();
    // With src, app and ui each alone in the one above, all three get the same item, its node ends
    // as ui, and the row reads src/app/ui.
    if (this.#item && this.childCount() === 1 && child instanceof NavigatorFolderNode) {
      child.#item = this.#item;
      this.#item.node = child;
      child.#mergeOnlyChild();
    }
  }

  protected override didAddChild(child: NavigatorNode): void {
    // The child is already counted here. An item whose node lies deeper means that this folder
    // shared it with a sole child and now has a second one, so the chain ends here. Otherwise a
    // first subfolder may join. This precedes super, which skips the row of a child that shares
    // the item.
    const item = this.#item;
    if (item && item.node !== this) {
      this.#splitChain(item);
    } else if (item) {
      this.#mergeOnlyChild();
      item.node.updateTitle();
    }
    super.didAddChild(child);
  }

  /** Ends the chain at this folder, which has got a second child. */
  #splitChain(item: NavigatorFolderItem): void {
    const upperPart = this.chain();
    // While the children have no rows of their own, nothing needs moving: if b in a/b/c gets a
    // child d, a and b keep the item, and c drops it and gets a new one when next asked.
    if (!this.isPopulated) {
      for (const folder of (item.node as NavigatorFolderNode).chain().slice(upperPart.length)) {
        folder.#item = null;
      }
      item.node = this;
      this.updateTitle();
      return;
    }
    // The lower part keeps the old item, so that what is open and selected below it stays so.
    const parentItem = item.parent;
    // Read before the item moves, as taking it out can change the selection.
    const selected = item.treeOutline?.selectedTreeElement;
    const upperItem = new NavigatorFolderItem(this.#host, this);
    // In a/b/c split at b, a and b switch to the new item while c keeps the old one, which then
    // becomes a child row.
    for (const folder of upperPart) {
      folder.#item = upperItem;
    }
    this.updateTitle();
    parentItem?.removeChild(item);
    parentItem?.appendChild(upperItem);
    upperItem.appendChild(item);
    // Otherwise the new row could hide what was visible before.
    if (item.expanded) {
      upperItem.expand();
    }
    if (selected?.hasAncestorOrSelf(item)) {
      selected.select(true);
    }
  }

  override updateTitle(): void {
    const item = this.#item;
    // Just the deepest folder of a chain writes to the shared row.
    if (item?.node !== this) {
      return;
    }
    const title = this.chain().map(({title}) => title);
    const tooltip = this.project.readableName(ParsedURL.encodedPathToRawPathString(this.folderPath));
    item.update(title.join('/'), tooltip, this.isExclusively('ignored'));
    const {classList} = item.listItemElement;
    classList.toggle('is-from-source-map', this.isExclusively('sourceMapped'));
    if (this.type === NavigatorNodeType.FileSystemFolder) {
      classList.toggle('has-mapped-files', hasMappedFiles(this.project, this.folderPath));
    }
  }
}

export interface GroupOptions {
  id: string;
  type: NavigatorNodeType;
  title: string;
  project?: Project;
  tooltip?: string;
  /** Sorted before its siblings. */
  isBoosted?: boolean;
  onHover?: (isHovered: boolean) => void;
}

/** A workspace folder, a target, a frame, a domain, or one of the groups Authored and Deployed. */
export class NavigatorGroupNode extends NavigatorNode {
  readonly project?: Project;
  readonly #tooltip?: string;
  readonly #item: NavigatorFolderItem;
  #title: string;

  constructor(host: NavigatorHost, {id, type, title, project, tooltip, isBoosted, onHover}: GroupOptions) {
    super(id, type);
    this.project = project;
    this.#title = title;
    this.#tooltip = tooltip;
    this.#item = new NavigatorFolderItem(host, this);
    if (isBoosted) {
      this.#item.rank = 0;
    }
    if (onHover) {
      this.#item.listItemElement.addEventListener('mouseenter', () => onHover(true));
      this.#item.listItemElement.addEventListener('mouseleave', () => onHover(false));
    }
    this.title = title;
    // Populated at once, so children added later get their rows directly in didAddChild.
    this.populate();
  }

  treeNode(): NavigatorItem {
    return this.#item;
  }

  get title(): string {
    return this.#title;
  }

  set title(title: string) {
    this.#title = title;
    this.#item.update(title, this.#tooltip ?? title);
  }

  /**
   * A workspace folder expands when its first file is bound, and collapses when no file is bound any more, unless the
   * focus is inside.
   */
  override updateTitle(): void {
    if (this.type !== NavigatorNodeType.FileSystem || !this.project) {
      return;
    }
    const item = this.#item;
    const isMapped = hasMappedFiles(this.project);
    // The class remembers the last state, so the group opens or closes on a change alone, and a
    // row that the user has opened or closed by hand stays that way in between.
    if (isMapped === item.listItemElement.classList.contains('has-mapped-files')) {
      return;
    }
    item.listItemElement.classList.toggle('has-mapped-files', isMapped);
    if (item.childrenListElement.hasFocus()) {
      return;
    }
    if (isMapped) {
      item.expand();
    } else {
      item.collapse();
    }
  }
}
