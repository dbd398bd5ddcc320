/*
 * Rebuilds, from the rundown events of a saved trace, which frames existed, which contexts ran in
 * them and which scripts those contexts held. The constructor sorts the events into maps by frame,
 * by context and by script, so that the events of one script can come in any order. The data
 * method then joins these maps: it gives the contexts their ids, assigns scripts from before the
 * recording to a frame, and collects the contexts and scripts of each target. Scripts that end up
 * without a context are left out.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {bytesToBase64} from '#core/platform/StringUtilities.ts';
import {UserVisibleError} from '#core/platform/UserVisibleError.ts';

export const ENHANCED_TRACE_VERSION = 1;

/** The fields of all three kinds of rundown events. */
interface RundownData
  extends Partial<
    Pick<
      TraceScript,
      'startLine' | 'startColumn' | 'endLine' | 'endColumn' | 'hash' | 'isModule' | 'length' | 'sourceText'
    >
  > {
  isolate: string | number;
  scriptId: string | number;
  url: string;
  v8context: string;
  frame: string;
  frameType: string;
  origin: string;
  isDefault?: boolean;
  contextType?: string;
  executionContextId: number;
  hasSourceUrl?: boolean;
  sourceUrl?: string;
  sourceMapUrl?: string;
  splitIndex?: number;
  splitCount?: number;
}

/**
 * An entry of the frame list in the TracingStartedInBrowser event. A frame with a parent is taken
 * for an iframe, one without for a page.
 */
interface StartFrame {
  frame: string;
  url: string;
  processId: number;
  parent?: string;
}

export interface EnhancedTrace {
  traceEvents: ReadonlyArray<{name?: string; cat?: string; pid?: number; args?: {data?: object}}>;
  metadata?: {sourceMaps?: ReadonlyArray<{sourceMapUrl: string; sourceMap: object}>};
}

export interface TraceTarget {
  targetId: string;
  type: string;
  isolate: string;
  pid?: number;
  url: string;
}

export interface TraceExecutionContext {
  /** -1 if no script refers to it. */
  id: number;
  origin: string;
  v8Context: string;
  auxData: {frameId: string; isDefault?: boolean; type?: string};
  isolate: string;
}

export interface TraceScript {
  scriptId: string;
  isolate: string;
  executionContextId: number;
  startLine: number;
  startColumn: number;
  endLine: number;
  endColumn: number;
  hash: string;
  isModule?: boolean;
  url: string;
  hasSourceURL?: boolean;
  sourceURL?: string;
  sourceMapURL?: string;
  sourceText?: string;
  length?: number;
  auxData?: TraceExecutionContext['auxData'];
}

/** Each runtime has a different word before the dot. */
const RUNDOWN_CATEGORY = /^disabled-by-default-\w+\.(target-rundown|v8-source-rundown|v8-source-rundown-sources)$/;

/** Isolates are 64-bit numbers. Some events contain them as texts, others as numbers that were rounded by JSON. */
const isolateOf = ({isolate}: {isolate: string | number}): string => String(Number(isolate) || isolate);
/**
 * Script ids can repeat in another isolate, so the key holds both: script 1 of isolate 7 has the
 * key '1@7', whether the event contained 7 or '7'. An isolate given as the text '9007199254740993'
 * also matches the rounded number 9007199254740992, as both pass through Number.
 */
const keyOf = (data: {scriptId: string | number; isolate: string | number}): string =>
  `${data.scriptId}@${isolateOf(data)}`;

/** Newer runtimes don't report where a script ends. */
function endOf({startLine, startColumn}: TraceScript, text: string): {endLine: number; endColumn: number} {
  const lines = text.split('\n');
  return {
    endLine: startLine + lines.length - 1,
    endColumn: lines.at(-1)!.length + (lines.length > 1 ? 0 : startColumn),
  };
}

