import {readlinkSync, rmSync} from 'node:fs';
import {hostname} from 'node:os';
import {join} from 'node:path';

/**
 * Removes the lock that a crashed browser has left in its profile if the computer had another name then, as on another
 * network. The next browser would take it for the lock of another computer, and open no window. Call this only while no
 * browser uses the profile.
 */
export function removeStaleLock(profile: string): void {
  const lock = join(profile, 'SingletonLock');
  try {
    // The name of the computer and the number of the process.
    const [, owner] = /^(.*)-\d+$/.exec(readlinkSync(lock)) ?? [];
    if (owner !== hostname()) {
      rmSync(lock);
    }
  } catch {} // There is no lock.
}
