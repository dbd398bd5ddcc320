import {Categories, type Event} from '#models/trace/types/Events.ts';
import {isSyntheticExtensionEntry} from '#models/trace/types/Extensions.ts';

export abstract class TraceFilter {
  abstract accept(event: Event): boolean;
}

/** Accepts the given types, and whatever the page put on tracks of its own. */
export class VisibleEventsFilter extends TraceFilter {
  readonly #types: Set<string>;

  constructor(visibleTypes: readonly string[]) {
    super();
    this.#types = new Set(visibleTypes);
  }

  accept(event: Event): boolean {
    return isSyntheticExtensionEntry(event) || this.#types.has(VisibleEventsFilter.eventType(event));
  }

  /** The event's name, unless the page chose that. */
  static eventType({cat, name}: Event): string {
    if (cat?.includes(Categories.Console)) {
      return 'ConsoleTime';
    }
    return cat?.includes(Categories.UserTiming) ? 'UserTiming' : name;
  }
}

/** @public */
export class InvisibleEventsFilter extends TraceFilter {
  readonly #types: Set<string>;

  constructor(invisibleTypes: readonly string[]) {
    super();
    this.#types = new Set(invisibleTypes);
  }

  accept(event: Event): boolean {
    return !this.#types.has(VisibleEventsFilter.eventType(event));
  }
}

/** Rejects the events of these names. */
export class ExclusiveNameFilter extends TraceFilter {
  readonly #names: Set<string>;

  constructor(excludedNames: readonly string[]) {
    super();
    this.#names = new Set(excludedNames);
  }

  accept(event: Event): boolean {
    return !this.#names.has(event.name);
  }
}
