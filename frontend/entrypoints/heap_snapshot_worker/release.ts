/**
 * Frees the storage of typed arrays now, where the runtime can. Left to the garbage collector, the scratch arrays of a
 * build would all be alive at once. The arrays must not be used afterwards.
 */
export function release(...arrays: ArrayBufferView[]): void {
  for (const {buffer} of arrays) {
    (buffer as Partial<ArrayBuffer>).transfer?.(0);
  }
}
