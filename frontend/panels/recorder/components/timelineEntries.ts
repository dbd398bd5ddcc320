/*
 * Computes what each entry of a recording's timeline shows, from the steps, the sections and the
 * position of the replay. The two state functions place an entry before, at or after the current
 * step; the two entry functions add the flags for grouping, selection and removal. Nothing is
 * stored here, and steps and sections are compared by identity, so callers must pass the objects
 * that are in the input.
 */
import type {Step} from '../models/Schema.ts';
import type {RecordingSection} from '../models/Section.ts';
import type {StepState, StepViewData} from './StepView.ts';

/** The state that the entries of a recording show. */
export interface TimelineInput {
  steps: readonly Step[];
  sections: readonly RecordingSection[];
  /** Where the replay is, was stopped, or failed. */
  currentStep?: Step;
  currentError?: Error;
  isPlaying: boolean;
  isPausedOnBreakpoint: boolean;
}

export function stateOfStep(step: Step, input: TimelineInput): StepState {
  const {steps, currentStep, currentError} = input;
  if (!currentStep) {
    return 'default';
  }
  if (step === currentStep) {
    // An error goes before the playing flags. With neither, the replay ended at this step, which
    // counts as done.
    if (currentError) {
      return 'error';
    }
    return input.isPlaying ? (input.isPausedOnBreakpoint ? 'stopped' : 'current') : 'success';
  }
  const currentIndex = steps.indexOf(currentStep);
  if (currentIndex < 0) {
    return 'default';
  }
  // With steps a, b, c and b current, a has index 0 < 1 and is a success, while c has 2 and is
  // outstanding.
  return steps.indexOf(step) < currentIndex ? 'success' : 'outstanding';
}

export function stateOfSection(section: RecordingSection, input: TimelineInput): StepState {
  const {sections, currentStep, currentError} = input;
  if (!currentStep) {
    return 'default';
  }
  const currentIndex = sections.findIndex(({steps}) => steps.includes(currentStep));
  if (currentIndex < 0 && currentError) {
    return 'error';
  }
  // The section that holds the current step counts as reached, even while that step runs or fails.
  // If no section holds it and there is no error, -1 leaves each listed section outstanding.
  return currentIndex >= sections.indexOf(section) ? 'success' : 'outstanding';
}

type SharedData = Pick<StepViewData, 'isRecording' | 'builtInConverters' | 'extensionConverters' | 'recorderSettings'>;

/** Undefined if nothing is selected; null for a section that no step has opened. */
export type Selection = Step | null | undefined;

/**
 * An empty section closes its own group, as no step entry follows to do it. A section without a
 * causing step compares as null, so a null selection marks it.
 */
export function sectionEntry(
  section: RecordingSection,
  input: TimelineInput,
  selection: Selection,
  {isRecording}: SharedData,
): StepViewData {
  const index = input.sections.indexOf(section);
  const state = stateOfSection(section, input);
  const isEmpty = section.steps.length === 0;
  return {
    section,
    state,
    error: state === 'error' ? input.currentError : undefined,
    isStartOfGroup: true,
    isEndOfGroup: isEmpty,
    isFirstSection: index === 0,
    isLastSection: isEmpty && index === input.sections.length - 1,
    stepIndex: -1,
    sectionIndex: index,
    isRecording,
    isPlaying: input.isPlaying,
    hasBreakpoint: false,
    removable: input.steps.length > 1 && section.causingStep !== undefined,
    builtInConverters: [],
    extensionConverters: [],
    isSelected: selection !== undefined && selection === (section.causingStep ?? null),
  };
}

/**
 * Breakpoints are looked up by the step's index in the whole recording, not in its section.
 */
export function stepEntry(
  step: Step,
  section: RecordingSection,
  input: TimelineInput,
  selection: Selection,
  breakpointIndexes: ReadonlySet<number>,
  shared: SharedData,
): StepViewData {
  const {steps, sections} = input;
  const index = steps.indexOf(step);
  return {
    ...shared,
    step,
    state: stateOfStep(step, input),
    error: step === input.currentStep ? input.currentError : undefined,
    isStartOfGroup: false,
    isEndOfGroup: step === section.steps.at(-1),
    isFirstSection: false,
    isLastSection: section === sections.at(-1) && step === steps.at(-1),
    stepIndex: index,
    sectionIndex: -1,
    isPlaying: input.isPlaying,
    hasBreakpoint: breakpointIndexes.has(index),
    removable: steps.length > 1,
    isSelected: step === selection,
  };
}
