import type {Location as DebuggerLocation} from '#core/sdk/debugger/Location.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import type {PageResourceLoadInitiator} from '#core/sdk/page/PageResourceLoader.ts';

export interface RawModule {
  url: string;
  code?: ArrayBuffer;
}

/** A position in a module, in bytes from the beginning of its code. */
export interface PluginRawLocation {
  rawModuleId: string;
  codeOffset: number;
  inlineFrameIndex: number;
}

export interface PluginOffsetRange {
  startOffset: number;
  endOffset: number;
}

export interface PluginSourcePosition {
  sourceFileURL: string;
  lineNumber: number;
  /** -1 means the whole line. */
  columnNumber: number;
}

export interface PluginScopeInfo {
  type: string;
  typeName: string;
  /** A data URL. */
  icon?: string;
}

export interface PluginVariable {
  scope: string;
  name: string;
  /** The enclosing namespaces, followed by the variable's own name. */
  nestedName?: string[];
}

export interface PluginValue {
  /** Any type name. "reftype" means that the value is in the runtime. */
  type: string;
  className?: string;
  value?: unknown;
  description?: string;
  hasChildren?: boolean;
  objectId?: string;
  linearMemoryAddress?: number;
  linearMemorySize?: number;
  /** Together with `index`, specifies where the runtime stores a "reftype". */
  valueClass?: string;
  index?: number;
}

export interface MissingDebugFile {
  resourceUrl: string;
  initiator: PageResourceLoadInitiator;
}

export interface FunctionInfo<File = MissingDebugFile> {
  /** The functions that were inlined at a position, starting with the innermost. */
  frames?: Array<{name: string}>;
  missingSymbolFiles?: File[];
}

/**
 * Provides debug information for scripts that were compiled from another language. Any operation may fail or never
 * complete.
 */
export interface DebuggerLanguagePlugin {
  readonly name: string;
  handleScript(script: Script): boolean;
  createPageResourceLoadInitiator(): PageResourceLoadInitiator;
  /** Returns the URLs of the module's sources. */
  addRawModule(
    rawModuleId: string,
    symbolsURL: string,
    rawModule: RawModule,
  ): Promise<string[] | {missingSymbolFiles: string[]}>;
  removeRawModule(rawModuleId: string): Promise<void>;
  rawLocationToSourceLocation(rawLocation: PluginRawLocation): Promise<PluginSourcePosition[]>;
  sourceLocationToRawLocation(
    sourceLocation: PluginSourcePosition & {rawModuleId: string},
  ): Promise<PluginOffsetRange[]>;
  getScopeInfo(type: string): Promise<PluginScopeInfo>;
  listVariablesInScope(rawLocation: PluginRawLocation): Promise<PluginVariable[]>;
  getFunctionInfo(rawLocation: PluginRawLocation): Promise<FunctionInfo<string>>;
  getInlinedFunctionRanges(rawLocation: Omit<PluginRawLocation, 'inlineFrameIndex'>): Promise<PluginOffsetRange[]>;
  getInlinedCalleesRanges(rawLocation: Omit<PluginRawLocation, 'inlineFrameIndex'>): Promise<PluginOffsetRange[]>;
  getMappedLines(rawModuleId: string, sourceFileURL: string): Promise<number[] | null | undefined>;
  evaluate(expression: string, context: PluginRawLocation, stopId: bigint): Promise<PluginValue | null | undefined>;
  getProperties(objectId: string): Promise<Array<{name: string; value: PluginValue}> | null | undefined>;
  releaseObject(objectId: string): Promise<void>;
}

/** Scripts with the same id share one module. */
export function rawModuleIdForScript({sourceURL, hash}: Script): string {
  return `${sourceURL}@${hash}`;
}

export function pluginRawLocation(
  script: Script,
  {columnNumber, inlineFrameIndex}: DebuggerLocation,
): PluginRawLocation {
  return {
    rawModuleId: rawModuleIdForScript(script),
    codeOffset: columnNumber - (script.codeOffset() ?? 0),
    inlineFrameIndex,
  };
}

/** Plugins may throw anything, not only errors. */
export function messageOf(failure: unknown): string {
  return (failure as Partial<Error> | null)?.message ?? String(failure);
}
