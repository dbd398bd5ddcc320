/*
 * Keeps the nodes and edges of one context in maps by id, with indexes that lead from a node to
 * its edges and from a param to its node. WebAudioView fills it from the announced events; a node
 * has to come before its params. A change to nodes, ports or edges ends in a ShouldRedraw event
 * that carries the graph itself. An edge is recorded in three collections at once, so adding and
 * removing go through #addEdge and #removeEdge, which keep them in step.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {Multimap} from '#core/platform/MapUtilities.ts';
import {
  type ConnectionData,
  type EdgeType,
  EdgeView,
  type NodeParamConnectionData,
  type NodesConnectionData,
} from './EdgeView.ts';
import {NodeLabelGenerator, NodeView} from './NodeView.ts';

export interface EventTypes {
  ShouldRedraw: GraphView;
}

/** The nodes of one audio context and how they are connected. */
export class GraphView extends ObjectWrapper<EventTypes> {
  readonly contextId: string;
  readonly #nodes = new Map<string, NodeView>();
  readonly #edges = new Map<string, EdgeView>();
  /** The ids of the edges that leave and enter a node. */
  readonly #outboundEdgeMap = new Multimap<string, string>();
  readonly #inboundEdgeMap = new Multimap<string, string>();
  /**
   * One for each graph, so the numbers start at 1 in every context.
   */
  readonly #nodeLabelGenerator = new NodeLabelGenerator();
  /**
   * Events about a connection to a param name just the param; this leads to the node whose port
   * the edge needs.
   */
  readonly #paramIdToNodeIdMap = new Map<string, string>();

  constructor(contextId: string) {
    super();
    this.contextId = contextId;
  }

  addNode(nodeId: string, nodeType: string, numberOfInputs: number, numberOfOutputs: number): void {
    const label = this.#nodeLabelGenerator.generateLabel(nodeType);
    // An id that is already present gets a new NodeView with a new number.
    this.#nodes.set(nodeId, new NodeView(nodeId, nodeType, numberOfInputs, numberOfOutputs, label));
    this.#notifyShouldRedraw();
  }

  /** Also removes the node's connections. */
  removeNode(nodeId: string): void {
    // Copied into an array first, because #removeEdge deletes from these very sets. An edge from a
    // node to itself is listed twice; the second removal finds nothing and returns.
    for (const edgeId of [...this.#outboundEdgeMap.get(nodeId), ...this.#inboundEdgeMap.get(nodeId)]) {
      this.#removeEdge(edgeId);
    }
    // The node goes after its edges, so a listener redrawing in between doesn't meet an edge whose
    // node has just disappeared.
    this.#nodes.delete(nodeId);
    this.#notifyShouldRedraw();
  }

  addParam(paramId: string, paramType: string, nodeId: string): void {
    const node = this.getNodeById(nodeId);
    if (!node) {
      console.error('AudioNode should be added before AudioParam');
      return;
    }
    node.addParamPort(paramId, paramType);
    this.#paramIdToNodeIdMap.set(paramId, nodeId);
    this.#notifyShouldRedraw();
  }

  /** A param goes only together with its node, so the node keeps its port. */
  removeParam(paramId: string): void {
    // From here on the param can't be resolved to a node, so later connection events for it are
    // ignored by WebAudioView. Nothing drawn changes, hence no redraw.
    this.#paramIdToNodeIdMap.delete(paramId);
  }

  addNodeToNodeConnection(data: NodesConnectionData): void {
    // Throws if the source or destination id is missing, as the EdgeView constructor does.
    this.#addEdge(new EdgeView(data, 'NodeToNode'));
  }

  /** Without a destination, removes all connections that leave the source. */
  removeNodeToNodeConnection(data: NodesConnectionData): void {
    if (data.destinationId) {
      this.#removeConnection(data, 'NodeToNode');
      return;
    }
    // These include edges to params, as both kinds share the index. The copy is needed because the
    // loop empties the set.
    for (const edgeId of [...this.#outboundEdgeMap.get(data.sourceId)]) {
      this.#removeEdge(edgeId);
    }
  }

  addNodeToParamConnection(data: NodeParamConnectionData): void {
    this.#addEdge(new EdgeView(data, 'NodeToParam'));
  }

  removeNodeToParamConnection(data: NodeParamConnectionData): void {
    this.#removeConnection(data, 'NodeToParam');
  }

  getNodeById(nodeId: string): NodeView | null {
    return this.#nodes.get(nodeId) ?? null;
  }

  /**
   * This is the live map, read-only by its type alone: a caller that keeps it sees later changes.
   */
  getNodes(): ReadonlyMap<string, NodeView> {
    return this.#nodes;
  }

  getEdges(): ReadonlyMap<string, EdgeView> {
    return this.#edges;
  }

  getNodeIdByParamId(paramId: string): string | null {
    return this.#paramIdToNodeIdMap.get(paramId) ?? null;
  }

  #addEdge(edge: EdgeView): void {
    // A connection announced again has the same id. It changes nothing and causes no redraw.
    if (this.#outboundEdgeMap.hasValue(edge.sourceId, edge.id)) {
      return;
    }
    this.#edges.set(edge.id, edge);
    this.#outboundEdgeMap.set(edge.sourceId, edge.id);
    this.#inboundEdgeMap.set(edge.destinationId, edge.id);
    this.#notifyShouldRedraw();
  }

  #removeConnection(data: ConnectionData, type: EdgeType): void {
    // The EdgeView is made just to compute the id and is then thrown away; the stored edge with
    // the same id is the one removed.
    this.#removeEdge(new EdgeView(data, type).id);
  }

  #removeEdge(edgeId: string): void {
    const edge = this.#edges.get(edgeId);
    // Disconnecting what isn't connected is allowed and causes no redraw.
    if (!edge) {
      return;
    }
    // The stored edge supplies both node ids, so the id alone is enough to clear both indexes.
    this.#outboundEdgeMap.delete(edge.sourceId, edgeId);
    this.#inboundEdgeMap.delete(edge.destinationId, edgeId);
    this.#edges.delete(edgeId);
    this.#notifyShouldRedraw();
  }

  #notifyShouldRedraw(): void {
    this.dispatchEventToListeners('ShouldRedraw', this);
  }
}
