/*
 * Looks up the runtime scripts that stand behind one workspace file and lets a context menu attach
 * debug information to them. The list is computed on each access, so no copy has to follow targets
 * that come and go. The menu works on the first script of that list, and only the addition of
 * WebAssembly symbols is announced through an event.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {IgnoreListManager} from '#models/bindings/IgnoreListManager.ts';
import type {ResourceScriptFile} from '#models/bindings/ResourceScriptFile.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {AddDebugInfoURLDialog} from '../AddSourceMapURLDialog.ts';

const UIStrings = {
  addSourceMap: 'Add source map…',
  addWasmDebugInfo: 'Add DWARF debug info…',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/debugger/editor/ScriptFiles', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface EventTypes {
  DebugInfoAdded: undefined;
}

/** The running scripts behind one file, one for each target. */
export class ScriptFiles extends ObjectWrapper<EventTypes> {
  readonly #file: UISourceCode;

  constructor(file: UISourceCode) {
    super();
    this.#file = file;
  }

  get all(): ResourceScriptFile[] {
    const models = TargetManager.instance().models(DebuggerModel);
    // A target without a script for this file contributes an empty array, which `flatMap` drops,
    // so the result has no gaps but may be empty.
    return models.flatMap(model => DebuggerWorkspaceBinding.instance().scriptFile(this.#file, model) ?? []);
  }

  populateMenu(menu: ContextMenu): void {
    const [first] = this.all;
    // This guard stands before both items, so switching off JavaScript source maps hides the DWARF
    // item as well.
    if (
      !first ||
      this.#file.project().type() !== 'network' ||
      !moduleSetting<boolean>('js-source-maps-enabled').get() ||
      IgnoreListManager.instance().isUserIgnoreListedURL(this.#file.url())
    ) {
      return;
    }
    const addSourceMap = () =>
      AddDebugInfoURLDialog.createAddSourceMapURLDialog(url => url && first.addSourceMapURL(url)).show();
    menu.debugSection().appendItem(i18nString(UIStrings.addSourceMap), addSourceMap, {jslogContext: 'add-source-map'});

    if (first.script.isWasm() && !DebuggerWorkspaceBinding.instance().pluginManager.hasPluginForScript(first.script)) {
      const addSymbols = (url: string) => {
        if (url) {
          first.addDebugInfoURL(url);
          // Sent after the URL was handed to the script, and not at all if the dialog yields no
          // URL.
          this.dispatchEventToListeners('DebugInfoAdded');
        }
      };
      const ask = () => AddDebugInfoURLDialog.createAddDWARFSymbolsURLDialog(addSymbols).show();
      menu
        .debugSection()
        .appendItem(i18nString(UIStrings.addWasmDebugInfo), ask, {jslogContext: 'add-wasm-debug-info'});
    }
  }
}
