/*
 * Builds two views of an audio context as document fragments: a block with its fixed properties,
 * and one line with its current rendering figures. Both do all their work in the constructor from
 * the data passed in and don't follow later changes, so new data needs a new builder.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';

const UIStrings = {
  state: 'State',
  sampleRate: 'Sample Rate',
  callbackBufferSize: 'Callback Buffer Size',
  maxOutputChannels: 'Max Output Channels',
  currentTime: 'Current Time',
  callbackInterval: 'Callback Interval',
  renderCapacity: 'Render Capacity',
} as const;
const str_ = i18n.registerUIStrings('panels/web_audio/ContextDetailBuilder', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const SEPARATOR = '❘';

/** The properties of an audio context, as a block. */
export class ContextDetailBuilder {
  readonly #fragment = document.createDocumentFragment();

  constructor(context: Protocol.WebAudio.BaseAudioContext) {
    // Every other type is titled as an offline context.
    const isRealtime = context.contextType === 'realtime';
    const container = this.#fragment.createChild('div', 'context-detail-container');
    const header = container.createChild('div');
    header.createChild('div', 'context-detail-title').textContent = isRealtime ? 'AudioContext' : 'OfflineAudioContext';
    header.createChild('div', 'context-detail-subtitle').textContent = context.contextId;

    const rows = container.createChild('dl', 'context-detail-rows');
    // Takes a label from UIStrings and translates it here, while the value is shown as it is.
    const addRow = (label: string, value: string): void => {
      rows.createChild('dt').textContent = i18nString(label);
      rows.createChild('dd').textContent = value;
    };
    addRow(UIStrings.state, context.contextState);
    addRow(UIStrings.sampleRate, `${context.sampleRate} Hz`);
    if (isRealtime) {
      // Shown for realtime contexts only, so an offline one has three rows and not four.
      addRow(UIStrings.callbackBufferSize, `${context.callbackBufferSize} frames`);
    }
    addRow(UIStrings.maxOutputChannels, `${context.maxOutputChannelCount} ch`);
  }

  /**
   * Returns the same fragment on each call. Inserting it into a document moves its children out
   * and leaves it empty, so it can be used once.
   */
  getFragment(): DocumentFragment {
    return this.#fragment;
  }
}

/** How an audio context renders at the moment, in one line. */
export class ContextSummaryBuilder {
  readonly #fragment = document.createDocumentFragment();

  constructor(data: Protocol.WebAudio.ContextRealtimeData) {
    // The interval comes in seconds and is shown in milliseconds: 0.01 becomes `10.000`.
    const mean = (data.callbackIntervalMean * 1000).toFixed(3);
    // The root has to be taken before scaling, since a variance is in squared units: 1e-6 gives
    // 0.001 s and so `1.000`.
    const deviation = (Math.sqrt(data.callbackIntervalVariance) * 1000).toFixed(3);
    // Render capacity is a fraction, so 0.25 is shown as `25.000 %`.
    const pieces = [
      [UIStrings.currentTime, `${data.currentTime.toFixed(3)} s`],
      [UIStrings.callbackInterval, `μ = ${mean} ms, σ = ${deviation} ms`],
      [UIStrings.renderCapacity, `${(data.renderCapacity * 100).toFixed(3)} %`],
    ];
    for (const [index, [label, value]] of pieces.entries()) {
      // Index 0 is skipped, so separators stand only between pieces.
      if (index) {
        this.#fragment.createChild('span', 'summary-separator').textContent = SEPARATOR;
      }
      this.#fragment.createChild('span').textContent = `${i18nString(label)}: ${value}`;
    }
  }

  getFragment(): DocumentFragment {
    return this.#fragment;
  }
}
