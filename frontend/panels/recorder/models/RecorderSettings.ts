import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {ReplaySpeed} from './RecordingPlayer.ts';
import {SelectorType} from './Schema.ts';

const UIStrings = {
  /**
   * @example {2024-05-17} DATE
   * @example {10:25} TIME
   */
  defaultRecordingName: 'Recording {DATE} at {TIME}',
} as const;
const str_ = i18n.registerUIStrings('panels/recorder/models/RecorderSettings', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The user's last choices, which are the defaults for the next recording. */
export class RecorderSettings {
  readonly #selectorAttribute = create('recorder-selector-attribute', '');
  readonly #speed = create('recorder-panel-replay-speed', 'normal');
  readonly #replayExtension = create('recorder-panel-replay-extension', '');
  readonly #copyFormat = create('recorder-preferred-copy-format', 'json');
  readonly #selectorTypes = new Map(
    Object.values(SelectorType).map(type => [type, create(`recorder-${type}-selector-enabled`, true)]),
  );

  get selectorAttribute(): string {
    return this.#selectorAttribute.get();
  }

  set selectorAttribute(value: string) {
    this.#selectorAttribute.set(value);
  }

  /** The choice in the list of speeds, which may also be an extension. */
  get speed(): string {
    return this.#speed.get();
  }

  set speed(value: string) {
    this.#speed.set(value);
  }

  /** Empty for a replay without an extension. */
  get replayExtension(): string {
    return this.#replayExtension.get();
  }

  set replayExtension(value: string) {
    this.#replayExtension.set(value);
  }

  /** The id of a converter. */
  get preferredCopyFormat(): string {
    return this.#copyFormat.get();
  }

  set preferredCopyFormat(value: string) {
    this.#copyFormat.set(value);
  }

  getSelectorByType(type: SelectorType): boolean {
    return this.#selectorTypes.get(type)?.get() ?? false;
  }

  setSelectorByType(type: SelectorType, isEnabled: boolean): void {
    this.#selectorTypes.get(type)?.set(isEnabled);
  }

  /** The kinds of selector that are recorded. */
  get defaultSelectors(): SelectorType[] {
    return Object.values(SelectorType).filter(type => this.getSelectorByType(type));
  }

  get defaultTitle(): string {
    const now = new Date();
    const {locale} = RorEzuvuLocale.instance();
    return i18nString(UIStrings.defaultRecordingName, {
      DATE: now.toLocaleDateString(locale),
      TIME: now.toLocaleTimeString(locale),
    });
  }
}

/** A stored speed may also name an extension, or come from another version. */
export function toReplaySpeed(value: string | undefined): ReplaySpeed {
  return Object.values(ReplaySpeed).find(speed => speed === value) ?? ReplaySpeed.Normal;
}

function create<T>(name: string, defaultValue: T): Setting<T> {
  return Settings.instance().createSetting(name, defaultValue);
}
