// Runs every measurement of this folder in turn, or those whose file names begin with one of the arguments.
import {readdirSync} from 'node:fs';

/**
 * What a `*.bench.mjs` exports by default: it measures, and answers its figures.
 * @typedef {() => Promise<Figure[]>} Measurement
 */

/**
 * A measured speed or size as a ratio to the best possible value, with its bound.
 * @typedef {{name: string, ratio: number, atLeast?: number, atMost?: number, detail?: string}} Figure
 */

const wanted = process.argv.slice(2);
const files = readdirSync(import.meta.dirname)
  .filter(file => file.endsWith('.bench.mjs') && (!wanted.length || wanted.some(name => file.startsWith(name))))
  .sort();
let missed = 0;
for (const file of files) {
  /** @type {{default: Measurement}} */
  const {default: measure} = await import(`./${file}`);
  for (const {name, ratio, atLeast = 0, atMost = Number.POSITIVE_INFINITY, detail} of await measure()) {
    const kept = ratio >= atLeast && ratio <= atMost;
    const bound = atLeast ? `at least ${atLeast}` : `at most ${atMost}`;
    console.log(
      `${kept ? ' ' : '✗'} ${ratio.toFixed(2).padStart(6)}  (${bound})  ${name}${detail ? `: ${detail}` : ''}`,
    );
    missed += kept ? 0 : 1;
  }
}
if (missed) {
  console.error(`${missed} ${missed === 1 ? 'figure misses its' : 'figures miss their'} bound.`);
}
process.exit(missed ? 1 : 0);
