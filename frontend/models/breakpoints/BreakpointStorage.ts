import {type Setting, Settings} from '#core/common/settings/Settings.ts';

/** The position of a breakpoint in the backend, with its condition there. */
export interface ResolvedPosition {
  /** Empty for a script without a URL. */
  url: string;
  scriptHash: string;
  lineNumber: number;
  columnNumber?: number;
  condition: string;
  /** In a script from before a hot update. The next page won't load it again. */
  isOutdated?: boolean;
}

export interface StoredBreakpoint {
  /** For an inline script, this is the document's URL, and the position refers to the document. */
  readonly url: string;
  readonly resourceTypeName: string;
  readonly lineNumber: number;
  /** Undefined for a breakpoint on a whole line. */
  readonly columnNumber?: number;
  readonly condition: string;
  readonly enabled: boolean;
  readonly isLogpoint: boolean;
  /** The last known positions, so that the breakpoint can be set before its file has loaded. */
  readonly resolvedState?: ReadonlyArray<Omit<ResolvedPosition, 'scriptHash'>>;
}

/** Empty for a record that must not be stored. */
export function storageId({url, resourceTypeName, lineNumber, columnNumber}: StoredBreakpoint): string {
  return url ? `${url}:${resourceTypeName}:${lineNumber}${columnNumber === undefined ? '' : `:${columnNumber}`}` : '';
}

/** What the user has set, without what is known of its position in the backend. */
const settingsOf = (record?: StoredBreakpoint): string => JSON.stringify({...record, resolvedState: undefined});

/** The stored breakpoints, ordered by the time of their last change. */
export class BreakpointStorage {
  readonly #setting: Setting<StoredBreakpoint[]>;
  readonly breakpoints = new Map<string, StoredBreakpoint>();
  /** The ids that the last move has given to breakpoints, by how these were set before. */
  #moved = new Map<string, string>();
  #isMuted = false;

  constructor() {
    const shape = {url: 'string', resourceTypeName: 'string', lineNumber: 'number'} as const;
    this.#setting = Settings.instance().createListSetting('breakpoints', shape, 'Local');
    for (const record of this.#setting.get()) {
      // A damaged record must not keep the page from starting.
      if (typeof record?.url === 'string' && typeof record.lineNumber === 'number') {
        this.breakpoints.set(storageId(record), record);
      }
    }
  }

  /** Changes during the action aren't stored. */
  whileMuted(action: () => void): void {
    const wasMuted = this.#isMuted;
    this.#isMuted = true;
    try {
      action();
    } finally {
      this.#isMuted = wasMuted;
    }
  }

  breakpointItems(url: string, resourceTypeName?: string): StoredBreakpoint[] {
    const items = [];
    for (const record of this.breakpoints.values()) {
      if (record.url === url && (resourceTypeName === undefined || record.resourceTypeName === resourceTypeName)) {
        items.push(record);
      }
    }
    return items;
  }

  updateBreakpoint(record: StoredBreakpoint): void {
    if (!this.#isMuted && storageId(record)) {
      this.replace([], [record]);
    }
  }

  removeBreakpoint(id: string): void {
    if (!this.#isMuted && this.breakpoints.has(id)) {
      this.replace([id], []);
    }
  }

  /** If there are both, each id moves to the record in the same place. */
  replace(ids: readonly string[], records: readonly StoredBreakpoint[]): void {
    const added = new Map(records.map(record => [storageId(record), record]));
    added.delete('');
    const replaced = new Set([...ids, ...added.keys()]);
    const moved = this.#moved;
    if (ids.length && records.length) {
      this.#moved = new Map(ids.map((id, index) => [settingsOf(this.breakpoints.get(id)), storageId(records[index])]));
    }
    for (const id of replaced) {
      this.breakpoints.delete(id);
    }
    for (const [id, record] of added) {
      this.breakpoints.set(id, record);
    }
    // Another window may have stored breakpoints of its own. If both have moved some at the same time, as after a hot update,
    // it may have written the earlier positions of this window's breakpoints again.
    const kept = new Map<string, StoredBreakpoint>();
    for (const record of this.#setting.reread()) {
      const id = storageId(record);
      const newId = this.breakpoints.has(id) ? undefined : moved.get(settingsOf(record));
      const current = newId === undefined ? record : this.breakpoints.get(newId);
      if (current && !replaced.has(id) && !replaced.has(storageId(current))) {
        kept.set(storageId(current), current);
      }
    }
    this.#setting.set([...kept.values(), ...added.values()]);
  }
}
