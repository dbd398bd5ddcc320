import type {Plugin, Rollup} from 'vite';

/** In bytes, before compression. Only `rn_keldra` has a limit, because the desktop program reloads it for every app. */
const MOST_CODE: Partial<Record<string, number>> = {rn_keldra: 1_700_000};

/** Lazy modules that the start of a page loads too: the connection, the first tab and the drawer. */
const LAZY_PARTS = [
  'entrypoints/inspector_main/inspector_main.ts',
  'entrypoints/inspector_main/NodeIndicator.ts',
  'entrypoints/inspector_main/OutermostTargetSelector.ts',
  'panels/rn_welcome/NVRAWelcome.ts',
  'panels/console/ConsolePanel.ts',
  'panels/network/NetworkPanel.ts',
];

type Chunk = Rollup.OutputChunk;

function sizeOfFirstView(entry: Chunk, bundle: Rollup.OutputBundle): number {
  const chunks = (names: string[]) => names.map(name => bundle[name]).filter(output => output?.type === 'chunk');
  const isLazyPart = ({moduleIds}: Chunk) => LAZY_PARTS.some(part => moduleIds.some(id => id.endsWith(part)));
  // The bundler may put a lazy part into a shared chunk, and load a chunk that only passes it on.
  const leadsToLazyPart = (chunk: Chunk) =>
    isLazyPart(chunk) || (chunk.moduleIds.length === 0 && chunks(chunk.imports).some(isLazyPart));
  const loaded = new Set([entry]);
  let size = 0;
  for (const {code, imports, dynamicImports} of loaded) {
    size += Buffer.byteLength(code);
    for (const chunk of [...chunks(imports), ...chunks(dynamicImports).filter(leadsToLazyPart)]) {
      loaded.add(chunk);
    }
  }
  return size;
}

/** Prints how much code each page's first view loads, and fails the build if it is too much. */
export function firstViewSize(): Plugin {
  return {
    name: 'first-view-size',
    apply: 'build',
    writeBundle(_options, bundle) {
      const sizes = Object.values(bundle)
        .filter((output): output is Chunk => output.type === 'chunk' && output.isEntry)
        .map(entry => ({page: entry.name, size: sizeOfFirstView(entry, bundle)}));
      const figures = sizes.map(({page, size}) => `${page} ${Math.round(size / 1000)}`);
      console.log(`Code of the first view, in kB: ${figures.sort().join(', ')}`);
      for (const {page, size} of sizes) {
        if (size > (MOST_CODE[page] ?? Infinity)) {
          this.error(`The first view of ${page} loads ${size} bytes of code, more than ${MOST_CODE[page]}`);
        }
      }
    },
  };
}
