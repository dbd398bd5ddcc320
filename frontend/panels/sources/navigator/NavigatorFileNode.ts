/*
 * Shows a source file as a row of the navigator and handles clicks, keys, dragging and renaming on
 * it. The node holds the file and counts its traits into the folders above; it creates the row at
 * the first treeNode call, and later changes reach the row through updateTitle. The row turns user
 * input into calls of the host, which opens files, shows menus and starts renames. While a rename
 * runs, a flag shared by rename and updateTitle keeps the name field from being redrawn.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import {IgnoreListManager} from '#models/bindings/IgnoreListManager.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {dotOfUISourceCode} from '#panels/persistence/PersistenceUtils.ts';
import {isSnippetsUISourceCode} from '#panels/snippets/ScriptSnippetFileSystem.ts';
import {PanelUtils} from '#panels/utils/PanelUtils.ts';
import {FloatingButton} from '#ui/components/floating_button/FloatingButton.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {isBeingEdited, markBeingEdited} from '#ui/legacy/dom/ElementHelpers.ts';
import {Config} from '#ui/legacy/editing/InplaceEditor.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {NavigatorItem, RANKS} from './NavigatorItem.ts';
import {type NavigatorHost, NavigatorNode, NavigatorNodeType} from './NavigatorNode.ts';

const UIStrings = {
  /** @example {app.ts} PH1 */
  sFromSourceMap: '{PH1} (from source map)',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/navigator/NavigatorFileNode', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const SLOW_CLICK_MS = 300;
const AI_ACTION = 'morvish.sources-floating-button';

/**
 * Documents get 13, scripts 15, style sheets 20 and others 25, so that files follow folders (1)
 * and precede frames (70), whatever their names.
 */
function rankOf(file: UISourceCode): number {
  const type = file.contentType();
  return RANKS.file + (type.isDocument() ? 3 : type.isScript() ? 5 : type.isStyleSheet() ? 10 : 15);
}

/** The icon element has two shadow roots, too many for thousands of rows; most files need no more than a style. */
function createIcon(file: UISourceCode): HTMLElement {
  if (dotOfUISourceCode(file) || isSnippetsUISourceCode(file)) {
    return PanelUtils.getIconForSourceFile(file, {width: 20, height: 20});
  }
  const icon = document.createElement('span');
  icon.className = `file-icon ${file.contentType().name()}`;
  return icon;
}

class NavigatorFileItem extends NavigatorItem {
  readonly node: NavigatorFileNode;
  readonly #host: NavigatorHost;
  #aiButton?: HTMLElement;

  constructor(host: NavigatorHost, node: NavigatorFileNode) {
    const file = node.uiSourceCode;
    super(file.displayName(), false, file.contentType().name());
    this.node = node;
    this.#host = host;
    const row = this.listItemElement;
    row.classList.add(`navigator-${file.contentType().name()}-tree-item`, 'navigator-file-tree-item');
    row.draggable = true;
    // The item itself is the listener, so these events arrive in handleEvent.
    row.addEventListener('contextmenu', this);
    row.addEventListener('dragstart', this);
    (this.titleElement as HTMLElement).setAttribute('jslog', `${VisualLogging.value('title').track({change: true})}`);
    const detail = file.fullDisplayName();
    window.dispatchEvent(new CustomEvent('source-tree-file-added', {bubbles: true, cancelable: true, detail}));
  }

  update(isIgnoreListed: boolean, showsStar: boolean): void {
    const file = this.node.uiSourceCode;
    const name = file.displayName();
    const tooltip = file.contentType().isFromSourceMap()
      ? i18nString(UIStrings.sFromSourceMap, {PH1: name})
      : file.url();
    this.rank = rankOf(file);
    this.describe(name, tooltip, isIgnoreListed, showsStar && file.isDirty() ? '*' : '');
    this.setLeadingIcons([createIcon(file)]);
    // A new title replaces all that the row holds.
    if (this.#aiButton) {
      this.listItemElement.append(this.#aiButton);
    }
  }

  override onattach(): void {
    const file = this.node.uiSourceCode;
    const actions = ActionRegistry.instance();
    // A row that is attached again keeps its first button, and no button appears where the action
    // isn't registered.
    if (this.#aiButton || !actions.hasAction(AI_ACTION)) {
      return;
    }
    if (!file.contentType().isTextType() || isSnippetsUISourceCode(file)) {
      return;
    }
    const action = actions.getAction(AI_ACTION);
    const button = new FloatingButton({iconName: 'smart-assistant', title: action.title()});
    const ask = (event: Event) => {
      event.stopPropagation();
      this.#open(false);
      void action.execute();
    };
    // Stopping both events in the capture phase keeps them from the row's bubbling handlers, so
    // that a press on the button can't start a slow-click rename or open the file twice.
    button.addEventListener('click', ask, {capture: true});
    button.addEventListener('mousedown', event => event.stopPropagation(), {capture: true});
    this.#aiButton = this.listItemElement.createChild('span', 'ai-button-container');
    this.#aiButton.append(button);
  }

  #open(focusSource: boolean): true {
    // While the file is being renamed, a click in the name field isn't a click on the row.
    if (!isBeingEdited(this.listItemElement)) {
      this.#host.sourceSelected(this.node.uiSourceCode, focusSource);
    }
    return true;
  }

  override handleEvent(event: Event): void {
    if (event.type === 'contextmenu') {
      this.select();
      this.#host.handleFileContextMenu(event, this.node);
    } else if (event instanceof DragEvent && event.dataTransfer) {
      event.dataTransfer.setData('text/plain', this.node.uiSourceCode.url());
      event.dataTransfer.effectAllowed = 'copy';
    } else if (event.type === 'click') {
      // A single click doesn't ask for focus in the source, as a slow click renames only while the
      // row has the focus; Enter and Space do ask for it.
      this.#open(false);
    } else {
      super.handleEvent(event);
    }
  }

