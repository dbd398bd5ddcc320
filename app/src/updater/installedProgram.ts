import {existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync} from 'node:fs';
import {join} from 'node:path';
import {compareVersions, parseVersion} from '../server/compatibility.ts';

/**
 * Each update has its own folder, named after its version, in the user's data. The originally installed program is
 * never changed. At start it runs the newest update, or itself if there is none.
 */
export const updatesDir = (userDataDir: string): string => join(userDataDir, 'program');

export function isNewer(version: string, than: string): boolean {
  const [a, b] = [parseVersion(version), parseVersion(than)];
  return a !== undefined && b !== undefined && compareVersions(a, b) > 0;
}

/** The start file of the installed update; null if the update is incomplete or not newer than this program. */
export function installedProgram(userDataDir: string, ownVersion: string): string | null {
  try {
    const version = readFileSync(join(updatesDir(userDataDir), 'current'), 'utf8');
    const file = join(updatesDir(userDataDir), version, 'dist/main.js');
    return isNewer(version, ownVersion) && existsSync(file) ? file : null;
  } catch {
    return null;
  }
}

/** Makes this version run from the next start on. Older versions are removed, except the running one. */
export function installProgram(userDataDir: string, version: string, running: string): void {
  const folder = updatesDir(userDataDir);
  writeFileSync(join(folder, 'current.tmp'), version);
  renameSync(join(folder, 'current.tmp'), join(folder, 'current'));
  for (const name of readdirSync(folder)) {
    if (isNewer(version, name) && name !== running) {
      rmSync(join(folder, name), {recursive: true});
    }
  }
}
