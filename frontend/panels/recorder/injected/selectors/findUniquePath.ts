export interface PathBuilder<T> {
  /** The next node upward. */
  inc(node: Node): Node;
  /** Adds the node's part and gives the path so far. */
  valueOf(node: Node): T;
  /** Whether the path leads to a single element of the scope. */
  gte(value: T, scope: Node): boolean;
  /** The node from which the search goes on. */
  self?(node: Node): Node;
}

/** Climbs from the node to the root and adds a part to the path wherever it isn't unique yet. */
export function findUniquePath<T>(start: Node, root: Node, builder: PathBuilder<T>): T {
  let up = builder.inc(start);
  let path = builder.valueOf(start);
  while (up !== root) {
    const node = builder.self?.(up) ?? up;
    up = builder.inc(node);
    if (!builder.gte(path, up)) {
      path = builder.valueOf(node);
    }
  }
  return path;
}

/** Parts of a path, outermost first. Parts without a gap between them share a group. */
export class PartGroups {
  readonly groups: string[][] = [[]];
  #testsSinceLastPart = 0;

  countTest(): void {
    this.#testsSinceLastPart++;
  }

  add(part: string): void {
    if (this.#testsSinceLastPart > 1) {
      this.groups.unshift([part]);
    } else {
      this.groups[0].unshift(part);
    }
    this.#testsSinceLastPart = 0;
  }
}
