import * as library from 'ws';

/** How long a message may be, and in how many fragments and pieces of a fragment it may arrive. */
export interface MessageLimits {
  maxPayload: number;
  maxFragments: number;
  maxBufferedChunks: number;
}

type Receiver = Record<`_${keyof MessageLimits}`, number>;

/**
 * Changes the limits of an open connection from its next message on. `ws` takes them only for all connections of a
 * server and has no public way to change them later.
 */
export function setMessageLimits(socket: library.WebSocket, limits: MessageLimits): void {
  const {_receiver} = socket as unknown as {_receiver: Receiver};
  _receiver._maxPayload = limits.maxPayload;
  _receiver._maxFragments = limits.maxFragments;
  _receiver._maxBufferedChunks = limits.maxBufferedChunks;
}

/** Throws if the installed `ws` keeps its limits elsewhere, since then long messages of apps would be refused. */
export function checkMessageLimits(): void {
  const {Receiver} = library as unknown as {Receiver: new (limits: MessageLimits) => Receiver};
  const {_maxPayload, _maxFragments, _maxBufferedChunks} = new Receiver({
    maxPayload: 1,
    maxFragments: 2,
    maxBufferedChunks: 3,
  });
  if (_maxPayload !== 1 || _maxFragments !== 2 || _maxBufferedChunks !== 3) {
    throw new Error('This version of ws has no known way to change the limits of a connection');
  }
}
