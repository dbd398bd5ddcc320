/*
 * Shows the files of the workspace as a tree and keeps it up to date. The constructor fills the
 * tree and then subscribes to the workspace, targets, file bindings and ignore list, whose events
 * become calls to `NavigatorTree`, the owner of the nodes. The view itself decides which files are
 * listed, what is selected and when the placeholder shows. Changes to single files are applied in
 * place, while a new grouping replaces the whole tree. Whatever adds or removes rows has to end
 * with `#didChange`, which brings selection, focusability and placeholder in line.
 */
import {Console} from '#core/common/events/Console.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {experiments} from '#core/root/Runtime.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {IgnoreListManager} from '#models/bindings/IgnoreListManager.ts';
import {NetworkProject, NetworkProjectManager} from '#models/bindings/NetworkProject.ts';
import {FileSystemWorkspaceBinding} from '#models/persistence/FileSystemWorkspaceBinding.ts';
import {NetworkPersistenceManager} from '#models/persistence/NetworkPersistenceManager.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import {ContentData, EMPTY_TEXT_CONTENT_DATA} from '#models/text_utils/ContentData.ts';
import type {Project} from '#models/workspace/Project.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {isSnippetsProject} from '#panels/snippets/ScriptSnippetFileSystem.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {isBeingEdited} from '#ui/legacy/dom/ElementHelpers.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {TreeOutlineInShadow} from '#ui/legacy/tree/TreeOutline.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {NavigatorFileNode} from './NavigatorFileNode.ts';
import type {NavigatorFolderNode, NavigatorGroupNode} from './NavigatorFolderNode.ts';
import {NavigatorItem} from './NavigatorItem.ts';
import type {NavigatorHost, NavigatorNode} from './NavigatorNode.ts';
import {NavigatorTree} from './NavigatorTree.ts';
import {populateFileMenu, populateFolderMenu} from './navigatorMenus.ts';
import treeStyles from './navigatorTree.css?inline';
import styles from './navigatorView.css?inline';
import {uniqueFolderNames} from './uniqueFolderNames.ts';

