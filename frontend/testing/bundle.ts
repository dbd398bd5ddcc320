// For tests in Node: authored programs, bundled by the project's own bundler.
import {mkdir, mkdtemp, realpath, rm, writeFile} from 'node:fs/promises';
import {tmpdir} from 'node:os';
import {dirname, join} from 'node:path';
import {build, type Rolldown} from 'vite';

/**
 * Gives a minified `bundle.js` and its `bundle.js.map`, of the program whose entry is the first file. The map names the
 * sources `src/…`, and lists those in `node_modules` as third-party code.
 */
export async function bundle(sources: Record<string, string>): Promise<{'bundle.js': string; 'bundle.js.map': string}> {
  const root = await realpath(await mkdtemp(join(tmpdir(), 'bundled-')));
  try {
    for (const [name, text] of Object.entries(sources)) {
      await mkdir(dirname(join(root, 'src', name)), {recursive: true});
      await writeFile(join(root, 'src', name), text);
    }
    const {output} = (await build({
      root,
      configFile: false,
      logLevel: 'silent',
      build: {
        write: false,
        outDir: '.',
        sourcemap: true,
        modulePreload: false,
        rolldownOptions: {
          input: join(root, 'src', Object.keys(sources)[0]),
          output: {format: 'iife', entryFileNames: 'bundle.js'},
        },
      },
    })) as Rolldown.RolldownOutput;
    const map = output.find(({fileName}) => fileName.endsWith('.map')) as Rolldown.OutputAsset;
    return {'bundle.js': output[0].code, 'bundle.js.map': String(map.source)};
  } finally {
    await rm(root, {recursive: true});
  }
}

/** A small shop with a library. Its lines are counted in tests. */
export const shopSources = {
  'shop.ts': `import {each} from './library.ts';

interface Item {
  name: string;
  net: number;
}

export function priceOf(item: Item, factor: number): number {
  const gross = item.net * factor;
  if (gross < 0) {
    throw new RangeError('no price for ' + item.name);
  }
  return gross + Math.sign(gross);
}

function checkOut(items: Item[]): number {
  let total = 0;
  each(items, item => {
    total += priceOf(item, items.length);
  });
  return total;
}

Object.assign(globalThis, {checkOut, priceOf});
checkOut([{name: 'tea', net: 2}, {name: 'pot', net: 30}]);
setInterval(() => {}, 1000);
`,
  'library.ts': `export function each<T>(list: T[], visit: (entry: T) => void): void {
  for (const entry of list) {
    visit(entry);
  }
}
`,
};
