/*
 * Turns a player's events into bars on a live flame chart. `onEvent` sends buffering reports to
 * `#onBufferingStateChanged` and looks the rest up as statuses, of which at most one is open at a
 * time; buffering has its own open bar per medium. Times are milliseconds since the first event,
 * and `onTime` moves the chart's present on the same scale.
 */
import * as i18n from '#core/i18n/i18n.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {LiveFlameChartView} from './LiveFlameChartView.ts';
import type {RecordedEvent} from './PlayerRecord.ts';

const UIStrings = {
  playbackStatus: 'Playback Status',
  bufferingStatus: 'Buffering Status',
  play: 'Play',
  pause: 'Pause',
  ended: 'Ended',
  suspended: 'Suspended',
  destroyed: 'Destroyed',
  videoBuffering: 'Video Buffering',
  audioBuffering: 'Audio Buffering',
} as const;
const str_ = i18n.registerUIStrings('panels/media/PlaybackTimelineView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Each status begins a bar, which lasts until the next one. */
const STATUSES: Partial<Record<string, {title: string; level: number; color: string; ticks?: boolean}>> = {
  kPlay: {title: UIStrings.play, level: 0, color: '--sys-color-green', ticks: true},
  kPause: {title: UIStrings.pause, level: 0, color: '--sys-color-yellow'},
  kEnded: {title: UIStrings.ended, level: 1, color: '--sys-color-blue'},
  kSuspended: {title: UIStrings.suspended, level: 1, color: '--sys-color-purple', ticks: false},
  kWebMediaPlayerDestroyed: {title: UIStrings.destroyed, level: 1, color: '--sys-color-error', ticks: false},
};

/**
 * Levels 2 and 3 follow the two playback levels 0 and 1, as the groups added in the constructor
 * reserve them.
 */
const BUFFERINGS = [
  {member: 'audio_buffering_state', title: UIStrings.audioBuffering, level: 3, color: '--sys-color-orange'},
  {member: 'video_buffering_state', title: UIStrings.videoBuffering, level: 2, color: '--sys-color-cyan'},
];

/** When the player played, and when it waited for data. */
export class PlaybackTimelineView extends LiveFlameChartView {
  #firstEventTime?: number;
  /**
   * The number of the bar that a later status will end. It is compared with null, since 0 may be a
   * valid number.
   */
  #openStatus: number | null = null;
  readonly #openBufferings = new Map<string, number>();

  constructor() {
    super();
    this.element.setAttribute('jslog', `${VisualLogging.pane('timeline')}`);
    this.addGroup(i18nString(UIStrings.playbackStatus), 2);
    this.addGroup(i18nString(UIStrings.bufferingStatus), 2);
  }

  onEvent({event = '', timestamp, value}: RecordedEvent): void {
    // Any first event sets the zero point, also one that draws nothing. With 10 as the first, 10.5
    // becomes 500.
    this.#firstEventTime ??= timestamp;
    const startTime = 1000 * (timestamp - this.#firstEventTime);
    if (event === 'kBufferingStateChanged' && typeof value === 'object') {
      this.#onBufferingStateChanged(value, startTime);
      return;
    }
    const status = STATUSES[event];
    if (!status) {
      return;
    }
    // Statuses without `ticks` leave the clock as it is: a pause after playing still grows, one
    // after a suspension does not.
    if (status.ticks !== undefined) {
      this.canTick = status.ticks;
    }
    if (this.#openStatus !== null) {
      this.completeEvent(this.#openStatus, startTime);
      this.#openStatus = null;
    }
    const entry = {...status, title: i18nString(status.title), startTime};
    // Destruction is a moment and not a state: a marker leaves no bar open.
    if (event === 'kWebMediaPlayerDestroyed') {
      this.addMarker(entry);
    } else {
      this.#openStatus = this.startEvent(entry);
    }
  }

  /** In seconds, on the clock of the events. */
  onTime(timestamp: number): void {
    if (this.#firstEventTime !== undefined) {
      this.setCurrentTime(1000 * (timestamp - this.#firstEventTime));
    }
  }

  #onBufferingStateChanged(states: Record<string, unknown>, startTime: number): void {
    for (const {member, title, level, color} of BUFFERINGS) {
      const reported = states[member];
      // The state itself, or an object that holds it.
      const state = reported instanceof Object ? (reported as {state?: unknown}).state : reported;
      // A report may name just one medium; the other's bar then stays open.
      if (!state) {
        continue;
      }
      // Any new state ends the open bar, and one other than enough begins the next, so a repeated
      // state gives two adjoining bars.
      const open = this.#openBufferings.get(member);
      if (open !== undefined) {
        this.completeEvent(open, startTime);
        this.#openBufferings.delete(member);
      }
      if (state !== 'BUFFERING_HAVE_ENOUGH') {
        this.#openBufferings.set(member, this.startEvent({title: i18nString(title), level, color, startTime}));
      }
    }
  }
}
