/*
 * Ties one AuditWorker to the worker's messages, and reports readiness only once the handler is
 * set.
 */
import '#core/platform/olderBrowsers.ts';
import type {WorkerRequest} from '#services/page_audits/workerMessages.ts';
import {AuditWorker} from './AuditWorker.ts';

const worker = new AuditWorker(message => self.postMessage(message));
self.onmessage = ({data}: MessageEvent<WorkerRequest>) => void worker.handle(data);
self.postMessage('workerReady');
