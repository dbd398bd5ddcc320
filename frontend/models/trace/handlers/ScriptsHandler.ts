import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type {SourceMap} from '#core/sdk/source_maps/SourceMap.ts';
import {activeURLForFrameAtTime} from '#models/trace/helpers/Trace.ts';
import {
  isV8SourceRundownEvent,
  isV8SourceRundownSourcesScriptCatchupEvent,
  type SyntheticNetworkRequest,
} from '#models/trace/types/Events.ts';
import type {Micro} from '#models/trace/types/Timing.ts';
import {appendTo, byName, forNames, type ParseOptions} from './Handler.ts';
import * as Meta from './MetaHandler.ts';
import * as NetworkRequests from './NetworkRequestsHandler.ts';

/** By source URL, how much of the script came from that source. */
export type GeneratedFileSizes = {files: Map<string, number>; unmappedBytes: number} | {errorMessage: string};

export interface Script {
  isolate: string;
  scriptId: string;
  /** Empty, and `ts` 0, if the trace doesn't tell. */
  frame: string;
  ts: Micro;
  /** Embedded in a page. */
  inline: boolean;
  url?: string;
  /** From its `sourceURL` comment. */
  sourceUrl?: string;
  /** As reported; absolute once source maps have been asked for. */
  sourceMapUrl?: string;
  content?: string;
  request?: SyntheticNetworkRequest;
  sourceMap?: SourceMap;
  sizes?: GeneratedFileSizes;
}

export interface ScriptsData {
  /** In the order in which they were first reported. */
  scripts: Script[];
}

const scripts = new Map<string, Script>();
const firstReports = new Map<Script, Micro>();
const documentURLs = new Map<Script, string>();

export function reset(): void {
  scripts.clear();
  firstReports.clear();
  documentURLs.clear();
}

function scriptOf({isolate, scriptId}: {isolate: string | number; scriptId: number}): Script {
  return getWithDefault(scripts, `${isolate}.${scriptId}`, () => ({
    isolate: String(isolate),
    scriptId: String(scriptId),
    frame: '',
    ts: 0,
    inline: false,
  }));
}

export const {eventNames, handleEvent} = byName({
  ...forNames(['ScriptCompiled', 'ModuleEvaluated'], ({args: {data}, ts}) => {
    const script = Object.assign(scriptOf(data), {frame: data.frame ?? '', ts});
    documentURLs.set(script, data.url ?? '');
  }),
  ScriptCatchup(event) {
    const script = scriptOf(event.args.data);
    getWithDefault(firstReports, script, () => event.ts);
    if (isV8SourceRundownSourcesScriptCatchupEvent(event)) {
      script.content = event.args.data.sourceText;
    } else if (isV8SourceRundownEvent(event)) {
      const {url, sourceUrl, sourceMapUrl, startLine, startColumn} = event.args.data;
      script.url = url;
      script.sourceUrl = sourceUrl || script.sourceUrl;
      script.sourceMapUrl = sourceMapUrl || script.sourceMapUrl;
      script.inline = Boolean(startLine || startColumn);
    }
  },
  LargeScriptCatchup({args: {data}}) {
    const script = scriptOf(data);
    // The engine can report a script several times, each from its first piece on.
    script.content = (data.splitIndex === 0 ? '' : (script.content ?? '')) + (data.sourceText ?? '');
  },
});

/** A script has the URL that the page asked for, which may be where a redirect began. */
function matchRequests(): void {
  const requestsByURL = new Map<string, SyntheticNetworkRequest[]>();
  for (const request of NetworkRequests.data().byTime) {
    for (const {url} of [request.args.data, ...request.args.data.redirects]) {
      appendTo(requestsByURL, url, request);
    }
  }
  for (const script of scripts.values()) {
    const requests = requestsByURL.get(script.url ?? '');
    if (script.frame) {
      script.request =
        requests?.findLast(({ts, args}) => ts <= script.ts && args.data.frame === script.frame) ?? requests?.[0];
      continue;
    }
    // The trace names the frame only of the module that a page starts with, not of those that it imports. One that was
    // there before its request is left from an earlier document.
    const time = firstReports.get(script) ?? 0;
    script.request = requests?.findLast(({ts}) => ts <= time);
    if (script.request) {
      Object.assign(script, {frame: script.request.args.data.frame, ts: time});
    }
  }
}

