/*
 * Wraps the backend's stream commands: getting a handle for a Blob, reading a chunk and closing.
 * readToString calls read until it returns null and joins the pieces into one text. Errors of
 * reading and of resolving a Blob are thrown, those of closing only logged, and whoever holds a
 * handle has to close it.
 */
import {decode} from '#core/common/resources/Base64.ts';
import type {IOApi} from '#core/protocol_client/ProtocolProxyApi.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';

const CHUNK_SIZE = 4 * 1024 * 1024;

/** Reads streams that the backend provides. */
export class IOModel extends SDKModel<void> {
  static readonly modelName = 'IOModel';

  readonly #agent: IOApi;

  constructor(target: Target) {
    super(target);
    this.#agent = target.ioAgent();
  }

  /** Continues where the last call stopped. Returns null at the end of the stream. */
  async read(handle: string, size?: number, offset?: number): Promise<string | ArrayBuffer | null> {
    const response = await this.#agent.invoke_read({handle, offset, size});
    const error = response.getError();
    if (error) {
      throw new Error(error);
    }
    // Checked before the data, so whatever comes along with eof is dropped.
    if (response.eof) {
      return null;
    }
    return response.base64Encoded ? decode(response.data) : response.data;
  }

  async close(handle: string): Promise<void> {
    const response = await this.#agent.invoke_close({handle});
    if (response.getError()) {
      console.error('Could not close stream.');
    }
  }

  /** Returns a handle for reading a Blob of the app. */
  async resolveBlob(objectOrId: RemoteObject | string): Promise<string> {
    const objectId = typeof objectOrId === 'string' ? objectOrId : objectOrId.objectId;
    if (!objectId) {
      throw new Error('Remote object has undefined objectId');
    }
    const response = await this.#agent.invoke_resolveBlob({objectId});
    const error = response.getError();
    if (error) {
      throw new Error(error);
    }
    return `blob:${response.uuid}`;
  }

  /** Reads to the end without closing the stream. */
  async readToString(handle: string): Promise<string> {
    // One decoder for the whole stream keeps the bytes of a character that a chunk cuts off. If a
    // chunk ends with the first of the three bytes of €, nothing is put out for it yet, and the
    // next chunk yields the whole character.
    const decoder = new TextDecoder();
    const pieces = [];
    for (;;) {
      const chunk = await this.read(handle, CHUNK_SIZE);
      if (chunk === null) {
        // The last decode flushes the decoder; bytes of an unfinished character come out as a
        // replacement character.
        return [...pieces, decoder.decode()].join('');
      }
      pieces.push(typeof chunk === 'string' ? chunk : decoder.decode(chunk, {stream: true}));
    }
  }
}
