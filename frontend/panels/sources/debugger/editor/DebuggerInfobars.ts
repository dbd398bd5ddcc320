/*
 * Shows messages above a script about lost edits, the ignore list, missing symbol files and its
 * source map. Each check reads the current state and passes a new bar, or null, to #show, which
 * replaces the bar of that kind. The checks run once in `attach` and again when the matching
 * manager, loader or script announces a change. The owner calls `explainMutedBreakpoints` and
 * `showMissingDebugInfo` itself, for a refused breakpoint change and for a pause. `dispose` has to
 * undo the registrations of `attach`.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {moduleSetting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';
import type {MissingDebugInfoDetails} from '#core/sdk/debugger/CallFrame.ts';
import {type PageResource, PageResourceLoader, ResourceKey} from '#core/sdk/page/PageResourceLoader.ts';
import {SourceMapManager} from '#core/sdk/source_maps/SourceMapManager.ts';
import {IgnoreListManager} from '#models/bindings/IgnoreListManager.ts';
import {BreakpointManager} from '#models/breakpoints/BreakpointManager.ts';
import {NetworkPersistenceManager} from '#models/persistence/NetworkPersistenceManager.ts';
import {belongsToNodeTarget} from '#models/persistence/nodeWrapping.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {addInfobar, removeInfobar} from '#ui/legacy/components/source_frame/infobars.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {MaxLengthForDisplayedURLs} from '#ui/legacy/dom/Labels.ts';
import {Infobar} from '#ui/legacy/overlays/Infobar.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import type {ScriptEditor} from './ScriptEditor.ts';
import type {ScriptFiles} from './ScriptFiles.ts';

/**
 * The texts about edits exist twice, because a page gets its script by a reload and a Node process
 * reads it from the disk.
 */
