import type {TraceFilter} from '#models/trace/extras/TraceFilter.ts';
import type {Event} from '#models/trace/types/Events.ts';

let instance: PanelTraceFilters | undefined;

/** The filters of the trace on screen, which every view applies after its own. */
export class PanelTraceFilters {
  #filters: readonly TraceFilter[] = [];

  static instance({forceNew = false} = {}): PanelTraceFilters {
    if (!instance || forceNew) {
      instance = new PanelTraceFilters();
    }
    return instance;
  }

  activeFilters(): readonly TraceFilter[] {
    return this.#filters;
  }

  setFilters(filters: readonly TraceFilter[]): void {
    this.#filters = filters;
  }

  isVisible(event: Event): boolean {
    return this.#filters.every(filter => filter.accept(event));
  }
}
