import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import type {ProfileHeader} from './ProfileHeader.ts';

export interface ProfileEvents {
  'add-profile-header': ProfileHeader;
  'remove-profile-header': ProfileHeader;
  'profile-complete': ProfileHeader;
  /** A recording has ended by itself, or a profile has failed. */
  'view-updated': undefined;
  /** The worker has built a heap snapshot. */
  SnapshotReceived: ProfileHeader;
}

/** A kind of profile that the panel offers, with the profiles of that kind. */
export abstract class ProfileType<Header extends ProfileHeader = ProfileHeader> extends ObjectWrapper<ProfileEvents> {
  readonly id: string;
  readonly name: string;
  #profiles: Header[] = [];
  #profileBeingRecorded: Header | null = null;
  #nextProfileUid = 1;

  constructor(id: string, name: string) {
    super();
    this.id = id;
    this.name = name;
    if (!window.opener) {
      window.addEventListener('pagehide', () => this.clearTempStorage());
    }
  }

  /** Starts or stops a recording, or takes an instant profile. Answers whether a recording runs now. */
  abstract buttonClicked(): boolean;
  abstract get buttonTooltip(): string;
  abstract get description(): string;

  get treeItemTitle(): string {
    return this.name;
  }

  /** Begins the names of saved files. */
  typeName(): string {
    return '';
  }

  /** With its dot. Null for profiles that are no files. */
  fileExtension(): string | null {
    return null;
  }

  /** Whether a profile is shown while it is still being recorded. */
  hasTemporaryView(): boolean {
    return false;
  }

  isInstantProfile(): boolean {
    return false;
  }

  isEnabled(): boolean {
    return true;
  }

  /** Whether the next press of the button stops a recording. */
  isRecording(): boolean {
    return false;
  }

  /** Options that the launcher shows under the type. */
  customContent(): Element | null {
    return null;
  }

  setCustomContentEnabled(_enabled: boolean): void {}

  nextProfileUid(): number {
    return this.#nextProfileUid;
  }

  incrementProfileUid(): number {
    return this.#nextProfileUid++;
  }

  /** Without the one that is being recorded or loaded. */
  getProfiles(): Header[] {
    return this.#profiles.filter(profile => profile !== this.#profileBeingRecorded);
  }

  getProfile(uid: number): Header | null {
    return this.#profiles.find(profile => profile.uid === uid) ?? null;
  }

  createProfileLoadedFromFile(_title: string): Header {
    throw new Error('Not implemented');
  }

  /** Answers why the file could not be loaded. Nothing is left of it then. */
  async loadFromFile(file: File): Promise<Error | null> {
    const extension = this.fileExtension();
    const title = extension && file.name.endsWith(extension) ? file.name.slice(0, -extension.length) : file.name;
    const profile = this.createProfileLoadedFromFile(title);
    profile.setFromFile();
    this.beginProfile(profile);
    try {
      await profile.loadFromFile(file);
    } catch (error) {
      // Deleting a profile while it loads is no failure.
      if (this.#profiles.includes(profile)) {
        this.removeProfile(profile);
        return error instanceof Error ? error : new Error(String(error));
      }
    }
    this.completeProfile(profile);
    return null;
  }

  addProfile(profile: Header): void {
    this.#profiles.push(profile);
    this.dispatchEventToListeners('add-profile-header', profile);
  }

  /** Lists a profile as the one being recorded. */
  protected beginProfile(profile: Header): void {
    this.#profileBeingRecorded = profile;
    this.addProfile(profile);
  }

  /**
   * Ends the recording of the profile and has the panel show it. Does nothing if it was removed or has failed
   * meanwhile.
   */
  protected completeProfile(profile: Header): void {
    if (this.#profileBeingRecorded === profile) {
      this.#profileBeingRecorded = null;
      this.dispatchEventToListeners('profile-complete', profile);
    }
  }

  /** A recording that fails is shown like one that succeeds, so that the user reads why. */
  profileFailed(profile: Header): void {
    this.completeProfile(profile);
    this.dispatchEventToListeners('view-updated');
  }

  removeProfile(profile: Header): void {
    if (this.#profiles.includes(profile)) {
      this.#profiles = this.#profiles.filter(other => other !== profile);
      this.#disposeProfile(profile);
    }
  }

  clearTempStorage(): void {
    for (const profile of this.#profiles) {
      profile.removeTempFile();
    }
  }

  profileBeingRecorded(): Header | null {
    return this.#profileBeingRecorded;
  }

  setProfileBeingRecorded(profile: Header | null): void {
    this.#profileBeingRecorded = profile;
  }

  /** Called while the removed profile still counts as being recorded. */
  protected profileBeingRecordedRemoved(): void {}

  reset(): void {
    for (const profile of this.#profiles) {
      this.removeProfile(profile);
    }
    this.#nextProfileUid = 1;
  }

  #disposeProfile(profile: Header): void {
    this.dispatchEventToListeners('remove-profile-header', profile);
    profile.dispose();
    if (this.#profileBeingRecorded === profile) {
      this.profileBeingRecordedRemoved();
      this.#profileBeingRecorded = null;
      this.dispatchEventToListeners('view-updated');
    }
  }
}
