import type {EventTarget} from '#core/common/events/EventTarget.ts';
import type {HostConfig} from '#core/root/HostConfig.ts';

/** The events that a host sends to the page through its `events`. */
export const Events = Object.freeze({
  AppendedToURL: 'appendedToURL',
  CanceledSaveURL: 'canceledSaveURL',
  ColorThemeChanged: 'colorThemeChanged',
  ContextMenuCleared: 'contextMenuCleared',
  ContextMenuItemSelected: 'contextMenuItemSelected',
  DeviceCountUpdated: 'deviceCountUpdated',
  DevicesDiscoveryConfigChanged: 'devicesDiscoveryConfigChanged',
  DevicesPortForwardingStatusChanged: 'devicesPortForwardingStatusChanged',
  DevicesUpdated: 'devicesUpdated',
  DispatchMessage: 'dispatchMessage',
  DispatchMessageChunk: 'dispatchMessageChunk',
  EnterInspectElementMode: 'enterInspectElementMode',
  EyeDropperPickedColor: 'eyeDropperPickedColor',
  FileSystemsLoaded: 'fileSystemsLoaded',
  FileSystemRemoved: 'fileSystemRemoved',
  FileSystemAdded: 'fileSystemAdded',
  FileSystemFilesChangedAddedRemoved: 'FileSystemFilesChangedAddedRemoved',
  IndexingTotalWorkCalculated: 'indexingTotalWorkCalculated',
  IndexingWorked: 'indexingWorked',
  IndexingDone: 'indexingDone',
  KeyEventUnhandled: 'keyEventUnhandled',
  ReloadInspectedPage: 'reloadInspectedPage',
  RevealSourceLine: 'revealSourceLine',
  SavedURL: 'savedURL',
  SearchCompleted: 'searchCompleted',
  SetInspectedTabId: 'setInspectedTabId',
  SetUseSoftMenu: 'setUseSoftMenu',
  ShowPanel: 'showPanel',
} as const);
export type Events = (typeof Events)[keyof typeof Events];

export interface EventTypes {
  [Events.AppendedToURL]: string;
  [Events.CanceledSaveURL]: string;
  [Events.ColorThemeChanged]: undefined;
  [Events.ContextMenuCleared]: undefined;
  [Events.ContextMenuItemSelected]: number;
  [Events.DeviceCountUpdated]: number;
  [Events.DevicesDiscoveryConfigChanged]: Record<string, unknown>;
  [Events.DevicesPortForwardingStatusChanged]: Record<string, unknown>;
  [Events.DevicesUpdated]: unknown[];
  [Events.DispatchMessage]: string;
  [Events.DispatchMessageChunk]: {messageChunk: string; messageSize: number};
  [Events.EnterInspectElementMode]: undefined;
  [Events.EyeDropperPickedColor]: {r: number; g: number; b: number; a: number};
  [Events.FileSystemsLoaded]: RorEzuvuFileSystem[];
  [Events.FileSystemRemoved]: string;
  [Events.FileSystemAdded]: {errorMessage?: string; fileSystem: RorEzuvuFileSystem | null};
  [Events.FileSystemFilesChangedAddedRemoved]: {changed: string[]; added: string[]; removed: string[]};
  [Events.IndexingTotalWorkCalculated]: {requestId: number; fileSystemPath: string; totalWork: number};
  [Events.IndexingWorked]: {requestId: number; fileSystemPath: string; worked: number};
  [Events.IndexingDone]: {requestId: number; fileSystemPath: string};
  [Events.KeyEventUnhandled]: {type: string; key: string; keyCode: number; modifiers: number};
  [Events.ReloadInspectedPage]: boolean;
  [Events.RevealSourceLine]: {url: string; lineNumber: number; columnNumber: number};
  [Events.SavedURL]: {url: string; fileSystemPath?: string};
  [Events.SearchCompleted]: {requestId: number; fileSystemPath: string; files: string[]};
  [Events.SetInspectedTabId]: string;
  [Events.SetUseSoftMenu]: boolean;
  [Events.ShowPanel]: string;
}

/** A folder that the host lets the page use. */
export interface RorEzuvuFileSystem {
  type: string;
  fileSystemName: string;
  rootURL: string;
  fileSystemPath: string;
}

export interface LoadNetworkResourceResult {
  statusCode: number;
  headers?: Record<string, string>;
  netError?: number;
  netErrorName?: string;
  urlValid?: boolean;
  messageOverride?: string;
}

export interface SyncInformation {
  isSyncActive?: boolean;
  arePreferencesSynced?: boolean;
  isSyncPaused?: boolean;
  accountEmail?: string;
  accountFullName?: string;
  /** A PNG image in Base64. */
  accountImage?: string;
}

export interface ContextMenuDescriptor {
  type: 'checkbox' | 'item' | 'separator' | 'subMenu';
  id?: number;
  label?: string;
  enabled?: boolean;
  checked?: boolean;
  isExperimentalFeature?: boolean;
  subItems?: ContextMenuDescriptor[];
  shortcut?: string;
  jslogContext?: string;
}

