/*
 * Connects the worker's messages to a dispatcher and only then reports ready.
 */
import {HeapSnapshotWorkerDispatcher} from './HeapSnapshotWorkerDispatcher.ts';

const dispatcher = new HeapSnapshotWorkerDispatcher(message => self.postMessage(message));
self.onmessage = event => void dispatcher.dispatchMessage(event);
self.postMessage('workerReady');