async function resolveMapOf(
  script: Script,
  {resolveSourceMap, metadata}: ParseOptions,
  meta: Meta.MetaData,
): Promise<void> {
  const {scriptId, frame, url, sourceUrl} = script;
  const frameURL = activeURLForFrameAtTime(
    frame,
    Math.max(script.ts, meta.traceBounds.min),
    meta.rendererProcessesByFrame,
  );
  if (!url || !script.sourceMapUrl || !frameURL) {
    return;
  }
  const scriptUrl = (sourceUrl ? (ParsedURL.completeURL(frameURL, sourceUrl) ?? sourceUrl) : url) as UrlString;
  const sourceMapUrl = ParsedURL.completeURL(scriptUrl, script.sourceMapUrl);
  if (sourceMapUrl) {
    script.sourceMapUrl = sourceMapUrl;
    const cachedRawSourceMap = metadata?.sourceMaps?.find(saved => saved.sourceMapUrl === sourceMapUrl)?.sourceMap;
    script.sourceMap =
      (await resolveSourceMap?.({scriptId, scriptUrl, sourceMapUrl, frame, cachedRawSourceMap})) ?? undefined;
  }
}

export async function finalize(options: ParseOptions): Promise<void> {
  matchRequests();
  // Not every runtime reports where in its file a script starts.
  for (const [script, documentURL] of documentURLs) {
    script.inline ||= Boolean(script.url) && script.url === documentURL;
  }
  if (options.resolveSourceMap) {
    const meta = Meta.data();
    // If a source map can't be loaded, only its script is affected.
    await Promise.allSettled([...scripts.values()].map(script => resolveMapOf(script, options, meta)));
  }
}

export function data(): ScriptsData {
  return {scripts: [...scripts.values()]};
}

export function deps(): string[] {
  return ['Meta', 'NetworkRequests'];
}

/**
 * A mapping covers the text up to the next one on its line, or to the end of the line. Some bundlers write a few columns
 * that lie beyond that end.
 */
function measureSources(sourceMap: SourceMap, content: string): GeneratedFileSizes {
  const lineLengths = content.split('\n').map(line => line.length);
  const files = new Map<string, number>();
  let unmappedBytes = content.length;
  let mapping = sourceMap.mappingAt(0);
  for (let index = 1; mapping; index++) {
    const next = sourceMap.mappingAt(index);
    const {lineNumber, columnNumber, sourceURL} = mapping;
    mapping = next;
    if (!sourceURL) {
      continue;
    }
    const lineLength = lineLengths[lineNumber];
    if (lineLength === undefined) {
      return {errorMessage: `${sourceMap.url()} maps line ${lineNumber + 1} beyond the script's text`};
    }
    const end = next?.lineNumber === lineNumber ? Math.min(next.columnNumber, lineLength) : lineLength;
    const size = Math.max(0, end - columnNumber);
    files.set(sourceURL, (files.get(sourceURL) ?? 0) + size);
    unmappedBytes -= size;
  }
  return {files, unmappedBytes};
}

/** Null without a source map. Computed once. */
export function getScriptGeneratedSizes(script: Script): GeneratedFileSizes | null {
  if (script.sourceMap) {
    script.sizes ??=
      script.content === undefined
        ? {errorMessage: `The trace doesn't hold the text of ${script.url}`}
        : measureSources(script.sourceMap, script.content);
  }
  return script.sizes ?? null;
}