/** Finds the frames, contexts and scripts that existed while a trace was recorded. */
export class EnhancedTracesParser {
  readonly #trace: EnhancedTrace;
  readonly #targets = new Map<string, TraceTarget>();
  readonly #contexts = new Map<string, TraceExecutionContext>();
  /**
   * Has the same keys as the scripts. Only target events tie a script to a context, and only
   * script events have the numeric context id, so data() needs this map to bring the two together.
   */
  readonly #contextByScript = new Map<string, TraceExecutionContext>();
  readonly #scripts = new Map<string, TraceScript>();
  /**
   * Needed to find the start frame of a script's process.
   */
  readonly #pidByScript = new Map<string, number | undefined>();
  #framesAtStart: readonly StartFrame[] = [];
  /**
   * The parts of each source, at their split index. A part that never came leaves a hole, which
   * counts as empty when the parts are joined.
   */
  readonly #sources = new Map<string, string[]>();

  constructor(trace: EnhancedTrace) {
    this.#trace = trace;
    // The events are cast and not checked, so a malformed trace, such as one whose events can't be
    // iterated, throws in here and is reported as an error for the user.
    try {
      for (const {name, cat = '', pid, args} of trace.traceEvents) {
        const kind = RUNDOWN_CATEGORY.exec(cat)?.[1];
        const data = args?.data as RundownData | undefined;
        if (name === 'TracingStartedInBrowser') {
          this.#framesAtStart = (data as {frames?: StartFrame[]} | undefined)?.frames ?? [];
        } else if (kind === 'target-rundown' && data?.frame) {
          this.#addTarget(data, pid);
        } else if (kind === 'v8-source-rundown' && data) {
          this.#addScript(data);
          this.#pidByScript.set(keyOf(data), pid);
        } else if (kind && data?.sourceText) {
          const parts = this.#sources.get(keyOf(data)) ?? [];
          // Parts can arrive in any order, so each goes to its own index. A part without an index
          // counts as part 0.
          parts[data.splitIndex ?? 0] = data.sourceText;
          this.#sources.set(keyOf(data), parts);
        }
      }
    } catch (error) {
      throw new UserVisibleError(String(error));
    }
  }

