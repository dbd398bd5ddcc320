import {defineConfig} from 'vite';

/** The desktop program: one Node bundle; installed packages stay outside it. */
export default defineConfig({
  build: {ssr: 'app/src/main.ts', outDir: 'app/dist', emptyOutDir: true, target: 'node20'},
});
