/*
 * Keeps the nodes of one navigator in step with the files that are added and removed. Adding a
 * file works out its place and then climbs from its folder towards the root, making the parents
 * that are missing until it meets one that exists. One map leads from a file to its nodes and
 * another from a key to its folder, so neither has to be searched for in the tree. Removing goes
 * the same way up: each parent that is left empty goes too. The grouping is fixed for the life of
 * a tree, so another grouping needs a new tree.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';
import {OverlayModel as OverlayModelId, RuntimeModel} from '#core/sdk/ids.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {NetworkProject} from '#models/bindings/NetworkProject.ts';
import {FileSystemWorkspaceBinding} from '#models/persistence/FileSystemWorkspaceBinding.ts';
import type {Project} from '#models/workspace/Project.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {isSnippetsUISourceCode} from '#panels/snippets/ScriptSnippetFileSystem.ts';
import type {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {NavigatorFileNode} from './NavigatorFileNode.ts';
import {type GroupOptions, NavigatorFolderNode, NavigatorGroupNode} from './NavigatorFolderNode.ts';
import {type NavigatorHost, type NavigatorNode, NavigatorNodeType, NavigatorRootNode} from './NavigatorNode.ts';

const UIStrings = {
  authored: 'Authored',
  authoredTooltip: 'The sources as you wrote them',
  deployed: 'Deployed',
  deployedTooltip: 'The files as the target loaded them',
  noDomain: '(no domain)',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/navigator/NavigatorTree', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Shared by `#rootOrDeployed`, which makes the group, and `group`, which looks in it.
 */
const DEPLOYED_ID = 'group:Deployed';

export interface Grouping {
  /** Group by domain and folder. Source-mapped files are always grouped by folder. */
  byFolder: boolean;
  /** List source-mapped files apart from all others. */
  byAuthored: boolean;
}

/** What decides where a file is listed, apart from its path. */
interface Place {
  project: Project;
  /**
   * Null for a file without a target, which is then listed in the folder of its project.
   */
  target: Target | null;
  frame: ResourceTreeFrame | null;
  origin: string;
  /** The beginning of its URL, which the folders' names follow. */
  baseURL: string;
  isSourceMapped: boolean;
}

/** Places files under their targets, frames, domains and folders, which come and go with their files. */
export class NavigatorTree {
  readonly root: NavigatorRootNode;
  readonly #host: NavigatorHost;
  readonly #grouping: Grouping;
  /**
   * Several files can share a node, the first as its `uiSourceCode` and the others as its twins.
   * The node is then in the list of each of them. The lists are replaced and not changed in place.
   */
  readonly #fileNodes = new Map<UISourceCode, NavigatorFileNode[]>();
  /**
   * The key is also passed to the node as its id, because `#prune` deletes the entry by `node.id`.
   */
  readonly #folders = new Map<string, NavigatorFolderNode>();

  constructor(host: NavigatorHost, rootItem: TreeElement, grouping: Grouping) {
    this.#host = host;
    this.#grouping = grouping;
    this.root = new NavigatorRootNode(rootItem);
  }

  /** One for each frame that uses the file. */
  nodesOf(file: UISourceCode): readonly NavigatorFileNode[] {
    return this.#fileNodes.get(file) ?? [];
  }

  /** The node of a workspace folder by its project id, or of a target by "target:" and its id. */
  group(id: string): NavigatorGroupNode | undefined {
    // Looks for the "Deployed" group without making it, so the result is undefined until something
    // has been listed there.
    const parent = this.#grouping.byAuthored ? this.root.child(DEPLOYED_ID) : this.root;
    const node = parent?.child(id);
    return node instanceof NavigatorGroupNode ? node : undefined;
  }

  // ---- Adding; what is there already stays as it is

  addWorkspaceFolder(project: Project): NavigatorNode {
    const options = () => ({type: NavigatorNodeType.FileSystem, title: project.displayName(), project});
    return this.#group(this.#rootOrDeployed(), project.id(), options);
  }

