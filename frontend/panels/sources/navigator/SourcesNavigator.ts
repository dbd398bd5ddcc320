/*
 * Supplies the tree views of the sources navigator and the handler for two of its actions. The
 * views build on NavigatorView and differ mainly in acceptProject, which decides by type, target
 * scope or identity whether a project belongs in the tree, and in the placeholder that stands in
 * for an empty one. The network and overrides views are handed out by instance() and subscribe to
 * shared managers in their constructors, rebuilding the tree when the outcome of acceptProject may
 * have changed. The files view instead listens while it is shown and lets go when it is hidden.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {documentationAddress} from '#core/common/resources/website.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {NetworkProject} from '#models/bindings/NetworkProject.ts';
import {type AutomaticFileSystem, AutomaticFileSystemManager} from '#models/persistence/AutomaticFileSystemManager.ts';
import {FileSystemWorkspaceBinding} from '#models/persistence/FileSystemWorkspaceBinding.ts';
import {IsolatedFileSystemManager} from '#models/persistence/IsolatedFileSystemManager.ts';
import {NetworkPersistenceManager} from '#models/persistence/NetworkPersistenceManager.ts';
import {FileManager} from '#models/workspace/FileManager.ts';
import type {Project} from '#models/workspace/Project.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {
  evaluateScriptSnippet,
  findSnippetsProject,
  isSnippetsProject,
} from '#panels/snippets/ScriptSnippetFileSystem.ts';
import type {ActionDelegate as ActionDelegateInterface} from '#ui/legacy/actions/ActionRegistration.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {Infobar} from '#ui/legacy/overlays/Infobar.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ToolbarSettingCheckbox} from '#ui/legacy/toolbar/ToolbarCheckbox.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import type {NavigatorFileNode} from './NavigatorFileNode.ts';
import {NavigatorView} from './NavigatorView.ts';

const UIStrings = {
  noSources: 'No sources yet',
  explainSources: 'Scripts and other files appear here as they are loaded.',
  noSourcesOffered: 'No sources',
  explainNoSources: 'Apps report what they log and request, but not their code.',
  noWorkspace: 'No workspaces set up',
  explainWorkspace: 'Set up workspaces to sync edits directly to the sources you develop.',
  /** @example {/home/me/app} PH1 */
  workspaceFolderSDetected: 'Workspace folder {PH1} detected',
  connect: 'Connect',
  noLocalOverrides: 'No local overrides set up',
  explainLocalOverrides: 'Override network requests and web content locally to mock remote resources.',
  clearConfiguration: 'Clear configuration',
  selectFolderForOverrides: 'Select folder for overrides',
  noContentScripts: 'No content scripts detected',
  explainContentScripts: 'View content scripts served by extensions.',
  noSnippets: 'No snippets saved',
  explainSnippets: 'Save the JavaScript code you run often in a snippet to run it again anytime.',
  newSnippet: 'New snippet',
  createNewSnippet: 'Create new snippet',
  run: 'Run',
  rename: 'Rename…',
  remove: 'Remove',
  saveAs: 'Save as...',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/navigator/SourcesNavigator', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Header and text are entries of UIStrings and are translated here, so callers pass the
 * untranslated string. The topic selects the documentation page behind the link.
 */
function createPlaceholder(header: string, text: string, topic: string): EmptyWidget {
  const placeholder = new EmptyWidget(i18nString(header), i18nString(text));
  placeholder.appendLink(documentationAddress(`${topic}`));
  return placeholder;
}

function createToolbar(): Toolbar {
  const toolbar = new Toolbar();
  toolbar.classList.add('navigator-toolbar');
  return toolbar;
}

/**
 * Holds the view that instance() hands out; it stays undefined until the first call.
 */
let networkView: NetworkNavigatorView | undefined;

/** What the targets in scope have loaded. The inspected page's own document is selected when it comes. */
export class NetworkNavigatorView extends NavigatorView {
  /**
   * Created without texts, since they depend on the target in scope. #explainAbsence fills them in
   * and changes them on this same widget, so the placeholder is set once.
   */
  readonly #noSources = new EmptyWidget('', '');

