import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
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
  /** True when the text starts to differ from the running script, false when both agree again. */
  DivergenceChanged: boolean;
  DebugInfoAdded: undefined;
}

/** The running scripts behind one file, one for each target. */
export class ScriptFiles extends ObjectWrapper<EventTypes> {
  readonly all: readonly ResourceScriptFile[];
  readonly #file: UISourceCode;
  readonly #listeners: EventDescriptor[];

  constructor(file: UISourceCode) {
    super();
    this.#file = file;
    const models = TargetManager.instance().models(DebuggerModel);
    this.all = models.flatMap(model => DebuggerWorkspaceBinding.instance().scriptFile(file, model) ?? []);

    const announce = (isDiverged: boolean) => this.dispatchEventToListeners('DivergenceChanged', isDiverged);
    const onMerged = () => {
      if (this.all.every(script => !script.hasDivergedFromVM() && !script.isMergingToVM())) {
        announce(false);
      }
    };
    // Without a running script to compare with, unsaved edits are what counts.
    this.#listeners = this.all.length
      ? this.all.flatMap(script => [
          script.addEventListener('DidDivergeFromVM', () => announce(true)),
          script.addEventListener('DidMergeToVM', onMerged),
        ])
      : [
          file.addEventListener('WorkingCopyChanged', () => announce(file.isDirty())),
          file.addEventListener('WorkingCopyCommitted', () => announce(false)),
        ];
    for (const script of this.all) {
      void script.checkMapping();
    }
  }

  /** While true, breakpoints are being moved. */
  isChanging(): boolean {
    return this.all.some(script => script.isDivergingFromVM() || script.isMergingToVM());
  }

  populateMenu(menu: ContextMenu): void {
    const [first] = this.all;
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
          this.dispatchEventToListeners('DebugInfoAdded');
        }
      };
      const ask = () => AddDebugInfoURLDialog.createAddDWARFSymbolsURLDialog(addSymbols).show();
      menu
        .debugSection()
        .appendItem(i18nString(UIStrings.addWasmDebugInfo), ask, {jslogContext: 'add-wasm-debug-info'});
    }
  }

  dispose(): void {
    removeEventListeners(this.#listeners);
  }
}
