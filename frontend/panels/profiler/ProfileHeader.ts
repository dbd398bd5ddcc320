import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {toISO8601Compact} from '#core/platform/DateUtilities.ts';
import type {HeapProfilerModel} from '#core/sdk/profiling/HeapProfilerModel.ts';
import {FileOutputStream} from '#models/bindings/FileUtils.ts';
import type {TempFile} from '#models/bindings/TempFile.ts';
import type {SearchableView} from '#ui/legacy/views/SearchableView.ts';
import type {SimpleView} from '#ui/legacy/views/View.ts';
import type {ProfileSidebarTreeElement} from './ProfileSidebarTreeElement.ts';
import type {ProfileType} from './ProfileType.ts';

const UIStrings = {
  failed: 'Failed',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/ProfileHeader', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface StatusUpdate {
  /** Null leaves the subtitle as it is. */
  subtitle: string | null;
  /** Whether the row shows a spinner. Absent leaves it as it is. */
  wait?: boolean;
}

export interface ProfileHeaderEvents {
  UpdateStatus: StatusUpdate;
  ProfileTitleChanged: ProfileHeader;
}

/** The panel calls `disposeView` when the profile is removed. */
export interface ProfileWidget extends SimpleView {
  searchableView?(): SearchableView;
}

/** How sidebar items, views and rows reach whoever shows them. */
export interface DataDisplayDelegate {
  showProfile(profile: ProfileHeader | null): ProfileWidget | null;
  /** The model tells whose id it is. By default it is one of the snapshot in whose view this is called. */
  showObject(snapshotObjectId: string, perspectiveName: string, model?: HeapProfilerModel | null): void;
  linkifyObject(nodeIndex: number): Promise<HTMLElement | null>;
}

/** One recorded or loaded profile. */
export abstract class ProfileHeader extends ObjectWrapper<ProfileHeaderEvents> {
  title: string;
  /** Unique within the type until that is reset. */
  readonly uid: number;
  /** Why there is nothing to show, if the profile could not be made. */
  failure: string | null = null;
  /** The text that saving writes. */
  protected tempFile: TempFile | null = null;
  readonly #profileType: ProfileType;
  #fromFile = false;
  #fileName: string | null = null;

  constructor(profileType: ProfileType, title: string) {
    super();
    this.#profileType = profileType;
    this.title = title;
    this.uid = profileType.incrementProfileUid();
  }

  abstract createSidebarTreeElement(delegate: DataDisplayDelegate): ProfileSidebarTreeElement;
  abstract createView(delegate: DataDisplayDelegate): ProfileWidget;
  abstract saveToFile(): Promise<void>;
  /** Fails when the file can't be read or holds no such profile. */
  abstract loadFromFile(file: File): Promise<void>;

  setTitle(title: string): void {
    this.title = title;
    this.dispatchEventToListeners('ProfileTitleChanged', this);
  }

  profileType(): ProfileType {
    return this.#profileType;
  }

  updateStatus(subtitle: string | null, wait?: boolean): void {
    this.dispatchEventToListeners('UpdateStatus', {subtitle, wait});
  }

  /** The profile stays in the list, marked as failed, and its type is ready for another try. */
  fail(reason: string): void {
    this.failure ??= reason;
    this.updateStatus(i18nString(UIStrings.failed), false);
    this.#profileType.profileFailed(this);
  }

  removeTempFile(): void {
    this.tempFile?.remove();
    this.tempFile = null;
  }

  dispose(): void {
    this.removeTempFile();
  }

  canSaveToFile(): boolean {
    return !this.#fromFile && (this.failure === null || this.tempFile !== null);
  }

  fromFile(): boolean {
    return this.#fromFile;
  }

  setFromFile(): void {
    this.#fromFile = true;
  }

  /** Lets the user choose a place; null when they decline. Every save proposes the name of the first. */
  protected async openOutput(): Promise<FileOutputStream | null> {
    const type = this.#profileType;
    this.#fileName ??= `${type.typeName()}-${toISO8601Compact(new Date())}${type.fileExtension()}`;
    const output = new FileOutputStream();
    return (await output.open(this.#fileName)) ? output : null;
  }
}