  private constructor() {
    super('navigator-network', true);
    this.setPlaceholder(this.#noSources);
    this.#explainAbsence();
    const targets = TargetManager.instance();
    // Whether a target runs scripts is asked of its debugger model, so the texts are worked out
    // again when such a model reports that it is ready.
    targets.addModelListener(DebuggerModel, 'DebuggerIsReadyToPause', this.#explainAbsence, this);
    // acceptProject depends on the scope, so after a change the tree may hold projects that no
    // longer belong and lack others that now do. It has to be rebuilt, not just relabelled.
    targets.addScopeChangeListener(() => {
      this.rebuild();
      this.#explainAbsence();
    });
    targets.addEventListener('InspectedURLChanged', ({data: target}) => {
      this.#explainAbsence();
      // For a target other than the one in scope the list is empty and the loop does nothing. This
      // pass catches a document that was added before its address became the inspected one;
      // uiSourceCodeAdded covers the opposite order.
      for (const project of target === targets.scopeTarget() ? WorkspaceImpl.instance().projects() : []) {
        const file = project.uiSourceCodeForURL(target.inspectedURL());
        if (file) {
          this.revealUISourceCode(file, true);
        }
      }
    });
    userMetrics.panelLoaded('sources', 'RorEzuvu.Launch.Sources');
  }

  /**
   * With forceNew, a fresh view replaces the stored one, and later plain calls return that
   * replacement.
   */
  static instance({forceNew = false} = {}): NetworkNavigatorView {
    if (!networkView || forceNew) {
      networkView = new NetworkNavigatorView();
    }
    return networkView;
  }

  #explainAbsence(): void {
    // A blank page has no scripts either, but it has an address.
    const target = TargetManager.instance().scopeTarget();
    // Both conditions are needed: the target has no address, and its debugger model says that it
    // runs no scripts. Without a target in scope or without a debugger model the result is falsy,
    // and the general "no sources yet" texts are used.
    const onlyReports = target?.inspectedURL() === '' && target.model(DebuggerModel)?.runsNoScripts();
    this.#noSources.header = i18nString(onlyReports ? UIStrings.noSourcesOffered : UIStrings.noSources);
    this.#noSources.text = i18nString(onlyReports ? UIStrings.explainNoSources : UIStrings.explainSources);
  }

  override acceptProject(project: Project): boolean {
    // The type is tested first, so the target is looked up just for network projects. Content
    // scripts have a project type of their own and appear in ContentScriptsNavigatorView.
    return (
      project.type() === 'network' && TargetManager.instance().isInScope(NetworkProject.getTargetForProject(project))
    );
  }

  protected override uiSourceCodeAdded(file: UISourceCode): void {
    // The first test keeps a file without a URL from matching a target without an address. With no
    // target in scope the right side is undefined, which equals no URL.
    if (file.url() && file.url() === TargetManager.instance().scopeTarget()?.inspectedURL()) {
      this.revealUISourceCode(file, true);
    }
  }
}

/** The folders of the workspace. */
export class FilesNavigatorView extends NavigatorView {
  /**
   * The offer to connect a folder that is on display, or null. The view owns it and disposes of it
   * before putting up another.
   */
  #infobar: Infobar | null = null;

  constructor() {
    super('navigator-files');
    this.setPlaceholder(createPlaceholder(UIStrings.noWorkspace, UIStrings.explainWorkspace, 'workspaces'));
    const toolbar = createToolbar();
    // The items arrive asynchronously. The toolbar joins the view after that, and just if it
    // received some, so no empty bar appears above the tree.
    void toolbar.appendItemsAtLocation('files-navigator-toolbar').then(() => {
      if (!toolbar.empty()) {
        this.contentElement.prepend(toolbar);
      }
    });
  }

  override acceptProject(project: Project): boolean {
    // Overrides and snippets have views of their own, so they are kept out here even if their
    // project is of type 'filesystem'.
    return (
      project.type() === 'filesystem' &&
      FileSystemWorkspaceBinding.fileSystemType(project) !== 'overrides' &&
      !isSnippetsProject(project)
    );
  }

  override sourceSelected(file: UISourceCode, focusSource: boolean): void {
    userMetrics.actionTaken(Action.WorkspaceSourceSelected);
    super.sourceSelected(file, focusSource);
  }

  protected override handleContextMenu(event: Event): void {
    const menu = new ContextMenu(event);
    // The action with this id is carried out in ActionDelegate, at the end of this module.
    menu.defaultSection().appendAction('sources.add-folder-to-workspace', undefined, true);
    void menu.show();
  }

