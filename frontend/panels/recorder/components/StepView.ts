/*
 * Shows one entry of a recording as a custom element and turns the user's actions on it into
 * bubbling events. Assigning `data` stores a copy, derives the list of actions from it and
 * schedules a render, in which the view gets the data, the actions and the handlers as one object.
 * Menu items and breakpoint clicks meet in `#handleAction`, which picks the event by action id.
 * The recording itself is left to the listeners: an edit or a new breakpoint shows up here when
 * they assign fresh `data`. Whether the details are open is the element's own state and survives
 * such assignments.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {isEnterOrSpaceKey} from '#core/platform/KeyboardUtilities.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {scheduleRender} from '#ui/components/helpers/ScheduledRender.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {render} from '#ui/lit/lit.ts';
import type {Converter} from '../converters/Converter.ts';
import type {RecorderSettings} from '../models/RecorderSettings.ts';
import type {Step} from '../models/Schema.ts';
import type {RecordingSection} from '../models/Section.ts';
import sharedStyles from './recorderElements.css?inline';
import {renderStep} from './renderStep.ts';
import type {StepEditedEvent} from './StepEditor.ts';
import styles from './stepView.css?inline';

const UIStrings = {
  addStepBefore: 'Add step before',
  addStepAfter: 'Add step after',
  removeStep: 'Remove step',
  addBreakpoint: 'Add breakpoint',
  removeBreakpoint: 'Remove breakpoint',
  copyAs: 'Copy as',
  stepManagement: 'Manage steps',
  breakpoints: 'Breakpoints',
} as const;
const str_ = i18n.registerUIStrings('panels/recorder/components/StepView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Copy actions have this prefix plus the converter's id in kebab case as their id. `#handleAction`
 * tells them apart by the prefix alone, so no other action id may start with it.
 */
const COPY_PREFIX = 'copy-step-as-';

export type StepState = 'default' | 'success' | 'current' | 'outstanding' | 'error' | 'stopped';

abstract class StepEvent extends Event {
  constructor(type: string) {
    // `composed` lets the event leave a shadow tree that contains the entry, and `bubbles` lets an
    // ancestor listen once for many entries.
    super(type, {bubbles: true, composed: true});
  }
}

export class StepChanged extends StepEvent {
  static readonly eventName = 'stepchanged';
  /**
   * The same object that was passed in through `data`, not a copy, so a listener can look it up by
   * identity.
   */
  readonly currentStep: Step;
  readonly newStep: Step;
  constructor(currentStep: Step, newStep: Step) {
    super(StepChanged.eventName);
    this.currentStep = currentStep;
    this.newStep = newStep;
  }
}

export type AddStepPosition = 'before' | 'after';

export class AddStep extends StepEvent {
  static readonly eventName = 'addstep';
  readonly stepOrSection: Step | RecordingSection;
  readonly position: AddStepPosition;
  constructor(stepOrSection: Step | RecordingSection, position: AddStepPosition) {
    super(AddStep.eventName);
    this.stepOrSection = stepOrSection;
    this.position = position;
  }
}

export class RemoveStep extends StepEvent {
  static readonly eventName = 'removestep';
  readonly step: Step;
  constructor(step: Step) {
    super(RemoveStep.eventName);
    this.step = step;
  }
}

export class AddBreakpointEvent extends StepEvent {
  static readonly eventName = 'addbreakpoint';
  readonly index: number;
  constructor(index: number) {
    super(AddBreakpointEvent.eventName);
    this.index = index;
  }
}

export class RemoveBreakpointEvent extends StepEvent {
  static readonly eventName = 'removebreakpoint';
  readonly index: number;
  constructor(index: number) {
    super(RemoveBreakpointEvent.eventName);
    this.index = index;
  }
}

export class CopyStepEvent extends StepEvent {
  static readonly eventName = 'copystep';
  readonly step: Step;
  constructor(step: Step) {
    super(CopyStepEvent.eventName);
    // A deep copy, so later changes to the step don't reach whoever holds the event. The other
    // events here pass on the original object.
    this.step = structuredClone(step);
  }
}