const UIStrings = {
  /** @example {app.js} PH1 */
  sCouldNotBeCopied: '{PH1} could not be read, so no copy was made.',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/navigator/NavigatorView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * A tree of the workspace's files, which follows its changes. Subclasses decide which projects are listed. The
 * constructor calls `acceptProject` and `uiSourceCodeAdded`, so these can't use the subclass's fields.
 */
export class NavigatorView extends VBox implements NavigatorHost {
  /**
   * Outlives each rebuild; its rows and the `NavigatorTree` behind them are replaced.
   */
  readonly #outline = new TreeOutlineInShadow('NavigationTree');
  readonly #workspace = WorkspaceImpl.instance();
  /**
   * If false, the tree is not split into authored and deployed files even when the experiment is
   * on.
   */
  readonly #mayGroupByAuthored: boolean;
  /**
   * Set by `rebuild`, which the constructor calls, and replaced each time it runs. Listeners
   * therefore read the field when an event comes and must not hold on to a tree.
   */
  #tree!: NavigatorTree;
  #placeholder?: Widget;

  constructor(viewId: string, mayGroupByAuthored = false) {
    super(true);
    this.#mayGroupByAuthored = mayGroupByAuthored;
    this.registerRequiredCSS(styles);
    this.contentElement.setAttribute('jslog', `${VisualLogging.pane(viewId).track({resize: true})}`);
    const outline = this.#outline;
    outline.registerRequiredCSS(treeStyles);
    outline.hideOverflow();
    // Has to be set before `rebuild` adds the first rows, which are sorted by it.
    outline.setComparator(NavigatorItem.compare);
    outline.element.classList.add('navigator-tree');
    this.contentElement.append(outline.element);
    this.setDefaultFocusedElement(outline.element);
    this.contentElement.addEventListener('contextmenu', event => this.handleContextMenu(event));
    ShortcutRegistry.instance().addShortcutListener(this.contentElement, {
      'sources.rename': async () => this.#renameSelected(),
    });
    // Takes in what the workspace already has; the subscriptions below report what changes from
    // then on. Both happen in one synchronous run, so no event can fall between them.
    this.rebuild();
    this.#followWorkspace();
    this.#followTargets();
    this.#followMarks();
  }

  #followWorkspace(): void {
    const workspace = this.#workspace;
    workspace.addEventListener('UISourceCodeAdded', ({data}) => this.#addUISourceCode(data));
    workspace.addEventListener('UISourceCodeRemoved', ({data}) => this.#removeUISourceCodes([data]));
    workspace.addEventListener('ProjectAdded', ({data}) => this.#projectAdded(data));
    workspace.addEventListener('ProjectRemoved', ({data}) => this.removeProject(data));
    for (const event of ['UISourceCodeRenamed', 'WorkingCopyChanged', 'WorkingCopyCommitted'] as const) {
      workspace.addEventListener(event, ({data}) => this.#updateFile(data.uiSourceCode));
    }
    moduleSetting('navigator-group-by-folder').addChangeListener(() => this.rebuild());
  }

  #followTargets(): void {
    const targets = TargetManager.instance();
    targets.addEventListener('NameChanged', ({data: target}) => {
      // Undefined for a target without a row, such as the one in scope or one that has no files
      // listed.
      const group = this.#tree.group(`target:${target.id()}`);
      if (group) {
        group.title = target.name();
      }
    });
    targets.observeTargets({
      // Nothing to do yet: the group of a target is made together with its first file.
      targetAdded() {},
      targetRemoved: target => {
        this.#tree.removeGroup(`target:${target.id()}`);
        this.#didChange();
      },
    });
    const attributions = NetworkProjectManager.instance();
    // A file can gain frames after it was added, and each may need a row of its own. The event is
    // not limited to the projects of this navigator, so the file is checked again.
    attributions.addEventListener('FrameAttributionAdded', ({data: {uiSourceCode, frame}}) => {
      if (this.#lists(uiSourceCode)) {
        this.#tree.addFile(uiSourceCode, frame);
        this.#didChange();
      }
    });
    // Naming the frame leaves the rows that the file has in other frames.
    attributions.addEventListener('FrameAttributionRemoved', ({data}) =>
      this.#removeUISourceCodes([data.uiSourceCode], data.frame),
    );
  }

  #followMarks(): void {
    for (const event of ['BindingCreated', 'BindingRemoved'] as const) {
      // Both files can change their marks. One that this navigator doesn't list has no nodes, so
      // updating it does nothing.
      PersistenceImpl.instance().addEventListener(event, ({data: {network, fileSystem}}) => {
        this.#updateFile(network);
        this.#updateFile(fileSystem);
      });
    }
    NetworkPersistenceManager.instance().addEventListener('RequestsForHeaderOverridesFileChanged', ({data}) =>
      this.#updateFile(data),
    );
    // With 'just-my-code' on, the ignore list decides which files are listed, so the tree is built
    // again. Otherwise it affects only the marks, and a refresh of the titles keeps the expanded
    // folders and the selection.
    IgnoreListManager.instance().addChangeListener(() =>
      experiments.isEnabled('just-my-code') ? this.rebuild() : this.#tree.root.updateTitleRecursive(),
    );
  }

  // ---- Hooks

  acceptProject(project: Project): boolean {
    // The sidebar asks this too when it looks for the navigator of a file, so an override also
    // affects which tab is opened.
    return !project.isServiceProject();
  }

  /**
   * Called when the file already has its rows, and not at all for a file that isn't listed. Each
   * rebuild calls it again for every listed file.
   */
  protected uiSourceCodeAdded(_uiSourceCode: UISourceCode): void {}

  sourceSelected(uiSourceCode: UISourceCode, focusSource: boolean): void {
    // The second argument asks to leave the focus alone, hence the negation.
    void reveal(uiSourceCode, !focusSource);
  }

  /** Called for a right click on the empty area. */
  protected handleContextMenu(_event: Event): void {}

  handleFileContextMenu(event: Event, node: NavigatorFileNode): void {
    const menu = new ContextMenu(event);
    populateFileMenu(menu, node, this);
    void menu.show();
  }

  handleFolderContextMenu(event: Event, node: NavigatorFolderNode | NavigatorGroupNode): void {
    const menu = new ContextMenu(event);
    populateFolderMenu(menu, node, this);
    void menu.show();
  }

  // ---- Content

  /** The placeholder is shown while the tree is empty. */
  protected setPlaceholder(placeholder: Widget): void {
    console.assert(!this.#placeholder, 'A placeholder widget was already set');
    // The assertion only logs, so this check is what keeps the first placeholder in place.
    if (!this.#placeholder) {
      this.#placeholder = placeholder;
      // Inserted in front of the tree. `#didChange` then hides one of the two.
      placeholder.show(this.contentElement, this.#outline.element);
      this.#didChange();
    }
  }

  /** Builds the tree again from the workspace. Expanded folders and the selection are lost. */
  protected rebuild(): void {
    this.#outline.removeChildren();
    // The options are read here once, so a change of the setting or the experiment takes effect
    // with the next rebuild.
    this.#tree = new NavigatorTree(this, this.#outline.rootElement(), {
      byFolder: moduleSetting<boolean>('navigator-group-by-folder').get(),
      byAuthored: this.#mayGroupByAuthored && experiments.isEnabled('authored-deployed-grouping'),
    });
    for (const project of this.#workspace.projects()) {
      // Comes before the files, and gives a workspace folder its row even if it has none.
      this.#projectAdded(project);
      for (const file of this.acceptProject(project) ? project.uiSourceCodes() : []) {
        this.#addUISourceCode(file);
      }
    }
    this.#didChange();
  }

  #projectAdded(project: Project): void {
    if (project.type() !== 'filesystem') {
      return;
    }
    // Snippets are listed at the top level, so their project gets no folder.
    if (this.acceptProject(project) && !isSnippetsProject(project)) {
      this.#tree.addWorkspaceFolder(project);
      this.#didChange();
    }
    // A new folder can make the names of others ambiguous, so all are named again: 'src' for
    // /w/a/src has to become 'a/src' once /w/b/src is there.
    this.#nameWorkspaceFolders();
  }

  removeProject(project: Project): void {
    // Has to be an array, because the files are gone through twice.
    this.#removeUISourceCodes([...project.uiSourceCodes()]);
    if (project.type() === 'filesystem') {
      // A workspace folder stays when its last file goes, so it has to be removed explicitly.
      this.#tree.removeGroup(project.id());
      this.#nameWorkspaceFolders();
      this.#didChange();
    }
  }

  #nameWorkspaceFolders(): void {
    const ids = this.#workspace.projectsForType('filesystem').map(project => project.id());
    // The names come in the order of the ids, which is how each finds its group. Projects without
    // a group in this navigator count as well when names are compared.
    for (const [index, name] of uniqueFolderNames(ids.map(FileSystemWorkspaceBinding.fileSystemPath)).entries()) {
      const group = this.#tree.group(ids[index]);
      if (group) {
        group.title = name;
      }
    }
  }

  #lists(file: UISourceCode): boolean {
    // A function, so that the ignore list is consulted last, for files that pass all other tests.
    const isHidden = () =>
      experiments.isEnabled('just-my-code') &&
      IgnoreListManager.instance().isUserOrSourceMapIgnoreListedUISourceCode(file);
    // An app's main frame is only a stand-in, whose document has no URL and no content.
    return this.acceptProject(file.project()) && file.url() !== '' && !file.isFetchXHR() && !isHidden();
  }

  #addUISourceCode(file: UISourceCode): void {
    if (!this.#lists(file)) {
      return;
    }
    const frames = NetworkProject.framesForUISourceCode(file);
    // A file without frames still gets a row, with null as its frame. With two frames it gets two
    // rows, unless both lead to the same parent, as under "Authored"; there the second call finds
    // the row and changes nothing.
    for (const frame of frames.length ? frames : [null]) {
      this.#tree.addFile(file, frame);
    }
    this.#didChange();
    this.uiSourceCodeAdded(file);
  }

  /**
   * Removes the selected row and the rows in it last. Otherwise the selection would move to rows that are removed next.
   */
  #removeUISourceCodes(files: readonly UISourceCode[], onlyIn?: ResourceTreeFrame): void {
    // Read before the first removal, because the selection moves on as soon as its row is gone.
    const selected = this.#selectedNode();
    // Climbs from the node to the root, so it is true for the selected row itself and for all that
    // lies in it.
    const isInSelection = (node: NavigatorNode | null): boolean =>
      node !== null && (node === selected || isInSelection(node.parent));
    const remove = (isDue: (node: NavigatorFileNode) => boolean) => {
      for (const file of files) {
        for (const node of this.#tree.nodesOf(file)) {
          if ((!onlyIn || node.frame === onlyIn) && isDue(node)) {
            this.#tree.removeFile(file, node);
          }
        }
      }
    };
    // If the folder lib is selected and lib/a.js and b.js are to go, b.js goes in this pass. The
    // next one takes lib/a.js and with it the emptied folder, and the selection has to move only
    // then.
    remove(node => !isInSelection(node));
    remove(() => true);
    this.#didChange();
  }

  #updateFile(file: UISourceCode): void {
    for (const node of this.#tree.nodesOf(file)) {
      node.updateTitleBubbleUp();
    }
  }

  #didChange(): void {
    const first = this.#tree.root.firstChild();
    this.#outline.setFocusable(Boolean(first));
    // After a rebuild or the loss of the selected row, the first row at the top level is selected,
    // if there is one.
    if (!this.#outline.selectedTreeElement) {
      first?.treeNode().select(true, false);
    }
    // The tree and the placeholder take turns: one is hidden while the other is shown.
    if (this.#placeholder) {
      this.#outline.element.classList.toggle('hidden', !first);
      if (first) {
        this.#placeholder.hideWidget();
      } else {
        this.#placeholder.showWidget();
      }
    }
  }

  #selectedNode(): NavigatorNode | undefined {
    return (this.#outline.selectedTreeElement as NavigatorItem | null)?.node;
  }

  override focus(): void {
    this.#outline.focus();
  }

  /** Null for a file that isn't listed, and while a name is being edited. */
  revealUISourceCode(file: UISourceCode, select?: boolean): NavigatorFileNode | null {
    const nodes = this.#tree.nodesOf(file);
    if (!nodes.length || isBeingEdited(this.#outline.element)) {
      return null;
    }
    // If several frames use the file, keep the row that the user has just clicked.
    const selected = nodes.find(node => node === this.#selectedNode());
    // Only scrolls to the row and leaves the selection as it is, since one of the file's rows has
    // it already.
    if (selected) {
      selected.treeNode().reveal();
      return selected;
    }
    nodes[0].reveal(select);
    return nodes[0];
  }

  // ---- File operations

  /** Makes an empty file or a copy in the folder, opens it and asks for its name. */
  async create(project: Project, folderPath: string, original?: UISourceCode): Promise<void> {
    // Without an original the new file is empty. The content is read before anything is created,
    // so a failure leaves no file behind.
    const content = (await original?.requestContentData()) ?? EMPTY_TEXT_CONTENT_DATA;
    if (ContentData.isError(content)) {
      Console.instance().error(i18nString(UIStrings.sCouldNotBeCopied, {PH1: original?.displayName() ?? ''}));
      return;
    }
    const isBase64 = content.createdFromBase64;
    // No name is passed, as the user is asked for one below. Binary content stays in base64 with
    // its flag, because turning it into text could change the bytes.
    const file = await project.createFile(folderPath, null, isBase64 ? content.base64 : content.text, isBase64);
    if (!file) {
      return;
    }
    // Cancelling the name deletes the file, and by then its tab has to be there to be closed.
    await reveal(file, true);
    // Null if this navigator doesn't list the file or another name is being edited. The file then
    // keeps the name it was created with.
    const node = this.revealUISourceCode(file, true);
    if (node) {
      this.rename(node, true);
    }
  }

  /** A new file is deleted again when the user cancels. */
  rename(node: NavigatorFileNode, isNew: boolean): void {
    node.rename(committed => {
      if (!committed && isNew) {
        // Runs for a new file alone. Cancelling the renaming of an existing file leaves it as it
        // was.
        node.uiSourceCode.remove();
      } else if (committed && node.treeNode().listItemElement.hasFocus()) {
        // Moves on to the editor only if the row still has the focus. A user who ended the editing
        // by clicking elsewhere stays there.
        this.sourceSelected(node.uiSourceCode, true);
      }
    });
  }

  /**
   * The result goes back to the shortcut registry. It is false for a folder, for a file that can't
   * be renamed and when nothing is selected, so the key counts as not handled.
   */
  #renameSelected(): boolean {
    const node = this.#selectedNode();
    const canRename = node instanceof NavigatorFileNode && node.uiSourceCode.canRename();
    if (canRename) {
      this.rename(node, false);
    }
    return canRename;
  }
}
