import '#ui/legacy/toolbar/Toolbar.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {toISO8601Compact} from '#core/platform/DateUtilities.ts';
import {test as hooks} from '#core/protocol_client/testHooks.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {FileOutputStream} from '#models/bindings/FileUtils.ts';
import {FilterParser} from '#models/text_utils/FilterParser.ts';
import {JSONView} from '#ui/legacy/components/source_frame/JSONView.ts';
import {openInNewTab} from '#ui/legacy/dom/openInNewTab.ts';
import {FilterSuggestionBuilder} from '#ui/legacy/editing/FilterSuggestionBuilder.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import {TabbedPane} from '#ui/legacy/layout/TabbedPane.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ToolbarFilter, ToolbarInput} from '#ui/legacy/toolbar/ToolbarInput.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {ToolbarToggle} from '#ui/legacy/toolbar/ToolbarToggle.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {Panel} from '#ui/legacy/views/Panel.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {CommandAutocompleteSuggestionProvider, parseCommandInput} from './commandInput.ts';
import {JSONEditor} from './JSONEditor.ts';
import {MessageGrid} from './MessageGrid.ts';
import {MessageLog, type MessageRecord} from './MessageLog.ts';
import {buildProtocolMetadata} from './parameterRecords.ts';
import styles from './protocolMonitor.css?inline';
import {protocolReferenceAddress} from './protocolReference.ts';
import {TargetSelector} from './TargetSelector.ts';

