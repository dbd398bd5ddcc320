import {defineConfig} from 'vite';

/** The pages of the inspector, with their lazy parts and workers. */
export default defineConfig({
  root: 'frontend',
  base: './',
  worker: {format: 'es'},
  server: {host: '127.0.0.1'},
  build: {
    outDir: '../app/frontend-dist',
    emptyOutDir: true,
    target: 'es2024',
    rollupOptions: {input: ['frontend/rn_keldra.html']},
  },
});
