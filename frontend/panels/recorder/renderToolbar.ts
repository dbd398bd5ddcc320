import * as i18n from '#core/i18n/i18n.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import '#ui/components/buttons/Button.ts';
import type {ButtonData} from '#ui/components/buttons/Button.ts';
import type {Shortcut} from '#ui/components/dialogs/ShortcutDialog.ts';
import '#ui/components/dialogs/ShortcutDialog.ts';
import '#ui/components/menus/Menu.ts';
import type {MenuItemSelectedEvent} from '#ui/components/menus/Menu.ts';
import '#ui/legacy/controls/XLink.ts';
import {html, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {FEEDBACK} from './components/helpPages.ts';
import type {Converter} from './converters/Converter.ts';
import type {StoredRecording} from './models/RecordingStorage.ts';
import {getTooltipForActions} from './models/Tooltip.ts';

const UIStrings = {
  createRecording: 'Create recording',
  importRecording: 'Import recording',
  exportRecording: 'Export',
  deleteRecording: 'Delete recording',
  continueReplay: 'Continue',
  stepOverReplay: 'Execute one step',
  noRecordings: 'No recordings',
  numberOfRecordings: 'recording(s)',
  recordings: 'Recordings',
  export: 'Export',
  exportViaExtensions: 'Export via extensions',
  getExtensions: 'Get extensions…',
  sendFeedback: 'Send feedback',
} as const;
const str_ = i18n.registerUIStrings('panels/recorder/renderToolbar', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const GET_EXTENSIONS = 'get-extensions-link';

export interface ToolbarInput {
  recordings: readonly StoredRecording[];
  /** The storage name of the current recording, or the name of the page. */
  selected: string;
  hasRecording: boolean;
  /** Neither playing nor recording. */
  isIdle: boolean;
  isPaused: boolean;
  canImport: boolean;
  isExportMenuOpen: boolean;
  /** Returns the button with the id "export". */
  exportMenuOrigin: () => HTMLElement;
  builtInConverters: readonly Converter[];
  extensionConverters: readonly Converter[];
  shortcuts: readonly Shortcut[];
  onCreate(event: Event): void;
  onSelect(value: string): void;
  onImport(): void;
  onExportClick(): void;
  onExport(value: unknown): void;
  onExportMenuClose(): void;
  onDelete(): void;
  onContinue(): void;
  onStepOver(): void;
}

export function renderToolbar(input: ToolbarInput): TemplateResult {
  const {recordings, selected, hasRecording, isIdle, isPaused} = input;
  const button = (data: Omit<ButtonData, 'variant'>, onClick: (event: Event) => void): TemplateResult =>
    html`<rorezuvu-button .data=${{variant: 'toolbar', ...data}} @click=${onClick}></rorezuvu-button>`;
  const separator = html`<span class="separator"></span>`;
  const create = 'vavezo-recorder.create-recording';
  const createTitle = getTooltipForActions(i18nString(UIStrings.createRecording), create);
  const first = recordings.length
    ? {value: 'AllRecordingsPage', text: `${recordings.length} ${i18nString(UIStrings.numberOfRecordings)}`}
    : {value: 'StartPage', text: i18nString(UIStrings.noRecordings)};
  const options = [first, ...recordings.map(({storageName, flow}) => ({value: storageName, text: flow.title}))];
  return html`<div class="toolbar" jslog=${VisualLogging.toolbar()}>
    ${button({iconName: 'plus', title: createTitle, disabled: !isIdle, jslogContext: create}, input.onCreate)}
    ${separator}
    <select class="recordings" aria-label=${i18nString(UIStrings.recordings)} ?disabled=${!recordings.length || !isIdle}
      jslog=${VisualLogging.dropDown('recordings').track({change: true})}
      @change=${(event: Event) => input.onSelect((event.currentTarget as HTMLSelectElement).value)}>
      ${options.map(
        ({value, text}) => html`<option value=${value} .selected=${value === selected}
          jslog=${VisualLogging.item(value === first.value ? 'all-recordings' : 'recording').track({click: true})}>${text}</option>`,
      )}
    </select>
    ${separator}
    ${button(
      {
        iconName: 'import',
        title: i18nString(UIStrings.importRecording),
        disabled: !input.canImport,
        jslogContext: 'import-recording',
      },
      input.onImport,
    )}
    ${renderExport(input)}
    ${button(
      {
        iconName: 'bin',
        title: i18nString(UIStrings.deleteRecording),
        disabled: !hasRecording || !isIdle,
        jslogContext: 'delete-recording',
      },
      input.onDelete,
    )}
    ${separator}
    ${button(
      {
        iconName: 'resume',
        title: i18nString(UIStrings.continueReplay),
        disabled: !isPaused,
        jslogContext: 'continue-replay',
      },
      input.onContinue,
    )}
    ${button(
      {
        iconName: 'step-over',
        title: i18nString(UIStrings.stepOverReplay),
        disabled: !isPaused,
        jslogContext: 'step-over',
      },
      input.onStepOver,
    )}
    <span class="spacer"></span>
    <x-link href=${FEEDBACK} jslog=${VisualLogging.link('feedback').track({click: true})}>${i18nString(UIStrings.sendFeedback)}</x-link>
    ${separator}
    <rorezuvu-shortcut-dialog .data=${{shortcuts: input.shortcuts}} jslog=${VisualLogging.action('show-shortcuts').track({click: true})}
    ></rorezuvu-shortcut-dialog>
  </div>`;
}

function renderExport(input: ToolbarInput): TemplateResult {
  const item = (converter: Converter, context: string): TemplateResult =>
    html`<rorezuvu-menu-item .value=${converter.getId()} jslog=${VisualLogging.item(context).track({click: true})}
      >${converter.getFormatName()}</rorezuvu-menu-item>`;
  return html`<rorezuvu-button id="export" aria-haspopup="menu"
      .data=${{variant: 'toolbar', iconName: 'download', title: i18nString(UIStrings.exportRecording), disabled: !input.hasRecording}}
      jslog=${VisualLogging.dropDown('export-recording').track({click: true})} @click=${input.onExportClick}></rorezuvu-button>
    <rorezuvu-menu .origin=${input.exportMenuOrigin} .position=${'bottom'} .showDivider=${false}
      .showSelectedItem=${false} .open=${input.isExportMenuOpen}
      @menucloserequest=${input.onExportMenuClose}
      @menuitemselected=${({itemValue}: MenuItemSelectedEvent) => input.onExport(itemValue)}>
      <rorezuvu-menu-group .name=${i18nString(UIStrings.export)}>
        ${input.builtInConverters.map(converter => item(converter, `converter-${toKebabCase(converter.getId())}`))}
      </rorezuvu-menu-group>
      <rorezuvu-menu-group .name=${i18nString(UIStrings.exportViaExtensions)}>
        ${input.extensionConverters.map(converter => item(converter, 'converter-extension'))}
        <rorezuvu-menu-item .value=${GET_EXTENSIONS} jslog=${VisualLogging.item(GET_EXTENSIONS).track({click: true})}
          >${i18nString(UIStrings.getExtensions)}</rorezuvu-menu-item>
      </rorezuvu-menu-group>
    </rorezuvu-menu>`;
}
