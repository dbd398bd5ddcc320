import {fileURLToPath} from 'node:url';
import {defineConfig} from 'vite';

/** The desktop program: a Node bundle that stands for itself, so that it can be installed anywhere. */
export default defineConfig({
  ssr: {noExternal: true},
  resolve: {
    // The WebSocket package looks for this one, to read messages faster.
    alias: {bufferutil: fileURLToPath(new URL('app/src/server/webSocketMask.ts', import.meta.url))},
  },
  build: {
    ssr: 'app/src/main.ts',
    outDir: 'app/dist',
    emptyOutDir: true,
    target: 'node20',
    rollupOptions: {
      checks: {bundlerTimings: false},
      output: {
        chunkFileNames: ({moduleIds}) =>
          moduleIds.every(id => id.includes('node_modules')) ? 'packages/[name].js' : '[name].js',
      },
    },
  },
});