const UIStrings = {
  thisScriptIsOnTheDebuggersIgnore: "This script is on the debugger's ignore list",
  configure: 'Configure',
  removeFromIgnoreList: 'Remove from ignore list',
  breakpointsWaitForSaving: 'Save the file to change its breakpoints.',
  breakpointsWaitForReload: 'The edited text doesn’t run yet. Reload the page to change its breakpoints.',
  breakpointsWaitForRestart: 'The edited text doesn’t run yet. Restart the process to change its breakpoints.',
  editedTextNeverRuns:
    'The edited text doesn’t run, so its breakpoints can’t be changed. A reload would bring back the old text, unless you save this one for overrides.',
  savedTextIsLost:
    'The running page can’t take over the edited script, and a reload will bring back the old text. To keep your edit, choose “Override content” in the context menu.',
  editedTextNeverRunsInNode:
    'The edited text doesn’t run, so its breakpoints can’t be changed. Node reads its files from the disk, where this one still has the old text.',
  savedTextIsLostInNode:
    'The process can’t take over the edited script and keeps the old text. The next start won’t use your edit either, because Node reads its files from the disk. To keep your edit, change the file there.',
  theDebuggerWillSkipStepping: 'Steps pass over this script, and its exceptions do not pause the debugger.',
  /** @example {https://example.com/app.wasm} PH1 */
  debugInfoNotFound: 'No debug information was found for {PH1}.',
  /** @example {app.dwp} PH1 */
  debugFileNotFound: 'Failed to load debug file "{PH1}".',
  showRequest: 'Show request',
  openDeveloperResources: 'Shows the request among the developer resources',
  sourceMapSkipped: 'The source map of this file was skipped',
  debuggingPowerReduced: 'Without it, the debugger shows the generated code and its names.',
  reloadForSourceMap: 'To load it, take the file off the ignore list and reload.',
  sourceMapLoaded: 'Source map loaded',
  associatedFilesShouldBeAdded:
    'Its original files are in the navigator, where you can debug them as they were written.',
  /** @example {Ctrl+P} PH1 */
  associatedFilesAreAvailable: 'You can also open them with {PH1}.',
  sourceMapFailed: 'The source map failed to load',
  /** @example {https://example.com/app.js.map} PH1 @example {HTTP error: 404} PH2 */
  errorLoading: 'Error loading {PH1}: {PH2}',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/debugger/editor/DebuggerInfobars', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type Kind = 'edited' | 'ignore-list' | 'missing-debug-info' | 'source-map';

/** The debugger's infobars above a script, at most one of each kind. */
export class DebuggerInfobars {
  readonly #editor: ScriptEditor;
  readonly #scriptFiles: ScriptFiles;
  readonly #loader = PageResourceLoader.instance();
  /**
   * Holds the bars on display. Closing a bar deletes its entry, so `has` tells whether the user
   * can still see one.
   */
  readonly #bars = new Map<Kind, Infobar>();
  #listeners: EventDescriptor[] = [];
  /** True once the source map bar was shown, so that later loads don't bring back a bar that the user has closed. */
  #hasToldOfSourceMap = false;

  constructor(editor: ScriptEditor, scriptFiles: ScriptFiles) {
    this.#editor = editor;
    this.#scriptFiles = scriptFiles;
  }

  /** To be called once the editor is there. */
  attach(): void {
    this.#listeners = [
      this.#loader.addEventListener('Update', () => this.#checkSourceMap()),
      this.#scriptFiles.addEventListener('DebugInfoAdded', () => this.#checkSymbolFiles()),
      BreakpointManager.instance().edits.addEventListener('Changed', ({data}) => {
        // The warning about lost text and the explanation of muted breakpoints share this kind, so
        // a change removes whichever is shown.
        if (data === this.#editor.file) {
          this.#show('edited', null);
        }
      }),
      // The workspace announces it after the file, so the scripts are already being edited.
      WorkspaceImpl.instance().addEventListener('WorkingCopyCommittedByUser', ({data: {uiSourceCode}}) => {
        if (uiSourceCode === this.#editor.file) {
          this.#warnOfLostText().catch(error => console.error(error));
        }
      }),
    ];
    // This registration returns no descriptor to keep in the list, so `dispose` removes it with
    // the same function object. That is why #checkIgnoreList is an arrow function in a field.
    IgnoreListManager.instance().addChangeListener(this.#checkIgnoreList);
    // The listeners tell of later changes only, so the state at opening is checked here.
    this.#checkSourceMap();
    this.#checkIgnoreList();
    void this.#checkSymbolFiles();
  }

  dispose(): void {
    removeEventListeners(this.#listeners);
    IgnoreListManager.instance().removeChangeListener(this.#checkIgnoreList);
    // A close callback may delete the visited entry during this loop, which a Map permits.
    for (const bar of this.#bars.values()) {
      bar.dispose();
    }
  }

  #show(kind: Kind, bar: Infobar | null, ...details: string[]): void {
    // The old bar has to go before the new one is entered. Its close callback deletes by kind, so
    // running it after the `set` below would drop the entry of the new bar.
    this.#bars.get(kind)?.dispose();
    // Null just removes the bar of this kind, and the details are then ignored.
    if (!bar) {
      return;
    }
    for (const detail of details) {
      bar.createDetailsRowMessage(detail);
    }
    bar.setCloseCallback(() => {
      this.#bars.delete(kind);
      this.#editor.dispatch(removeInfobar.of(bar));
    });
    this.#bars.set(kind, bar);
    this.#editor.dispatch(addInfobar.of(bar));
  }

  /** A saved script looks kept, but without an override the next load drops its text. */
  async #warnOfLostText(): Promise<void> {
    const {file} = this.#editor;
    // Each script of the file answers for itself, and a single refusal is enough for the warning.
    // Without scripts the list is empty, so no bar appears.
    const taken = await Promise.all(this.#scriptFiles.all.map(script => script.takesSavedText()));
    const overrides = NetworkPersistenceManager.instance();
    const isKept = overrides.active() && overrides.isUISourceCodeOverridable(file);
    // These conditions are read after the wait. If the user has typed again by then, the file is
    // dirty and the warning is left out, as the text on screen is no longer the saved one.
    if (
      taken.includes(false) &&
      !isKept &&
      !file.isDirty() &&
      PersistenceImpl.instance().hasUnsavedCommittedChanges(file)
    ) {
      const text = belongsToNodeTarget(file) ? UIStrings.savedTextIsLostInNode : UIStrings.savedTextIsLost;
      this.#show('edited', new Infobar('warning', i18nString(text), [], undefined, 'edit-not-kept'));
    }
  }

  /** Says why breakpoints can't be changed in an edited file. */
  explainMutedBreakpoints(): void {
    const {file} = this.#editor;
    const isKept = PersistenceImpl.instance().binding(file) !== null;
    const [nextRun, neverRuns] = belongsToNodeTarget(file)
      ? [UIStrings.breakpointsWaitForRestart, UIStrings.editedTextNeverRunsInNode]
      : [UIStrings.breakpointsWaitForReload, UIStrings.editedTextNeverRuns];
    // A binding to another file means that the saved text reaches the next run. For example, a
    // saved page script without a binding gets `editedTextNeverRuns`, and one with a binding gets
    // `breakpointsWaitForReload`. Unsaved changes override both, since saving comes first.
    const afterSaving = isKept ? nextRun : neverRuns;
    const text = file.isDirty() ? UIStrings.breakpointsWaitForSaving : afterSaving;
    this.#show('edited', new Infobar('info', i18nString(text), [], undefined, 'breakpoints-muted'));
  }

  readonly #checkIgnoreList = (): void => {
    const {file} = this.#editor;
    const ignoreList = IgnoreListManager.instance();
    // Nothing remembers that the user closed this bar, so the next change of the ignore list
    // brings it back while the file is still on it.
    if (!ignoreList.isUserOrSourceMapIgnoreListedUISourceCode(file)) {
      this.#show('ignore-list', null);
      return;
    }
    const actions = [
      {
        text: i18nString(UIStrings.configure),
        delegate: () => void ViewManager.instance().showView('blackbox'),
        dismiss: false,
        jslogContext: 'configure',
      },
      {
        text: i18nString(UIStrings.removeFromIgnoreList),
        delegate: () => ignoreList.unIgnoreListUISourceCode(file),
        dismiss: true,
        buttonVariant: 'tonal' as const,
        jslogContext: 'remove-from-ignore-list',
      },
    ];
    const text = i18nString(UIStrings.thisScriptIsOnTheDebuggersIgnore);
    const bar = new Infobar('warning', text, actions, undefined, 'script-on-ignore-list');
    this.#show('ignore-list', bar, i18nString(UIStrings.theDebuggerWillSkipStepping));
  };

  async #checkSymbolFiles(): Promise<void> {
    for (const script of this.#scriptFiles.all) {
      const resources = await script.missingSymbolFiles();
      const details = i18nString(UIStrings.debugInfoNotFound, {PH1: script.uiSourceCode.url()});
      // A script that misses nothing yields null here, which takes the bar away.
      this.showMissingDebugInfo(resources && {resources, details});
    }
  }

  showMissingDebugInfo(warning: MissingDebugInfoDetails | null): void {
    if (!warning) {
      this.#show('missing-debug-info', null);
      return;
    }
    // A pause can report the same files again and again, so a bar on display stays as it is. Once
    // the user has closed it, the next report shows it anew.
    if (this.#bars.has('missing-debug-info')) {
      return;
    }
    const bar = new Infobar('error', warning.details, [], undefined, 'missing-debug-info');
    for (const {resourceUrl, initiator} of warning.resources) {
      const name = ParsedURL.extractName(resourceUrl);
      const row = bar.createDetailsRowMessage(i18nString(UIStrings.debugFileNotFound, {PH1: name}));
      row.classList.add('infobar-selectable');
      const key = PageResourceLoader.makeExtensionKey(resourceUrl, initiator);
      // The button reveals an entry of the loader, so a file that the loader has no record of gets
      // just the text.
      if (this.#loader.getResourcesLoaded().has(key)) {
        const button = createTextButton(i18nString(UIStrings.showRequest), () => reveal(new ResourceKey(key)), {
          variant: 'text',
          jslogContext: 'show-request',
          title: i18nString(UIStrings.openDeveloperResources),
        });
        button.style.marginLeft = '10px';
        row.append(button);
      }
    }
    this.#show('missing-debug-info', bar);
  }

  #checkSourceMap(): void {
    const hasSourceMap = this.#scriptFiles.all.some(script => script.hasSourceMapURL());
    if (this.#hasToldOfSourceMap || !hasSourceMap || !moduleSetting<boolean>('js-source-maps-enabled').get()) {
      return;
    }
    const resource = this.#sourceMapResource();
    // Null means that the load is still running. The check leaves without setting the flag, so a
    // later `Update` can report the result. An undefined resource passes this test and is reported
    // as skipped below.
    if (resource?.success === null) {
      return;
    }
    // Set before the bar is made, so the file counts as told even if #show receives null instead
    // of a bar.
    this.#hasToldOfSourceMap = true;
    // Each of these two messages has its own setting, so turning one off leaves the other on.
    const info = (text: string, setting: string, jslogContext: string) =>
      Infobar.create('info', i18nString(text), [], Settings.instance().createSetting(setting, false), jslogContext);
    const consequence = i18nString(UIStrings.debuggingPowerReduced);
    if (!resource) {
      const bar = info(UIStrings.sourceMapSkipped, 'source-map-skipped-infobar-disabled', 'source-map-skipped');
      this.#show('source-map', bar, consequence, i18nString(UIStrings.reloadForSourceMap));
    } else if (resource.success) {
      const shortcut = ShortcutRegistry.instance().shortcutTitleForAction('quick-open.show') ?? '';
      this.#show(
        'source-map',
        info(UIStrings.sourceMapLoaded, 'source-map-infobar-disabled', 'source-map-loaded'),
        i18nString(UIStrings.associatedFilesShouldBeAdded),
        i18nString(UIStrings.associatedFilesAreAvailable, {PH1: shortcut}),
      );
    } else {
      const {url, errorMessage} = resource;
      const bar = new Infobar('warning', i18nString(UIStrings.sourceMapFailed), [], undefined, 'source-map-failed');
      const shortURL = trimMiddle(url, MaxLengthForDisplayedURLs);
      // Without an error message the array is empty, and spreading it adds no second row.
      const error = errorMessage ? [i18nString(UIStrings.errorLoading, {PH1: shortURL, PH2: errorMessage})] : [];
      this.#show('source-map', bar, consequence, ...error);
    }
  }

  /**
   * Finds the load record of the first script that has one. A relative map URL is completed
   * against the script's own: `app.js.map` named by `js/app.js` becomes `js/app.js.map`. The key
   * also contains the initiator, so the same URL loaded for another initiator isn't taken for this
   * one. A script that lacks any of these parts is passed over.
   */
  #sourceMapResource(): PageResource | undefined {
    for (const {script} of this.#scriptFiles.all) {
      const base = SourceMapManager.resolveRelativeSourceURL(script.debuggerModel.target(), script.sourceURL);
      const url = script.sourceMapURL && ParsedURL.completeURL(base, script.sourceMapURL);
      const key = url && PageResourceLoader.makeKey(url, script.createPageResourceLoadInitiator());
      const resource = key && this.#loader.getResourcesLoaded().get(key);
      if (resource) {
        return resource;
      }
    }
    return undefined;
  }
}
