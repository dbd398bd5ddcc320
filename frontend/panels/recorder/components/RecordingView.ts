/*
 * Renders a recording with its title, replay controls, settings, timeline and generated code, and
 * reports edits and commands as events. Each assignment to data carries the selection and entry
 * keys over from the previous steps, then starts a code generation and a render. Selection, code
 * format, pane state and title error live in plain private fields, so the methods that change them
 * request the update themselves. Code is generated asynchronously, and a counter decides which
 * result is used. Steps are told apart by identity, so sections must hold the same step objects as
 * the recording.
 */
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import type {NetworkConditions} from '#core/sdk/network/NetworkConditions.ts';
import type {RecorderExtensionEndpoint} from '#models/extensions/RecorderExtensionEndpoint.ts';
import type {RecorderViewDescriptor} from '#models/extensions/RecorderPluginManager.ts';
import '#ui/components/buttons/Button.ts';
import {textInputStyles} from '#ui/components/input/inputStyles.ts';
import '#ui/components/menus/SelectMenu.ts';
import type {SelectMenuItemSelectedEvent} from '#ui/components/menus/SelectMenu.ts';
import * as RenderCoordinator from '#ui/components/render_coordinator/render_coordinator.ts';
import '#ui/components/text_editor/TextEditor.ts';
import {isEditing} from '#ui/legacy/dom/ElementHelpers.ts';
import '#ui/legacy/layout/SplitWidget.ts';
import {classMap, guard, repeat} from '#ui/lit/directives.ts';
import {html, live, nothing, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {Converter} from '../converters/Converter.ts';
import {EXTENSION_PREFIX} from '../converters/ExtensionConverter.ts';
import type {RecorderSettings} from '../models/RecorderSettings.ts';
import type {ReplaySpeed} from '../models/RecordingPlayer.ts';
import type {RecordingSettings} from '../models/RecordingSettings.ts';
import type {Step, UserFlow} from '../models/Schema.ts';
import type {RecordingSection} from '../models/Section.ts';
import {getTooltipForActions} from '../models/Tooltip.ts';
import './ControlButton.ts';
import {copyRecording, findConverter} from './copyRecording.ts';
import './RecorderExtensionView.ts';
import {RecorderElement} from './RecorderElement.ts';
import {generateCode, highlightStep, type RecordingCode} from './recordingCode.ts';
import styles from './recordingView.css?inline';
import './ReplaySection.ts';
import type {StartReplayEvent} from './ReplaySection.ts';
import {renderReplaySettings} from './renderReplaySettings.ts';
import type {CopyStepEvent, StepView, StepViewData} from './StepView.ts';
import './StepView.ts';
import {type Selection, sectionEntry, stepEntry, type TimelineInput} from './timelineEntries.ts';

const UIStrings = {
  hideCode: 'Hide code',
  showCode: 'Show code',
  cancelReplay: 'Cancel replay',
  addAssertion: 'Add assertion',
  recording: 'Recording…',
  editTitle: 'Edit title',
  requiredTitleError: 'A recording needs a title',
  performancePanel: 'Measure performance',
  recordingIsBeingStopped: 'Stopping recording…',
  endRecording: 'End recording',
  /** @example {Log in} title */
  screenshotForSection: 'Screenshot of “{title}”',
} as const;
const str_ = i18n.registerUIStrings('panels/recorder/components/RecordingView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface ReplayState {
  isPlaying: boolean;
  isPausedOnBreakpoint: boolean;
}

export interface ReplayRequest {
  targetPanel: 'vavezo-recorder' | 'timeline';
  speed: ReplaySpeed;
  extension?: RecorderExtensionEndpoint;
}

/**
 * Handed over as a whole. Without settings there is no settings area; without recorderSettings a
 * chosen code format lasts only until the next data; with an extensionDescriptor the extension's
 * view takes the place of settings and timeline.
 */
export interface RecordingViewData {
  recording: UserFlow;
  sections: readonly RecordingSection[];
  settings?: RecordingSettings;
  recorderSettings?: RecorderSettings;
  isRecording: boolean;
  recordingTogglingInProgress: boolean;
  replayState: ReplayState;
  currentStep?: Step;
  currentError?: Error;
  lastReplayResult?: 'Success' | 'Failure';
  replayAllowed: boolean;
  breakpointIndexes: ReadonlySet<number>;
  builtInConverters: readonly Converter[];
  extensionConverters: readonly Converter[];
  replayExtensions: readonly RecorderExtensionEndpoint[];
  extensionDescriptor?: RecorderViewDescriptor;
}

/** The converter of an extension could not write the text. */
export class CopyFailed extends Event {
  static readonly eventName = 'copyfailed';
  readonly error: unknown;
  constructor(error: unknown) {
    // Bubbles and is composed, unlike the other events here, which reach only listeners on the
    // view element.
    super(CopyFailed.eventName, {bubbles: true, composed: true});
    this.error = error;
  }
}

export class RecordingFinishedEvent extends Event {
  static readonly eventName = 'recordingfinished';
  constructor() {
    super(RecordingFinishedEvent.eventName);
  }
}

/**
 * Has the same event name as the play event of the recording list but carries a request instead of
 * a storage name, so a listener must know which element it listens to.
 */
export class PlayRecordingEvent extends Event {
  static readonly eventName = 'playrecording';
  readonly data: ReplayRequest;
  constructor(data: ReplayRequest) {
    super(PlayRecordingEvent.eventName);
    this.data = data;
  }
}

export class AbortReplayEvent extends Event {
  static readonly eventName = 'abortreplay';
  constructor() {
    super(AbortReplayEvent.eventName);
  }
}

export class AddAssertionEvent extends Event {
  static readonly eventName = 'addassertion';
  constructor() {
    super(AddAssertionEvent.eventName);
  }
}

/**
 * The title is trimmed, not empty and different from the one in the current data.
 */
export class RecordingTitleChangedEvent extends Event {
  static readonly eventName = 'recordingtitlechanged';
  readonly title: string;
  constructor(title: string) {
    super(RecordingTitleChangedEvent.eventName);
    this.title = title;
  }
}

export class NetworkConditionsChanged extends Event {
  static readonly eventName = 'networkconditionschanged';
  readonly data?: NetworkConditions;
  constructor(data?: NetworkConditions) {
    super(NetworkConditionsChanged.eventName);
    this.data = data;
  }
}

export class TimeoutChanged extends Event {
  static readonly eventName = 'timeoutchanged';
  readonly data: number;
  constructor(data: number) {
    super(TimeoutChanged.eventName);
    this.data = data;
  }
}

/** Shows one recording. Whatever the user asks for is an event; the owner answers with new data. */
export class RecordingView extends RecorderElement {
  static override readonly sheets = [styles, textInputStyles];

  #data?: RecordingViewData;
  /**
   * A step, or null after a click on an entry that has neither a step nor a causing step, or
   * undefined when nothing is selected.
   */
  #selection: Selection;
  /** An edited step has the key of the one before, so that it keeps its entry with the open editor. */
  readonly #entryKeys = new WeakMap<Step, object>();
  #isSettingsExpanded = false;
  #isCodeShown = false;
  #codeFormat = '';
  #code?: RecordingCode;
  /** The error of an extension that failed to write the code. */
  #codeError = '';
  /** Number of the latest code generation. Results of earlier ones are dropped. */
  #generation = 0;
  #hasTitleError = false;

  set data(data: RecordingViewData) {
    // Both calls compare with the previous steps, so they must come before #data is replaced.
    this.#keepSelection(data.recording.steps);
    this.#keepEntries(data.recording.steps);
    this.#data = data;
    this.#hasTitleError = false;
    this.#codeFormat = data.recorderSettings?.preferredCopyFormat ?? data.builtInConverters[0]?.getId() ?? '';
    // Runs while the code pane is hidden too, so that opening the pane can show the last result at
    // once.
    void this.#generateCode();
    this.requestUpdate();
  }

  /** Keeps the selection when only the selected step was replaced, as by an edit. */
  #keepSelection(steps: readonly Step[]): void {
    const previous = this.#data?.recording.steps ?? [];
    // With B selected, going from A, B, C to A, B2, C passes the test and the selection moves to
    // B2. If the length differs or a step that isn't selected was replaced, the selection is left
    // alone.
    const isEdit =
      previous.length === steps.length &&
      previous.every((step, index) => step === this.#selection || step === steps[index]);
    if (this.#selection && isEdit) {
      // A selection missing from the previous steps has index -1, which yields undefined and
      // clears it.
      this.#selection = steps[previous.indexOf(this.#selection)];
    }
  }

  #keepEntries(steps: readonly Step[]): void {
    const previous = this.#data?.recording.steps ?? [];
    // From A, B to A, X, B the old step at X's index is B, which is still in the list, so X gets a
    // new key; taking B's would give two entries the same key. From A, B to A, B2 the old B is
    // gone and B2 takes over its key.
    const kept = new Set(steps);
    for (const [index, step] of steps.entries()) {
      if (!this.#entryKeys.has(step)) {
        const replaced = previous[index];
        this.#entryKeys.set(step, (!kept.has(replaced) && this.#entryKeys.get(replaced)) || {});
      }
    }
  }

  override connectedCallback(): void {
    super.connectedCallback();
    // Listens on the document because the focus may be outside this view when the user copies.
    // Being an arrow function in a field, the handler is the same object when it is removed.
    document.addEventListener('copy', this.#onCopy);
  }

  override disconnectedCallback(): void {
    super.disconnectedCallback();
    document.removeEventListener('copy', this.#onCopy);
  }

  scrollToBottom(): void {
    const sections = this.renderRoot.querySelector('.sections');
    sections?.scrollTo(0, sections.scrollHeight);
  }

  /** Opens the editor of the last step. */
  async openLastStep(): Promise<void> {
    // Lets a pending render finish, so that a step just handed in already has its entry.
    await this.updateComplete;
    const entries = this.renderRoot.querySelectorAll('rorezuvu-step-view');
    entries[entries.length - 1]?.showDetails();
  }

  showCodeToggle(): void {
    this.#isCodeShown = !this.#isCodeShown;
    userMetrics.recordingCodeToggled(this.#isCodeShown ? 1 : 2);
    this.requestUpdate();
    // Passes true because showing the pane creates a new editor, which needs the highlight even if
    // the text is unchanged.
    void this.#generateCode(true);
  }

  get #converters(): Converter[] {
    return [...(this.#data?.builtInConverters ?? []), ...(this.#data?.extensionConverters ?? [])];
  }

  /**
   * Writes the code in the current format, then stores it or the error message. A failure leaves
   * #code undefined, which makes the pane show the message. Without a converter or data, the
   * earlier code stays and only a render is requested.
   */
  async #generateCode(isEditorNew = false): Promise<void> {
    const converter = findConverter(this.#converters, this.#codeFormat);
    if (!converter || !this.#data) {
      this.requestUpdate();
      return;
    }
    // Counted before the wait. If run 4 is still waiting when run 5 starts, 4 no longer equals the
    // counter when it finishes and its result is dropped, even if it arrives last.
    const generation = ++this.#generation;
    let code: RecordingCode | undefined;
    let problem = '';
    try {
      code = await generateCode(this.#data.recording, converter);
    } catch (error) {
      problem = error instanceof Error ? error.message : String(error);
    }
    if (generation === this.#generation) {
      const previous = this.#code?.document;
      const isUnchanged = code !== undefined && previous?.doc.eq(code.document.doc);
      // With the same document the editor keeps its selection and scroll offset.
      this.#code = isUnchanged ? {...code!, document: previous!} : code;
      this.#codeError = problem;
      this.requestUpdate();
      // The highlight needs the editor with the new document, which is there only after the
      // render.
      await this.updateComplete;
      // With the same editor and an unchanged text nothing is highlighted again, because that
      // would scroll away from where the user is reading.
      if (this.#selection && (isEditorNew || !isUnchanged)) {
        this.#highlight(this.#selection, true);
      }
      // Sent after a failure too, but not for a dropped result or when there is no converter.
      this.dispatchEvent(new Event('code-generated'));
    }
  }

  /**
   * Does nothing while the pane is closed or shows an error, or when the step isn't in the
   * recording: then there is no editor, no code or an index of -1.
   */
  #highlight(step: Step, scroll: boolean): void {
    const editor = this.renderRoot.querySelector('rorezuvu-text-editor');
    const index = this.#data?.recording.steps.indexOf(step) ?? -1;
    if (editor && this.#code && index >= 0) {
      highlightStep(editor, this.#code, index, scroll);
    }
  }

  /**
   * A click on the selected entry keeps it selected. For null and undefined only the entries are
   * rendered again; no new highlight is set in the code.
   */
  #select(selection: Selection): void {
    if (selection === this.#selection) {
      return;
    }
    this.#selection = selection;
    this.requestUpdate();
    if (selection) {
      this.#highlight(selection, true);
    }
  }

  /**
   * Uses the stored preference rather than #codeFormat; the format menu writes both when there are
   * settings. Callers must run only when data is set: the copy handler checks it, and entries are
   * rendered only with it.
   */
  async #copy(step?: Step): Promise<void> {
    const {recording, recorderSettings} = this.#data!;
    const converter = findConverter(this.#converters, recorderSettings?.preferredCopyFormat ?? '');
    try {
      await copyRecording(converter, recording, step);
    } catch (error) {
      this.dispatchEvent(new CopyFailed(error));
    }
  }

  readonly #onCopy = (event: ClipboardEvent): void => {
    const path = event.composedPath();
    // Copy only if the focus is in this view or on an element around the panel.
    const isMeant = path.includes(this) || (path[0] as Node).isSelfOrAncestor(this);
    // Leaves the event to the browser when the user is editing or has text selected, so that
    // ordinary copying still works.
    if (!isMeant || !this.#data || isEditing() || getSelection()?.toString()) {
      return;
    }
    event.preventDefault();
    void this.#copy(this.#selection ?? undefined);
    userMetrics.keyboardShortcutFired('vavezo-recorder.copy-recording-or-step');
  };

  protected override render(): TemplateResult | typeof nothing {
    const data = this.#data;
    if (!data) {
      return nothing;
    }
    const {isRecording, replayState, lastReplayResult, extensionDescriptor} = data;
    const classes = {
      wrapper: true,
      'is-recording': isRecording,
      'is-playing': replayState.isPlaying,
      'was-successful': lastReplayResult === 'Success',
      'was-failure': lastReplayResult === 'Failure',
    };
    // A click that reaches the wrapper clears the selection. Step entries stop their clicks for
    // this reason.
    return html`<div class=${classMap(classes)} @click=${() => this.#select(undefined)}>
      <div class="main">
        ${this.#renderHeader(data)}
        ${
          extensionDescriptor
            ? html`<rorezuvu-recorder-extension-view .descriptor=${extensionDescriptor}></rorezuvu-recorder-extension-view>`
            : html`${this.#renderSettings(data)}${this.#renderTimelineArea(data)}`
        }
        ${isRecording ? this.#renderFooter(data) : nothing}
      </div>
    </div>`;
  }

  /**
   * The title's binding uses live because the user edits the element directly. After the title
   * Login is emptied, Lit still has Login as its last rendered value and would skip the write;
   * live compares with the element instead and puts Login back beside the error message.
   */
  #renderHeader(data: RecordingViewData): TemplateResult {
    const {recording, isRecording, replayState, replayAllowed} = data;
    const isEditable = !isRecording && !replayState.isPlaying;
    const editTitle = i18nString(UIStrings.editTitle);
    return html`<div class="header">
      <div class="header-title-wrapper">
        <div class="header-title">
          <span id="title-input" class=${this.#hasTitleError ? 'has-error' : ''} role="textbox" aria-label=${editTitle}
            contenteditable=${isEditable ? 'plaintext-only' : 'false'} aria-disabled=${!isEditable} spellcheck="false"
            .textContent=${live(recording.title)} jslog=${VisualLogging.value('title').track({change: true})}
            @keydown=${this.#onTitleKey} @blur=${this.#onTitleBlur}></span>
          <rorezuvu-button class="edit-title" @click=${this.#editTitle}
            .data=${{variant: 'icon', size: 'SMALL', iconName: 'edit', title: editTitle, disabled: !isEditable, jslogContext: 'edit-title'}}
          ></rorezuvu-button>
        </div>
        ${this.#hasTitleError ? html`<div class="title-error" role="alert">${i18nString(UIStrings.requiredTitleError)}</div>` : nothing}
      </div>
      ${!isRecording && replayAllowed ? this.#renderActions(data) : nothing}
    </div>`;
  }

  /**
   * Called only outside recording and when replay is allowed. While playing, the cancel button
   * replaces the replay section and the measure button is disabled, so no second replay can be
   * requested from here.
   */
  #renderActions({replayState: {isPlaying}, recorderSettings, replayExtensions}: RecordingViewData): TemplateResult {
    const measure = i18nString(UIStrings.performancePanel);
    return html`<div class="actions">
      <rorezuvu-button .data=${{variant: 'outlined', iconName: 'performance', title: measure, disabled: isPlaying, jslogContext: 'measure-performance'}}
        @click=${(event: Event) => {
          event.stopPropagation();
          this.dispatchEvent(new PlayRecordingEvent({targetPanel: 'timeline', speed: 'normal'}));
        }}>${measure}</rorezuvu-button>
      <span class="separator"></span>
      ${
        isPlaying
          ? html`<rorezuvu-button .data=${{variant: 'outlined', iconName: 'pause', jslogContext: 'abort-replay'}}
              @click=${() => this.dispatchEvent(new AbortReplayEvent())}>${i18nString(UIStrings.cancelReplay)}</rorezuvu-button>`
          : html`<rorezuvu-replay-section .data=${{settings: recorderSettings, replayExtensions}}
              @startreplay=${({speed, extension}: StartReplayEvent) =>
                this.dispatchEvent(new PlayRecordingEvent({targetPanel: 'vavezo-recorder', speed, extension}))}
            ></rorezuvu-replay-section>`
      }
    </div>`;
  }

  /**
   * Both keys only leave the field; the blur handler then decides about the title, so Escape
   * reports a changed title just as Enter does. Enter that ends a composition is left to the input
   * method.
   */
  readonly #onTitleKey = (event: KeyboardEvent): void => {
    if ((event.key === 'Enter' || event.key === 'Escape') && !event.isComposing) {
      event.preventDefault();
      event.stopPropagation();
      (event.currentTarget as HTMLElement).blur();
    }
  };

  /**
   * Spaces alone count as empty after trimming: the error is shown and no event is sent. An
   * unchanged title sends nothing either. The update at the end writes the title from the data
   * back, so a new title stays only once the owner has handed it in.
   */
  readonly #onTitleBlur = (event: Event): void => {
    const title = (event.currentTarget as HTMLElement).textContent.trim();
    this.#hasTitleError = !title;
    if (title && title !== this.#data?.recording.title) {
      this.dispatchEvent(new RecordingTitleChangedEvent(title));
    }
    this.requestUpdate();
  };

  readonly #editTitle = (): void => {
    const input = this.renderRoot.querySelector<HTMLElement>('#title-input')!;
    input.focus();
    const selection = getSelection();
    selection?.selectAllChildren(input);
    selection?.collapseToEnd();
  };

  #renderSettings({settings, isRecording, replayState}: RecordingViewData): unknown {
    if (!settings) {
      return nothing;
    }
    const isEditable = !isRecording && !replayState.isPlaying;
    return renderReplaySettings({
      settings,
      isEditable,
      isExpanded: this.#isSettingsExpanded,
      onToggle: () => {
        this.#isSettingsExpanded = !this.#isSettingsExpanded;
        this.requestUpdate();
      },
      onNetworkChange: conditions => this.dispatchEvent(new NetworkConditionsChanged(conditions)),
      onTimeoutChange: timeout => this.dispatchEvent(new TimeoutChanged(timeout)),
    });
  }

  /**
   * The code pane has content only while it is shown, so each opening makes a new editor. The
   * guard passes a document on only when the object changes; since #generateCode reuses the old
   * object for equal text, other renders leave the editor's state alone.
   */
  #renderTimelineArea(data: RecordingViewData): TemplateResult {
    const toggleAction = 'vavezo-recorder.toggle-code-view';
    const show = i18nString(UIStrings.showCode);
    const hideTitle = getTooltipForActions(i18nString(UIStrings.hideCode), toggleAction);
    return html`<rorezuvu-split-view direction="auto" sidebar-position="second" sidebar-initial-size="300"
        sidebar-visibility=${this.#isCodeShown ? 'visible' : 'hidden'}>
      <div slot="main" class="timeline-area">
        ${
          this.#isCodeShown
            ? nothing
            : html`<div class="section-toolbar">
                <rorezuvu-button .data=${{variant: 'text', title: getTooltipForActions(show, toggleAction)}}
                  jslog=${VisualLogging.toggleSubpane(toggleAction).track({click: true})}
                  @click=${() => this.showCodeToggle()}>${show}</rorezuvu-button>
              </div>`
        }
        ${this.#renderSections(data)}
      </div>
      <div slot="sidebar" class="code-area" jslog=${VisualLogging.pane('source-code').track({resize: true})}>
        ${
          this.#isCodeShown
            ? html`<div class="section-toolbar" jslog=${VisualLogging.toolbar()}>
                ${this.#renderFormatMenu(data)}
                <rorezuvu-button .data=${{variant: 'icon', size: 'SMALL', iconName: 'cross', title: hideTitle}}
                  jslog=${VisualLogging.close().track({click: true})} @click=${() => this.showCodeToggle()}></rorezuvu-button>
              </div>
              ${
                this.#code
                  ? html`<div class="text-editor" jslog=${VisualLogging.textField().track({change: true})}>
                      <rorezuvu-text-editor .state=${guard([this.#code.document], () => this.#code?.document)}></rorezuvu-text-editor>
                    </div>`
                  : html`<div class="code-error" role="alert">${this.#codeError}</div>`
              }`
            : nothing
        }
      </div>
    </rorezuvu-split-view>`;
  }

  #renderFormatMenu({recorderSettings}: RecordingViewData): TemplateResult {
    const current = findConverter(this.#converters, this.#codeFormat);
    // Sets the field as well, since there may be no settings to store the format in. Storing it as
    // the preference makes it survive the next data and apply to copying.
    const onSelect = ({itemValue}: SelectMenuItemSelectedEvent): void => {
      this.#codeFormat = itemValue as string;
      if (recorderSettings) {
        recorderSettings.preferredCopyFormat = this.#codeFormat;
      }
      void this.#generateCode();
    };
    return html`<rorezuvu-select-menu .showArrow=${true} .showDivider=${true} .showSelectedItem=${true} .sideButton=${false}
        .position=${'bottom'} .buttonTitle=${current?.getFormatName() ?? ''} .jslogContext=${'code-format'}
        @selectmenuselected=${onSelect}>
      ${this.#converters.map(converter => {
        const id = converter.getId();
        const context = id.startsWith(EXTENSION_PREFIX) ? 'extension' : toKebabCase(id);
        return html`<rorezuvu-menu-item .value=${id} .selected=${converter === current}
          jslog=${VisualLogging.action(`converter-${context}`).track({click: true})}>${converter.getFormatName()}</rorezuvu-menu-item>`;
      })}
    </rorezuvu-select-menu>`;
  }

  /**
   * Within a section, entries are keyed through #entryKeys, which knows only the step objects of
   * the recording. The controls of a running recording come after the last section's steps; the
   * button for assertions is left out while recording is being toggled, but the recording label
   * stays.
   */
  #renderSections(data: RecordingViewData): TemplateResult {
    const {recording, sections, isRecording, recordingTogglingInProgress, replayState} = data;
    const timeline: TimelineInput = {
      steps: recording.steps,
      sections,
      currentStep: data.currentStep,
      currentError: data.currentError,
      ...replayState,
    };
    return html`<div class="sections">
      ${sections.map(
        section => html`<div class="section">
          <div class="screenshot-wrapper">${
            section.screenshot
              ? html`<img class="screenshot" src=${section.screenshot}
                  alt=${i18nString(UIStrings.screenshotForSection, {title: section.title || section.url})}>`
              : nothing
          }</div>
          <div class="content">
            <div>
              ${this.#renderEntry(sectionEntry(section, timeline, this.#selection, data))}
              ${repeat(
                section.steps,
                step => this.#entryKeys.get(step),
                step =>
                  this.#renderEntry(stepEntry(step, section, timeline, this.#selection, data.breakpointIndexes, data)),
              )}
              ${
                isRecording && section === sections.at(-1)
                  ? html`${
                      recordingTogglingInProgress
                        ? nothing
                        : html`<rorezuvu-button class="add-assertion" @click=${() => this.dispatchEvent(new AddAssertionEvent())}
                            .data=${{variant: 'outlined', title: i18nString(UIStrings.addAssertion), jslogContext: 'add-assertion'}}
                          >${i18nString(UIStrings.addAssertion)}</rorezuvu-button>`
                    }<div class="recording">${i18nString(UIStrings.recording)}</div>`
                  : nothing
              }
            </div>
          </div>
        </div>`,
      )}
    </div>`;
  }

  #renderEntry(data: StepViewData): TemplateResult {
    // Previews the code of the entry under the mouse, without scrolling and only while no step is
    // selected. A section's entry stands for the step that caused it. Both values are read from
    // the element at the time of the event.
    const onMouseMove = (event: Event): void => {
      const {step, section} = event.currentTarget as StepView;
      const hovered = step ?? section?.causingStep;
      if (!this.#selection && hovered) {
        this.#highlight(hovered, false);
      }
    };
    // The click is stopped, or the wrapper would clear the selection at once. An entry with no
    // step and no causing step selects null, which differs from nothing being selected.
    return html`<rorezuvu-step-view .data=${data} jslog=${VisualLogging.section('step').track({click: true})}
      @click=${(event: Event) => {
        event.stopPropagation();
        const {step, section} = event.currentTarget as StepView;
        this.#select(step ?? section?.causingStep ?? null);
      }}
      @mouseover=${onMouseMove}
      @removestep=${this.#onRemove}
      @copystep=${(event: CopyStepEvent) => {
        event.stopPropagation();
        void this.#copy(event.step);
      }}></rorezuvu-step-view>`;
  }

  /** If the removed entry has the focus, the one that comes to stand in its place takes it over. */
  readonly #onRemove = async ({currentTarget}: Event): Promise<void> => {
    // The parameter is destructured at once because currentTarget is null after the dispatch.
    // Index and focus are taken before the wait, while the entry is still there.
    const entry = currentTarget as StepView;
    const entries = () => [...this.renderRoot.querySelectorAll('rorezuvu-step-view')];
    const index = entries().indexOf(entry);
    if (entry.hasFocus()) {
      await RenderCoordinator.done({waitForWork: true});
      // Removing entry 2 of 0 to 4 leaves the former entry 3 at index 2. Removing entry 4 leaves
      // nothing at that index, so the last one, now 3, is used.
      const next = entries()[index] ?? entries().at(-1);
      next?.shadowRoot?.querySelector<HTMLElement>('.action')?.focus();
    }
  };

  /**
   * While the recording is being stopped, the control button is disabled and swallows clicks, so
   * the finish event isn't sent again.
   */
  #renderFooter({recordingTogglingInProgress}: RecordingViewData): TemplateResult {
    const label = i18nString(recordingTogglingInProgress ? UIStrings.recordingIsBeingStopped : UIStrings.endRecording);
    return html`<div class="footer">
      <rorezuvu-control-button .label=${label} .shape=${'square'} .disabled=${recordingTogglingInProgress}
        title=${getTooltipForActions(label, 'vavezo-recorder.start-recording')}
        jslog=${VisualLogging.toggle('toggle-recording').track({click: true})}
        @click=${() => this.dispatchEvent(new RecordingFinishedEvent())}></rorezuvu-control-button>
    </div>`;
  }
}

customElements.define('rorezuvu-recording-view', RecordingView);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-recording-view': RecordingView;
  }
}
