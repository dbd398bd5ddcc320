/*
 * Builds HTML pages into app/dist/pages. Run it after vite.program.config.ts, which empties
 * app/dist and would delete them.
 */
import {join} from 'node:path';
import {defineConfig} from 'vite';

/**
 * Relative to app/src; each page keeps its folder in the output.
 */
const pages = ['host/window/window.html', 'environment/page/environment.html', 'shell/welcome/welcome.html'];

/** The desktop program's own pages, beside its bundle. */
export default defineConfig({
  root: 'app/src',
  base: './',
  publicDir: false,
  build: {
    outDir: '../dist/pages',
    emptyOutDir: true,
    target: 'es2024',
    cssMinify: false,
    modulePreload: {polyfill: false},
    rollupOptions: {
      checks: {bundlerTimings: false},
      input: pages.map(page => join(import.meta.dirname, 'app/src', page)),
    },
  },
});
