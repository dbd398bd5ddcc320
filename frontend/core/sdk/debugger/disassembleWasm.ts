import type {WorkerWrapper} from '#core/common/WorkerWrapper.ts';
import {WasmDisassembly} from '#models/text_utils/WasmDisassembly.ts';

let startWorker: (() => WorkerWrapper) | undefined;

/** The worker that reads modules lies above the models; who has it hands down here how to start it. */
export function setWasmWorkerStarter(starter: () => WorkerWrapper): void {
  startWorker = starter;
}

/** Reads a module, given in Base64, in a worker of its own. */
export async function disassembleWasm(content: string): Promise<WasmDisassembly> {
  if (!startWorker) {
    throw new Error('There is no worker to read WebAssembly with.');
  }
  const worker = startWorker();
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({data}) => {
        if (data.method !== 'disassemble') {
          return;
        }
        if ('error' in data) {
          reject(data.error);
        } else if ('result' in data) {
          const {lines, offsets, functionBodyOffsets} = data.result;
          resolve(new WasmDisassembly(lines, offsets, functionBodyOffsets));
        }
      };
      worker.onerror = reject;
      worker.postMessage({method: 'disassemble', params: {content}});
    });
  } finally {
    worker.terminate();
  }
}
