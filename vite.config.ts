import {defineConfig} from 'vite';
import {plugins} from './scripts/plugins.ts';

/** The pages of the inspector, with their lazy parts and workers. */
export default defineConfig({
  root: 'frontend',
  base: './',
  plugins,
  worker: {format: 'es'},
  server: {host: '127.0.0.1'},
  build: {
    outDir: '../app/frontend-dist',
    emptyOutDir: true,
    target: 'es2024',
    rollupOptions: {input: ['frontend/rn_keldra.html']},
  },
});
