/*
 * Derives the id of an edge, and of the two ports it joins, from the data of a connection. The id
 * depends on nothing but the port ids, so equal data gives an equal id. GraphView relies on this
 * to notice a repeated connection and to find the edge that a disconnection means.
 */
import {generateInputPortId, generateOutputPortId, generateParamPortId} from './NodeView.ts';

export type EdgeType = 'NodeToNode' | 'NodeToParam';

export interface NodesConnectionData {
  sourceId: string;
  destinationId: string;
  /**
   * A missing index counts as 0, the default of the port id functions.
   */
  sourceOutputIndex?: number;
  destinationInputIndex?: number;
}

export interface NodeParamConnectionData {
  sourceId: string;
  /** The node that owns the param. */
  destinationId: string;
  sourceOutputIndex?: number;
  destinationParamId: string;
}

export type ConnectionData = NodesConnectionData | NodeParamConnectionData;

interface EdgePortIds {
  edgeId: string;
  sourcePortId: string;
  destinationPortId: string;
}

/**
 * Null, with a logged error, if either node id is missing or empty. The EdgeView constructor turns
 * that null into an exception.
 */
export function generateEdgePortIdsByData(data: ConnectionData, type: EdgeType): EdgePortIds | null {
  if (!data.sourceId || !data.destinationId) {
    console.error(`Undefined node message: ${JSON.stringify(data)}`);
    return null;
  }
  const sourcePortId = generateOutputPortId(data.sourceId, data.sourceOutputIndex);
  const destinationPortId = destinationPort(data, type);
  // For example 'a-output-0->b-input-0' between two nodes, or 'a-output-0->c-param-gain' for a
  // param of node c.
  return {edgeId: `${sourcePortId}->${destinationPortId}`, sourcePortId, destinationPortId};
}

function destinationPort(data: ConnectionData, type: EdgeType): string {
  // The data doesn't show its own kind, so the casts rely on the caller passing the type that
  // matches.
  if (type === 'NodeToNode') {
    return generateInputPortId(data.destinationId, (data as NodesConnectionData).destinationInputIndex);
  }
  if (type === 'NodeToParam') {
    return generateParamPortId(data.destinationId, (data as NodeParamConnectionData).destinationParamId);
  }
  console.error(`Unknown edge type: ${type}`);
  return '';
}

/** A connection from a node's output to another node's input or to one of its params. */
export class EdgeView {
  readonly id: string;
  readonly type: EdgeType;
  readonly sourceId: string;
  readonly destinationId: string;
  readonly sourcePortId: string;
  readonly destinationPortId: string;

  constructor(data: ConnectionData, type: EdgeType) {
    const ids = generateEdgePortIdsByData(data, type);
    if (!ids) {
      throw new Error('Unable to generate edge port IDs');
    }
    this.id = ids.edgeId;
    this.type = type;
    this.sourceId = data.sourceId;
    this.destinationId = data.destinationId;
    this.sourcePortId = ids.sourcePortId;
    this.destinationPortId = ids.destinationPortId;
  }
}
