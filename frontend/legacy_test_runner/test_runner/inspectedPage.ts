import type {RuntimeApi} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {Runtime} from '#core/root/Runtime.ts';
import {addResult, completeTest} from './results.ts';

/** The address of the scenario's script. */
export function testPath(): string {
  return new URL(Runtime.queryParam('test') ?? '', location.href).href;
}

/** An address beside the scenario's script; without one, that of its folder. */
export function url(path = ''): string {
  return new URL(path || '.', testPath()).href;
}

let evaluationCount = 0;

/** Gives the code the scenario's line and file, so that the page's messages name them. */
function placeCode(code: string, stack: string): string {
  const frames = stack.split('at ');
  const frame = frames.findLast(text => text.includes(testPath())) ?? frames.at(-2) ?? '';
  const [fileName, line] = (frame.trim().split('/').pop() ?? '').slice(0, -1).split(':');
  const sourceURL = `test://evaluations/${evaluationCount++}/${fileName}`;
  const emptyLines = '\n'.repeat(Math.max(0, Number(line) - 1 || 0));
  return emptyLines + code + (code.includes('sourceURL=') ? '' : `\n//# sourceURL=${sourceURL}`);
}

/** Runs code in the page that is inspected. A scenario whose code can't run is over. */
export class InspectedPage {
  readonly #agent: () => RuntimeApi;

  constructor(agent: () => RuntimeApi) {
    this.#agent = agent;
  }

  /** With `awaitPromise`, answers once the promise that the code gives has settled. */
  async evaluate(code: string, awaitPromise = false): Promise<Protocol.Runtime.EvaluateResponse | undefined> {
    const expression = placeCode(code, new Error().stack ?? '');
    const response = await this.#agent().invoke_evaluate({
      expression,
      objectGroup: 'console',
      ...(awaitPromise && {awaitPromise}),
    });
    const error = response.getError();
    if (error) {
      addResult(`Error: ${error}`);
      completeTest();
      return undefined;
    }
    return response;
  }

  /** Replaces the page's document. Relative addresses in it start at the scenario's folder. */
  async loadHTML(html: string): Promise<void> {
    const base = `<head><base href="${url()}">`;
    const document = html.includes('<head>') ? html.replace('<head>', () => base) : `${base}</head>${html}`;
    await this.evaluate(`document.open(); document.write(${JSON.stringify(document)}); document.close();`);
  }

  async addStylesheetTag(path: string): Promise<void> {
    await this.evaluate(
      `(async () => {
        const link = document.createElement('link');
        link.rel = 'stylesheet';
        link.href = ${JSON.stringify(path)};
        const loaded = new Promise(resolve => { link.onload = resolve; });
        document.head.append(link);
        await loaded;
        // Forces the page to apply it.
        window.getComputedStyle(document.body).color;
      })()`,
      true,
    );
  }

  async addIframe(path: string, {id = '', name = ''}: {id?: string; name?: string} = {}): Promise<void> {
    await this.evaluate(
      `new Promise(resolve => {
        const iframe = document.createElement('iframe');
        iframe.src = ${JSON.stringify(path)};
        iframe.id = ${JSON.stringify(id)};
        iframe.name = ${JSON.stringify(name)};
        iframe.onload = () => resolve();
        document.body.append(iframe);
      })`,
      true,
    );
  }
}
