/*
 * Registers the commands of the Sources panel with their titles, default keys and the code that
 * carries them out. Delegates are loaded by dynamic import when an action first needs them, so
 * this module stays light at startup. Commands for the editor and for the panel share two sets of
 * options, which single actions spread and then adjust. A few commands have no delegate at all:
 * they are registered for their title and keys, while other code listens for the keys.
 */
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {
  type ActionRegistration,
  type KeyBinding,
  registerActionExtension,
} from '#ui/legacy/actions/ActionRegistration.ts';
import {registerItem} from '#ui/legacy/menus/ContextMenu.ts';
import {registerToolbarItem} from '#ui/legacy/toolbar/Toolbar.ts';
import {BOTH_SETS, command, DEFAULT_SET, EDITOR_SET, mac, pc} from './keyBindings.ts';
import {loadPanelModule, panelFlavor} from './loadPanel.ts';

const UIStrings = {
  switchFile: 'Switch file',
  rename: 'Rename',
  closeAll: 'Close all',
  jumpToPreviousLocation: 'Jump to previous editing location',
  jumpToNextLocation: 'Jump to next editing location',
  closeActiveTab: 'Close the active tab',
  nextEditor: 'Next editor',
  previousEditor: 'Previous editor',
  goToLine: 'Go to line',
  goToMember: 'Go to a function declaration/rule set',
  save: 'Save',
  saveAll: 'Save all',
  createNewSnippet: 'Create new snippet',
  addFolderToWorkspace: 'Add folder to workspace',
  addFolder: 'Add folder',
  search: 'Search',
  /** @example {10} PH1 */
  incrementCssUnitBy: 'Increment CSS unit by {PH1}',
  /** @example {10} PH1 */
  decrementCssUnitBy: 'Decrement CSS unit by {PH1}',
  revealActiveFile: 'Reveal active file in navigator sidebar',
  toggleNavigatorSidebar: 'Toggle navigator sidebar',
  toggleDebuggerSidebar: 'Toggle debugger sidebar',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/sourcesActions', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/**
 * Fills in what the actions have in common. The extra options are spread last, so they win over
 * the category, title or bindings given before them.
 */
function add(actionId: string, title: () => string, bindings: KeyBinding[], more?: Partial<ActionRegistration>): void {
  registerActionExtension({actionId, category: 'SOURCES', title, bindings, ...more});
}

export function registerActions(): void {
  const contextTypes = panelFlavor('SourcesView');
  const loadEditorActions = () => import('./editor/editorActions.ts');
  // Both sets carry the same context types and differ in the delegate: the first comes from the
  // editor's module, the second from the panel's. Each call of a loader makes a new delegate,
  // though the module is evaluated only once.
  const editor = {contextTypes, loadActionDelegate: async () => new (await loadEditorActions()).ActionDelegate()};
  const panel = {contextTypes, loadActionDelegate: async () => new (await loadPanelModule()).ActionDelegate()};

  add('sources.switch-file', i18nLazyString(UIStrings.switchFile), [{shortcut: 'Alt+O'}], {
    contextTypes,
    loadActionDelegate: async () => new (await loadEditorActions()).SwitchFileActionDelegate(),
  });
  // The navigators listen for these keys themselves.
  add('sources.rename', i18nLazyString(UIStrings.rename), [pc('F2'), mac('Enter')]);
  // The undefined value is deliberate: coming after the spread, it removes the context types that
  // the editor set brought in, while the delegate stays.
  add('sources.close-all', i18nLazyString(UIStrings.closeAll), command('K W', EDITOR_SET), {
    ...editor,
    contextTypes: undefined,
  });
  add(
    'sources.jump-to-previous-location',
    i18nLazyString(UIStrings.jumpToPreviousLocation),
    [{shortcut: 'Alt+Minus'}],
    editor,
  );
  add('sources.jump-to-next-location', i18nLazyString(UIStrings.jumpToNextLocation), [{shortcut: 'Alt+Plus'}], editor);
  // The first key names no keybinding set, the other two belong to the editor set only, and
  // Ctrl+F4 is further limited to Windows.
  const closeKeys = [
    {shortcut: 'Alt+w'},
    {shortcut: 'Ctrl+W', keybindSets: EDITOR_SET},
    {shortcut: 'Ctrl+F4', platform: 'windows', keybindSets: EDITOR_SET},
  ];
  add('sources.close-editor-tab', i18nLazyString(UIStrings.closeActiveTab), closeKeys, editor);
  add('sources.next-editor-tab', i18nLazyString(UIStrings.nextEditor), command('PageDown', BOTH_SETS), editor);
  add('sources.previous-editor-tab', i18nLazyString(UIStrings.previousEditor), command('PageUp', BOTH_SETS), editor);
  // Actions that open a text field say so with a flag, as do the member and search actions below.
  add('sources.go-to-line', i18nLazyString(UIStrings.goToLine), [{shortcut: 'Ctrl+g', keybindSets: BOTH_SETS}], {
    ...editor,
    opensTextField: true,
  });
  // The helper returns a list of bindings, hence the spread, whereas a binding written out by hand
  // is a single entry.
  const memberKeys = [
    ...command('Shift+o', BOTH_SETS),
    ...command('T', EDITOR_SET),
    {shortcut: 'F12', keybindSets: EDITOR_SET},
  ];
  add('sources.go-to-member', i18nLazyString(UIStrings.goToMember), memberKeys, {...editor, opensTextField: true});
  add('sources.save', i18nLazyString(UIStrings.save), command('s', BOTH_SETS), editor);
  // The keys differ by more than the modifier between platforms, so each is spelled out instead of
  // being derived by the shared helper.
  const saveAllKeys = [
    pc('Ctrl+Shift+s'),
    mac('Meta+Alt+s'),
    pc('Ctrl+K S', EDITOR_SET),
    mac('Meta+Alt+S', EDITOR_SET),
  ];
  add('sources.save-all', i18nLazyString(UIStrings.saveAll), saveAllKeys, editor);

  // One delegate class of the navigator module serves both this action and the folder action
  // below. Neither has default keys or context types.
  const loadActionDelegate = async () => new (await import('./navigator/SourcesNavigator.ts')).ActionDelegate();
  add('sources.create-snippet', i18nLazyString(UIStrings.createNewSnippet), [], {loadActionDelegate});
  // Only a host outside the page can ask the user for a folder.
  if (!InspectorFrontendHostInstance.isHostedMode()) {
    const actionId = 'sources.add-folder-to-workspace';
    add(actionId, i18nLazyString(UIStrings.addFolderToWorkspace), [], {iconClass: 'plus', loadActionDelegate});
    // Stays inside the condition together with the action, or the toolbar would have a button for
    // an action that was not registered.
    registerToolbarItem({location: 'files-navigator-toolbar', actionId, label: i18nLazyString(UIStrings.addFolder)});
  }

  // On a Mac the key depends on the set: Meta+Alt+F in the default one, Meta+Shift+F in the editor
  // one. Elsewhere Ctrl+Shift+F serves both.
  const searchKeys = [
    mac('Meta+Alt+F', DEFAULT_SET),
    pc('Ctrl+Shift+F', BOTH_SETS),
    mac('Meta+Shift+F', EDITOR_SET),
    ...command('Shift+J', EDITOR_SET),
  ];
  add('sources.search', i18nLazyString(UIStrings.search), searchKeys, {
    loadActionDelegate: async () => new (await import('./SearchSourcesView.ts')).ActionDelegate(),
    opensTextField: true,
  });
  registerItem({location: 'mainMenu/default', actionId: 'sources.search'});

  // The editor of a style sheet listens for these keys itself.
  add('sources.increment-css', i18nLazyString(UIStrings.incrementCssUnitBy, {PH1: 1}), [{shortcut: 'Alt+Up'}]);
  // Shares its text with the action above and differs in the number filled in, so the two read
  // 'Increment CSS unit by 1' and 'Increment CSS unit by 10'.
  add('sources.increment-css-by-ten', i18nLazyString(UIStrings.incrementCssUnitBy, {PH1: 10}), [
    {shortcut: 'Alt+PageUp'},
  ]);
  add('sources.decrement-css', i18nLazyString(UIStrings.decrementCssUnitBy, {PH1: 1}), [{shortcut: 'Alt+Down'}]);
  add('sources.decrement-css-by-ten', i18nLazyString(UIStrings.decrementCssUnitBy, {PH1: 10}), [
    {shortcut: 'Alt+PageDown'},
  ]);

  add('sources.reveal-in-navigator-sidebar', i18nLazyString(UIStrings.revealActiveFile), [], panel);
  // Two different letters for the two sets: Shift+y in the default one, b in the editor one.
  const navigatorKeys = [...command('Shift+y', DEFAULT_SET), ...command('b', EDITOR_SET)];
  add('sources.toggle-navigator-sidebar', i18nLazyString(UIStrings.toggleNavigatorSidebar), navigatorKeys, panel);
  add('sources.toggle-debugger-sidebar', i18nLazyString(UIStrings.toggleDebuggerSidebar), command('Shift+h'), panel);
  // Only the menu entry is added here. The action it names is not one of those registered above.
  registerItem({location: 'navigatorMenu/default', actionId: 'quick-open.show'});
}