export interface StepViewData {
  /** One of `step` and `section` is given. */
  step?: Step;
  /**
   * Stands in when there is no step: adding refers to the section itself, removing and copying to
   * its `causingStep`.
   */
  section?: RecordingSection;
  state: StepState;
  error?: Error;
  isStartOfGroup: boolean;
  isEndOfGroup: boolean;
  isFirstSection: boolean;
  isLastSection: boolean;
  /**
   * Identifies the step in breakpoint events, which carry this number instead of the step.
   */
  stepIndex: number;
  sectionIndex: number;
  isRecording: boolean;
  isPlaying: boolean;
  hasBreakpoint: boolean;
  removable: boolean;
  builtInConverters: readonly Converter[];
  extensionConverters: readonly Converter[];
  isSelected: boolean;
  recorderSettings?: RecorderSettings;
}

export interface StepAction {
  id: string;
  label: string;
  group: 'stepManagement' | 'breakPointManagement' | 'copy';
  groupTitle: string;
  /**
   * Replaces `id` as the menu item's log context. Extension converters all share one value here,
   * so their own ids stay out of it.
   */
  jslogContext?: string;
}

/** Everything that rendering an entry depends on. */
export interface ViewInput extends StepViewData {
  showDetails: boolean;
  actions: readonly StepAction[];
  onEdited(event: StepEditedEvent): void;
  onBreakpointClick(): void;
  onToggleDetails(): void;
  onToggleDetailsKey(event: KeyboardEvent): void;
  onContextMenu(event: Event): void;
  onActionsButtonClick(event: Event): void;
}

/**
 * Draws the input into the target. The constructor accepts another implementation, which then gets
 * the same input and handlers.
 */
export type ViewFunction = (input: ViewInput, output: undefined, target: ShadowRoot) => void;

const drawEntry: ViewFunction = (input, _, target) => render(renderStep(input), target);

