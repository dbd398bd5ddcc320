import * as i18n from '#core/i18n/i18n.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import {Target} from '#core/sdk/target/Target.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {IgnoreListManager} from '#models/bindings/IgnoreListManager.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';

const UIStrings = {
  continueToHere: 'Continue to here',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/debugger/scriptMenuItems', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export function isJavaScript(file: UISourceCode): boolean {
  const scripts = DebuggerWorkspaceBinding.instance().scriptsForUISourceCode(file);
  return file.contentType().hasScripts() && scripts.every(script => script.isJavaScript());
}

export function appendUILocationItems(menu: ContextMenu, location: UILocation): void {
  if (!isJavaScript(location.uiSourceCode)) {
    return;
  }
  const model = Context.instance().flavor(Target)?.model(DebuggerModel);
  if (model?.isPaused()) {
    const run = () => continueToLocation(model, location);
    menu.debugSection().appendItem(i18nString(UIStrings.continueToHere), run, {jslogContext: 'continue-to-here'});
  }
  appendIgnoreListURLContextMenuItems(menu, location.uiSourceCode);
}

/** Adds the items once, although a menu may ask for them twice: for a file and for a place in it. */
export function appendIgnoreListURLContextMenuItems(menu: ContextMenu, file: UISourceCode): void {
  const section = menu.section('ignoreList');
  if (section.items.length) {
    return;
  }
  const servedFile = PersistenceImpl.instance().binding(file)?.network ?? file;
  for (const item of IgnoreListManager.instance().getIgnoreListURLContextMenuItems(servedFile)) {
    section.appendItem(item.text, item.callback, {jslogContext: item.jslogContext});
  }
}

/** The runtime refuses a place without code, so the paused state stays until the program really resumes. */
async function continueToLocation(model: DebuggerModel, {uiSourceCode, lineNumber, columnNumber}: UILocation) {
  const binding = DebuggerWorkspaceBinding.instance();
  const locations = await binding.uiLocationToRawLocations(uiSourceCode, lineNumber, columnNumber ?? 0);
  // After a hot update, the paused function may belong to an older script of the file.
  const [frame] = model.callFrames ?? [];
  const location =
    locations.find(({scriptId, debuggerModel}) => debuggerModel === model && scriptId === frame?.script.scriptId) ??
    locations.find(({debuggerModel}) => debuggerModel === model);
  location?.continueToLocation();
}
