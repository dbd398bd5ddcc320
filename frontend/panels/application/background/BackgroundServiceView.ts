/*
 * Lists one service's events in a grid and shows the selected event's metadata, or a hint, in the
 * pane below. The model owns the events; the grid holds those that pass the filter and is rebuilt
 * from the model when a checkbox or the page's origin or storage key changes. After construction
 * the recording state follows the model's event and not the click: a click sends a request, and
 * the answer updates button, action and preview. The action delegate reaches the view on display
 * through the context flavor.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {toISO8601Compact} from '#core/platform/DateUtilities.ts';
import {ServiceWorkerManager} from '#core/sdk/service_worker/ServiceWorkerManager.ts';
import {SecurityOriginManager} from '#core/sdk/storage/SecurityOriginManager.ts';
import {StorageKeyManager} from '#core/sdk/storage/StorageKeyManager.ts';
import {FileOutputStream} from '#models/bindings/FileUtils.ts';
import {addToolbarButton, createTopToolbar} from '#panels/application/components/topToolbar.ts';
import {webDocumentation} from '#panels/application/documentation.ts';
import type {ActionDelegate as Delegate} from '#ui/legacy/actions/ActionRegistration.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {DataGridImpl} from '#ui/legacy/components/data_grid/DataGrid.ts';
import {DataGridNode} from '#ui/legacy/components/data_grid/DataGridNode.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {formatTimestamp} from '#ui/legacy/dom/Labels.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import type {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ToolbarCheckbox} from '#ui/legacy/toolbar/ToolbarCheckbox.ts';
import {ToolbarToggle} from '#ui/legacy/toolbar/ToolbarToggle.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import {html, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {BackgroundServiceModel, ServiceEvent, ServiceName} from './BackgroundServiceModel.ts';
import {SERVICES} from './services.ts';

const UIStrings = {
  empty: 'empty',
  noMetadataForThisEvent: 'No metadata for this event',
  clear: 'Clear',
  saveEvents: 'Save events',
  otherDomains: 'Show events from other domains',
  otherPartitions: 'Show events from other storage partitions',
  backgroundServices: 'Background services',
  timestamp: 'Timestamp',
  event: 'Event',
  origin: 'Origin',
  storageKey: 'Storage Key',
  serviceWorkerScope: 'Service Worker Scope',
  instanceId: 'Instance ID',
  stopRecordingEvents: 'Stop recording events',
  startRecordingEvents: 'Start recording events',
  noEventSelected: 'No event selected',
  selectAnEventToSee: 'Select an event to see its metadata',
  recordingSActivity: 'Recording {PH1} activity',
  willRecord: 'The browser goes on recording {PH1} activity for up to 3 days, also while this window is closed.',
  nothingRecordedYet: 'Nothing recorded yet',
  startWithKey: 'To see what this service does, choose "{PH1}" or press {PH2}.',
  start: 'To see what this service does, choose "{PH1}".',
} as const;
const str_ = i18n.registerUIStrings('panels/application/background/BackgroundServiceView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Shared by the toolbar button, the action lookup and the shortcut lookup, so it has to equal the
 * id under which the action is registered.
 */
const TOGGLE_ACTION = 'background-service.toggle-recording';

/**
 * A grid row that keeps its whole event, because the metadata has no column and is needed when the
 * row is selected.
 */
class BackgroundServiceEventGridNode extends DataGridNode {
  readonly event: ServiceEvent;

  constructor(number: number, event: ServiceEvent, scope: string) {
    // The keys must match the column ids that the view gives to the grid. The timestamp is turned
    // from seconds into milliseconds, so 1.5 becomes 1500.
    super({
      id: number,
      timestamp: formatTimestamp(event.timestamp * 1000, true),
      'event-name': event.eventName,
      origin: event.origin,
      'storage-key': event.storageKey,
      'sw-scope': scope,
      'instance-id': event.instanceId,
    });
    this.event = event;
  }

