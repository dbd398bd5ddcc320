import {settings} from '../settings.ts';
import {RorEzuvuServer} from './RorEzuvuServer.ts';

/** The program's server, as its environment variables want it. */
export function serverFromEnvironment(frontendDir: string): RorEzuvuServer {
  return new RorEzuvuServer({
    host: process.env['NVRA_ROREZUVU_HOST'] || settings.host,
    port: Number(process.env['NVRA_ROREZUVU_PORT'] || settings.port),
    frontendDir,
  });
}
