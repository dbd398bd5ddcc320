/*
 * Hands 'disassemble' requests to the disassembler and posts its messages back; other methods get
 * no answer.
 */
import {dissambleWASM} from './wasmparser_worker.ts';

self.onmessage = ({data}: MessageEvent<{method?: string; params: {content: string}}>) => {
  if (data.method === 'disassemble') {
    dissambleWASM(data.params, message => self.postMessage(message));
  }
};
self.postMessage('workerReady');
