import {toBase64} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import type {ProtocolPeer} from './ProtocolPeer.ts';
import {vlq} from './vlq.ts';

let lastId = 0;

/** A scripted target announces a script of a hundred lines. */
export function parseScript(
  target: Target,
  url: string,
  event: Partial<Protocol.Debugger.ScriptParsedEvent> = {},
): Script {
  const {scriptId = String(++lastId)} = event;
  const range = {startLine: 0, startColumn: 0, endLine: 100, endColumn: 0};
  const peer = target.router()?.connection() as ProtocolPeer;
  const params = {scriptId, url, embedderName: url, ...range, executionContextId: 1, hash: `hash of ${url}`, ...event};
  peer.emit('Debugger.scriptParsed', params, target.sessionId || undefined);
  return target.model(DebuggerModel)!.scriptForId(scriptId)!;
}

/** The URL of a map by which line N of the script comes from line 10 + N of the Nth source. */
export function lineMapURL(sources: string[], fields: object = {}): string {
  const mappings = sources.map((_, index) => (index ? vlq(0, 1, 1, 0) : vlq(0, 0, 10, 0))).join(';');
  return `data:application/json;base64,${toBase64(JSON.stringify({version: 3, sources, names: [], mappings, ...fields}))}`;
}

/** A script whose map has been attached. */
export async function parseMappedScript(
  target: Target,
  url: string,
  sources: string[],
  fields?: object,
): Promise<Script> {
  const script = parseScript(target, url, {sourceMapURL: lineMapURL(sources, fields)});
  await script.debuggerModel.sourceMapManager().sourceMapForClientPromise(script);
  return script;
}
