/*
 * Draws a replay button with a menu of speeds and extensions. The owner passes the settings object
 * and the list of extensions through `data`. A choice in the menu is written straight into that
 * settings object, and the next render reads it back from there as the shown value. Only a click
 * on the button asks for a replay: it sends a startreplay event with either a speed or an
 * extension.
 */
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {RecorderExtensionEndpoint} from '#models/extensions/RecorderExtensionEndpoint.ts';
import {html, type PropertyDeclarations, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {type RecorderSettings, toReplaySpeed} from '../models/RecorderSettings.ts';
import {ReplaySpeed} from '../models/RecordingPlayer.ts';
import {RecorderElement} from './RecorderElement.ts';
import type {SelectButtonClickEvent, SelectButtonGroup, SelectMenuSelectedEvent} from './SelectButton.ts';
import './SelectButton.ts';

const UIStrings = {
  Replay: 'Replay',
  speedGroup: 'Speed',
  extensionGroup: 'Extensions',
  normal: 'Normal speed',
  slow: 'Slow',
  verySlow: 'Very slow',
  extremelySlow: 'Extremely slow',
} as const;
const str_ = i18n.registerUIStrings('panels/recorder/components/ReplaySection', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Prefix of extensions' values in the list and in the settings. */
const EXTENSION_PREFIX = 'extension';

/**
 * The entries in the order of the menu. Labels are looked up when the menu is drawn, not here.
 */
const SPEEDS: Array<[speed: ReplaySpeed, label: string]> = [
  ['normal', UIStrings.normal],
  ['slow', UIStrings.slow],
  ['very_slow', UIStrings.verySlow],
  ['extremely_slow', UIStrings.extremelySlow],
];

/**
 * Bubbles and is composed, so it also gets out of the shadow roots around the section. When the
 * user chose an extension, `speed` is 'normal'.
 */
export class StartReplayEvent extends Event {
  static readonly eventName = 'startreplay';
  readonly speed: ReplaySpeed;
  readonly extension?: RecorderExtensionEndpoint;

  constructor(speed: ReplaySpeed, extension?: RecorderExtensionEndpoint) {
    super(StartReplayEvent.eventName, {bubbles: true, composed: true});
    this.speed = speed;
    this.extension = extension;
  }
}

export interface ReplaySectionData {
  /**
   * Without settings a choice in the menu is not stored, and the speed is whatever toReplaySpeed
   * gives for undefined.
   */
  settings?: RecorderSettings;
  replayExtensions: readonly RecorderExtensionEndpoint[];
}

/** Replays at the speed, or with the extension, that the user last chose. */
export class ReplaySection extends RecorderElement {
  static override readonly properties: PropertyDeclarations = {disabled: {type: Boolean}};

  /**
   * Only declared, because a real class field would hide the accessor that Lit makes for the
   * property. The constructor sets the default instead.
   */
  declare disabled: boolean;
  #settings?: RecorderSettings;
  #extensions: readonly RecorderExtensionEndpoint[] = [];

  constructor() {
    super();
    this.disabled = false;
  }

  /**
   * Keeps the caller's own settings object, so later choices change it in place. Private fields
   * are not reactive, hence the explicit request for an update.
   */
  set data({settings, replayExtensions}: ReplaySectionData) {
    this.#settings = settings;
    this.#extensions = replayExtensions;
    this.requestUpdate();
  }

  /**
   * Stores the choice without replaying. `replayExtension` has to be cleared because render
   * prefers it to `speed`: with 'extension0' left there, a new choice of 'slow' would not show.
   */
  #onSelect(event: SelectMenuSelectedEvent): void {
    event.stopPropagation();
    const {value} = event;
    if (this.#settings && value) {
      this.#settings.speed = value;
      this.#settings.replayExtension = '';
    }
    // Position in ReplaySpeed plus one; a value not found there gives -1 + 1 = 0.
    userMetrics.recordingReplaySpeed(Object.values(ReplaySpeed).indexOf(value as ReplaySpeed) + 1);
    this.requestUpdate();
  }

  #onClick(event: SelectButtonClickEvent): void {
    event.stopPropagation();
    const {value} = event;
    // For 'extension1', cutting off the prefix leaves '1', the index in `#extensions`. Other
    // values, also an empty one, replay at the speed in the settings.
    if (value.startsWith(EXTENSION_PREFIX)) {
      if (this.#settings) {
        this.#settings.replayExtension = value;
      }
      const extension = this.#extensions[Number(value.slice(EXTENSION_PREFIX.length))];
      this.dispatchEvent(new StartReplayEvent('normal', extension));
    } else {
      this.dispatchEvent(new StartReplayEvent(toReplaySpeed(this.#settings?.speed)));
    }
    this.requestUpdate();
  }

  protected override render(): TemplateResult {
    const groups: SelectButtonGroup[] = [
      {
        name: i18nString(UIStrings.speedGroup),
        items: SPEEDS.map(([value, label]) => ({value, label: () => i18nString(label)})),
      },
    ];
    // Without extensions the menu has no heading for them.
    if (this.#extensions.length) {
      groups.push({
        name: i18nString(UIStrings.extensionGroup),
        items: this.#extensions.map((extension, index) => ({
          value: EXTENSION_PREFIX + index,
          label: () => extension.getName(),
          buttonLabel: () => extension.getName(),
          buttonIconName: 'play',
        })),
      });
    }
    return html`<rorezuvu-select-button .variant=${'primary'} .disabled=${this.disabled}
      .action=${'vavezo-recorder.replay-recording'}
      .value=${this.#settings?.replayExtension || this.#settings?.speed || ''}
      .buttonLabel=${i18nString(UIStrings.Replay)} .groups=${groups}
      jslog=${VisualLogging.action('vavezo-recorder.replay-recording').track({click: true})}
      @selectmenuselected=${this.#onSelect} @selectbuttonclick=${this.#onClick}></rorezuvu-select-button>`;
  }
}

customElements.define('rorezuvu-replay-section', ReplaySection);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-replay-section': ReplaySection;
  }
}
