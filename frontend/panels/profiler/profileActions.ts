import type {ProfileHeader} from './ProfileHeader.ts';

/** Runs one of the actions that concern a single profile. False for any other action. */
export function handleProfileAction(profile: ProfileHeader, actionId: string): boolean {
  if (actionId === 'profiler.delete-profile') {
    profile.profileType().removeProfile(profile);
    return true;
  }
  if (actionId === 'profiler.save-to-file' && profile.canSaveToFile()) {
    void profile.saveToFile();
    return true;
  }
  return false;
}
