/*
 * Wraps one exchange with a worker in a promise: the module is posted, and the first answer to
 * 'disassemble' settles it.
 */
import {WorkerWrapper} from '#core/common/async/WorkerWrapper.ts';
import {WasmDisassembly} from '#models/text_utils/WasmDisassembly.ts';
import workerURL from '../../../entrypoints/wasmparser_worker/wasmparser_worker-entrypoint.ts?worker&url';

/** Disassembles a module, given in Base64, in a worker of its own. */
export async function disassembleWasm(content: string): Promise<WasmDisassembly> {
  const worker = WorkerWrapper.fromURL(workerURL);
  try {
    // Without `await`, the finally block would terminate the worker before it could answer.
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({data}) => {
        // Other messages, such as progress, leave the promise pending.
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
