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

/** For so long after a move, another window may still be moving breakpoints of the same file. */
const MOVE_DURATION = 2000;

/** The stored breakpoints, ordered by the time of their last change. */
export class BreakpointStorage {
  readonly #setting: Setting<StoredBreakpoint[]>;
  readonly breakpoints = new Map<string, StoredBreakpoint>();
  /** The last move: the new ids, and the settings of the earlier records. */
  #moved: ReadonlySet<string> = new Set();
  #earlier = new Set<string>();
  #moveTime = 0;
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
    this.#setting.followOtherWindows(() => this.#restoreMoved());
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

  /** Like `replace`, for breakpoints whose code has moved. */
  move(ids: readonly string[], records: readonly StoredBreakpoint[]): void {
    this.#moved = new Set(records.map(storageId));
    this.#earlier = new Set(ids.map(id => settingsOf(this.breakpoints.get(id))));
    this.#moveTime = Date.now();
    this.replace(ids, records);
  }

  /**
   * When a file is saved, several windows move their breakpoints at the same time. One may then store a list that it read
   * before this window's move, or remove a moved breakpoint because its own was there before.
   */
  #restoreMoved(): void {
    const moved = [...this.#moved].flatMap(id => this.breakpoints.get(id) ?? []);
    const missingIn = (records: StoredBreakpoint[]) => {
      const ids = new Set(records.map(storageId));
      return moved.filter(record => !ids.has(storageId(record)));
    };
    const stored = this.#setting.reread();
    if (Date.now() - this.#moveTime < MOVE_DURATION && missingIn(stored).length) {
      // One of the other window may look like an earlier one, so each is removed only once. Otherwise, the windows would
      // go on correcting each other.
      const others = stored.filter(record => !this.#earlier.delete(settingsOf(record)));
      this.#setting.set([...others, ...missingIn(others)]);
    }
  }

  replace(ids: readonly string[], records: readonly StoredBreakpoint[]): void {
    const added = new Map(records.map(record => [storageId(record), record]));
    added.delete('');
    const replaced = new Set([...ids, ...added.keys()]);
    for (const id of replaced) {
      this.breakpoints.delete(id);
    }
    for (const [id, record] of added) {
      this.breakpoints.set(id, record);
    }
    // Another window may have stored breakpoints of its own.
    const kept = this.#setting.reread().filter(record => !replaced.has(storageId(record)));
    this.#setting.set([...kept, ...added.values()]);
  }
}
