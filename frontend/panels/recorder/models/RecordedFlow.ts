import {type ClickStep, type NavigateStep, type Step, StepType, type UserFlow} from './Schema.ts';
import {areSelectorsEqual} from './SchemaUtils.ts';
import type {TargetFrameContext} from './SDKUtils.ts';

/** They take part in what another key types. */
const modifiers = ['Alt', 'AltGraph', 'CapsLock', 'Control', 'Dead', 'Meta', 'Shift'];

/** The steps recorded so far. Actions that belong together, such as the keys that typed a text, become one step. */
export class RecordedFlow {
  readonly #onChange: () => void;
  #flow: UserFlow;
  /** The step that caused each unloading page to unload. */
  readonly #leavingSteps = new Map<unknown, Step>();
  /** Keys that typed a text and are still pressed. */
  readonly #swallowedKeys = new Set<string>();

  constructor(flow: UserFlow, onChange: () => void) {
    this.#flow = flow;
    this.#onChange = onChange;
  }

  clone(): UserFlow {
    return structuredClone(this.#flow);
  }

  /** Replaces the recording by the one that the user has edited. */
  overwrite(flow: Readonly<UserFlow>): void {
    this.#flow = structuredClone(flow);
    for (const [page, step] of this.#leavingSteps) {
      const text = JSON.stringify(step);
      const kept = this.#flow.steps.findLast(candidate => JSON.stringify(candidate) === text);
      if (kept) {
        this.#leavingSteps.set(page, kept);
      } else {
        this.#leavingSteps.delete(page);
      }
    }
  }

  append(step: Step): void {
    this.#flow.steps.push(step);
    this.#onChange();
  }

  removeLast(count: number): void {
    if (count > 0) {
      this.#flow.steps.splice(-count);
    }
  }

  add(step: Step): void {
    const {steps} = this.#flow;
    switch (step.type) {
      case StepType.DoubleClick: {
        const index = steps.findLastIndex(({type}) => type === StepType.Click);
        if (index > 0) {
          const [click] = steps.splice(index, 1);
          step.selectors = (click as ClickStep).selectors;
        }
        break;
      }
      case StepType.Change: {
        let last = steps.at(-1);
        if (last?.type === StepType.KeyDown) {
          // It has typed the text.
          do {
            this.#swallowedKeys.add(last.key);
            steps.pop();
            last = steps.at(-1);
          } while (last?.type === StepType.KeyDown && modifiers.includes(last.key));
        }
        if (last?.type === StepType.KeyDown) {
          // Fast typists still hold the key before it, such as the Enter that sent a text.
          const {key, target} = last;
          this.#swallowedKeys.add(key);
          steps.push({type: StepType.KeyUp, key, target});
        }
        if (last?.type === StepType.Change && areSelectorsEqual(last, step)) {
          steps.pop();
        }
        break;
      }
      case StepType.KeyDown:
        if (this.#swallowedKeys.has(step.key)) {
          return;
        }
        break;
      case StepType.KeyUp:
        if (this.#swallowedKeys.delete(step.key)) {
          return;
        }
        break;
    }
    this.append(step);
  }

  /** The user navigated with the browser's own controls, such as the address bar. */
  addNavigation(page: unknown, url: string, title: string): void {
    const step = navigateStep(url, title);
    this.cancelNavigation(page);
    this.add(step);
    this.#leavingSteps.set(page, step);
  }

  /** A frame of the page is about to unload, most likely because of the last step in it. */
  expectNavigation(page: unknown, {target, frame}: TargetFrameContext): void {
    const step = this.#flow.steps.at(-1);
    const stepFrame = step && 'frame' in step ? step.frame : undefined;
    if (
      step &&
      !step.assertedEvents?.length &&
      (step.target ?? 'main') === target &&
      String(stepFrame ?? []) === String(frame)
    ) {
      this.cancelNavigation(page);
      step.assertedEvents = [{type: 'navigation'}];
      this.#leavingSteps.set(page, step);
      this.#onChange();
    }
  }

  /** The navigation that the step caused has completed. */
  completeNavigation(page: unknown, url: string, title: string): void {
    const event = this.#leavingSteps.get(page)?.assertedEvents?.[0];
    if (event && !event.url) {
      event.url = url;
      event.title = title;
      this.#onChange();
    }
  }

  completeTitle(page: unknown, url: string, title: string): void {
    const event = this.#leavingSteps.get(page)?.assertedEvents?.[0];
    if (event?.url === url && event.title !== title) {
      event.title = title;
      this.#onChange();
    }
  }

  /** The page didn't navigate, or not because of the step. A replay must not wait for it. */
  cancelNavigation(page: unknown): void {
    const step = this.#leavingSteps.get(page);
    this.#leavingSteps.delete(page);
    if (step && !step.assertedEvents?.[0]?.url) {
      delete step.assertedEvents;
      this.#onChange();
    }
  }

  finish(): void {
    for (const page of [...this.#leavingSteps.keys()]) {
      this.cancelNavigation(page);
    }
  }
}

export function navigateStep(url: string, title: string): NavigateStep {
  return {type: StepType.Navigate, url, assertedEvents: [{type: 'navigation', url, title}]};
}