  override wasShown(): void {
    super.wasShown();
    const manager = AutomaticFileSystemManager.instance();
    // Changes are followed just while the view is visible. One may have happened before that, so
    // the present folder is passed on by hand, in the shape of the event.
    manager.addEventListener('AutomaticFileSystemChanged', this.#offerConnection, this);
    this.#offerConnection({data: manager.automaticFileSystem});
  }

  override willHide(): void {
    // Removal needs the same event, method and receiver as the registration in wasShown. Otherwise
    // the hidden view would go on reacting, and showing it again could add a second listener.
    AutomaticFileSystemManager.instance().removeEventListener(
      'AutomaticFileSystemChanged',
      this.#offerConnection,
      this,
    );
    // A null folder takes the infobar down and puts none up, so the next wasShown starts afresh.
    this.#offerConnection({data: null});
    super.willHide();
  }

  /**
   * Serves as the event listener and is also called directly. The old infobar goes first, whatever
   * the new state, so at most one exists; a new one follows just for a folder in state
   * 'disconnected'. A null folder has no state and so ends at the early return.
   */
  #offerConnection({data: folder}: {data: AutomaticFileSystem | null}): void {
    this.#infobar?.dispose();
    this.#infobar = null;
    if (folder?.state !== 'disconnected') {
      return;
    }
    const connect = {
      text: i18nString(UIStrings.connect),
      delegate: () => void AutomaticFileSystemManager.instance().connectAutomaticFileSystem(true),
      dismiss: true,
      jslogContext: 'automatic-workspace-folders.connect',
    };
    this.#infobar = Infobar.create(
      'info',
      i18nString(UIStrings.workspaceFolderSDetected, {PH1: folder.root}),
      [connect],
      moduleSetting<boolean>('persistence-automatic-workspace-folders'),
      'automatic-workspace-folders',
    );
    // create may return nothing, in which case there is no element to style or attach.
    if (this.#infobar) {
      this.#infobar.element.classList.add('automatic-workspace-infobar');
      this.contentElement.append(this.#infobar.element);
    }
  }
}

let overridesView: OverridesNavigatorView | undefined;

/** The folder of the local overrides. */
export class OverridesNavigatorView extends NavigatorView {
  /**
   * Kept as a field because its items are exchanged whenever the overrides project changes, while
   * the toolbar element stays in place.
   */
  readonly #toolbar = createToolbar();

  private constructor() {
    super('navigator-overrides');
    this.setPlaceholder(createPlaceholder(UIStrings.noLocalOverrides, UIStrings.explainLocalOverrides, 'overrides'));
    this.contentElement.prepend(this.#toolbar);
    // acceptProject compares with the current overrides project, so both the tree and the toolbar
    // are out of date once that project is another one.
    NetworkPersistenceManager.instance().addEventListener('ProjectChanged', () => {
      this.rebuild();
      this.#updateToolbar();
    });
    this.#updateToolbar();
  }

  static instance({forceNew = false} = {}): OverridesNavigatorView {
    if (!overridesView || forceNew) {
      overridesView = new OverridesNavigatorView();
    }
    return overridesView;
  }

  override acceptProject(project: Project): boolean {
    // Compared by identity, so other overrides-like folders are not let in. While none is set up,
    // no project matches and the placeholder applies.
    return project === NetworkPersistenceManager.instance().project();
  }

  override sourceSelected(file: UISourceCode, focusSource: boolean): void {
    userMetrics.actionTaken(Action.OverridesSourceSelected);
    super.sourceSelected(file, focusSource);
  }

  async setupNewWorkspace(): Promise<void> {
    await NetworkPersistenceManager.instance().setupNewWorkspace();
  }

  #updateToolbar(): void {
    const toolbar = this.#toolbar;
    const project = NetworkPersistenceManager.instance().project();
    // This runs again on each project change, so the old items must go first or the buttons would
    // pile up.
    toolbar.removeToolbarItems();
    // Without a folder there is nothing to enable or clear, so the single item is the button that
    // asks for one.
    if (!project) {
      const title = i18nString(UIStrings.selectFolderForOverrides);
      const selectButton = new ToolbarButton(title, 'plus', title);
      selectButton.addEventListener('Click', () => void this.setupNewWorkspace());
      toolbar.appendToolbarItem(selectButton);
      return;
    }
    const isEnabled = moduleSetting<boolean>('persistence-network-overrides-enabled');
    const clearButton = new ToolbarButton(i18nString(UIStrings.clearConfiguration), 'clear');
    // The handler holds on to the project that this toolbar was built for. That stays correct
    // because ProjectChanged builds new buttons with new handlers. Overrides are switched off
    // before the project goes away.
    clearButton.addEventListener('Click', () => {
      isEnabled.set(false);
      project.remove();
    });
    toolbar.appendToolbarItem(new ToolbarSettingCheckbox(isEnabled));
    toolbar.appendSpacer();
    toolbar.appendToolbarItem(clearButton);
  }
}

/**
 * Lists projects of type 'contentscripts'. It needs no toolbar and no listeners of its own, as the
 * type of a project does not depend on the scope or on a manager's state.
 */
export class ContentScriptsNavigatorView extends NavigatorView {
  constructor() {
    super('navigator-content-scripts');
    this.setPlaceholder(
      createPlaceholder(UIStrings.noContentScripts, UIStrings.explainContentScripts, 'content-scripts'),
    );
  }

