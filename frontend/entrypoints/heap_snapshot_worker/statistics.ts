/*
 * Adds up node sizes in two ways: per sample of an allocation timeline and per kind of memory. The
 * sizes are those that selfSize returns at the time, so moving sizes between nodes beforehand
 * changes the results. The snapshot itself is just read.
 */
import {lowerBound} from '#core/platform/ArrayUtilities.ts';
import type {Samples, Statistics} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import type {HeapSnapshot} from './HeapSnapshot.ts';

/** The engine gives odd ids to JavaScript objects and even ones to native objects, from separate counters. */
function isJSObjectId(id: number): boolean {
  return (id & 1) === 1;
}

export function findMaxJSObjectId(snapshot: HeapSnapshot): number {
  let max = 0;
  for (let ordinal = 0; ordinal < snapshot.nodeCount; ordinal++) {
    const id = snapshot.nodeId(ordinal);
    if (isJSObjectId(id) && id > max) {
      max = id;
    }
  }
  return max;
}

/** For each sample of an allocation timeline, the size of what was allocated before it and is still alive. */
export function buildSamples(snapshot: HeapSnapshot): Samples | null {
  const {samples: list, snapshot: info} = snapshot.profile;
  const fields = info.meta.sample_fields;
  if (!list?.length || !fields?.length) {
    return null;
  }
  const timeField = fields.indexOf('timestamp_us');
  const idField = fields.indexOf('last_assigned_id');
  const samples: Samples = {timestamps: [], lastAssignedIds: [], sizes: []};
  // Microseconds overflow the 32 bits of the list every 71 minutes.
  let overflow = 0;
  // The list is flat: one record takes as many numbers as there are fields.
  for (let record = 0; record < list.length; record += fields.length) {
    // A time lower than the one before means a wrap: 4294967290 followed by 4 gives 4294967300
    // microseconds, stored as 4294967.3 milliseconds.
    if (record && list[record + timeField] < list[record - fields.length + timeField]) {
      overflow += 2 ** 32;
    }
    samples.timestamps.push((overflow + list[record + timeField]) / 1000);
    samples.lastAssignedIds.push(list[record + idField]);
    samples.sizes.push(0);
  }
  for (let ordinal = 0; ordinal < snapshot.nodeCount; ordinal++) {
    const id = snapshot.nodeId(ordinal);
    // Finds the first sample whose last id isn't below this one, which needs ascending ids. With
    // last ids 11 and 21, id 13 goes to the second sample; id 23 gets 2, the length, and isn't
    // counted, nor are native objects.
    const sample = isJSObjectId(id) ? lowerBound(samples.lastAssignedIds, id) : samples.sizes.length;
    if (sample < samples.sizes.length) {
      samples.sizes[sample] += snapshot.selfSize(ordinal);
    }
  }
  return samples;
}

export function calculateStatistics(snapshot: HeapSnapshot, firstRetainerIndex: Uint32Array): Statistics {
  // Bytes outside the nodes count as native and are in the total from the start.
  let total = Number(snapshot.profile.snapshot.extra_native_bytes) || 0;
  const native = {total, typedArrays: 0};
  const v8heap = {total: 0, code: 0, jsArrays: 0, strings: 0, system: 0};
  for (let ordinal = 0; ordinal < snapshot.nodeCount; ordinal++) {
    const type = snapshot.nodeType(ordinal);
    const size = snapshot.selfSize(ordinal);
    total += size;
    if (type === snapshot.nodeHiddenType) {
      v8heap.system += size;
    } else if (type === snapshot.nodeNativeType) {
      native.total += size;
      native.typedArrays += snapshot.rawName(ordinal) === 'system / JSArrayBufferData' ? size : 0;
    } else if (type === snapshot.nodeCodeType) {
      v8heap.code += size;
    } else if (
      type === snapshot.nodeStringType ||
      type === snapshot.nodeConsStringType ||
      type === snapshot.nodeSlicedStringType
    ) {
      v8heap.strings += size;
    } else if (snapshot.rawName(ordinal) === 'Array') {
      const elements = snapshot.internalChild(ordinal, 'elements');
      // An elements store held from elsewhere too is left out, as it isn't the array's alone.
      const ownsElements = elements >= 0 && firstRetainerIndex[elements + 1] - firstRetainerIndex[elements] === 1;
      v8heap.jsArrays += size + (ownsElements ? snapshot.selfSize(elements) : 0);
    }
  }
  // The kinds needn't add up to this: an object with another name than Array counts here alone.
  v8heap.total = total - native.total;
  return {total, native, v8heap};
}
