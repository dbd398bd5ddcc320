import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {Location} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import type {HeapSnapshot} from './HeapSnapshot.ts';
import {release} from './release.ts';

/** Where objects were created. Many objects share a location, so each is stored once and has a number. */
export class Locations {
  /** Entry 0 stands for "none". */
  readonly #distinct: Array<Location | null> = [null];
  readonly #numbers: Uint32Array;

  /** Empties the list of locations in the snapshot's profile. */
  constructor(snapshot: HeapSnapshot) {
    const {locations: list, snapshot: info} = snapshot.profile;
    const fields = info.meta.location_fields ?? [];
    const [indexField, scriptField, lineField, columnField] = ['object_index', 'script_id', 'line', 'column'].map(
      name => fields.indexOf(name),
    );
    this.#numbers = new Uint32Array(snapshot.nodeCount);
    const byScriptLineAndColumn = new Map<number, Map<number, Map<number, number>>>();
    const createMap = () => new Map();
    for (let record = 0; fields.length && record < list.length; record += fields.length) {
      const scriptId = list[record + scriptField];
      const lineNumber = list[record + lineField];
      const columnNumber = list[record + columnField];
      const byColumn = getWithDefault(
        getWithDefault(byScriptLineAndColumn, scriptId, createMap),
        lineNumber,
        createMap,
      );
      let number = byColumn.get(columnNumber);
      if (!number) {
        number = this.#distinct.push({scriptId, lineNumber, columnNumber}) - 1;
        byColumn.set(columnNumber, number);
      }
      this.#numbers[list[record + indexField] / snapshot.nodeFieldCount] = number;
    }
    release(list);
  }

  /** Equal for nodes with equal locations, and 0 for those without one. */
  numberOf(ordinal: number): number {
    return this.#numbers[ordinal];
  }

  get(ordinal: number): Location | null {
    return this.#distinct[this.#numbers[ordinal]] ?? null;
  }
}
