import {execFile} from 'node:child_process';

/**
 * Runs a system program without a shell and returns its output. Rejects when it can't be started or exits with an
 * error.
 */
export type ToolRunner = (program: string, args: readonly string[]) => Promise<Buffer>;

export const runTool: ToolRunner = (program, args) =>
  new Promise((resolve, reject) => {
    execFile(program, args, {encoding: 'buffer', windowsHide: true}, (error, output) => {
      if (error) {
        reject(error);
      } else {
        resolve(output);
      }
    });
  });