  createPreview(): Widget {
    const preview = new VBox();
    preview.element.classList.add('background-service-metadata');
    preview.element.setAttribute('jslog', `${VisualLogging.section('metadata')}`);
    // Sorts a copy, so the event keeps its own order, which is the one that saveToFile writes. The
    // comparison goes by character code, so "Z" comes before "a". An empty value is replaced by a
    // word in italics.
    const entries = this.event.eventMetadata
      .toSorted((a, b) => (a.key < b.key ? -1 : 1))
      .map(
        ({key, value}) =>
          html`<div><span class="subtle">${key}: </span>${value ? html`<span class="source-code">${value}</span>` : html`<i>${i18nString(UIStrings.empty)}</i>`}</div>`,
      );
    render(
      entries.length ? entries : html`<div class="subtle">${i18nString(UIStrings.noMetadataForThisEvent)}</div>`,
      preview.element,
    );
    return preview;
  }
}

/** The recorded events of one background service, above the metadata of the selected one. */
export class BackgroundServiceView extends VBox {
  readonly #service: ServiceName;
  readonly #model: BackgroundServiceModel;
  readonly #recordButton = new ToolbarToggle('', 'record-start', 'record-stop', TOGGLE_ACTION, false);
  readonly #saveButton: ToolbarButton;
  readonly #otherOrigins: ToolbarCheckbox;
  readonly #otherStorageKeys: ToolbarCheckbox;
  readonly #split = new SplitWidget(false, true);
  readonly #grid: DataGridImpl<BackgroundServiceEventGridNode>;
  readonly #previewPane = new VBox();
  /**
   * The state last reported by the model. toggleRecording asks for its opposite.
   */
  #isRecording = false;

