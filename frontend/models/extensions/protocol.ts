// The messages between extension pages and the extension server. An extension may send anything, so the server checks
// at runtime what it relies on.
import type {PluginValue} from '#models/bindings/DebuggerLanguagePlugin.ts';
import type {HostsPolicyDescription} from './HostsPolicy.ts';
import type {SupportedScriptTypes} from './LanguageExtensionEndpoint.ts';
import type {RecorderCapability} from './RecorderExtensionEndpoint.ts';

/** An extension page sends this text to the inspector's window, with the port for all further messages. */
export const REGISTRATION_MESSAGE = 'registerExtension';

/** How a host introduces an extension. */
export interface ExtensionDescription {
  /** Its origin is that of the extension. */
  startPage: string;
  name?: string;
  hostsPolicy?: HostsPolicyDescription;
  allowFileAccess?: boolean;
}

export interface EvaluateOptions {
  /** Of the frame to evaluate in; the main frame when absent. */
  frameURL?: string;
  /** In the world of the extension's content scripts instead of the page's own. */
  useContentScriptContext?: boolean;
  /** The origin of the execution context to evaluate in. */
  scriptExecutionContext?: string;
}

export interface ReloadOptions {
  userAgent?: string;
  /** Runs in the main frame before the page's own scripts. */
  injectedScript?: string;
  ignoreCache?: boolean;
}

export interface ResourceRecord {
  url: string;
  /** As "document", "script" or "stylesheet". */
  type: string;
}

export interface ResourceContent {
  /** "base64", or empty for a text. */
  encoding: string;
  /** Null when the content can't be had. */
  content: string | null;
}

export interface FunctionRange {
  name: string;
  start: {line: number; column: number};
  end: {line: number; column: number};
}

export interface ForwardedKey {
  eventType: string;
  key: string;
  code: string;
  keyCode: number;
  location: number;
  ctrlKey: boolean;
  altKey: boolean;
  shiftKey: boolean;
  metaKey: boolean;
}

interface ButtonProperties {
  /** The path of an image in the extension. */
  icon?: string;
  tooltip?: string;
  disabled?: boolean;
}

/** The fields of each command besides its name. */
export interface CommandFields {
  addRequestHeaders: {extensionId: string; headers: Record<string, string | null>};
  createPanel: {id: string; title: string; page: string};
  createSidebarPane: {id: string; panel: string; title: string};
  createToolbarButton: ButtonProperties & {panel: string; id: string};
  evaluateOnInspectedPage: {expression: string; evaluateOptions?: EvaluateOptions};
  _forwardKeyboardEvent: {entries: ForwardedKey[]};
  getHAR: object;
  getPageResources: object;
  getRequestContent: {id: number};
  getResourceContent: {url: string};
  Reload: {options?: ReloadOptions};
  setOpenResourceHandler: {handlerPresent: boolean};
  setThemeChangeHandler: {handlerPresent: boolean};
  setResourceContent: {url: string; content: string; commit: boolean};
  attachSourceMapToResource: {contentUrl: string; sourceMapURL: string};
  setSidebarHeight: {id: string; height: string};
  setSidebarContent: {
    id: string;
    rootTitle?: string;
    /** With `evaluateOnPage` what to evaluate, else the value itself. */
    expression: unknown;
    evaluateOptions?: EvaluateOptions;
    evaluateOnPage?: boolean;
  };
  setSidebarPage: {id: string; page: string};
  showPanel: {id: string};
  subscribe: {type: string};
  openResource: {url: string; lineNumber?: number; columnNumber?: number};
  unsubscribe: {type: string};
  updateButton: ButtonProperties & {id: string};
  registerLanguageExtensionPlugin: {pluginName: string; port: MessagePort; supportedScriptTypes: SupportedScriptTypes};
  getWasmLinearMemory: {offset: number; length: number; stopId: bigint};
  getWasmGlobal: {global: number; stopId: bigint};
  getWasmLocal: {local: number; stopId: bigint};
  getWasmOp: {op: number; stopId: bigint};
  registerRecorderExtensionPlugin: {
    pluginName: string;
    port: MessagePort;
    capabilities: RecorderCapability[];
    mediaType?: string;
  };
  reportResourceLoad: {
    resourceUrl: string;
    extensionId: string;
    status: {success?: boolean; size?: number; errorMessage?: string};
  };
  setFunctionRangesForScript: {scriptUrl: string; ranges: FunctionRange[]};
  createRecorderView: {id: string; title: string; pagePath: string};
  showRecorderView: {id: string};
  showNetworkPanel: {filter: string};
}

export type CommandName = keyof CommandFields;
/** Without a request id, no answer is sent. */
export type Command<Name extends CommandName> = CommandFields[Name] & {command: string; requestId?: number};

export interface CallbackMessage {
  command: 'callback';
  requestId: number;
  result: unknown;
}

export interface NotificationMessage {
  command: 'notify';
  topic: string;
  arguments: unknown[];
}

/** A value of a paused WebAssembly frame. */
export type WasmValue =
  | {type: 'i32' | 'f32' | 'f64'; value: number}
  | {type: 'i64'; value: bigint}
  | {type: 'v128'; value: string}
  | (Required<Pick<PluginValue, 'valueClass' | 'index'>> & {type: 'reftype'});

/** The topics about one view or button of an extension. */
export const topics = {
  viewShown: (id: string) => `view-shown-${id}`,
  viewHidden: (id: string) => `view-hidden-${id}`,
  buttonClicked: (id: string) => `button-clicked-${id}`,
  panelSearch: (id: string) => `panel-search-${id}`,
} as const;
