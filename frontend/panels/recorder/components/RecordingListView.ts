/*
 * Lists saved recordings as rows and turns clicks into events for the owner, changing no data
 * itself. A row opens its recording, its buttons play or delete it, and the header button asks for
 * a new one. Rows show the name, but their events carry the storage name. None of the events
 * bubbles, so listeners must be on the list element.
 */
import * as i18n from '#core/i18n/i18n.ts';
import '#ui/components/buttons/Button.ts';
import '#ui/components/icon_button/Icon.ts';
import {html, nothing, type PropertyDeclarations, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {getTooltipForActions} from '../models/Tooltip.ts';
import {RecorderElement} from './RecorderElement.ts';
import styles from './recordingListView.css?inline';

const UIStrings = {
  savedRecordings: 'Saved recordings',
  createRecording: 'Create a new recording',
  openRecording: 'Open recording',
  playRecording: 'Play recording',
  deleteRecording: 'Delete recording',
} as const;
const str_ = i18n.registerUIStrings('panels/recorder/components/RecordingListView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export class CreateRecordingEvent extends Event {
  static readonly eventName = 'createrecording';
  constructor() {
    super(CreateRecordingEvent.eventName);
  }
}

/**
 * Shared base of the row events. The storage name, not the shown name, tells the owner which
 * recording is meant.
 */
class RecordingEvent extends Event {
  readonly storageName: string;
  constructor(type: string, storageName: string) {
    super(type);
    this.storageName = storageName;
  }
}

export class OpenRecordingEvent extends RecordingEvent {
  static readonly eventName = 'openrecording';
  constructor(storageName: string) {
    super(OpenRecordingEvent.eventName, storageName);
  }
}

export class PlayRecordingEvent extends RecordingEvent {
  static readonly eventName = 'playrecording';
  constructor(storageName: string) {
    super(PlayRecordingEvent.eventName, storageName);
  }
}

export class DeleteRecordingEvent extends RecordingEvent {
  static readonly eventName = 'deleterecording';
  constructor(storageName: string) {
    super(DeleteRecordingEvent.eventName, storageName);
  }
}

export interface ListedRecording {
  storageName: string;
  name: string;
}

export class RecordingListView extends RecorderElement {
  static override readonly sheets = [styles];
  static override readonly properties: PropertyDeclarations = {
    recordings: {attribute: false},
    replayAllowed: {type: Boolean},
  };

  /**
   * Lit compares the array by identity, so a changed list needs a new array to be shown.
   */
  declare recordings: readonly ListedRecording[];
  declare replayAllowed: boolean;

  constructor() {
    super();
    this.recordings = [];
    // To turn this off, set the property: an attribute that was never there leaves it true and the
    // play buttons visible.
    this.replayAllowed = true;
  }

  protected override render(): TemplateResult {
    const create = i18nString(UIStrings.createRecording);
    const title = getTooltipForActions(create, 'vavezo-recorder.create-recording');
    return html`<header>
        <h1>${i18nString(UIStrings.savedRecordings)}</h1>
        <rorezuvu-button .data=${{variant: 'primary', title, jslogContext: 'create-recording'}}
          @click=${() => this.dispatchEvent(new CreateRecordingEvent())}>${create}</rorezuvu-button>
      </header>
      <div class="rows">${this.recordings.map(recording => this.#renderRow(recording))}</div>`;
  }

  #renderRow({storageName, name}: ListedRecording): TemplateResult {
    const open = (): boolean => this.dispatchEvent(new OpenRecordingEvent(storageName));
    // The event is built by a function at click time, so that each click sends a fresh one. The
    // click is stopped here because it would otherwise reach the row and also open the recording
    // that is to be played or deleted. An icon other than play is logged as a delete.
    const button = (iconName: string, title: string, event: () => Event): TemplateResult =>
      html`<rorezuvu-button
        .data=${{variant: 'icon', iconName, title, jslogContext: iconName === 'play' ? 'play-recording' : 'delete-recording'}}
        @click=${(click: Event) => {
          click.stopPropagation();
          this.dispatchEvent(event());
        }}></rorezuvu-button>`;
    // Enter opens the recording only when the row itself has the focus. A key pressed on the play
    // or delete button bubbles up with that button as its target and is left to the button.
    return html`<div class="row" role="button" tabindex="0" aria-label="${i18nString(UIStrings.openRecording)}: ${name}"
        jslog=${VisualLogging.item('recording').track({click: true})}
        @click=${open} @keydown=${(event: KeyboardEvent) => event.key === 'Enter' && event.target === event.currentTarget && open()}>
      <rorezuvu-icon name="flow"></rorezuvu-icon>
      <span class="title" title=${name}>${name}</span>
      ${
        this.replayAllowed
          ? html`${button('play', i18nString(UIStrings.playRecording), () => new PlayRecordingEvent(storageName))}
              <span class="divider"></span>`
          : nothing
      }
      ${button('bin', i18nString(UIStrings.deleteRecording), () => new DeleteRecordingEvent(storageName))}
    </div>`;
  }
}

customElements.define('rorezuvu-recording-list-view', RecordingListView);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-recording-list-view': RecordingListView;
  }
}
