import {type Target, Type} from '#core/sdk/target/Target.ts';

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
  // Only regular files, because reading a pipe or a device would block the process.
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