const UIStrings = {
  request: 'Request',
  response: 'Response',
  record: 'Record',
  clearAll: 'Clear all',
  filter: 'Filter',
  editAndResend: 'Edit and resend',
  documentation: 'Documentation',
  noMessageSelected: 'No message selected',
  selectAMessageToView: 'Select a message to see its details',
  save: 'Save',
  sendRawCDPCommand: 'Send a raw `CDP` command',
  sendRawCDPCommandExplanation:
    "Format: `''Domain.commandName''` for a command without parameters, or `'''{'\"command\":\"Domain.commandName\", \"parameters\": '{...}}'''` as a JSON object for a command with parameters. `''cmd''`/`''method''` and `''args''`/`''params''`/`''arguments''` are also supported as alternative keys for the `JSON` object.",
  showCDPCommandEditor: 'Show CDP command editor',
  hideCDPCommandEditor: 'Hide  CDP command editor',
} as const;
const str_ = i18n.registerUIStrings('panels/protocol_monitor/ProtocolMonitor', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const FILTER_KEYS = ['method', 'request', 'response', 'type', 'target', 'session'];

/** The parameters and the reply of the selected message. */
class InfoWidget extends TabbedPane {
  constructor() {
    super();
    this.appendTab('request', i18nString(UIStrings.request), new VBox());
    this.appendTab('response', i18nString(UIStrings.response), new VBox());
    this.selectTab('response');
    this.showRecord(null);
  }

  showRecord(record: MessageRecord | null): void {
    const viewOf = (data: unknown) =>
      record
        ? JSONView.createViewSync(data ?? {})
        : new EmptyWidget(i18nString(UIStrings.noMessageSelected), i18nString(UIStrings.selectAMessageToView));
    const isEvent = record !== null && record.id === undefined;
    this.setTabEnabled('request', !isEvent);
    if (isEvent) {
      this.selectTab('response');
    }
    this.changeTabView('request', viewOf(record?.params));
    this.changeTabView('response', viewOf(record?.result ?? record?.error));
  }
}

/** Logs every protocol message from its first showing on, and sends commands that are typed or built in a form. */
export class ProtocolMonitorImpl extends Panel {
  readonly #metadata = buildProtocolMetadata();
  /** Drawn once a frame, and not while hidden. */
  readonly #log = new MessageLog(() => this.isShowing() && this.requestUpdate());
  readonly #grid = new MessageGrid();
  readonly #info = new InfoWidget();
  readonly #editor = new JSONEditor(this.#metadata);
  readonly #editorSplit = new SplitWidget(true, false, 'protocol-monitor-split-container', 400);
  readonly #editorToggle = new ToolbarButton('', undefined, undefined, 'protocol-monitor.toggle-command-editor');
  readonly #targets = new TargetSelector();
  readonly #filter: ToolbarFilter;
  readonly #commandInput: ToolbarInput;
  #isStarted = false;
  /** The selected command, while its details lack the reply. */
  #awaited: MessageRecord | null = null;

  constructor() {
    super('protocol-monitor', true);
    this.registerRequiredCSS(styles);

    const suggestions = new FilterSuggestionBuilder(FILTER_KEYS);
    this.#filter = new ToolbarFilter(undefined, 1, 0.2, undefined, suggestions.completions.bind(suggestions), true);
    this.#filter.addEventListener('TextChanged', () => this.#applyFilter());
    const history = new CommandAutocompleteSuggestionProvider([...this.#metadata.keys()]);
    this.#commandInput = new ToolbarInput(
      i18nString(UIStrings.sendRawCDPCommand),
      undefined,
      1,
      0.2,
      i18nString(UIStrings.sendRawCDPCommandExplanation),
      history.buildTextPromptCompletions,
      false,
      'command-input',
    );
    this.#commandInput.addEventListener('EnterPressed', ({data: text}) => {
      history.addEntry(text);
      const {command, parameters} = parseCommandInput(text);
      this.onCommandSend(command, parameters, this.#targets.targetId);
    });

    // In a narrow window the form and the details give way.
    this.#grid.asWidget().setMinimumSize(320, 50);
    this.#info.setMinimumSize(120, 50);
    this.#editor.setMinimumSize(250, 50);

    const gridSide = new VBox();
    gridSide.registerRequiredCSS(styles);
    addToolbar(gridSide, 'top', [...this.#createLogButtons(), this.#filter]);
    const detailsSplit = new SplitWidget(true, true, 'protocol-monitor-panel-split', 250);
    detailsSplit.setMainWidget(this.#grid.asWidget());
    detailsSplit.setSidebarWidget(this.#info);
    detailsSplit.show(gridSide.element);
    addToolbar(gridSide, 'bottom', [this.#editorToggle, this.#commandInput, this.#targets]);
    this.#editorSplit.setMainWidget(gridSide);
    this.#editorSplit.setSidebarWidget(this.#editor);
    this.#editorSplit.show(this.contentElement);
    this.#showEditor(false);

    this.#editorToggle.addEventListener('Click', () => this.#toggleEditor());
    this.#editor.addEventListener('submiteditor', ({data}) =>
      this.onCommandSend(data.command, data.parameters ?? {}, data.targetId),
    );
    this.#grid.addEventListener('SelectedNode', ({data}) => this.#showDetails(data.record));
    this.#grid.addEventListener('DeselectedNode', () => this.#showDetails(null));
    this.#grid.setRowContextMenuCallback((menu, {record}) => this.#appendItems(menu, record));
  }

  #createLogButtons(): ToolbarItem[] {
    const record = new ToolbarToggle(
      i18nString(UIStrings.record),
      'record-start',
      'record-stop',
      'protocol-monitor.toggle-recording',
    );
    record.enableToggleWithRedColor();
    record.setToggled(true);
    record.addEventListener('Click', () => this.#log.setRecording(record.isToggled()));
    const clear = new ToolbarButton(i18nString(UIStrings.clearAll), 'clear', undefined, 'protocol-monitor.clear-all');
    clear.addEventListener('Click', () => {
      this.#log.clear();
      this.#showDetails(null);
    });
    const save = new ToolbarButton(i18nString(UIStrings.save), 'download', undefined, 'protocol-monitor.save');
    save.addEventListener('Click', () => void this.saveAsFile());
    return [record, clear, save];
  }

  override wasShown(): void {
    super.wasShown();
    if (!this.#isStarted) {
      this.#isStarted = true;
      this.#log.setRecording(true);
    }
    this.requestUpdate();
  }

  override performUpdate(): void {
    this.#grid.showRecords(this.#log.records());
    if (this.#awaited?.elapsedTime !== undefined) {
      this.#showDetails(this.#awaited);
    }
  }

  /** The reply shows in the log. A target that is gone stands for the main connection. */
  onCommandSend(command: string, parameters: object, targetId: string): void {
    const sessionId = TargetManager.instance().targetById(targetId)?.sessionId ?? '';
    hooks.sendRawMessage?.(command, parameters, () => {}, sessionId);
  }

  async saveAsFile(): Promise<void> {
    const stream = new FileOutputStream();
    if (await stream.open(`ProtocolMonitor-${toISO8601Compact(new Date())}.json`)) {
      await stream.write(JSON.stringify(this.#log, null, 2));
      await stream.close();
    }
  }

  #showDetails(record: MessageRecord | null): void {
    this.#awaited = record?.id !== undefined && record.elapsedTime === undefined ? record : null;
    this.#info.showRecord(record);
  }

  #applyFilter(): void {
    this.#grid.setFilters(new FilterParser(FILTER_KEYS).parse(this.#filter.value()));
  }

  #appendItems(menu: ContextMenu, {id, method, params, target}: MessageRecord): void {
    const edit = (): void => {
      this.#commandInput.setValue(JSON.stringify({command: method, parameters: params}));
      this.#editor.displayCommand(method, params ?? {}, target?.id());
      this.#showEditor(true);
    };
    menu.editSection().appendItem(i18nString(UIStrings.editAndResend), edit, {
      jslogContext: 'edit-and-resend',
      disabled: id === undefined,
    });
    const filter = (): void => {
      this.#filter.setValue(`method:${method}`);
      this.#applyFilter();
    };
    menu.editSection().appendItem(i18nString(UIStrings.filter), filter, {jslogContext: 'filter'});
    const [domain, name] = method.split('.');
    const place = `${domain}#${id === undefined ? 'event' : 'method'}-${name}`;
    const open = (): void => openInNewTab(protocolReferenceAddress(place));
    menu.footerSection().appendItem(i18nString(UIStrings.documentation), open, {jslogContext: 'documentation'});
  }

  /** The command goes along, from the input into the editor and back. */
  #toggleEditor(): void {
    const opens = this.#editorSplit.showMode() === 'OnlyMain';
    if (opens) {
      const {command, parameters} = parseCommandInput(this.#commandInput.value());
      this.#editor.displayCommand(command, parameters, this.#targets.targetId);
    } else {
      this.#commandInput.setValue(this.#editor.getCommandJson() || this.#commandInput.value());
      this.#targets.targetId = this.#editor.targetId;
    }
    this.#showEditor(opens);
  }

  #showEditor(isShown: boolean): void {
    if (isShown) {
      this.#editorSplit.showBoth();
    } else {
      this.#editorSplit.hideSidebar();
    }
    this.#editorToggle.setTitle(i18nString(isShown ? UIStrings.hideCDPCommandEditor : UIStrings.showCDPCommandEditor));
    this.#editorToggle.setGlyph(isShown ? 'left-panel-close' : 'left-panel-open');
    this.#commandInput.setVisible(!isShown);
    this.#targets.setVisible(!isShown);
  }
}

function addToolbar(parent: VBox, name: 'top' | 'bottom', items: readonly ToolbarItem[]): void {
  const toolbar = parent.element.createChild('rorezuvu-toolbar', `protocol-monitor-${name}-toolbar`);
  toolbar.setAttribute('jslog', `${VisualLogging.toolbar(name)}`);
  for (const item of items) {
    toolbar.appendToolbarItem(item);
  }
}
