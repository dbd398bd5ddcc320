import {readFileSync} from 'node:fs';
import {createRequire} from 'node:module';
import {minifySync} from 'vite';
import {runInPage} from './page.mjs';

const LENGTH = 5_000_000;
const ROUNDS = 5;

const {resolve} = createRequire(import.meta.url);
const read = (/** @type {string} */ file) => readFileSync(resolve(file), 'utf8');

/** Real code as pages load it: without white space, with short names. */
function bundle() {
  const {code} = minifySync('bundle.js', read('codemirror5/lib/codemirror.js'));
  return `${code}\n`.repeat(Math.ceil(LENGTH / code.length)).slice(0, -1);
}

/**
 * The best times of formatting in the workers of the workbench and of a worker that only parses; and the longest times
 * for which the page could do nothing else, while it formatted and while it merely received as long a text.
 * @param {{root: string, text: string, parser: string, rounds: number}} options
 */
async function measureInPage({root, text, parser, rounds}) {
  /** @type {typeof import('../frontend/models/formatter/ScriptFormatter.ts')} */
  const {formatScriptContent} = await import(`${root}models/formatter/ScriptFormatter.ts`);
  const answer = `onmessage = ({data}) =>
    postMessage(data.received ?? acorn.parse(data, {ecmaVersion: 2022}).type);`;
  const worker = new Worker(URL.createObjectURL(new Blob([parser, answer])));
  const ask = (/** @type {string | {received: string}} */ question) =>
    new Promise(resolve => {
      worker.onmessage = ({data}) => resolve(data);
      worker.postMessage(question);
    });

  /** Beats as long as the page has nothing else to do. */
  const pulse = new MessageChannel();
  let longestPause = 0;
  let last = 0;
  pulse.port1.onmessage = () => {
    longestPause = Math.max(longestPause, performance.now() - last);
    last = performance.now();
    pulse.port2.postMessage(null);
  };
  last = performance.now();
  pulse.port2.postMessage(null);

  const best = {parse: Infinity, format: Infinity, pauseOfFormat: Infinity, pauseOfReceipt: Infinity};
  const measure = async (/** @type {() => Promise<unknown>} */ work) => {
    await new Promise(resolve => setTimeout(resolve, 50));
    longestPause = 0;
    const begin = performance.now();
    await work();
    const time = performance.now() - begin;
    await new Promise(resolve => setTimeout(resolve));
    return {time, pause: longestPause};
  };
  for (let round = 0; round < rounds; round++) {
    const parse = await measure(() => ask(text));
    let received = '';
    const format = await measure(async () => {
      received = (await formatScriptContent('text/javascript', text, '    ')).formattedContent;
    });
    if (received.length <= text.length) {
      throw new Error('The script was not formatted');
    }
    const receipt = await measure(() => ask({received}));
    best.parse = Math.min(best.parse, parse.time);
    best.format = Math.min(best.format, format.time);
    best.pauseOfFormat = Math.min(best.pauseOfFormat, format.pause);
    best.pauseOfReceipt = Math.min(best.pauseOfReceipt, receipt.pause);
  }
  return best;
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  const {parse, format, pauseOfFormat, pauseOfReceipt} = await runInPage(measureInPage, {
    text: bundle(),
    parser: read('acorn'),
    rounds: ROUNDS,
  });
  return [
    {
      name: `formatting a script of ${LENGTH / 1e6} MB to parsing it`,
      ratio: format / parse,
      atMost: 4,
      detail: `${Math.round(format)} ms against ${Math.round(parse)} ms`,
    },
    {
      name: 'the longest pause of the page meanwhile to that of receiving a text',
      ratio: pauseOfFormat / pauseOfReceipt,
      atMost: 3,
      detail: `${Math.round(pauseOfFormat)} ms against ${Math.round(pauseOfReceipt)} ms`,
    },
  ];
}