  addFile(file: UISourceCode, frame: ResourceTreeFrame | null): void {
    const parent = isSnippetsUISourceCode(file) ? this.root : this.#folder(placeOf(file, frame), folderPathOf(file));
    const nodes = this.nodesOf(file);
    let node = parent.child(NavigatorFileNode.idOf(file)) as NavigatorFileNode | undefined;
    if (!node) {
      node = new NavigatorFileNode(this.#host, file, frame);
      parent.appendChild(node);
      // The marks of a folder depend on all its files, so the parents have to be refreshed as
      // well.
      parent.updateTitleBubbleUp();
    } else if (nodes.includes(node)) {
      return;
    } else {
      node.twins.push(file);
    }
    this.#fileNodes.set(file, [...nodes, node]);
  }

  /**
   * `options` is called only if the group is missing, so a title changed later is not overwritten
   * when the next file arrives.
   */
  #group(parent: NavigatorNode, id: string, options: () => Omit<GroupOptions, 'id'> & {isOpen?: boolean}) {
    let node = parent.child(id);
    if (!node) {
      const {isOpen, ...rest} = options();
      node = new NavigatorGroupNode(this.#host, {id, ...rest});
      parent.appendChild(node);
      if (isOpen) {
        // Done just once, on creation. A group that the user has closed stays closed when more
        // files come.
        node.treeNode().expand();
      }
    }
    return node;
  }

  #isAuthored({isSourceMapped}: Place): boolean {
    return this.#grouping.byAuthored && isSourceMapped;
  }

  /**
   * Returns the node for the last name in `path`. For ['js', 'lib'] it makes 'js/lib' and calls
   * itself with ['js'] and then with [], which ends at the domain or the workspace folder. An
   * existing folder ends the climb early.
   */
  #folder(place: Place, path: readonly string[]): NavigatorNode {
    const {project, target, frame, origin, baseURL} = place;
    // With grouping by folder off, files of a target skip their folders, unless they are
    // source-mapped. Files without a target keep their folders in any case.
    if (target && (!path.length || !(this.#grouping.byFolder || place.isSourceMapped))) {
      return this.#domain(place, target);
    }
    if (!path.length) {
      return this.addWorkspaceFolder(project);
    }
    const owner = this.#isAuthored(place) ? 'Authored' : `${target?.id() ?? project.id()}:${frame?.id ?? ''}`;
    const key = `${owner}:${origin}:${path.join('/')}`;
    let folder = this.#folders.get(key);
    if (!folder) {
      folder = new NavigatorFolderNode(this.#host, project, key, path, baseURL);
      this.#folder(place, path.slice(0, -1)).appendChild(folder);
      this.#folders.set(key, folder);
    }
    return folder;
  }

  #domain(place: Place, target: Target): NavigatorNode {
    const {project, frame, origin} = place;
    const parent = this.#isAuthored(place) ? this.#authored() : this.#frame(project, target, frame);
    // Without grouping by folder there is no row for the domain, and authored folders lie directly
    // in the group or frame above.
    if (!this.#grouping.byFolder) {
      return parent;
    }
    // The origin is an id only within its parent, so two frames that load from the same origin
    // have a group each.
    return this.#group(parent, origin, () => ({
      type: NavigatorNodeType.Domain,
      title: domainTitle(target, origin),
      project,
      isBoosted: frame !== null && origin === ParsedURL.extractOrigin(frame.url),
      isOpen: this.#isAuthored(place),
    }));
  }

  #frame(project: Project, target: Target, frame: ResourceTreeFrame | null): NavigatorNode {
    if (!frame) {
      return this.#target(project, target);
    }
    const parentFrame = frame.parentFrame();
    // The parent frame may belong to another target than its child, so its own target is used. A
    // frame without a parent ends the recursion at the group of its target.
    const parent = this.#frame(project, parentFrame?.resourceTreeModel().target() ?? target, parentFrame);
    return this.#group(parent, `${target.id()}:${frame.id}`, () => ({
      type: NavigatorNodeType.Frame,
      title: frame.displayName(),
      tooltip: trimMiddle(frame.url, 150) || undefined,
      project,
      isBoosted: !parentFrame,
      isOpen: !parentFrame,
      onHover: isHovered =>
        isHovered ? target.model(OverlayModelId)?.highlightFrame(frame.id) : OverlayModel.hideDOMNodeHighlight(),
    }));
  }

  #target(project: Project, target: Target): NavigatorNode {
    // The target in scope gets no row of its own; its files lie directly under the root or
    // "Deployed".
    if (target === TargetManager.instance().scopeTarget()) {
      return this.#rootOrDeployed();
    }
    return this.#group(this.#rootOrDeployed(), `target:${target.id()}`, () => ({
      type: target.type() === Type.FRAME ? NavigatorNodeType.Frame : NavigatorNodeType.Worker,
      title: target.name() || (target.targetInfo()?.title ?? ''),
      project,
    }));
  }

  #authored(): NavigatorNode {
    return this.#group(this.root, 'group:Authored', () => ({
      type: NavigatorNodeType.Authored,
      title: i18nString(UIStrings.authored),
      tooltip: i18nString(UIStrings.authoredTooltip),
      isOpen: true,
    }));
  }

  #rootOrDeployed(): NavigatorNode {
    if (!this.#grouping.byAuthored) {
      return this.root;
    }
    return this.#group(this.root, DEPLOYED_ID, () => ({
      type: NavigatorNodeType.Deployed,
      title: i18nString(UIStrings.deployed),
      tooltip: i18nString(UIStrings.deployedTooltip),
    }));
  }

  // ---- Removing

  /** Also removes the folders and groups that become empty. */
  removeFile(file: UISourceCode, node: NavigatorFileNode): void {
    this.#unregister(file, node);
    // A twin leaves without a trace in the tree, as the row belongs to another file that is still
    // there.
    if (file !== node.uiSourceCode) {
      node.twins = node.twins.filter(twin => twin !== file);
      return;
    }
    const {parent} = node;
    // The old node has to go before the loop, which would otherwise find it under the same id and
    // take it for the heir.
    parent?.removeChild(node);
    for (const twin of node.twins) {
      this.#unregister(twin, node);
      if (parent) {
        // The first twin gets a new node, and those after it find that node by its id and become
        // its twins. If A has the twins B and C, removing A leaves a row for B with C as its twin.
        const heir =
          (parent.child(node.id) as NavigatorFileNode) ?? new NavigatorFileNode(this.#host, twin, node.frame);
        // A node that was just made has no parent yet, which tells it from one that an earlier
        // twin has already put in place.
        if (heir.parent) {
          heir.twins.push(twin);
        } else {
          parent.appendChild(heir);
        }
        this.#fileNodes.set(twin, [...this.nodesOf(twin), heir]);
      }
    }
    // Runs after the heirs are in place. Before that, the folder could look empty and be removed
    // although a twin still needs it.
    this.#prune(parent);
  }

  removeGroup(id: string): void {
    const group = this.group(id);
    const parent = group?.parent;
    if (group && parent) {
      // Takes the group out with all that it contains. The maps of files and folders are not
      // touched here; `removeProject` in the view therefore removes the files first.
      parent.removeChild(group);
      this.#prune(parent);
    }
  }

  #unregister(file: UISourceCode, node: NavigatorFileNode): void {
    // Makes a new list, so a caller can go through the result of `nodesOf` and remove nodes on the
    // way.
    const others = this.nodesOf(file).filter(other => other !== node);
    if (others.length) {
      this.#fileNodes.set(file, others);
    } else {
      this.#fileNodes.delete(file);
    }
  }

  /** Removes the node and its parents if they are empty. A workspace folder always stays. */
  #prune(node: NavigatorNode | null): void {
    const parent = node?.parent;
    // Ends at the root, at a node that still has children or at a workspace folder. The node that
    // stays is refreshed, since its marks may have hung on the child that left.
    if (!node || !parent || node.childCount() || node.type === NavigatorNodeType.FileSystem) {
      node?.updateTitleBubbleUp();
      return;
    }
    // Without this, the next file with the same path would find the detached folder and be added
    // to it out of sight. For groups, which are not in the map, it does nothing.
    this.#folders.delete(node.id);
    parent.removeChild(node);
    this.#prune(parent);
  }
}

