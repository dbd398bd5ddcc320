import type {RemoteObject} from './RemoteObject.ts';

/** A buffer of the app, whose bytes come in the pieces that are asked for. */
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

  /** Null when the app could not tell. */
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
