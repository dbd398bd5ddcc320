import {type Target, Type} from '#core/sdk/target/Target.ts';

/**
 * The text of a file on the machine where a Node target runs, as its source maps are. A page can't read files, and
 * Node has no command for it, so the process is asked to read the file itself. Null for any other target, for a file
 * on another host, and when reading fails.
 */
export async function readFileThroughNode(target: Target | null, url: string): Promise<string | null> {
  const parsedURL = URL.parse(url);
  const isNode = [target, target?.parentTarget()].some(candidate => candidate?.type() === Type.NODE);
  if (!target || !isNode || parsedURL?.protocol !== 'file:' || parsedURL.host) {
    return null;
  }
  // Only a regular file: reading a pipe or a device would block the process.
  const read = `(fs, url) => fs.statSync(url).isFile() ? fs.readFileSync(url, 'utf8') : null`;
  const response = await target.runtimeAgent().invoke_evaluate({
    expression: `(${read})(process.getBuiltinModule?.('fs') ?? require('fs'), new URL(${JSON.stringify(parsedURL.href)}))`,
    includeCommandLineAPI: true,
    returnByValue: true,
    silent: true,
    disableBreaks: true,
  });
  const text = response.getError() || response.exceptionDetails ? null : response.result?.value;
  return typeof text === 'string' ? text : null;
}
