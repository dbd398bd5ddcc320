/*
 * Builds the harness page and the listed frontend modules as separate entries that keep their
 * exports. The output lies inside the folder that vite.config.ts empties, so this build must come
 * after that one, or it is deleted.
 */
import {join} from 'node:path';
import {defineConfig} from 'vite';
import {definitionsShorthand} from './scripts/definitionsShorthand.ts';
import {besideOtherPages, frontendModules} from './scripts/harnessPage.ts';
import {languageModes} from './scripts/languageModes.ts';
import {plugins} from './scripts/plugins.ts';

/**
 * Inputs are joined to this folder, and preserveModulesRoot takes it off the output names:
 * frontend/a/b.ts becomes a/b.js.
 */
const frontend = join(import.meta.dirname, 'frontend');

/** The page of the web-test harness. Every module stays a file of its own, so that test scripts can import it. */
export default defineConfig({
  root: 'frontend',
  base: './',
  plugins: [...plugins, definitionsShorthand(), besideOtherPages()],
  worker: {format: 'es', plugins: () => [languageModes()], rollupOptions: {checks: {bundlerTimings: false}}},
  build: {
    outDir: '../app/frontend-dist/harness',
    emptyOutDir: true,
    target: 'es2024',
    minify: false,
    rollupOptions: {
      checks: {bundlerTimings: false},
      preserveEntrySignatures: 'strict',
      input: ['integration_test_runner.html', ...frontendModules()].map(file => join(frontend, file)),
      output: {preserveModules: true, preserveModulesRoot: frontend, entryFileNames: '[name].js'},
    },
  },
});
