import type * as Protocol from '#core/protocol_client/protocol.ts';
import {type Event, isV8SourceRundownEvent} from '#models/trace/types/Events.ts';
import type {Session} from '#services/dedezuduz/Session.ts';

const SOURCES_CATEGORY = 'disabled-by-default-rorezuvu.v8-source-rundown-sources';

/**
 * The texts of the scripts that a trace reports, as further events of the trace. Recording them would slow the page down
 * while it is measured.
 */
export async function readScripts(session: Session, events: readonly Event[]): Promise<Event[]> {
  const urls = new Map<string, string>();
  const stopListening = session.on<Protocol.Debugger.ScriptParsedEvent>('Debugger.scriptParsed', ({scriptId, url}) =>
    urls.set(scriptId, url),
  );
  // Otherwise a `debugger` statement would stop the page.
  await session.send('Debugger.setSkipAllPauses', {skip: true});
  await session.send('Debugger.enable', {});
  const texts = events.filter(isV8SourceRundownEvent).map(async (report): Promise<Event[]> => {
    const {isolate, scriptId, url, sourceUrl} = report.args.data;
    const id = String(scriptId);
    // The trace may also have scripts of a process that the page has left.
    if (!url || ![url, sourceUrl].includes(urls.get(id))) {
      return [];
    }
    // The engine may drop a script at any time.
    const source = await session.send('Debugger.getScriptSource', {scriptId: id}).catch(() => null);
    const data = {isolate, scriptId, sourceText: source?.scriptSource};
    return source ? [{...report, cat: SOURCES_CATEGORY, args: {data}}] : [];
  });
  const found = (await Promise.all(texts)).flat();
  await session.send('Debugger.disable');
  stopListening();
  return found;
}