/** How a conversation with the AI service ended. */
export interface DoVureConversationResult {
  statusCode?: number;
  error?: string;
  detail?: string;
  netError?: number;
  netErrorName?: string;
}

export interface VureClientResult {
  error?: string;
  response?: string;
}

interface VisualLoggingRecord {
  readonly [field: string]: unknown;
}

/** What the page can ask of the program that hosts it. */
export interface InspectorFrontendHostAPI {
  readonly events: EventTarget<EventTypes>;

  platform(): string;
  isHostedMode(): boolean;
  initialTargetId(): Promise<string | null>;

  loadCompleted(): void;
  readyForTest(): void;
  connectionReady(): void;
  sendMessageToBackend(message: string): void;
  setInjectedScriptForOrigin(origin: string, script: string): void;
  inspectElementCompleted(): void;
  inspectedURLChanged(url: string): void;

  bringToFront(): void;
  closeWindow(): void;
  setIsDocked(isDocked: boolean, callback: () => void): void;
  setInspectedPageBounds(bounds: {x: number; y: number; width: number; height: number}): void;
  reattach(callback: () => void): void;
  openInNewTab(url: string): void;
  openSearchResultsInNewTab(query: string): void;
  setOpenNewWindowForPopups(value: boolean): void;
  showContextMenuAtPoint(x: number, y: number, items: ContextMenuDescriptor[], document: Document): void;
  setWhitelistedShortcuts(shortcuts: string): void;
  zoomFactor(): number;
  zoomIn(): void;
  zoomOut(): void;
  resetZoom(): void;
  setEyeDropperActive(active: boolean): void;
  showCertificateViewer(certificateChain: string[]): void;
  showSurvey(trigger: string, callback: (result: {surveyShown: boolean}) => void): void;
  canShowSurvey(trigger: string, callback: (result: {canShowSurvey: boolean}) => void): void;

  copyText(text: string | null | undefined): Promise<void> | undefined;
  save(url: string, content: string, forceSaveAs: boolean, isBase64: boolean): void;
  append(url: string, content: string): void;
  close(url: string): void;
  showItemInFolder(fileSystemPath: string): void;

  requestFileSystems(): void;
  addFileSystem(type?: string): void;
  removeFileSystem(fileSystemPath: string): void;
  isolatedFileSystem(fileSystemName: string, rootURL: string): FileSystem | null;
  connectAutomaticFileSystem(
    fileSystemPath: string,
    fileSystemUUID: string,
    addIfMissing: boolean,
    callback: (result: {success: boolean}) => void,
  ): void;
  disconnectAutomaticFileSystem(fileSystemPath: string): void;
  upgradeDraggedFileSystemPermissions(fileSystem: FileSystem): void;
  indexPath(requestId: number, fileSystemPath: string, excludedFolders: string): void;
  stopIndexing(requestId: number): void;
  searchInPath(requestId: number, fileSystemPath: string, query: string): void;

  /** Writes the resource's text to the stream bound to the id and calls back once it is complete or has failed. */
  loadNetworkResource(
    url: string,
    headers: string,
    streamId: number,
    callback: (result: LoadNetworkResourceResult) => void,
  ): void;

  registerPreference(name: string, options: {synced?: boolean}): void;
  getPreferences(callback: (preferences: Record<string, string>) => void): void;
  getPreference(name: string, callback: (value: string | undefined) => void): void;
  setPreference(name: string, value: string): void;
  removePreference(name: string): void;
  clearPreferences(): void;
  getSyncInformation(callback: (information: SyncInformation) => void): void;
  getHostConfig(callback: (config: HostConfig) => void): void;

  recordCountHistogram(name: string, sample: number, min: number, exclusiveMax: number, bucketSize: number): void;
  recordEnumeratedHistogram(actionName: string, actionCode: number, bucketSize: number): void;
  recordPerformanceHistogram(name: string, duration: number): void;
  recordUserMetricsAction(action: string): void;
  recordImpression(record: VisualLoggingRecord): void;
  recordResize(record: VisualLoggingRecord): void;
  recordClick(record: VisualLoggingRecord): void;
  recordHover(record: VisualLoggingRecord): void;
  recordDrag(record: VisualLoggingRecord): void;
  recordChange(record: VisualLoggingRecord): void;
  recordKeyDown(record: VisualLoggingRecord): void;
  recordSettingAccess(record: VisualLoggingRecord): void;

  setDevicesDiscoveryConfig(config: Record<string, unknown>): void;
  setDevicesUpdatesEnabled(enabled: boolean): void;
  openRemotePage(browserId: string, url: string): void;
  openNodeFrontend(): void;
  setAddExtensionCallback(callback: (extension: Record<string, unknown>) => void): void;

  doVureConversation(request: string, streamId: number, callback: (result: DoVureConversationResult) => void): void;
  registerVureClientEvent(request: string, callback: (result: VureClientResult) => void): void;
}
