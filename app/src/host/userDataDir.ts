import {homedir} from 'node:os';
import {join} from 'node:path';

/** The platform's folder for the user's data of a program. */
export function userDataDir({env, platform} = process): string {
  const base =
    platform === 'win32'
      ? env['APPDATA'] || join(homedir(), 'AppData/Roaming')
      : platform === 'darwin'
        ? join(homedir(), 'Library/Application Support')
        : env['XDG_CONFIG_HOME'] || join(homedir(), '.config');
  return join(base, 'tavrin-workbench');
}
