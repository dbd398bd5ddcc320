import {readFileSync} from 'node:fs';
import {createRequire} from 'node:module';
import {minifySync} from 'vite';
import {runInPage} from './page.mjs';

const LENGTH = 5_000_000;
const ROUNDS = 4;
const FRAME = 1000 / 60;

const {resolve} = createRequire(import.meta.url);
const read = (/** @type {string} */ file) => readFileSync(resolve(file), 'utf8');

/** Real code as pages load it: without white space, with short names. */
function bundle() {
  const {code} = minifySync('bundle.js', read('codemirror5/lib/codemirror.js'));
  return `${code}\n`.repeat(Math.ceil(LENGTH / code.length)).slice(0, -1);
}

/**
 * The best times of formatting in the workers of the workbench and of a worker that only parses, and the longest time
 * for which the page could do nothing else meanwhile.
 * @param {{root: string, text: string, parser: string, rounds: number}} options
 */
async function measureInPage({root, text, parser, rounds}) {
  /** @type {typeof import('../frontend/models/formatter/ScriptFormatter.ts')} */
  const {formatScriptContent} = await import(`${root}models/formatter/ScriptFormatter.ts`);
  const parse = `onmessage = ({data}) => postMessage(acorn.parse(data, {ecmaVersion: 2022}).type);`;
  const worker = new Worker(URL.createObjectURL(new Blob([parser, parse])));
  const parseAlone = () =>
    new Promise(done => {
      worker.onmessage = done;
      worker.postMessage(text);
    });

  /** Runs without a break but for what else the page has to do. */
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

  const best = {format: Number.POSITIVE_INFINITY, parse: Number.POSITIVE_INFINITY, pause: Number.POSITIVE_INFINITY};
  for (let round = 0; round < rounds; round++) {
    let begin = performance.now();
    await parseAlone();
    best.parse = Math.min(best.parse, performance.now() - begin);

    longestPause = 0;
    begin = performance.now();
    const {formattedContent} = await formatScriptContent('text/javascript', text, '    ');
    best.format = Math.min(best.format, performance.now() - begin);
    await new Promise(done => setTimeout(done));
    best.pause = Math.min(best.pause, longestPause);
    if (formattedContent.length <= text.length) {
      throw new Error('The script was not formatted');
    }
  }
  return best;
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  const {format, parse, pause} = await runInPage(measureInPage, {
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
      name: 'the longest pause of the page meanwhile, in frames',
      ratio: pause / FRAME,
      atMost: 6,
      detail: `${Math.round(pause)} ms`,
    },
  ];
}
