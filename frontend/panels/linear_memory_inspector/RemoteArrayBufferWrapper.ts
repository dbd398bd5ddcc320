import {asInspectorScript} from '#core/sdk/debugger/inspectorScripts.ts';
import {RemoteArrayBuffer} from '#core/sdk/runtime/RemoteArrayBuffer.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';

/** Bytes are read in windows of at least this size. */
const WINDOW_SIZE = 1000;

const BUFFER_OF_OBJECT = `function () {
  const isShared = typeof SharedArrayBuffer !== 'undefined' && this instanceof SharedArrayBuffer;
  return this instanceof ArrayBuffer || isShared ? this : this.buffer;
}`;
const OBJECT_ITSELF = 'function () { return this; }';

/** The result stays alive until it is released, even if the object came from a pause that has ended. */
async function callOn(object: RemoteObject, functionDeclaration: string): Promise<RemoteObject> {
  const runtimeModel = object.runtimeModel();
  const response = await runtimeModel
    .target()
    .runtimeAgent()
    .invoke_callFunctionOn({
      objectId: object.objectId,
      functionDeclaration: asInspectorScript(functionDeclaration),
      silent: true,
      objectGroup: 'linear-memory-inspector',
    });
  if (response.getError()) {
    throw new Error(`Remote object representing ArrayBuffer could not be retrieved: ${response.getError()}`);
  }
  return runtimeModel.createRemoteObject(response.result);
}

/**
 * The bytes of a buffer. A WebAssembly memory gets another buffer whenever it grows, and other buffers may change their
 * length.
 */
export class RemoteArrayBufferWrapper {
  /** Identifies the bytes within their process. */
  readonly storeId: unknown;
  /** The memory, or the buffer if it doesn't belong to one. */
  readonly #owner: RemoteObject;
  #buffer: RemoteArrayBuffer;
  #title: string;

  private constructor(storeId: unknown, owner: RemoteObject, buffer: RemoteObject) {
    this.storeId = storeId;
    this.#owner = owner;
    this.#buffer = new RemoteArrayBuffer(buffer);
    this.#title = owner.description ?? '';
  }

  /** For a buffer, a view of one, or a WebAssembly memory. */
  static async create(object: RemoteObject): Promise<RemoteArrayBufferWrapper> {
    const buffer = await callOn(object, BUFFER_OF_OBJECT);
    const {internalProperties} = await buffer.getOwnProperties(false);
    const internal = (name: string) => internalProperties?.find(property => property.name === name)?.value;
    const storeId = internal('[[ArrayBufferData]]')?.value;
    if (storeId === undefined && buffer.arrayBufferByteLength()) {
      throw new Error('Unable to find backing store id for array buffer');
    }
    const isMemory = object.subtype === 'webassemblymemory';
    const memory = internal('[[WebAssemblyMemory]]') ?? (isMemory ? await callOn(object, OBJECT_ITSELF) : buffer);
    return new RemoteArrayBufferWrapper(storeId, memory, buffer);
  }

  runtimeModel(): RuntimeModel {
    return this.#owner.runtimeModel();
  }

  title(): string {
    return this.#title;
  }

  /** Follows what the program has done with the buffer. To be awaited before bytes are read. */
  async update(): Promise<void> {
    const object = await callOn(this.#owner, BUFFER_OF_OBJECT).catch(() => null);
    if (!object) {
      return; // The program has ended, or is about to close this view by loading another page.
    }
    const previous = this.#buffer;
    this.#buffer = new RemoteArrayBuffer(object);
    this.#releaseBuffer(previous);
    if (this.length() !== previous.byteLength()) {
      const owner = await callOn(this.#owner, OBJECT_ITSELF).catch(() => null);
      this.#title = owner?.description ?? this.#title;
      owner?.release();
    }
  }

  #releaseBuffer(buffer: RemoteArrayBuffer): void {
    if (buffer.object() !== this.#owner) {
      buffer.object().release();
    }
  }

  release(): void {
    this.#releaseBuffer(this.#buffer);
    this.#owner.release();
  }

  length(): number {
    return this.#buffer.byteLength();
  }

  /** The end is cut to the buffer's length. */
  async getRange(start: number, end: number): Promise<Uint8Array> {
    if (start < 0 || start > Math.min(end, this.length())) {
      console.error(`Requesting invalid range of memory: (${start}, ${end})`);
      return new Uint8Array();
    }
    let bytes = await this.#buffer.bytes(start, Math.min(end, this.length()));
    if (!bytes) {
      // The program has just replaced the buffer.
      await this.update();
      bytes = start < this.length() ? await this.#buffer.bytes(start, Math.min(end, this.length())) : null;
    }
    return new Uint8Array(bytes ?? []);
  }

  /** A window around the address. */
  async getMemoryForAddress(address: number): Promise<{memory: Uint8Array; offset: number}> {
    const offset = Math.max(0, address - WINDOW_SIZE / 2);
    return {memory: await this.getRange(offset, offset + WINDOW_SIZE), offset};
  }

  /** A window that begins at the start and reaches at least to the end. */
  getMemoryRange(start: number, end: number): Promise<Uint8Array> {
    if (start < 0 || start > end || start >= this.length()) {
      throw new Error('Requested range is out of bounds.');
    }
    return this.getRange(start, Math.max(end, start + WINDOW_SIZE));
  }
}
