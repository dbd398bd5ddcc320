import {execFile} from 'node:child_process';

/** Starts a program of the system with these very arguments and answers what it writes; fails when it cannot start or fails. */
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
