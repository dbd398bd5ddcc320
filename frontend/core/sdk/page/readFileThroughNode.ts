import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';

/**
 * Runs in the process and may interrupt its program anywhere, even within a function of Node. The results of `stat` and
 * `new URL` are in memory that all their calls share, so either would change what the program gets. Exceptions are
 * caught, because the program may have its own code to describe them.
 *
 * Only regular files are read, because a pipe or a device would block the process. Far behind its end, a regular file is
 * empty. Reading there fails for pipes, and for files in the archives of package managers. These have their own `stat`.
 */
const READ = `(fs, path) => {
  try {
    const file = fs.openSync(path, fs.constants.O_NONBLOCK);
    let isFile;
    try {
      isFile = fs.readSync(file, new Uint8Array(1), 0, 1, 2 ** 40) === 0;
    } catch {
      isFile = fs.statSync(path).isFile();
    } finally {
      fs.closeSync(file);
    }
    return isFile ? fs.readFileSync(path, 'utf8') : null;
  } catch {
    return null;
  }
}`;

/**
 * Reads a text file, such as a source map, on the machine where a Node target runs. Node has no protocol command for
 * this, so the process itself is asked to read the file. Null for other targets, for files on another host, and if
 * reading fails.
 */
export async function readFileThroughNode(target: Target | null, url: string): Promise<string | null> {
  const parsedURL = URL.parse(url);
  const isNode = [target, target?.parentTarget()].some(candidate => candidate?.type() === Type.NODE);
  if (!target || !isNode || parsedURL?.protocol !== 'file:' || parsedURL.host) {
    return null;
  }
  const path = ParsedURL.encodedPathToRawPathString(parsedURL.pathname);
  // On Windows, a path without a drive letter may lead to another host.
  const windowsPath = /^\/[a-z]:/i.test(path) ? path.slice(1) : '';
  const pathThere = `process.platform === 'win32' ? ${JSON.stringify(windowsPath)} : ${JSON.stringify(path)}`;
  const response = await target.runtimeAgent().invoke_evaluate({
    expression: `(${READ})(process.getBuiltinModule?.('fs') ?? require('fs'), ${pathThere})`,
    includeCommandLineAPI: true,
    returnByValue: true,
    silent: true,
    disableBreaks: true,
  });
  const text = response.getError() || response.exceptionDetails ? null : response.result?.value;
  return typeof text === 'string' ? text : null;
}
