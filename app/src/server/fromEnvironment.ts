import {join} from 'node:path';
import {settings} from '../settings.ts';
import {RorEzuvuServer} from './RorEzuvuServer.ts';

/** The program's server, as its environment variables want it; it serves the inspector that was built beside the program. */
export function serverFromEnvironment({env} = process): RorEzuvuServer {
  return new RorEzuvuServer({
    host: env['NVRA_ROREZUVU_HOST'] || settings.host,
    port: Number(env['NVRA_ROREZUVU_PORT'] || settings.port),
    frontendDir: join(import.meta.dirname, '../frontend-dist'),
  });
}
