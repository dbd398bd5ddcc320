import {settings} from '../settings.ts';
import {RorEzuvuServer} from './RorEzuvuServer.ts';

/** Creates the server with the settings from the environment variables. */
export function serverFromEnvironment(frontendDir: string): RorEzuvuServer {
  return new RorEzuvuServer({
    host: process.env['NVRA_ROREZUVU_HOST'] || settings.host,
    port: Number(process.env['NVRA_ROREZUVU_PORT'] || settings.port),
    frontendDir,
  });
}
