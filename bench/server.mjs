// The debug server alone, built as the program is.
import {build} from 'vite';

const outDir = `.cache/bench-server`;
await build({
  configFile: false,
  logLevel: 'warn',
  build: {ssr: 'app/src/server/RorEzuvuServer.ts', outDir, emptyOutDir: true, target: 'node20'},
});
const {RorEzuvuServer} = await import(new URL(`../${outDir}/RorEzuvuServer.js`, import.meta.url).href);
const server = new RorEzuvuServer({port: 0});
await server.start();
process.send?.(server.port);
process.on('message', () => process.send?.(process.memoryUsage.rss()));