  override acceptProject(project: Project): boolean {
    return project.type() === 'contentscripts';
  }
}

/**
 * Lists the snippets and offers to create, run, rename, remove and save them. Creating goes
 * through one shared handler, used by the toolbar button and the context menu alike.
 */
export class SnippetsNavigatorView extends NavigatorView {
  constructor() {
    super('navigator-snippets');
    this.setPlaceholder(createPlaceholder(UIStrings.noSnippets, UIStrings.explainSnippets, 'snippets'));
    const title = i18nString(UIStrings.newSnippet);
    const button = new ToolbarButton(title, 'plus', title, 'sources.new-snippet');
    button.addEventListener('Click', this.#createSnippet);
    const toolbar = createToolbar();
    toolbar.appendToolbarItem(button);
    this.contentElement.prepend(toolbar);
  }

  /**
   * An arrow function, so that `this` survives being passed as a bare callback. Field initialisers
   * run right after super(), which is why the constructor can already use it.
   */
  readonly #createSnippet = (): void => void this.create(findSnippetsProject(), '');

  override acceptProject(project: Project): boolean {
    return isSnippetsProject(project);
  }

  protected override handleContextMenu(event: Event): void {
    const menu = new ContextMenu(event);
    const options = {jslogContext: 'create-new-snippet'};
    menu.headerSection().appendItem(i18nString(UIStrings.createNewSnippet), this.#createSnippet, options);
    void menu.show();
  }

  /**
   * Replaces the usual file menu without calling super, so a snippet gets just the four entries
   * below.
   */
  override handleFileContextMenu(event: Event, node: NavigatorFileNode): void {
    const snippet = node.uiSourceCode;
    const menu = new ContextMenu(event);
    // `as const` keeps the rows as tuples, so section, text and handler retain their own types in
    // the loop. Row order is the order of appending, which puts rename ahead of remove in their
    // shared section.
    const items = [
      [menu.headerSection(), UIStrings.run, 'run', () => void evaluateScriptSnippet(snippet)],
      [menu.editSection(), UIStrings.rename, 'rename', () => this.rename(node, false)],
      [menu.editSection(), UIStrings.remove, 'remove', () => snippet.remove()],
      [menu.saveSection(), UIStrings.saveAs, 'save-as', () => void saveSnippetAs(snippet)],
    ] as const;
    for (const [section, text, jslogContext, handler] of items) {
      section.appendItem(i18nString(text), handler, {jslogContext});
    }
    void menu.show();
  }
}

async function saveSnippetAs(snippet: UISourceCode): Promise<void> {
  // Edits still in the working copy are committed first, so that the content requested next
  // includes them.
  snippet.commitWorkingCopy();
  const {content} = await snippet.requestContent();
  // The extension is appended to the snippet's own URL: one ending in "greet" is saved under a
  // name ending in "greet.js".
  const url = `${snippet.url()}.js`;
  // Content that is missing is written as an empty file. The file is closed just when saving
  // succeeded, since otherwise there is none to close.
  if (await FileManager.instance().save(url, content ?? '', true, false)) {
    FileManager.instance().close(url);
  }
}

/**
 * Starts the work for the ids it knows and returns at once; true means that the id was recognised,
 * not that the work has finished or succeeded.
 */
export class ActionDelegate implements ActionDelegateInterface {
  handleAction(_context: Context, actionId: string): boolean {
    switch (actionId) {
      case 'sources.create-snippet':
        // createFile may yield no file, and then nothing is revealed.
        void findSnippetsProject()
          .createFile('', null, '')
          .then(snippet => snippet && reveal(snippet));
        return true;
      case 'sources.add-folder-to-workspace':
        void IsolatedFileSystemManager.instance().addFileSystem();
        return true;
    }
    return false;
  }
}
