// The debug server alone, built like the program. It reports its port, and its memory use on request.
import {spawnSync} from 'node:child_process';
import {rmSync} from 'node:fs';

const outDir = `.cache/server-${process.pid}`;
const vite = ['node_modules/vite/bin/vite.js', 'build', '--config', 'vite.program.config.ts', '--logLevel', 'warn'];
spawnSync(process.execPath, [...vite, '--ssr', 'app/src/server/RorEzuvuServer.ts', '--outDir', outDir], {
  stdio: 'inherit',
});
const {RorEzuvuServer} = await import(new URL(`../${outDir}/RorEzuvuServer.js`, import.meta.url).href);
rmSync(outDir, {recursive: true});
const server = new RorEzuvuServer({port: 0});
await server.start();
process.send?.(server.port);
process.on('message', () => process.send?.(process.memoryUsage.rss()));
process.on('disconnect', () => process.exit());