function placeOf(file: UISourceCode, frame: ResourceTreeFrame | null): Place {
  return {
    project: file.project(),
    target: NetworkProject.targetForUISourceCode(file),
    frame,
    origin: file.origin(),
    baseURL: new ParsedURL(file.url()).isNodeBuiltin() ? 'node:' : `${file.origin()}/`,
    isSourceMapped: file.contentType().isFromSourceMap(),
  };
}

/** The encoded names of the folders that the file lies in, from the root of its project or origin. */
export function folderPathOf(file: UISourceCode): string[] {
  return file.project().type() === 'filesystem'
    ? FileSystemWorkspaceBinding.relativePath(file).slice(0, -1)
    : (ParsedURL.extractPath(file.url()) ?? '').replace(/^\//, '').split('/').slice(0, -1);
}

/** The content scripts of an extension are listed under the name of their context. */
function domainTitle(target: Target, origin: string): string {
  const contexts = target.model(RuntimeModel)?.executionContexts() ?? [];
  const ofOrigin = contexts.filter(context => context.origin && origin.startsWith(context.origin));
  // A matching default context means that the origin is that of a page, so the context names are
  // ignored. Otherwise the last matching context that has a name supplies the title.
  const name = !ofOrigin.some(({isDefault}) => isDefault) && ofOrigin.findLast(({name}) => name)?.name;
  if (name) {
    return name;
  }
  const url = ParsedURL.fromString(origin);
  return (url && url.host + (url.port ? `:${url.port}` : '')) || origin || i18nString(UIStrings.noDomain);
}
