import type {RemoteObject} from './RemoteObject.ts';

/** A buffer in the app. Its bytes are loaded only as far as they are needed. */
export class RemoteArrayBuffer {
  readonly #object: RemoteObject;

  constructor(object: RemoteObject) {
    if (object.type !== 'object' || object.subtype !== 'arraybuffer') {
      throw new Error('Object is not an arraybuffer');
    }
    this.#object = object;
  }

  byteLength(): number {
    return this.#object.arrayBufferByteLength();
  }

  /** Null if the app couldn't provide them. */
  async bytes(start = 0, end = this.byteLength()): Promise<number[] | null> {
    if (start < 0 || start >= this.byteLength()) {
      throw new RangeError('start is out of range');
    }
    if (end < start || end > this.byteLength()) {
      throw new RangeError('end is out of range');
    }
    return await this.#object.callFunctionJSON(
      function (this: ArrayBuffer, offset: number, count: number) {
        return [...new Uint8Array(this, offset, count)];
      },
      [{value: start}, {value: end - start}],
    );
  }

  object(): RemoteObject {
    return this.#object;
  }
}
