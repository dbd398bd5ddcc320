import {Console} from '#core/common/events/Console.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';

/** Ordered by how much they tell. */
const SYMBOL_TYPES: readonly Protocol.Debugger.DebugSymbolsType[] = ['ExternalDWARF', 'EmbeddedDWARF', 'SourceMap'];

/** The most useful of the backend's debug symbols for a script. */
export function selectSymbolSource(
  debugSymbols: Protocol.Debugger.DebugSymbols | Protocol.Debugger.DebugSymbols[] | null | undefined,
): Protocol.Debugger.DebugSymbols | null {
  if (!debugSymbols) {
    return null;
  }
  if (!Array.isArray(debugSymbols)) {
    // Older backends report a single record, even if there are no symbols.
    return (debugSymbols.type as string) === 'None' ? null : debugSymbols;
  }
  if (!debugSymbols.length) {
    return null;
  }
  const byType = new Map(debugSymbols.map(symbols => [symbols.type, symbols]));
  const type = SYMBOL_TYPES.find(symbolType => byType.has(symbolType));
  console.assert(
    type !== undefined,
    'Unknown symbol types. Front-end and back-end should be kept in sync regarding Protocol.Debugger.DebugSymbolTypes',
  );
  if (type && debugSymbols.length > 1) {
    Console.instance().warn(`Multiple debug symbols for script were found. Using ${type}`);
  }
  return (type && byType.get(type)) ?? null;
}
