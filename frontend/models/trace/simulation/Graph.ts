import type {SyntheticNetworkRequest, Event as TraceEvent} from '#models/trace/types/Events.ts';

/** What the simulation knows of a request. */
export interface SimulationRequest {
  requestId: string;
  rawRequest: SyntheticNetworkRequest;
  parsedURL: {scheme: string; host: string; origin: string};
  transferSize: number;
  /** It needed no connection: it came from a cache, a service worker or its own URL. */
  isLocal: boolean;
}

export type GraphNode = NetworkNode | CPUNode;

/** A step of a page load, which can start when all its dependencies have ended. */
abstract class BaseNode {
  readonly #dependencies = new Set<GraphNode>();
  readonly #dependents = new Set<GraphNode>();
  abstract readonly id: string;
  /** As recorded. */
  abstract readonly event: TraceEvent;

  abstract cloneWithoutRelationships(): GraphNode;

  get #self(): GraphNode {
    return this as BaseNode as GraphNode;
  }

  getDependencies(): GraphNode[] {
    return [...this.#dependencies];
  }

  getDependents(): GraphNode[] {
    return [...this.#dependents];
  }

  addDependency(node: GraphNode): void {
    this.#dependencies.add(node);
    node.#dependents.add(this.#self);
  }

  /** Visits this node and each that follows once, breadth first. The path leads from the visited node back to this. */
  traverse(
    visit: (node: GraphNode, path: GraphNode[]) => void,
    next = (node: GraphNode) => node.getDependents(),
  ): void {
    const paths = new Map([[this.#self, [this.#self]]]);
    for (const [node, path] of paths) {
      visit(node, path);
      for (const following of next(node)) {
        if (!paths.has(following)) {
          paths.set(following, [following, ...path]);
        }
      }
    }
  }

  /** This node and all that depend on it. */
  allNodes(): Set<GraphNode> {
    const nodes = new Set([this.#self]);
    for (const node of nodes) {
      for (const dependent of node.#dependents) {
        nodes.add(dependent);
      }
    }
    return nodes;
  }

  /** For a root: a copy of the graph with the root, the nodes that pass, and all that those depend on. */
  cloneWithRelationships(keep: (node: GraphNode) => boolean = () => true): GraphNode {
    const kept = new Set([this.#self, ...[...this.allNodes()].filter(keep)]);
    const clones = new Map<GraphNode, GraphNode>();
    for (const node of kept) {
      clones.set(node, node.cloneWithoutRelationships());
      for (const dependency of node.#dependencies) {
        kept.add(dependency);
      }
    }
    for (const [node, clone] of clones) {
      for (const dependency of node.#dependencies) {
        clone.addDependency(clones.get(dependency)!);
      }
    }
    return clones.get(this.#self)!;
  }
}

export class NetworkNode extends BaseNode {
  readonly type = 'network';
  readonly id: string;
  readonly request: SimulationRequest;
  readonly event: SyntheticNetworkRequest;

  constructor(request: SimulationRequest) {
    super();
    this.id = request.requestId;
    this.request = request;
    this.event = request.rawRequest;
  }

  get rawRequest(): SyntheticNetworkRequest {
    return this.event;
  }

  get isNonNetworkProtocol(): boolean {
    return !/^(http|ws)s?$/.test(this.request.parsedURL.scheme);
  }

  cloneWithoutRelationships(): NetworkNode {
    return new NetworkNode(this.request);
  }
}

/** A task of the main thread. */
export class CPUNode extends BaseNode {
  readonly type = 'cpu';
  readonly id: string;
  readonly event: TraceEvent;
  /** Whether it parses the document, or does style, layout or paint. */
  readonly isRendering: boolean;

  constructor(event: TraceEvent, isRendering: boolean) {
    super();
    this.id = `${event.tid}.${event.ts}`;
    this.event = event;
    this.isRendering = isRendering;
  }

  cloneWithoutRelationships(): CPUNode {
    return new CPUNode(this.event, this.isRendering);
  }
}