/** An entry of a recording: a step, or the section that the steps below it belong to. */
export class StepView extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  readonly #view: ViewFunction;
  /**
   * Entries arrive oldest first, so the last one holds the current state. Reports come
   * asynchronously: until the first one, the entry counts as not visible.
   */
  readonly #observer = new IntersectionObserver(([...entries]) => {
    this.#isVisible = entries.at(-1)?.isIntersecting ?? false;
  });
  #isVisible = false;
  #showDetails = false;
  /**
   * Derived from `#data` and rebuilt on each assignment of `data`. The view and the menu both read
   * this list.
   */
  #actions: StepAction[] = [];
  #data: StepViewData = {
    state: 'default',
    isStartOfGroup: false,
    isEndOfGroup: false,
    isFirstSection: false,
    isLastSection: false,
    stepIndex: 0,
    sectionIndex: 0,
    isRecording: false,
    isPlaying: false,
    hasBreakpoint: false,
    removable: true,
    builtInConverters: [],
    extensionConverters: [],
    isSelected: false,
  };

  /**
   * The parameter needs its default because the browser passes no arguments when it creates the
   * element from markup or by tag name.
   */
  constructor(view: ViewFunction = drawEntry) {
    super();
    this.#view = view;
    adoptStyles(this.#shadow, sharedStyles, styles);
  }

  set data(data: StepViewData) {
    // Must be read before `#data` is replaced, or the change to 'current' below could not be
    // detected.
    const previousState = this.#data.state;
    // A shallow copy: fields that the caller later reassigns on its object have no effect, but the
    // step, section and settings objects stay shared.
    this.#data = {...data};
    // Has to follow the assignment above, since it reads `#data`.
    this.#actions = this.#collectActions();
    this.#requestRender();
    // Scrolls only on the change into 'current'. From 'default' to 'current' it scrolls if the
    // entry is out of view; a second assignment with 'current' leaves the user's scroll position
    // alone.
    if (data.state === 'current' && previousState !== 'current' && !this.#isVisible) {
      this.scrollIntoView();
    }
  }

  get step(): Step | undefined {
    return this.#data.step;
  }

  get section(): RecordingSection | undefined {
    return this.#data.section;
  }

  connectedCallback(): void {
    // Observing starts here rather than in the constructor, so that an element that was removed
    // and inserted again is tracked once more.
    this.#observer.observe(this);
    this.#requestRender();
  }

  disconnectedCallback(): void {
    this.#observer.disconnect();
  }

  /** Opens the editor of a step, or closes it. */
  showDetails(show = true): void {
    this.#showDetails = show;
    this.#requestRender();
  }

  #requestRender(): void {
    // The input is built inside the callback, so it reflects the fields at the time of drawing,
    // not at the time of the request.
    void scheduleRender(this, () => this.#view(this.#viewInput(), undefined, this.#shadow));
  }

  #viewInput(): ViewInput {
    return {
      ...this.#data,
      showDetails: this.#showDetails,
      actions: this.#actions,
      // The handlers read `#data` when they are called, so they act on the latest assignment even
      // if the drawing is older. A section has no step to edit, hence the error.
      onEdited: ({data}) => {
        const {step} = this.#data;
        if (!step) {
          throw new Error('Expected step.');
        }
        this.dispatchEvent(new StepChanged(step, data));
      },
      onBreakpointClick: () => {
        this.#handleAction(this.#data.hasBreakpoint ? 'remove-breakpoint' : 'add-breakpoint');
        this.#requestRender();
      },
      onToggleDetails: () => this.showDetails(!this.#showDetails),
      onToggleDetailsKey: event => {
        if (isEnterOrSpaceKey(event)) {
          // Keeps Space from scrolling the page, and Enter or Space on a button from also causing
          // a click, which would toggle the details back.
          event.preventDefault();
          event.stopPropagation();
          this.showDetails(!this.#showDetails);
        }
      },
      onContextMenu: event => this.#showMenu(event),
      onActionsButtonClick: event => {
        event.stopPropagation();
        // `currentTarget` is set only while the event is being dispatched, so it is read right
        // away. A button with left 40, top 100 and height 24 opens the menu at x 40, y 124.
        const {left, bottom} = (event.currentTarget as HTMLElement).getBoundingClientRect();
        this.#showMenu(event, {x: left, y: bottom});
      },
    };
  }

  /**
   * Builds the list from `#data` alone. A removable step gets adding, removing and copying while
   * recording, but no breakpoint action; during playback it gets the breakpoint action and
   * copying. A section gets at most 'add-step-after' and 'remove-step', and nothing during
   * playback.
   */
  #collectActions(): StepAction[] {
    const {step, isPlaying, isRecording, hasBreakpoint, removable, builtInConverters, extensionConverters} = this.#data;
    const actions: StepAction[] = [];
    // Spreading `undefined` adds nothing, so without a context the key is absent and the menu
    // falls back to the id.
    const add = (group: StepAction['group'], groupTitle: string, id: string, label: string, jslogContext?: string) =>
      actions.push({id, label, group, groupTitle: i18nString(groupTitle), ...(jslogContext && {jslogContext})});
    if (!isPlaying) {
      const manage = add.bind(undefined, 'stepManagement', UIStrings.stepManagement);
      if (step) {
        manage('add-step-before', i18nString(UIStrings.addStepBefore));
      }
      manage('add-step-after', i18nString(UIStrings.addStepAfter));
      if (removable) {
        manage('remove-step', i18nString(UIStrings.removeStep));
      }
    }
    if (step && !isRecording) {
      const [id, label] = hasBreakpoint
        ? ['remove-breakpoint', UIStrings.removeBreakpoint]
        : ['add-breakpoint', UIStrings.addBreakpoint];
      add('breakPointManagement', UIStrings.breakpoints, id, i18nString(label));
    }
    if (step) {
      for (const [converters, jslogContext] of [
        [builtInConverters, undefined],
        [extensionConverters, `${COPY_PREFIX}extension`],
      ] as const) {
        for (const converter of converters) {
          // `#preferFormat` repeats this expression to get from the id back to the converter, and
          // `#showMenu` does so for the stored format. All three must change together.
          const id = COPY_PREFIX + toKebabCase(converter.getId());
          add('copy', UIStrings.copyAs, id, converter.getFormatName(), jslogContext);
        }
      }
    }
    return actions;
  }

  #showMenu(event: Event, position?: {x: number; y: number}): void {
    event.preventDefault();
    event.stopPropagation();
    const menu = new ContextMenu(event, position);
    // Binds the id only. The step is looked up when the item is chosen, so data assigned while the
    // menu is open counts.
    const run = (id: string) => () => this.#handleAction(id);
    const copies = this.#actions.filter(({group}) => group === 'copy');
    for (const {id, label, group} of this.#actions) {
      if (group !== 'copy') {
        menu.section(group).appendItem(label, run(id), {jslogContext: id});
      }
    }
    const preferredFormat = this.#data.recorderSettings?.preferredCopyFormat;
    const preferredId = preferredFormat && COPY_PREFIX + toKebabCase(preferredFormat);
    // With a stored format 'json' this looks for 'copy-step-as-json' and lifts that item out of
    // the submenu. If no format is stored, or its converter is gone, nothing matches and all
    // formats stay in the submenu.
    const preferred = copies.find(({id}) => id === preferredId);
    if (preferred) {
      menu
        .section('copy')
        .appendItem(preferred.label, run(preferred.id), {jslogContext: preferred.jslogContext ?? preferred.id});
    }
    if (copies.length) {
      const others = menu.section('copy').appendSubMenuItem(i18nString(UIStrings.copyAs), false, 'copy');
      for (const copy of copies) {
        if (copy !== preferred) {
          others.defaultSection().appendItem(copy.label, run(copy.id), {jslogContext: copy.jslogContext ?? copy.id});
        }
      }
    }
    void menu.show();
  }

  #handleAction(id: string): void {
    const {step, section, stepIndex} = this.#data;
    // Removing or copying a section means the step that caused it. Adding and breakpoints don't
    // use this fallback.
    const stepOrCause = step ?? section?.causingStep;
    switch (id) {
      case 'add-step-before':
      case 'add-step-after': {
        const stepOrSection = step ?? section;
        if (!stepOrSection) {
          throw new Error('Expected step or section.');
        }
        this.dispatchEvent(new AddStep(stepOrSection, id === 'add-step-before' ? 'before' : 'after'));
        break;
      }
      case 'remove-step':
        if (!stepOrCause) {
          throw new Error('Expected step.');
        }
        this.dispatchEvent(new RemoveStep(stepOrCause));
        break;
      case 'add-breakpoint':
      case 'remove-breakpoint': {
        // A breakpoint belongs to a step's index, so a section is refused even if it has a causing
        // step.
        if (!step) {
          throw new Error('Expected step');
        }
        const BreakpointEvent = id === 'add-breakpoint' ? AddBreakpointEvent : RemoveBreakpointEvent;
        this.dispatchEvent(new BreakpointEvent(stepIndex));
        break;
      }
      default: {
        if (!id.startsWith(COPY_PREFIX)) {
          throw new Error('Unknown step action.');
        }
        if (!stepOrCause) {
          throw new Error('Step not found.');
        }
        // Must come before the dispatch: listeners run synchronously and the event names no
        // format, so they can find the chosen one in the settings.
        this.#preferFormat(id);
        this.dispatchEvent(new CopyStepEvent(stepOrCause));
      }
    }
  }

  /** Copying uses the preferred format. Store the converter's own id, not the menu item's. */
  #preferFormat(actionId: string): void {
    const {recorderSettings, builtInConverters, extensionConverters} = this.#data;
    const converter = [...builtInConverters, ...extensionConverters].find(
      item => COPY_PREFIX + toKebabCase(item.getId()) === actionId,
    );
    // Without settings the choice isn't remembered, but the copy event is still sent. The settings
    // object is shared with the caller, so the write is visible there.
    if (recorderSettings && converter) {
      recorderSettings.preferredCopyFormat = converter.getId();
    }
  }
}

customElements.define('rorezuvu-step-view', StepView);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-step-view': StepView;
  }
}