  /** A second, slow click on a file renames it. */
  override selectOnMouseDown(event: MouseEvent): void {
    // Evaluated at the press and again 300 ms later: a double click in between that moves the
    // focus to the source, or another selection, cancels the rename.
    const canRename = () =>
      this.selected &&
      this.node.uiSourceCode.canRename() &&
      this.listItemElement.hasFocus() &&
      !isBeingEdited(this.listItemElement);
    if (event.button === 0 && canRename()) {
      setTimeout(() => canRename() && this.#host.rename(this.node, false), SLOW_CLICK_MS);
    } else if (!isBeingEdited(event.target as Node)) {
      super.selectOnMouseDown(event);
    }
  }

  override ondblclick(event: Event): boolean {
    // The middle button has the number 1 and opens the file without moving the focus.
    return this.#open((event as MouseEvent).button !== 1);
  }

  override onenter(): boolean {
    return this.#open(true);
  }

  override onspace(): boolean {
    return this.#open(true);
  }

  override ondelete(): boolean {
    return true;
  }
}

/** One file in one frame. */
export class NavigatorFileNode extends NavigatorNode {
  readonly uiSourceCode: UISourceCode;
  readonly frame: ResourceTreeFrame | null;
  /** Other files with the same type and URL in the same place, which share this node. */
  twins: UISourceCode[] = [];
  readonly #host: NavigatorHost;
  #item: NavigatorFileItem | null = null;
  /**
   * While set, updateTitle still renews traits and id but leaves the row alone.
   */
  #isRenaming = false;

  constructor(host: NavigatorHost, uiSourceCode: UISourceCode, frame: ResourceTreeFrame | null) {
    super(NavigatorFileNode.idOf(uiSourceCode), NavigatorNodeType.File);
    this.#host = host;
    this.uiSourceCode = uiSourceCode;
    this.frame = frame;
    this.setTrait('sourceMapped', uiSourceCode.contentType().isFromSourceMap());
    // Other files set neither trait, so they don't count: a folder with one third-party script and
    // one image is still exclusively third-party.
    if (uiSourceCode.contentType().isScript()) {
      this.setTrait('thirdParty', uiSourceCode.isKnownThirdParty());
      this.setTrait('contentScript', uiSourceCode.project().type() === 'contentscripts');
    }
    this.updateTitle();
  }

  static idOf(uiSourceCode: UISourceCode): string {
    return `UISourceCode:${uiSourceCode.canonicalScriptId()}`;
  }

  treeNode(): NavigatorFileItem {
    if (!this.#item) {
      this.#item = new NavigatorFileItem(this.#host, this);
      this.#item.update(this.isExclusively('ignored'), true);
    }
    return this.#item;
  }

  override updateTitle(): void {
    const file = this.uiSourceCode;
    const isIgnoreListed = IgnoreListManager.instance().isUserOrSourceMapIgnoreListedUISourceCode(file);
    // null takes the file out of the count: an ignored script beside an ordinary style sheet
    // leaves the folder exclusively ignored, while a second script that isn't ignored ends that.
    this.setTrait('ignored', isIgnoreListed || (file.contentType().isScript() ? false : null));
    // A rename can change the id, and the parent finds its children by it.
    this.updateId(NavigatorFileNode.idOf(file));
    if (!this.#isRenaming) {
      this.#item?.update(isIgnoreListed, true);
    }
  }

  reveal(select?: boolean): void {
    // This also populates unpopulated folders further up, so that the row has a place in the tree
    // before it is revealed.
    this.parent?.populate();
    this.treeNode().reveal(true);
    if (select) {
      this.treeNode().select(true);
    }
  }

  /** Lets the user edit the name until the project accepts it or the user cancels. */
  rename(callback: (committed: boolean) => void): void {
    // Without a row in a tree, or during another edit, this ends without calling the callback.
    const item = this.#item;
    const tree = item?.treeOutline?.element;
    if (!item || !tree || this.#isRenaming) {
      return;
    }
    const endEditing = () => {
      // Cleared first, as updateTitle would otherwise skip the row.
      this.#isRenaming = false;
      markBeingEdited(tree, false);
      this.updateTitle();
    };
    const finish = (committed: boolean) => {
      endEditing();
      callback(committed);
    };
    const commit = async (_element: Element, newName: string, oldName: string | null) => {
      // An unchanged name counts as committed without asking the project.
      if (newName === oldName) {
        finish(true);
        return;
      }
      // Read before the await and before the row is taken out, as either can lose the focus.
      const hadFocus = item.listItemElement.hasFocus();
      item.title = newName;
      const isRenamed = await this.uiSourceCode.rename(newName);
      endEditing();
      // After a refused name, editing starts again with the same callback, which hasn't been
      // called yet. endEditing has to come first, since rename returns at once while the flag is
      // set.
      if (!isRenamed) {
        this.rename(callback);
        return;
      }
      // The tree sorts an item only when it is added.
      const {parent} = item;
      parent?.removeChild(item);
      parent?.appendChild(item);
      item.select(!hadFocus);
      callback(true);
    };
    item.listItemElement.focus();
    this.#isRenaming = true;
    markBeingEdited(tree, true);
    // Redraws the row without the star of a dirty file, so that the edited text is app.ts and not
    // *app.ts.
    item.update(this.isExclusively('ignored'), false);
    item.startEditingTitle(new Config(commit, () => finish(false)));
  }
}
