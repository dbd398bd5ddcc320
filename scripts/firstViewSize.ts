import type {Plugin, Rollup} from 'vite';

/** In bytes, before compression. */
const MOST_CODE = 1_500_000;

/** What the start loads besides the entry: the connection, and what the first tab and the drawer show. */
const LAZY_PARTS = [
  'entrypoints/inspector_main/inspector_main.ts',
  'entrypoints/inspector_main/NodeIndicator.ts',
  'panels/rn_welcome/NVRAWelcome.ts',
  'panels/console/ConsolePanel.ts',
  'panels/network/NetworkPanel.ts',
];

/** Tells how much code a page's first view loads, and refuses a build in which it is too much. */
export function firstViewSize(): Plugin {
  return {
    name: 'first-view-size',
    apply: 'build',
    writeBundle(_options, bundle) {
      const isOfFirstView = ({isEntry, moduleIds}: Rollup.OutputChunk) =>
        isEntry || LAZY_PARTS.some(part => moduleIds.some(id => id.endsWith(part)));
      const loaded = new Set(Object.values(bundle).filter(output => output.type === 'chunk' && isOfFirstView(output)));
      let size = 0;
      for (const output of loaded) {
        if (output.type === 'chunk') {
          size += Buffer.byteLength(output.code);
          for (const name of output.imports) {
            loaded.add(bundle[name]);
          }
        }
      }
      console.log(`The first view loads ${Math.round(size / 1000)} kB of code`);
      if (size > MOST_CODE) {
        this.error(`The first view loads ${size} bytes of code, more than ${MOST_CODE}`);
      }
    },
  };
}
