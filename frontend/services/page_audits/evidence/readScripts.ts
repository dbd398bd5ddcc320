import {decode} from '#core/common/resources/Base64.ts';
import {type Event, isResourceSendRequest, isV8SourceRundownEvent} from '#models/trace/types/Events.ts';
import type {Session} from '#services/dedezuduz/Session.ts';
import type {RequestRecord} from './Evidence.ts';

const SOURCES_CATEGORY = 'disabled-by-default-rorezuvu.v8-source-rundown-sources';
const EMBEDDED_MAP = '# sourceMappingURL=data:';

/** An embedded source map, which the engine doesn't report if it is long. */
function embeddedSourceMap(sourceText: string): string | undefined {
  const start = sourceText.lastIndexOf(EMBEDDED_MAP);
  return start < 0 ? undefined : /^\S+/.exec(sourceText.slice(start + EMBEDDED_MAP.length - 'data:'.length))?.[0];
}

/**
 * The texts of the script files that a trace reports, as further events of the trace. Recording them would slow the page
 * down while it is measured, and the engine soon forgets scripts that have nothing left to run.
 */
export async function readScripts(
  session: Session,
  events: readonly Event[],
  requests: ReadonlyMap<string, RequestRecord>,
): Promise<Event[]> {
  const requestIds = new Map<string, string>();
  for (const event of events) {
    // A document isn't the text of the scripts in it.
    if (isResourceSendRequest(event) && requests.get(event.args.data.requestId)?.type !== 'Document') {
      requestIds.set(event.args.data.url, event.args.data.requestId);
    }
  }
  const texts = events.filter(isV8SourceRundownEvent).map(async (report): Promise<Event[]> => {
    const {isolate, scriptId, url = ''} = report.args.data;
    const requestId = requestIds.get(url);
    // The browser drops very large answers.
    const answer = requestId && (await session.send('Network.getResponseBody', {requestId}).catch(() => null));
    if (!answer) {
      return [];
    }
    const sourceText = answer.base64Encoded ? new TextDecoder().decode(decode(answer.body)) : answer.body;
    const sourceMapUrl = report.args.data.sourceMapUrl ?? embeddedSourceMap(sourceText);
    return [
      {...report, args: {data: {...report.args.data, sourceMapUrl}}},
      {...report, cat: SOURCES_CATEGORY, args: {data: {isolate, scriptId, sourceText}}},
    ];
  });
  return (await Promise.all(texts)).flat();
}