  #addTarget(data: RundownData, pid?: number): void {
    const {frame, frameType, url, origin, v8context, isDefault, contextType} = data;
    const isolate = isolateOf(data);
    // The first event of a frame decides its type, process and URL. Later ones can only add
    // contexts and scripts to it.
    if (!this.#targets.has(frame)) {
      this.#targets.set(frame, {targetId: frame, type: frameType, isolate, pid, url});
    }
    if (!this.#contexts.has(v8context)) {
      this.#contexts.set(v8context, {
        id: -1,
        origin,
        v8Context: v8context,
        auxData: {frameId: frame, isDefault, type: contextType},
        isolate,
      });
    }
    // Runs even if the context was known before, because each event can name another script that
    // belongs to it.
    this.#contextByScript.set(keyOf(data), this.#contexts.get(v8context)!);
  }

  #addScript(data: RundownData): void {
    const {
      executionContextId,
      startLine = 0,
      startColumn = 0,
      endLine = 0,
      endColumn = 0,
      hash = '',
      isModule,
      url = '',
    } = data;
    // The first event of a script wins. Missing positions become 0, and data() takes an end at 0:0
    // as one that wasn't reported.
    if (!this.#scripts.has(keyOf(data))) {
      this.#scripts.set(keyOf(data), {
        scriptId: String(data.scriptId),
        isolate: isolateOf(data),
        executionContextId,
        startLine,
        startColumn,
        endLine,
        endColumn,
        hash,
        isModule,
        url,
        hasSourceURL: data.hasSourceUrl,
        sourceURL: data.sourceUrl,
        sourceMapURL: data.sourceMapUrl,
      });
    }
  }

  /** Keeps a source map only if it is embedded in its URL, so that showing a trace never loads anything. */
  #embeddedSourceMapURL(
    {url, hasSourceURL, sourceURL, sourceMapURL}: TraceScript,
    target: TraceTarget,
  ): string | undefined {
    // Either there is no map or the URL already contains it, so there is nothing to look up.
    if (!sourceMapURL || sourceMapURL.startsWith('data:')) {
      return sourceMapURL;
    }
    const base = hasSourceURL && sourceURL ? (ParsedURL.completeURL(target.url, sourceURL) ?? sourceURL) : url;
    const address = ParsedURL.completeURL(base, sourceMapURL);
    // A map that wasn't saved with the trace gives undefined, and the script is then shown without
    // one.
    const map = this.#trace.metadata?.sourceMaps?.find(({sourceMapUrl}) => sourceMapUrl === address)?.sourceMap;
    return (
      map && `data:text/plain;charset=utf-8;base64,${bytesToBase64(new TextEncoder().encode(JSON.stringify(map)))}`
    );
  }

  /**
   * Traces name the frame only for scripts that were compiled during the recording. Earlier scripts are assigned to the
   * first frame of their process.
   */
  #adoptEarlierScripts(): void {
    // Adding a target changes the targets and contexts but not the scripts, so it can be done
    // within this loop.
    for (const [key, {isolate, scriptId, executionContextId: id}] of this.#scripts) {
      const pid = this.#pidByScript.get(key);
      const start = this.#framesAtStart.find(({processId}) => processId === pid);
      // Missing if no target event named the frame. The target is then created with this script's
      // isolate, and from then on scripts of the process's other isolates no longer match.
      const owner = start && this.#targets.get(start.frame);
      // Another isolate in the same process belongs to a worker, whose script ids could conflict with the frame's.
      const isOfFrame = start && (!owner || owner.isolate === isolate);
      // A context can be known from a target event or from an earlier round of this loop. If
      // scripts 1 and 2 both ran in an unknown context 4, the first one creates it and the second
      // finds it.
      if (
        isOfFrame &&
        ![...this.#contexts.values()].some(context => context.id === id && context.isolate === isolate)
      ) {
        const {frame, url, parent} = start;
        // No event names this context, so its key is made from the id and the isolate, such as
        // '4@7'.
        const v8context = `${id}@${isolate}`;
        const origin = ParsedURL.fromString(url)?.securityOrigin() ?? '';
        this.#addTarget(
          {
            isolate,
            scriptId,
            executionContextId: id,
            frame,
            frameType: parent ? 'iframe' : 'page',
            url,
            origin,
            v8context,
          },
          pid,
        );
        // A new context starts with the id -1, and data() has already handed out the ids by now,
        // so this one must be set here.
        this.#contexts.get(v8context)!.id = id;
      }
    }
  }

  /** In the order in which the targets first appear. */
  data(): Map<TraceTarget, [TraceExecutionContext[], TraceScript[]]> {
    // Must come before the earlier scripts are adopted. That step searches the contexts by id, and
    // while these are still -1, it would take scripts with a known context for earlier ones.
    for (const [key, {executionContextId}] of this.#scripts) {
      const context = this.#contextByScript.get(key);
      if (context) {
        context.id = executionContextId;
      }
    }
    this.#adoptEarlierScripts();
    const entries = [...this.#targets.values()].map(
      (target): [TraceTarget, [TraceExecutionContext[], TraceScript[]]] => {
        const contexts = [...this.#contexts.values()].filter(({auxData}) => auxData.frameId === target.targetId);
        const scripts = [...this.#scripts].flatMap(([key, script]) => {
          // The id and isolate decide, not the script's own target event. A script that no target
          // event names still belongs to the frame if another script has identified their common
          // context.
          const auxData = contexts.find(
            ({id, isolate}) => id === script.executionContextId && isolate === script.isolate,
          )?.auxData;
          // Stays undefined if the trace contains no source for the script. The length is then
          // undefined too, and the end remains as it was reported.
          const sourceText = auxData && this.#sources.get(key)?.join('');
          return auxData
            ? {
                ...script,
                auxData,
                sourceText,
                ...(sourceText && !script.endLine && !script.endColumn && endOf(script, sourceText)),
                length: sourceText?.length,
                sourceMapURL: this.#embeddedSourceMapURL(script, target),
              }
            : [];
        });
        return [target, [contexts, scripts]];
      },
    );
    return new Map(entries);
  }
}
