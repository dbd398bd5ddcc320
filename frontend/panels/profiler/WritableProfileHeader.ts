/*
 * Holds one profile that comes either from a recording, through setProtocolProfile, or from a
 * file, through loadFromFile. Both ways end in #setProfile, which stores the profile and settles
 * the promise behind profileReady. Failure and disposal settle that promise with null, so a
 * waiting saveToFile ends without output. Saving writes the JSON text kept in the temp file, not
 * the object in memory.
 */
import {Console} from '#core/common/events/Console.ts';
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {withResolvers} from '#core/platform/PromiseUtilities.ts';
import type {DebuggerModel} from '#core/sdk/debugger/DebuggerModel.ts';
import type {IdScope} from '#core/sdk/target/IdScope.ts';
import {readTextFile} from '#models/bindings/readTextFile.ts';
import {TempFile} from '#models/bindings/TempFile.ts';
import {type DataDisplayDelegate, ProfileHeader} from './ProfileHeader.ts';
import {ProfileSidebarTreeElement} from './ProfileSidebarTreeElement.ts';
import type {ProfileType} from './ProfileType.ts';

const UIStrings = {
  profileD: 'Profile {PH1}',
  loading: 'Loading…',
  loadingD: 'Loading… {PH1}',
  fileSReadErrorS: 'File {PH1} could not be read: {PH2}',
  parsing: 'Parsing…',
  loaded: 'Loaded',
  nothingWasSaved: '{PH1} was not saved: its copy could not be read.',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/WritableProfileHeader', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A profile that travels as one JSON object. */
export abstract class WritableProfileHeader<Profile> extends ProfileHeader {
  /** None for a profile from a file. */
  readonly debuggerModel: DebuggerModel | null;
  #profile: Profile | null = null;
  /**
   * Stays null until a recording hands over its profile; until then idScope() asks the target each
   * time.
   */
  #idScope: IdScope | null = null;
  /**
   * Settled once. A later resolve has no effect, so dispose() after a finished recording doesn't
   * take the profile from those who wait.
   */
  readonly #ready = withResolvers<Profile | null>();

  constructor(debuggerModel: DebuggerModel | null, type: ProfileType, title?: string) {
    super(type, title ?? i18nString(UIStrings.profileD, {PH1: type.nextProfileUid()}));
    this.debuggerModel = debuggerModel;
  }

  /** Fails unless the content of a file is such a profile. */
  protected checkProfile(_content: unknown): Profile {
    throw new Error('Not implemented.');
  }

  override createSidebarTreeElement(delegate: DataDisplayDelegate): ProfileSidebarTreeElement {
    return new ProfileSidebarTreeElement(delegate, this, 'profile-sidebar-tree-item');
  }

  /** Of the ids in the profile. Null for a profile from a file. */
  idScope(): IdScope | null {
    return this.#idScope ?? this.debuggerModel?.target().idScope() ?? null;
  }

  /** Null while it is being recorded or loaded. */
  profile(): Profile | null {
    return this.#profile;
  }

  /** Gives null when the profile has failed or was removed instead. */
  profileReady(): Promise<Profile | null> {
    return this.#ready.promise;
  }

  /** Takes what a recording has produced. */
  setProtocolProfile(profile: Profile): void {
    // Keeps the scope that the target has now, so that a later change of the target's scope
    // doesn't affect the ids of this profile.
    this.#idScope = this.idScope();
    this.tempFile = new TempFile();
    this.tempFile.write([JSON.stringify(profile)]);
    this.#setProfile(profile);
  }

  #setProfile(profile: Profile): void {
    this.#profile = profile;
    this.#ready.resolve(profile);
  }

  override fail(reason: string): void {
    this.#ready.resolve(null);
    super.fail(reason);
  }

  override dispose(): void {
    this.#ready.resolve(null);
    super.dispose();
  }

  override async saveToFile(): Promise<void> {
    // A save asked for during a recording waits here for its end.
    if (!(await this.profileReady())) {
      return;
    }
    const text = await this.tempFile?.read();
    // Checked before any output is opened, so a lost copy leaves no empty file behind.
    if (!text) {
      Console.instance().error(i18nString(UIStrings.nothingWasSaved, {PH1: this.title}));
      return;
    }
    // Without an output, the write and the close are skipped.
    const output = await this.openOutput();
    await output?.write(text);
    await output?.close();
  }

  override async loadFromFile(file: File): Promise<void> {
    this.updateStatus(i18nString(UIStrings.loading), true);
    // Only a read error gets the file's name; one from JSON.parse or checkProfile reaches the
    // caller as it is.
    const text = await readTextFile(file, length => {
      this.updateStatus(i18nString(UIStrings.loadingD, {PH1: bytesToString(length)}));
    }).catch(error => {
      throw new Error(i18nString(UIStrings.fileSReadErrorS, {PH1: file.name, PH2: error.message}));
    });
    this.updateStatus(i18nString(UIStrings.parsing), true);
    // The check comes first, so that content it rejects is neither stored nor given to those who
    // wait.
    this.#setProfile(this.checkProfile(JSON.parse(text)));
    this.updateStatus(i18nString(UIStrings.loaded), false);
  }
}
