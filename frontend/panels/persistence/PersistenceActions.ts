/*
 * Fills context menus with items for saving content, showing it on disk and overriding it. The
 * provider checks which items suit the target and finds the workspace file behind it; the work
 * starts only when an item is chosen. Saving reads the content, restores the loaded bytes where it
 * can, and passes the result to the file manager. Overriding goes straight to the file if the page
 * loads it, and otherwise asks whether to override the deployed file instead.
 */
import {Console} from '#core/common/events/Console.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import {encode} from '#core/common/resources/Base64.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {isWin} from '#core/host/Platform.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {Resource} from '#core/sdk/page/Resource.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {SASSSourceMapping} from '#models/bindings/SASSSourceMapping.ts';
import {NetworkPersistenceManager} from '#models/persistence/NetworkPersistenceManager.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {FileManager} from '#models/workspace/FileManager.ts';
import {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import type {ContextMenu, Provider} from '#ui/legacy/menus/ContextMenu.ts';
import {ConfirmDialog} from '#ui/legacy/overlays/ConfirmDialog.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {isViewRegistered} from '#ui/legacy/views/ViewRegistration.ts';
import {encodeAsLoaded} from './encodeAsLoaded.ts';
import {areOverridesOffered, askForOverridesFolder} from './overridesSetup.ts';

const UIStrings = {
  saveAs: 'Save as…',
  saveImage: 'Save image',
  saveWasmFailed: 'The WebAssembly module could not be saved. It may be too large.',
  sCouldNotBeSavedS: '{PH1} could not be saved: {PH2}',
  openInContainingFolder: 'Open in containing folder',
  overrideContent: 'Override content',
  showOverrides: 'Show all overrides',
  overrideSourceMappedFileWarning: 'Override ‘{PH1}’ instead?',
  overrideSourceMappedFileExplanation:
    '‘{PH1}’ comes from a source map. The page never requests it, so it cannot be overridden.',
} as const;
const str_ = i18n.registerUIStrings('panels/persistence/PersistenceActions', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const OVERRIDES_VIEW = 'navigator-overrides';

type MenuTarget = UISourceCode | Resource | NetworkRequest;

/** Saving, showing on disk and overriding, in the menus of files, resources and requests. */
export class ContextMenuProvider implements Provider<MenuTarget> {
  /**
   * Text types can be saved from any kind of target, images only from a resource.
   */
  appendApplicableItems(_event: Event, menu: ContextMenu, target: MenuTarget): void {
    if (target.contentType().isDocumentOrScriptOrStyleSheet()) {
      menu.saveSection().appendItem(i18nString(UIStrings.saveAs), () => void saveAs(target), {jslogContext: 'save-as'});
    } else if (target instanceof Resource && target.contentType().isImage()) {
      menu.saveSection().appendItem(i18nString(UIStrings.saveImage), () => void save(target, target.displayName), {
        jslogContext: 'save-image',
      });
    }

    const file = fileOf(target);
    // A file bound to one on disk is shown at its place there, even if its own address is that of
    // a server. Without such a binding the content's address decides.
    const fileURL = (file && PersistenceImpl.instance().fileSystem(file)?.url()) ?? target.contentURL();
    // The built-in host has no file manager to open.
    if (fileURL.startsWith('file:') && !InspectorFrontendHostInstance.isHostedMode()) {
      const show = () => InspectorFrontendHostInstance.showItemInFolder(ParsedURL.urlToRawPathString(fileURL, isWin()));
      menu.revealSection().appendItem(i18nString(UIStrings.openInContainingFolder), show, {
        jslogContext: 'open-in-containing-folder',
      });
    }

    // A file that already belongs to a file system project gets no override items.
    if (areOverridesOffered() && !(target instanceof UISourceCode && target.project().type() === 'filesystem')) {
      appendOverrideItems(menu, target, file);
    }
  }
}

/** Development servers serve scripts at the addresses of their sources, so there may be two files with the address. */
function fileOf(target: MenuTarget): UISourceCode | null {
  if (target instanceof UISourceCode && target.project().type() === 'network') {
    return target;
  }
  const projects = WorkspaceImpl.instance().projects();
  const files = projects.flatMap(project => project.uiSourceCodeForURL(target.contentURL()) ?? []);
  return files.find(file => !file.contentType().isFromSourceMap()) ?? files[0] ?? null;
}

/**
 * The item is added in any case, but disabled if there is no file that can be overridden. A file
 * the page loads is overridden directly, and one from a source map leads to the question about its
 * deployed counterpart.
 */
function appendOverrideItems(menu: ContextMenu, target: MenuTarget, file: UISourceCode | null): void {
  let override: (() => Promise<void>) | undefined;
  const deployed = file?.contentType().isFromSourceMap() ? getDeployedUiSourceCode(file) : file;
  if (file && deployed && NetworkPersistenceManager.instance().isUISourceCodeOverridable(deployed)) {
    override =
      deployed === file
        ? () => handleOverrideContent(file, target)
        : () => redirectOverrideToDeployedUiSourceCode(deployed, file);
  }
  menu.overrideSection().appendItem(i18nString(UIStrings.overrideContent), () => void override?.(), {
    disabled: !override,
    jslogContext: 'override-content',
  });
  // The list of overrides is offered only for requests, and only if its view is registered.
  if (target instanceof NetworkRequest && isViewRegistered(OVERRIDES_VIEW)) {
    const show = (): void => {
      void ViewManager.instance().showView(OVERRIDES_VIEW);
      userMetrics.actionTaken(Action.ShowAllOverridesFromNetworkContextMenu);
    };
    menu.overrideSection().appendItem(i18nString(UIStrings.showOverrides), show, {jslogContext: 'show-overrides'});
  }
}

async function saveAs(target: MenuTarget): Promise<void> {
  const url = target.contentURL();
  if (!(target instanceof UISourceCode)) {
    await save(target, url);
    return;
  }
  // Commits pending edits before the content is read for saving.
  target.commitWorkingCopy();
  const [script] = DebuggerWorkspaceBinding.instance().scriptsForUISourceCode(target);
  // A source that was compiled to WebAssembly also has a wasm script, but it is saved as the text
  // it is. Only the module itself takes its bytes from the script.
  if (!script?.isWasm() || target.contentType().isFromSourceMap()) {
    await save(target, url);
    return;
  }
  try {
    await writeFile(url, await encode(await script.getWasmBytecode()), true);
  } catch (error) {
    console.error(`Unable to convert WASM byte code for ${url} to base64. Not saving to disk`, (error as Error).stack);
    Console.instance().error(i18nString(UIStrings.saveWasmFailed), false);
  }
}

/**
 * Saves the bytes unchanged, or a text in UTF-8 if they aren't known. If the content isn't available, reports an error and
 * writes no file.
 */
async function save(target: MenuTarget, name: string): Promise<void> {
  const content = await target.requestContentData();
  if (ContentData.isError(content)) {
    Console.instance().error(i18nString(UIStrings.sCouldNotBeSavedS, {PH1: name, PH2: content.error}));
    return;
  }
  const loaded = target instanceof UISourceCode ? ResourceTreeModel.resourceForURL(name) : target;
  // Base64 content is already exact and is written as it is. Text is encoded as it was loaded if
  // its resource or request is known; without that, or if no bytes result, the text itself is
  // written.
  const bytes = content.createdFromBase64 || !loaded ? undefined : await encodeAsLoaded(loaded, content.text);
  if (bytes) {
    await writeFile(name, await encode(bytes), true);
  } else {
    await writeFile(name, content.createdFromBase64 ? content.base64 : content.text, content.createdFromBase64);
  }
}

async function writeFile(name: string, content: string, isBase64: boolean): Promise<void> {
  await FileManager.instance().save(name, content, true, isBase64);
  // Closed only once the save has finished, since each file is written in a single piece.
  FileManager.instance().close(name);
}

/**
 * The file is what gets overridden, while the target is where the menu was opened and decides
 * which action is counted. The actions are counted after the attempt, whether or not the overrides
 * could be set up.
 */
async function handleOverrideContent(file: UISourceCode, target: MenuTarget): Promise<void> {
  const overrides = NetworkPersistenceManager.instance();
  if (await overrides.setupAndStartLocalOverrides(file, askForOverridesFolder)) {
    // A reload of the page may have replaced its own file meanwhile.
    await reveal(overrides.storedFileForUrl(file.url()) ?? file);
  } else if (file.loadError()) {
    // The editor says why there is nothing to override.
    await reveal(file);
  }
  if (target instanceof NetworkRequest) {
    userMetrics.actionTaken(Action.OverrideContentFromNetworkContextMenu);
  } else if (target instanceof UISourceCode) {
    userMetrics.actionTaken(Action.OverrideContentFromSourcesContextMenu);
  }
  const type = target.contentType();
  // The first match wins, so a script fetched by XHR counts as fetch/XHR and not as a script. A
  // type that matches none isn't counted.
  const kinds = [
    [file.isFetchXHR(), Action.OverrideFetchXHR],
    [type.isScript(), Action.OverrideScript],
    [type.isDocument(), Action.OverrideDocument],
    [type.isStyleSheet(), Action.OverrideStyleSheet],
    [type.isImage(), Action.OverrideImage],
    [type.isFont(), Action.OverrideFont],
  ] as const;
  const kind = kinds.find(([applies]) => applies);
  if (kind) {
    userMetrics.actionTaken(kind[1]);
  }
}

/** The file that the page loads for one that a source map names. */
function getDeployedUiSourceCode(file: UISourceCode): UISourceCode | null {
  const binding = DebuggerWorkspaceBinding.instance();
  for (const script of binding.scriptsForUISourceCode(file)) {
    const deployed = binding.uiSourceCodeForScript(script);
    if (deployed) {
      return deployed;
    }
  }
  const [url] = SASSSourceMapping.uiSourceOrigin(file);
  const workspace = WorkspaceImpl.instance();
  return url
    ? (workspace.uiSourceCodeForURL(url) ?? workspace.uiSourceCodeForURL(ParsedURL.urlWithoutHash(url)))
    : null;
}

/**
 * The warning is counted when the dialog opens, the redirect only after consent. Declining changes
 * nothing.
 */
async function redirectOverrideToDeployedUiSourceCode(deployed: UISourceCode, original: UISourceCode): Promise<void> {
  userMetrics.actionTaken(Action.OverrideContentContextMenuSourceMappedWarning);
  const isConfirmed = await ConfirmDialog.show(
    i18nString(UIStrings.overrideSourceMappedFileExplanation, {PH1: original.displayName()}),
    i18nString(UIStrings.overrideSourceMappedFileWarning, {PH1: deployed.displayName()}),
    undefined,
    {jslogContext: 'override-source-mapped-file-warning'},
  );
  if (isConfirmed) {
    userMetrics.actionTaken(Action.OverrideContentContextMenuRedirectToDeployed);
    // The deployed file is passed as the target too, so the kind is counted by its type and not by
    // that of the original source.
    await handleOverrideContent(deployed, deployed);
  }
}
