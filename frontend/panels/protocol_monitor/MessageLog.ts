import type {ProtocolMessage} from '#core/protocol_client/ProtocolMessage.ts';
import {test as hooks, type SentMessage} from '#core/protocol_client/testHooks.ts';
import type {Target} from '#core/sdk/target/Target.ts';

const MAX_RECORDS = 10_000;

/** A command with its reply, or an event. Times are in milliseconds. */
export interface MessageRecord {
  method: string;
  params?: object;
  /** Only commands have one. */
  id?: number;
  sessionId?: string;
  target?: Target;
  /** Since the recording first started. */
  requestTime: number;
  /** Of an event, its parameters. */
  result?: unknown;
  error?: unknown;
  elapsedTime?: number;
}

/** The last messages that have passed through the protocol client. */
export class MessageLog {
  #records: MessageRecord[] = [];
  readonly #awaitingReply = new Map<number, MessageRecord>();
  readonly #onChange: () => void;
  #startTime?: number;

  constructor(onChange: () => void) {
    this.#onChange = onChange;
  }

  records(): readonly MessageRecord[] {
    this.#trim();
    return this.#records;
  }

  setRecording(isRecording: boolean): void {
    this.#startTime ??= Date.now();
    hooks.onMessageSent = isRecording ? this.#guarded(this.#sent) : null;
    hooks.onMessageReceived = isRecording ? this.#guarded(this.#received) : null;
  }

  /** Replies to the commands so far are ignored. */
  clear(): void {
    this.#records = [];
    this.#awaitingReply.clear();
    this.#onChange();
  }

  toJSON(): object[] {
    return this.records().map(record => ({...record, target: record.target?.id()}));
  }

  /** The hooks run inside the client, before the message goes on. Nothing here may stop it. */
  #guarded<T>(hook: (message: T, target?: Target) => void): (message: T, target: unknown) => void {
    return (message, target) => {
      try {
        hook.call(this, message, (target as Target | null) ?? undefined);
        this.#onChange();
      } catch (error) {
        console.error(error);
      }
    };
  }

  #now(): number {
    return Date.now() - (this.#startTime ?? 0);
  }

  #sent({method, params, id, sessionId}: SentMessage, target?: Target): void {
    const record = {method, params, id, sessionId, target, requestTime: this.#now()};
    this.#awaitingReply.set(id, record);
    this.#append(record);
  }

  #received({id, method = '', params, sessionId, result, error}: ProtocolMessage, target?: Target): void {
    if (!id) {
      this.#append({method, sessionId, target, requestTime: this.#now(), result: params});
      return;
    }
    const record = this.#awaitingReply.get(id);
    if (record) {
      this.#awaitingReply.delete(id);
      Object.assign(record, {result, error, elapsedTime: this.#now() - record.requestTime});
    }
  }

  #append(record: MessageRecord): void {
    // In batches: dropping one record at a time would move all others each time.
    if (this.#records.push(record) > MAX_RECORDS * 1.1) {
      this.#trim();
    }
  }

  #trim(): void {
    for (const {id} of this.#records.splice(0, this.#records.length - MAX_RECORDS)) {
      this.#awaitingReply.delete(id ?? 0);
    }
  }
}
