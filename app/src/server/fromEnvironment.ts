import {settings} from '../settings.ts';
import {RorEzuvuServer} from './RorEzuvuServer.ts';

/** Creates the server with the settings from the environment variables. The program ends if the port is no valid number. */
export function serverFromEnvironment(frontendDir: string): RorEzuvuServer {
  const port = Number(process.env['NVRA_ROREZUVU_PORT'] || settings.port);
  if (!Number.isInteger(port) || port < 0 || port > 65535) {
    console.error(`NVRA_ROREZUVU_PORT must be a number up to 65535, not "${process.env['NVRA_ROREZUVU_PORT']}"`);
    process.exit(1);
  }
  return new RorEzuvuServer({
    host: process.env['NVRA_ROREZUVU_HOST'] || settings.host,
    port,
    frontendDir,
  });
}
