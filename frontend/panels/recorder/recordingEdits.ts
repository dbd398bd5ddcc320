import type {NetworkConditions} from '#core/sdk/network/NetworkConditions.ts';
import type {AddStepPosition} from './components/StepView.ts';
import type {Step, UserFlow} from './models/Schema.ts';
import {createEmulateNetworkConditionsStep} from './models/SchemaUtils.ts';
import type {RecordingSection} from './models/Section.ts';

// Edits of recordings. Each returns a new flow that shares all unchanged steps with the old one.

export function replaceStep(flow: UserFlow, index: number, step: Step): UserFlow {
  return {...flow, steps: flow.steps.with(index, step)};
}

export function insertStep(flow: UserFlow, index: number, step: Step): UserFlow {
  return {...flow, steps: flow.steps.toSpliced(index, 0, step)};
}

export function removeStep(flow: UserFlow, index: number): UserFlow {
  return {...flow, steps: flow.steps.toSpliced(index, 1)};
}

/** Uses the old flow's objects for the steps that are the same in both. */
export function shareSteps(flow: UserFlow, old: UserFlow): UserFlow {
  const known = Map.groupBy(old.steps, step => JSON.stringify(step));
  return {...flow, steps: flow.steps.map(step => known.get(JSON.stringify(step))?.shift() ?? step)};
}

/** The index for a new step before or after a step or the start of a section. */
export function insertionIndex(
  steps: readonly Step[],
  sections: readonly RecordingSection[],
  stepOrSection: Step | RecordingSection,
  position: AddStepPosition,
): number {
  if (!('steps' in stepOrSection)) {
    return indexOf(steps, stepOrSection) + (position === 'after' ? 1 : 0);
  }
  if (position === 'before') {
    const previous = sections[sections.indexOf(stepOrSection) - 1];
    const last = previous?.steps.at(-1);
    if (!last) {
      throw new Error('There is no section to add a step to');
    }
    return indexOf(steps, last) + 1;
  }
  const [first] = stepOrSection.steps;
  if (first) {
    return indexOf(steps, first);
  }
  if (!stepOrSection.causingStep) {
    throw new Error('There is no step to add a step to');
  }
  return indexOf(steps, stepOrSection.causingStep) + 1;
}

export function indexOf(steps: readonly Step[], step: Step): number {
  const index = steps.indexOf(step);
  if (index < 0) {
    throw new Error('The step is not in the current recording');
  }
  return index;
}

/** Sets the conditions for the whole recording. Without conditions the network isn't throttled. */
export function setNetworkConditions(flow: UserFlow, conditions?: NetworkConditions): UserFlow {
  const firstPage = flow.steps.findIndex(({type}) => type === 'navigate');
  if (firstPage < 0) {
    throw new Error('Current recording does not have a navigate step');
  }
  const index = flow.steps.slice(0, firstPage).findIndex(({type}) => type === 'emulateNetworkConditions');
  if (!conditions) {
    return index < 0 ? flow : removeStep(flow, index);
  }
  const step = createEmulateNetworkConditionsStep(conditions);
  return index < 0 ? insertStep(flow, 0, step) : replaceStep(flow, index, {...flow.steps[index], ...step});
}

export function breakpointsAfterInsertion(breakpoints: ReadonlySet<number>, index: number): Set<number> {
  return new Set([...breakpoints].map(breakpoint => (breakpoint >= index ? breakpoint + 1 : breakpoint)));
}

export function breakpointsAfterRemoval(breakpoints: ReadonlySet<number>, index: number): Set<number> {
  const remaining = [...breakpoints].filter(breakpoint => breakpoint !== index);
  return new Set(remaining.map(breakpoint => (breakpoint > index ? breakpoint - 1 : breakpoint)));
}
