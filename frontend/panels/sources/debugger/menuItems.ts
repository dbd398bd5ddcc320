/*
 * Fills context menus for files, source locations, remote values, network requests and editor
 * selections with debugger items. Two providers pick the items by the class of the target, and the
 * real work is left to handlers that run when an item is chosen. Each copy item hands its text,
 * which may still be pending, to one function that writes it to the clipboard or reports a failure
 * in the console. What is looked up while the menu opens, such as the execution context, stays in
 * the handlers' closures.
 */
import {Console} from '#core/common/events/Console.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {formatAsJSLiteral} from '#core/platform/StringUtilities.ts';
import {experiments} from '#core/root/Runtime.ts';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {RemoteFunction} from '#core/sdk/runtime/RemoteFunction.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {IgnoreListManager} from '#models/bindings/IgnoreListManager.ts';
import {UILocation} from '#models/workspace/UILocation.ts';
import {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {ObjectPropertyTreeElement} from '#ui/legacy/components/object_ui/ObjectPropertyTreeElement.ts';
import type {SourceFrameImpl} from '#ui/legacy/components/source_frame/SourceFrame.ts';
import type {ContextMenu, Provider} from '#ui/legacy/menus/ContextMenu.ts';
import {loadPanelModule} from '../loadPanel.ts';
import {objectAsText} from './objectAsText.ts';
import {appendIgnoreListURLContextMenuItems, appendUILocationItems, isJavaScript} from './scriptMenuItems.ts';

// Any right click on a value or a request loads this module, so it loads the panel only when an item is chosen.

const UIStrings = {
  revealInSidebar: 'Reveal in navigator sidebar',
  storeAsGlobalVariable: 'Store as global variable',
  copyStringContents: 'Copy string contents',
  copyStringAsJSLiteral: 'Copy string as JavaScript literal',
  copyStringAsJSONLiteral: 'Copy string as JSON literal',
  /** @example {object} PH1 */
  copyS: 'Copy {PH1}',
  copyFailed: 'The value could not be copied. It may no longer be available.',
  copyTooLarge: 'The value is too large to be copied.',
  showFunctionDefinition: 'Show function definition',
  openInSourcesPanel: 'Open in Sources panel',
  addPropertyPathToWatch: 'Add property path to watch',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/debugger/menuItems', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const ASSISTANCE_ACTION = 'morvish.sources-panel-context';
/**
 * Strings are missing here because they get three copy items of their own. A null value has the
 * type "object", so it goes to objectAsText, which has a case for it.
 */
const PRIMITIVE_TYPES = new Set(['number', 'boolean', 'bigint', 'undefined', 'symbol', 'wasm']);

/**
 * SourceFrameImpl is imported as a type only, so there is no class to test with instanceof. The
 * providers therefore treat a target as a frame once the other classes are ruled out.
 */
type Frame = SourceFrameImpl & {uiSourceCode(): UISourceCode};
type MenuTarget = UISourceCode | UILocation | RemoteObject | NetworkRequest | Frame;

const loadPanel = async () => (await loadPanelModule()).SourcesPanel.instance();

export class SourcesMenuProvider implements Provider<MenuTarget> {
  appendApplicableItems(event: Event, menu: ContextMenu, target: MenuTarget): void {
    if (target instanceof UISourceCode) {
      appendUISourceCodeItems(event, menu, target);
    } else if (target instanceof UILocation) {
      appendUILocationItems(menu, target);
    } else if (target instanceof RemoteObject) {
      appendRemoteObjectItems(menu, target);
    } else if (target instanceof NetworkRequest) {
      appendNetworkRequestItems(menu, target);
    } else if (hasSelection(target) && !target.uiSourceCode().contentType().isFromSourceMap()) {
      // Needs a selection in a file that doesn't come from a source map; for other frames nothing
      // is added.
      menu.debugSection().appendAction('debugger.evaluate-selection');
    }
  }
}

export class WatchMenuProvider implements Provider<ObjectPropertyTreeElement | Frame> {
  appendApplicableItems(_event: Event, menu: ContextMenu, target: ObjectPropertyTreeElement | Frame): void {
    if (!(target instanceof ObjectPropertyTreeElement)) {
      if (hasSelection(target)) {
        menu.debugSection().appendAction('sources.add-to-watch');
      }
    } else if (!target.property.synthetic) {
      // The path is read after both imports have finished, when the item is chosen, not when the
      // menu opens.
      const add = async () => {
        await loadPanel();
        const {WatchExpressionsSidebarPane} = await import('./panes/WatchExpressionsSidebarPane.ts');
        await WatchExpressionsSidebarPane.instance().focusAndAddExpressionToWatch(target.path());
      };
      menu
        .debugSection()
        .appendItem(i18nString(UIStrings.addPropertyPathToWatch), add, {jslogContext: 'add-property-path-to-watch'});
    }
  }
}

function hasSelection(frame: Frame): boolean {
  // Looks at the main range only, and a bare cursor counts as empty.
  return !frame.textEditor.state.selection.main.empty;
}

function cameFrom(event: Event, selector: string): boolean {
  // Climbs through shadow roots to their hosts, which Element.closest() would not do. Nodes that
  // aren't elements, such as text, are passed over, and an event without a target gives false.
  for (let node = event.target as Node | null; node; node = node.parentNodeOrShadowHost()) {
    if (node instanceof Element && node.matches(selector)) {
      return true;
    }
  }
  return false;
}

function appendUISourceCodeItems(event: Event, menu: ContextMenu, file: UISourceCode): void {
  // Files of a service project don't get the reveal item. Ignore-listed files lose it only while
  // the experiment is enabled.
  const isHiddenInNavigator =
    file.project().isServiceProject() ||
    (experiments.isEnabled('just-my-code') &&
      IgnoreListManager.instance().isUserOrSourceMapIgnoreListedUISourceCode(file));
  if (!isHiddenInNavigator && !cameFrom(event, '.navigator-tabbed-pane')) {
    const show = async () => {
      const panel = await loadPanel();
      await panel.setAsCurrentPanel();
      await panel.revealInNavigator(file);
    };
    menu
      .revealSection()
      .appendItem(i18nString(UIStrings.revealInSidebar), show, {jslogContext: 'sources.reveal-in-navigator-sidebar'});
  }
  if (
    ActionRegistry.instance().hasAction(ASSISTANCE_ACTION) &&
    !cameFrom(event, 'rorezuvu-text-editor') &&
    file.contentType().isTextType()
  ) {
    // The action is appended by its id alone, so the file is handed over as a context flavor. This
    // happens while the menu is being built, whether or not the action is chosen.
    Context.instance().setFlavor(UISourceCode, file);
    menu.footerSection().appendAction(ASSISTANCE_ACTION);
  }
  if (isJavaScript(file)) {
    appendIgnoreListURLContextMenuItems(menu, file);
  }
}

function appendNetworkRequestItems(menu: ContextMenu, request: NetworkRequest): void {
  // A request whose URL has no file in the workspace gets no item.
  const file = WorkspaceImpl.instance().uiSourceCodeForURL(request.url());
  if (file) {
    const open = () => reveal(file.uiLocation(0, 0));
    menu
      .revealSection()
      .appendItem(i18nString(UIStrings.openInSourcesPanel), open, {jslogContext: 'reveal-in-sources'});
  }
}

function appendRemoteObjectItems(menu: ContextMenu, object: RemoteObject): void {
  const context = Context.instance().flavor(ExecutionContext);
  // Storing the value needs a context that can run scripts. The handler keeps the context that was
  // current when the menu opened, even if another one is selected before the click.
  if (context && !context.debuggerModel.runsNoScripts()) {
    const store = () => context.target().model(ConsoleModel)?.saveToTempVariable(context, object);
    menu
      .debugSection()
      .appendItem(i18nString(UIStrings.storeAsGlobalVariable), store, {jslogContext: 'store-as-global-variable'});
  }

  // The text is a function so that nothing is serialized or fetched until the item is chosen. It
  // may return a plain value or a promise, since copy awaits either.
  const addCopy = (label: string, jslogContext: string, text: () => string | undefined | Promise<string | undefined>) =>
    menu.clipboardSection().appendItem(label, () => void copy(text()), {jslogContext});
  const {type, subtype} = object;
  // Names the value in the label: type "wasm" with subtype "i32" gives "Copy i32", an object with
  // subtype "node" gives "Copy outerHTML", and an array gives "Copy object", as its subtype is not
  // used.
  const kind = type === 'wasm' ? (subtype ?? type) : subtype === 'node' ? 'outerHTML' : type;
  const copyLabel = i18nString(UIStrings.copyS, {PH1: kind});
  if (type === 'string') {
    const value = String(object.value);
    addCopy(i18nString(UIStrings.copyStringContents), 'copy-string-contents', () => value);
    addCopy(i18nString(UIStrings.copyStringAsJSLiteral), 'copy-string-as-js-literal', () => formatAsJSLiteral(value));
    // The JSON form has quotes around it and escapes inside, so a line break in the value is
    // copied as a backslash and an n.
    addCopy(i18nString(UIStrings.copyStringAsJSONLiteral), 'copy-string-as-json-literal', () => JSON.stringify(value));
  } else if (PRIMITIVE_TYPES.has(type)) {
    // The description is text even for types that JSON has no form for, such as symbol and bigint.
    addCopy(copyLabel, 'copy-primitive', () => object.description);
  } else if (type === 'object') {
    addCopy(copyLabel, 'copy-object', () => objectAsText(object, moduleSetting<string>('text-editor-indent').get()));
  } else if (type === 'function') {
    menu.debugSection().appendItem(i18nString(UIStrings.showFunctionDefinition), () => showFunctionDefinition(object), {
      jslogContext: 'show-function-definition',
    });
  }
}

/**
 * Sorts three outcomes: a rejection is reported as too large, undefined as not available, and any
 * other text is copied. This matches objectAsText, which throws a RangeError for an object over
 * its limit but returns undefined for one it can't read.
 */
async function copy(pending: string | undefined | Promise<string | undefined>): Promise<void> {
  let text: string | undefined;
  try {
    text = await pending;
  } catch {
    Console.instance().error(i18nString(UIStrings.copyTooLarge));
    return;
  }
  // Compared with undefined and not tested for truth, so that an empty string is still copied.
  if (text === undefined) {
    Console.instance().error(i18nString(UIStrings.copyFailed));
  } else {
    await InspectorFrontendHostInstance.copyText(text);
  }
}

async function showFunctionDefinition(object: RemoteObject): Promise<void> {
  const details = await RemoteFunction.objectAsFunction(object).targetFunctionDetails();
  // A function without a known location is passed over silently.
  if (details?.location) {
    await reveal(details.location);
  }
}
