import {SourceMap} from '#core/sdk/source_maps/SourceMap.ts';
import {parseSourceMap} from '#core/sdk/source_maps/SourceMapPayload.ts';
import type {ResolveSourceMapParams} from '#models/trace/handlers/Handler.ts';
import type {Session} from '#services/dedezuduz/Session.ts';
import {readText} from './readText.ts';

/** In milliseconds. A server that doesn't answer must not hold up the audit. */
const PATIENCE = 10_000;

/** Loads the source map as the script's frame would. Null if there is none. */
export async function loadSourceMap(
  session: Session,
  {scriptUrl, sourceMapUrl, frame}: ResolveSourceMapParams,
): Promise<SourceMap | null> {
  const text = sourceMapUrl.startsWith('data:')
    ? fetch(sourceMapUrl).then(response => response.text())
    : readText(session, frame, sourceMapUrl);
  const timeIsUp = new Promise<null>(resolve => setTimeout(resolve, PATIENCE, null));
  const payload = parseSourceMap((await Promise.race([text, timeIsUp])) ?? '');
  return payload && new SourceMap(scriptUrl, sourceMapUrl, payload);
}
