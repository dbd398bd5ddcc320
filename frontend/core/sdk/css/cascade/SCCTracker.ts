import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {NodeStylesCascade} from './NodeStylesCascade.ts';

export class SCCEntry {
  readonly cascade: NodeStylesCascade;
  readonly name: string;
  readonly #discovery: number;
  #root: number;

  constructor(cascade: NodeStylesCascade, name: string, discovery: number) {
    this.cascade = cascade;
    this.name = name;
    this.#discovery = discovery;
    this.#root = discovery;
  }

  /** Whether it refers to no unfinished variable that was started earlier. */
  get isRootEntry(): boolean {
    return this.#root === this.#discovery;
  }

  updateRoot(other: SCCEntry): void {
    this.#root = Math.min(this.#root, other.#root);
  }
}

/**
 * Finds variables that refer to each other in a cycle. These are the strongly connected components of the reference
 * graph.
 */
export class SCCTracker {
  #count = 0;
  readonly #stack: SCCEntry[] = [];
  readonly #entries = new Map<NodeStylesCascade, Map<string, SCCEntry>>();

  get(cascade: NodeStylesCascade, name: string): SCCEntry | undefined {
    return this.#entries.get(cascade)?.get(name);
  }

  add(cascade: NodeStylesCascade, name: string): SCCEntry {
    const entries = getWithDefault(this.#entries, cascade, () => new Map<string, SCCEntry>());
    return getWithDefault(entries, name, () => {
      const entry = new SCCEntry(cascade, name, this.#count++);
      this.#stack.push(entry);
      return entry;
    });
  }

  isInInProgressSCC(entry: SCCEntry): boolean {
    return this.#stack.includes(entry);
  }

  /** Marks the root and the rest of its component as finished. */
  finishSCC(root: SCCEntry): SCCEntry[] {
    const index = this.#stack.lastIndexOf(root);
    console.assert(index >= 0, 'Root is not an in-progress scc');
    return this.#stack.splice(index);
  }
}
