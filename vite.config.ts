import {defineConfig} from 'vite';
import {definitionsShorthand} from './scripts/definitionsShorthand.ts';
import {entryPages} from './scripts/entryPages.ts';
import {firstView} from './scripts/firstView.ts';
import {builtNames} from './scripts/harnessPage.ts';
import {languageModes} from './scripts/languageModes.ts';
import {plugins} from './scripts/plugins.ts';

/** The debug server beside which `npm run dev` serves the pages. */
const debugServer = `127.0.0.1:${process.env['NVRA_ROREZUVU_PORT'] || 17654}`;

/** The pages of the inspector, with their lazy parts and workers. */
export default defineConfig({
  root: 'frontend',
  base: './',
  plugins: [...plugins, entryPages(), builtNames(), definitionsShorthand(), firstView()],
  worker: {format: 'es', plugins: () => [languageModes()], rollupOptions: {checks: {bundlerTimings: false}}},
  // The pages are no files in which vite could look for packages. It reloads a page for each that it meets later.
  optimizeDeps: {entries: ['entrypoints/*/!(*.test).ts']},
  server: {
    host: '127.0.0.1',
    proxy: {
      '/state': `http://${debugServer}`,
      '/pairing.svg': `http://${debugServer}`,
      '/cdp': {target: `ws://${debugServer}`, ws: true},
    },
  },
  build: {
    outDir: '../app/frontend-dist',
    emptyOutDir: true,
    target: 'es2024',
    // The minifier doesn't know every selector of today, and sheets are a small part.
    cssMinify: false,
    // What matters is measured by `firstView`.
    chunkSizeWarningLimit: 10_000,
    rollupOptions: {checks: {bundlerTimings: false}},
  },
});
