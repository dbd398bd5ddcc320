import type {ProtocolApi} from '#core/protocol_client/ProtocolProxyApi.ts';

type Domain = keyof ProtocolApi & string;
type MethodsOf<D extends Domain> = keyof ProtocolApi[D] extends infer M
  ? M extends `invoke_${infer Name}`
    ? `${D}.${Name}`
    : never
  : never;

/** As "Page.navigate". */
export type CommandName = {[D in Domain]: MethodsOf<D>}[Domain];

type Invoke<C extends CommandName> = C extends `${infer D extends Domain}.${infer Name}`
  ? ProtocolApi[D][`invoke_${Name}` & keyof ProtocolApi[D]]
  : never;

export type ParametersOf<C extends CommandName> = Invoke<C> extends (...args: infer A) => unknown ? A : never;
export type ResultOf<C extends CommandName> =
  Invoke<C> extends (...args: never[]) => Promise<infer R> ? Omit<R, 'getError'> : never;

/** The protocol of one target, spoken beside the inspector's own models. */
export interface Session {
  /** The empty text for the session of the connection itself. */
  readonly id: string;

  /** Rejects with the target's message when it refuses, and for every open command once the session has ended. */
  send<C extends CommandName>(command: C, ...parameters: ParametersOf<C>): Promise<ResultOf<C>>;

  /** Calls the listener for each event of this name, as "Page.frameNavigated". Returns what removes it. */
  on<T = unknown>(event: string, listener: (parameters: T) => void): () => void;
}
