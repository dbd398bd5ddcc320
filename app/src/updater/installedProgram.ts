import {existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync} from 'node:fs';
import {join} from 'node:path';
import {compareVersions, parseVersion} from '../server/compatibility.ts';

/**
 * Updates lie among the user's data, each in a folder with its version's name. The program that was installed first is never
 * touched: it starts the newest of them, or itself when there is none.
 */
export const updatesDir = (userDataDir: string): string => join(userDataDir, 'program');

export function isNewer(version: string, than: string): boolean {
  const [a, b] = [parseVersion(version), parseVersion(than)];
  return a !== undefined && b !== undefined && compareVersions(a, b) > 0;
}

/** The start file of the installed update; null when it is not newer than this program, or not whole. */
export function installedProgram(userDataDir: string, ownVersion: string): string | null {
  try {
    const version = readFileSync(join(updatesDir(userDataDir), 'current'), 'utf8');
    const file = join(updatesDir(userDataDir), version, 'dist/main.js');
    return isNewer(version, ownVersion) && existsSync(file) ? file : null;
  } catch {
    return null;
  }
}

/** From the next start on, this version runs. Older ones go, but for the one that is running now. */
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
