/*
 * Shows a form for a recording's name, selector attribute and selector types, checks it, and sends
 * the choice to the owner as an event. The owner hands in the settings through data, and nothing
 * is rendered before that. The settings give the form its first values; what the user types stays
 * in the inputs until startRecording reads them. The start button and the Enter key both lead
 * there, and only a form that passes the checks changes the settings. The events don't bubble, so
 * listeners belong on the view element itself.
 */
import * as i18n from '#core/i18n/i18n.ts';
import '#ui/components/buttons/Button.ts';
import {checkboxStyles, textInputStyles} from '#ui/components/input/inputStyles.ts';
import '#ui/legacy/controls/XLink.ts';
import {html, nothing, type PropertyDeclarations, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {RecorderSettings} from '../models/RecorderSettings.ts';
import {SelectorType} from '../models/Schema.ts';
import {getTooltipForActions} from '../models/Tooltip.ts';
import './ControlButton.ts';
import styles from './createRecordingView.css?inline';
import {SELECTOR_HELP} from './helpPages.ts';
import {RecorderElement} from './RecorderElement.ts';

const UIStrings = {
  createRecording: 'Create a new recording',
  cancelRecording: 'Cancel recording',
  recordingName: 'Recording name',
  selectorAttribute: 'Selector attribute',
  learnMore: 'Learn more',
  selectorTypes: 'Selector types to record',
  selectorTypeCSS: 'CSS',
  selectorTypeARIA: 'ARIA',
  selectorTypeText: 'Text',
  selectorTypeXPath: 'XPath',
  selectorTypePierce: 'Pierce',
  recordingNameIsRequired: 'A recording needs a name',
  includeNecessarySelectors: 'Choose CSS, Pierce or XPath: only these find every element.',
  startRecording: 'Start recording',
  whatIsRecorded:
    'Clicks, keys, texts and navigations are recorded. Drags and chosen files are not, and neither is hovering: for a menu that opens under the mouse, add a hover step afterwards.',
} as const;
const str_ = i18n.registerUIStrings('panels/recorder/components/CreateRecordingView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Being a record over SelectorType, this doesn't compile if a type has no label.
 */
const LABELS: Record<SelectorType, string> = {
  css: UIStrings.selectorTypeCSS,
  aria: UIStrings.selectorTypeARIA,
  text: UIStrings.selectorTypeText,
  xpath: UIStrings.selectorTypeXPath,
  pierce: UIStrings.selectorTypePierce,
};
/** At least one of these selector types works for every element. */
const SUFFICIENT_TYPES: readonly SelectorType[] = ['css', 'xpath', 'pierce'];

/**
 * Carries the ticked types in the order of the checkboxes, and trimmed texts; the attribute may be
 * empty.
 */
export class RecordingStartedEvent extends Event {
  static readonly eventName = 'recordingstarted';
  readonly name: string;
  readonly selectorTypesToRecord: SelectorType[];
  readonly selectorAttribute: string;

  constructor(name: string, selectorTypesToRecord: SelectorType[], selectorAttribute: string) {
    super(RecordingStartedEvent.eventName);
    this.name = name;
    this.selectorTypesToRecord = selectorTypesToRecord;
    this.selectorAttribute = selectorAttribute;
  }
}

export class RecordingCancelledEvent extends Event {
  static readonly eventName = 'recordingcancelled';
  constructor() {
    super(RecordingCancelledEvent.eventName);
  }
}

/** The form that a recording begins with. */
export class CreateRecordingView extends RecorderElement {
  static override readonly sheets = [styles, textInputStyles, checkboxStyles];
  static override readonly properties: PropertyDeclarations = {error: {state: true}};

  declare private error?: string;
  #settings?: RecorderSettings;
  #defaultName = '';

  /**
   * Compares by identity, so handing in the same settings again changes nothing, and the default
   * name is read only when the object changes. The settings sit in a private field that Lit
   * doesn't watch, hence the explicit update.
   */
  set data({recorderSettings}: {recorderSettings: RecorderSettings}) {
    if (this.#settings !== recorderSettings) {
      this.#settings = recorderSettings;
      this.#defaultName = recorderSettings.defaultTitle;
      this.requestUpdate();
    }
  }

  override connectedCallback(): void {
    super.connectedCallback();
    // The inputs exist only after the first render. Focusing the name field runs its focus
    // handler, which selects the default name so that typing replaces it. If the settings are
    // still missing by then, there is no input and nothing gets the focus.
    void this.updateComplete.then(() => this.renderRoot.querySelector('input')?.focus());
  }

  /** Does what the start button does. */
  startRecording(): void {
    // Needs the rendered form, because the values come from its inputs. The settings are written
    // after both checks, so a rejected form leaves them as they were.
    const settings = this.#settings;
    if (!settings) {
      throw new Error('settings not set');
    }
    const text = (id: string): string => this.renderRoot.querySelector<HTMLInputElement>(`#${id}`)!.value.trim();
    const name = text('user-flow-name');
    const boxes = [...this.renderRoot.querySelectorAll<HTMLInputElement>('input[type="checkbox"]')];
    const types = boxes.filter(({checked}) => checked).map(({value}) => value as SelectorType);
    if (!name) {
      this.error = i18nString(UIStrings.recordingNameIsRequired);
      return;
    }
    // With only ARIA and Text ticked, types is ['aria', 'text'], neither of which is sufficient,
    // so the form stays and shows the message. Ticking CSS as well is enough to pass. A form
    // without a ticked box fails here too.
    if (!types.some(type => SUFFICIENT_TYPES.includes(type))) {
      this.error = i18nString(UIStrings.includeNecessarySelectors);
      return;
    }
    // Goes through unticked boxes as well, so that a type the user has turned off is stored as
    // off.
    for (const {value, checked} of boxes) {
      settings.setSelectorByType(value as SelectorType, checked);
    }
    const selectorAttribute = text('selector-attribute');
    settings.selectorAttribute = selectorAttribute;
    this.dispatchEvent(new RecordingStartedEvent(name, types, selectorAttribute));
  }

  /**
   * The listener sits inside the shadow root, so the target is the real input and not the view.
   * Keys pressed on the help links are left alone.
   */
  readonly #onKeyDown = (event: KeyboardEvent): void => {
    if (!(event.target instanceof HTMLInputElement)) {
      return;
    }
    // Cleared before the start, because startRecording may set a new message.
    this.error = undefined;
    // Enter that confirms a composition in an input method must not start the recording.
    if (event.key === 'Enter' && !event.isComposing) {
      event.preventDefault();
      event.stopPropagation();
      this.startRecording();
    }
  };

  /**
   * The bindings set defaultValue and defaultChecked, which the browser shows only until the user
   * changes the input. A later render, for example for an error, thus keeps what was typed or
   * ticked.
   */
  protected override render(): TemplateResult | typeof nothing {
    const settings = this.#settings;
    if (!settings) {
      return nothing;
    }
    const help = html`<x-link class="help" href=${SELECTOR_HELP} title=${i18nString(UIStrings.learnMore)}
      jslog=${VisualLogging.link('recorder-selector-help').track({click: true})}><rorezuvu-icon name="help"></rorezuvu-icon></x-link>`;
    const cancel = i18nString(UIStrings.cancelRecording);
    const start = i18nString(UIStrings.startRecording);
    return html`<div class="view" jslog=${VisualLogging.section('create-recording-view')}>
      <header>
        <h1>${i18nString(UIStrings.createRecording)}</h1>
        <rorezuvu-button .data=${{variant: 'icon', size: 'SMALL', iconName: 'cross', title: cancel, jslogContext: 'cancel'}}
          @click=${() => this.dispatchEvent(new RecordingCancelledEvent())}></rorezuvu-button>
      </header>
      <div class="fields" @keydown=${this.#onKeyDown}>
        <label for="user-flow-name">${i18nString(UIStrings.recordingName)}</label>
        <input class="rorezuvu-text-input" id="user-flow-name" .defaultValue=${this.#defaultName}
          jslog=${VisualLogging.textField('user-flow-name').track({change: true})}
          @focus=${(event: FocusEvent) => (event.currentTarget as HTMLInputElement).select()}>
        <span class="label"><label for="selector-attribute">${i18nString(UIStrings.selectorAttribute)}</label>${help}</span>
        <input class="rorezuvu-text-input" id="selector-attribute" .defaultValue=${settings.selectorAttribute}
          placeholder="data-testid" jslog=${VisualLogging.textField('selector-attribute').track({change: true})}>
        <span class="label">${i18nString(UIStrings.selectorTypes)}${help}</span>
        <div class="types">
          ${Object.values(SelectorType).map(
            type => html`<label><input type="checkbox" value=${type} .defaultChecked=${settings.getSelectorByType(type)}
              jslog=${VisualLogging.toggle(`selector-${type}`).track({click: true})}>${i18nString(LABELS[type])}</label>`,
          )}
        </div>
        <p class="note">${i18nString(UIStrings.whatIsRecorded)}</p>
        ${this.error ? html`<div class="error" role="alert">${this.error}</div>` : nothing}
      </div>
      <footer>
        <rorezuvu-control-button .label=${start} .shape=${'circle'} title=${getTooltipForActions(start, 'vavezo-recorder.start-recording')}
          jslog=${VisualLogging.action('start-recording').track({click: true})}
          @click=${() => this.startRecording()}></rorezuvu-control-button>
      </footer>
    </div>`;
  }
}

customElements.define('rorezuvu-create-recording-view', CreateRecordingView);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-create-recording-view': CreateRecordingView;
  }
}
