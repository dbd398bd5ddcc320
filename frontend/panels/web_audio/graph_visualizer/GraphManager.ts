/*
 * Maps context ids to their graphs, and by having an entry or not also tells whether a context is
 * alive.
 */
import {GraphView} from './GraphView.ts';

/** A graph for each live audio context, by the context's id. */
export class GraphManager {
  readonly #graphMapByContextId = new Map<string, GraphView>();

  createContext(contextId: string): void {
    // Replaces a graph already stored under this id, with all its nodes, so WebAudioView checks
    // hasContext first.
    this.#graphMapByContextId.set(contextId, new GraphView(contextId));
  }

  destroyContext(contextId: string): void {
    this.#graphMapByContextId.delete(contextId);
  }

  hasContext(contextId: string): boolean {
    return this.#graphMapByContextId.has(contextId);
  }

  getGraph(contextId: string): GraphView | null {
    return this.#graphMapByContextId.get(contextId) ?? null;
  }

  clearGraphs(): void {
    this.#graphMapByContextId.clear();
  }
}
