/*
 * Passes the issues that a target's backend reports on to listeners as events. Creating the model
 * is enough to switch reporting on, since the constructor starts it without waiting for the
 * answer.
 */
import type {AuditsDispatcher} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({IssueAdded: 'IssueAdded'});

export interface IssueAddedEvent {
  issuesModel: IssuesModel;
  inspectorIssue: Protocol.Audits.InspectorIssue;
}

export interface EventTypes {
  IssueAdded: IssueAddedEvent;
}

/** Issues that the backend reports. */
export class IssuesModel extends SDKModel<EventTypes> implements AuditsDispatcher {
  static readonly modelName = 'IssuesModel';

  #enabled = false;
  #disposed = false;

  constructor(target: Target) {
    super(target);
    void this.ensureEnabled();
  }

  async ensureEnabled(): Promise<void> {
    if (!this.#enabled) {
      // Set before the request is answered, so that a second call meanwhile sends nothing. That
      // call also returns without waiting for the first.
      this.#enabled = true;
      // Registered before enabling, so that issues reported right after it find a receiver.
      this.target().registerAuditsDispatcher(this);
      await this.target().auditsAgent().invoke_enable();
    }
  }

  issueAdded({issue}: Protocol.Audits.IssueAddedEvent): void {
    this.dispatchEventToListeners('IssueAdded', {issuesModel: this, inspectorIssue: issue});
  }

  override dispose(): void {
    super.dispose();
    this.#disposed = true;
  }

  /**
   * Each event carries the model, so a listener can still hold it after it was disposed.
   */
  getTargetIfNotDisposed(): Target | null {
    return this.#disposed ? null : this.target();
  }
}
