import {ObjectWrapper} from '#core/common/ObjectWrapper.ts';
import {ResourceTreeModel} from '#core/sdk/ids.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import type {SelectorType, UserFlow} from './Schema.ts';

export interface RecordingSessionOptions {
  title: string;
  /** May be empty. */
  selectorAttribute?: string;
  selectorTypesToRecord: SelectorType[];
}

export const Events = Object.freeze({
  RecordingUpdated: 'recordingupdated',
  RecordingStopped: 'recordingstopped',
});

export interface EventTypes {
  recordingupdated: UserFlow;
  /** The user pressed the stop shortcut in the page. The session itself goes on until `stop`. */
  recordingstopped: UserFlow;
}

export class RecordingSession extends ObjectWrapper<EventTypes> {
  #userFlow: UserFlow;

  constructor(target: Target, {title, selectorAttribute}: RecordingSessionOptions) {
    super();
    if (!target.model(ResourceTreeModel)) {
      throw new Error(`ResourceTreeModel is missing for the target: ${target.id()}`);
    }
    this.#userFlow = {title, selectorAttribute, steps: []};
  }

  cloneUserFlow(): UserFlow {
    return structuredClone(this.#userFlow);
  }

  overwriteUserFlow(flow: Readonly<UserFlow>): void {
    this.#userFlow = structuredClone(flow);
  }

  async start(): Promise<void> {
    throw new Error('Recording is not built yet');
  }

  async stop(): Promise<void> {}
}