  constructor(service: ServiceName, model: BackgroundServiceModel) {
    super();
    this.#service = service;
    this.#model = model;
    this.element.setAttribute('jslog', `${VisualLogging.pane(SERVICES[service].jslogContext)}`);

    const toolbar = createTopToolbar(this.element);
    toolbar.wrappable = true;
    this.#recordButton.enableToggleWithRedColor();
    this.#recordButton.addEventListener('Click', () => this.toggleRecording());
    toolbar.appendToolbarItem(this.#recordButton);
    addToolbarButton(toolbar, i18nString(UIStrings.clear), 'clear', 'background-service.clear', () =>
      this.clearEvents(),
    );
    toolbar.appendSeparator();
    this.#saveButton = addToolbarButton(
      toolbar,
      i18nString(UIStrings.saveEvents),
      'download',
      'background-service.save-events',
      () => this.saveToFile(),
    );
    toolbar.appendSeparator();
    // Changing a box rebuilds the grid, because #accepts reads the boxes afresh for each event.
    const addCheckbox = (title: string, jslogContext: string) => {
      const checkbox = new ToolbarCheckbox(title, title, () => this.refreshView(), jslogContext);
      toolbar.appendToolbarItem(checkbox);
      return checkbox;
    };
    this.#otherOrigins = addCheckbox(i18nString(UIStrings.otherDomains), 'show-events-from-other-domains');
    this.#otherStorageKeys = addCheckbox(i18nString(UIStrings.otherPartitions), 'show-events-from-other-partitions');

    this.#grid = new DataGridImpl({
      displayName: i18nString(UIStrings.backgroundServices),
      columns: [
        {id: 'id', title: '#', weight: 2},
        {id: 'timestamp', title: i18nString(UIStrings.timestamp), weight: 9},
        {id: 'event-name', title: i18nString(UIStrings.event), weight: 8},
        {id: 'origin', title: i18nString(UIStrings.origin), weight: 8},
        {id: 'storage-key', title: i18nString(UIStrings.storageKey), weight: 8},
        {id: 'sw-scope', title: i18nString(UIStrings.serviceWorkerScope), weight: 4},
        {id: 'instance-id', title: i18nString(UIStrings.instanceId), weight: 8},
      ],
    });
    this.#grid.setStriped(true);
    this.#grid.addEventListener('SelectedNode', () => this.#updatePreview());
    this.#previewPane.element.setAttribute('jslog', `${VisualLogging.pane('preview').track({resize: true})}`);
    this.#split.setMainWidget(this.#grid.asWidget());
    this.#split.setSidebarWidget(this.#previewPane);
    this.#split.show(this.element);

    // The model reports on all services it observes, so each view has to pick out its own.
    model.addEventListener(
      'RecordingStateChanged',
      ({data}) => data.serviceName === service && this.#setRecording(data.isRecording),
    );
    // The model has stored the event before this runs, so an event rejected here still turns up
    // once a checkbox lets it through.
    model.addEventListener('BackgroundServiceEventReceived', ({data}) => this.#accepts(data) && this.#addEvent(data));
    // A navigation can change which origins belong to the page, so stored events must be filtered
    // anew. A target without this manager simply gets no listener.
    model
      .target()
      .model(SecurityOriginManager)
      ?.addEventListener('MainSecurityOriginChanged', () => this.refreshView());
    model
      .target()
      .model(StorageKeyManager)
      ?.addEventListener('MainStorageKeyChanged', () => this.refreshView());
    // Comes after the listeners are in place, so that they receive the recording state and the
    // stored events that the browser sends in answer.
    model.enable(service);
    // Gives the button its title and the pane its hint for the time until the browser answers.
    this.#setRecording(false);
    this.refreshView();
  }

  /** The recording shortcut belongs to this view only while it is shown; other panels use the same key. */
  override wasShown(): void {
    super.wasShown();
    Context.instance().setFlavor(BackgroundServiceView, this);
    // The action is shared by the views of all services, so it has to take on this view's state
    // each time the view appears.
    this.#updateAction();
  }

  override willHide(): void {
    // With the flavor gone, the action delegate finds no view and reports the action as not
    // handled.
    Context.instance().setFlavor(BackgroundServiceView, null);
    super.willHide();
  }

  /**
   * Sends the request only. The button and the state change when RecordingStateChanged arrives, so
   * a second call before that asks for the same state again.
   */
  toggleRecording(): void {
    this.#model.setRecording(!this.#isRecording, this.#service);
  }

  clearEvents(): void {
    // The model empties its list at once, so the refresh below need not wait for the browser.
    this.#model.clearEvents(this.#service);
    this.refreshView();
  }

  refreshView(): void {
    // First puts everything into the state for an empty grid: no rows, saving disabled, grid
    // hidden. The first event added reverses this; if none is accepted, it stays that way.
    this.#grid.rootNode().removeChildren();
    this.#saveButton.setEnabled(false);
    this.#split.hideMain();
    // Needed here for the case that no event follows, since #addEvent updates the preview for the
    // first row only.
    this.#updatePreview();
    for (const event of this.#acceptedEvents()) {
      this.#addEvent(event);
    }
  }

  async saveToFile(): Promise<void> {
    const stream = new FileOutputStream();
    if (await stream.open(`${this.#service}-${toISO8601Compact(new Date())}.json`)) {
      // Writes the events that pass the current filter, not all that the model holds. They are
      // read after the file is open, so events that arrived in the meantime are included.
      await stream.write(JSON.stringify(this.#acceptedEvents(), undefined, 2));
      await stream.close();
    }
  }

  #acceptedEvents(): ServiceEvent[] {
    return this.#model.getEvents(this.#service).filter(event => this.#accepts(event));
  }

  /**
   * An event must belong to this service. Beyond that, one checked box of either kind is enough;
   * with both unchecked, the origin or the storage key must be one of the page's own. An origin
   * that ends in a slash is compared without it.
   */
  #accepts({service, origin, storageKey}: ServiceEvent): boolean {
    const target = this.#model.target();
    return (
      service === this.#service &&
      (this.#otherOrigins.checked() ||
        this.#otherStorageKeys.checked() ||
        Boolean(
          target.model(SecurityOriginManager)?.securityOrigins().includes(origin.replace(/\/$/, '')) ||
            target.model(StorageKeyManager)?.storageKeys().includes(storageKey),
        ))
    );
  }

  #addEvent(event: ServiceEvent): void {
    const root = this.#grid.rootNode();
    // Stays undefined if the registration is not known to the manager; the scope column is then
    // left empty.
    const registration = this.#model
      .target()
      .model(ServiceWorkerManager)
      ?.registrations()
      .get(event.serviceWorkerRegistrationId);
    // Rows are numbered from 1 in the order they are added, so an event's number can change when
    // the filter does. The scope is what remains of its URL after the origin: with an origin of 19
    // characters, the first 19 are cut off.
    root.appendChild(
      new BackgroundServiceEventGridNode(
        root.children.length + 1,
        event,
        registration?.scopeURL.slice(registration.securityOrigin.length) ?? '',
      ),
    );
    // The first row brings back the grid and the save button, and the hint changes from how to
    // start to selecting an event.
    if (root.children.length === 1) {
      this.#split.showBoth();
      this.#saveButton.setEnabled(true);
      this.#updatePreview();
    }
  }

  #setRecording(isRecording: boolean): void {
    this.#isRecording = isRecording;
    this.#recordButton.setToggled(isRecording);
    this.#updateAction();
    this.#recordButton.setTitle(
      isRecording ? i18nString(UIStrings.stopRecordingEvents) : i18nString(UIStrings.startRecordingEvents),
      TOGGLE_ACTION,
    );
    // While the grid is empty, the hint depends on whether recording is on.
    this.#updatePreview();
  }

  /** The command menu offers "Start" or "Stop" for the service that is shown. */
  #updateAction(): void {
    // A hidden view must leave the shared action alone, as it may stand for another service by
    // now. wasShown catches up later.
    if (this.isShowing()) {
      ActionRegistry.instance().getAction(TOGGLE_ACTION).setToggled(this.#isRecording);
    }
  }

  #updatePreview(): void {
    // The pane shows one widget at a time, so the old one has to go before the new one is added.
    this.#previewPane.detachChildWidgets();
    (this.#grid.selectedNode?.createPreview() ?? this.#createEmptyState()).show(this.#previewPane.element);
  }

  /**
   * Covers three cases: rows but no selection, no rows while recording, and no rows with recording
   * off. Only the last offers a link and a button to start.
   */
  #createEmptyState(): Widget {
    if (this.#grid.rootNode().children.length) {
      return new EmptyWidget(i18nString(UIStrings.noEventSelected), i18nString(UIStrings.selectAnEventToSee));
    }
    const {title, documentation} = SERVICES[this.#service];
    if (this.#isRecording) {
      const PH1 = title().toLowerCase();
      return new EmptyWidget(i18nString(UIStrings.recordingSActivity, {PH1}), i18nString(UIStrings.willRecord, {PH1}));
    }
    // Used both in the sentence and as the button's label, so the two always agree.
    const PH1 = i18nString(UIStrings.startRecordingEvents);
    // If there is no shortcut to name, the sentence without a key is chosen below.
    const PH2 = ShortcutRegistry.instance().shortcutTitleForAction(TOGGLE_ACTION);
    const view = new EmptyWidget(
      i18nString(UIStrings.nothingRecordedYet),
      PH2 ? i18nString(UIStrings.startWithKey, {PH1, PH2}) : i18nString(UIStrings.start, {PH1}),
    );
    view.appendLink(webDocumentation(documentation));
    view.contentElement.append(
      createTextButton(PH1, () => this.toggleRecording(), {variant: 'tonal', jslogContext: 'start-recording'}),
    );
    return view;
  }
}

export class ActionDelegate implements Delegate {
  /**
   * Returns true only if a view was there to take the action.
   */
  handleAction(context: Context): boolean {
    const view = context.flavor(BackgroundServiceView);
    view?.toggleRecording();
    return Boolean(view);
  }
}
