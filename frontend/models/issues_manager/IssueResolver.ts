/*
 * Waits for an issue with a given id. The manager is asked first; if it has no such issue, the
 * listener on its added issues settles the wait once one arrives with that id.
 */
import {ResolverBase} from '#core/common/async/ResolverBase.ts';
import {type EventDescriptor, type EventTargetEvent, removeEventListeners} from '#core/common/events/EventTarget.ts';
import type {Issue} from './Issue.ts';
import {type IssueAddedEvent, IssuesManager} from './IssuesManager.ts';

/** Finds an issue by its id. Waits if it hasn't been reported yet. */
export class IssueResolver extends ResolverBase<string, Issue> {
  readonly #issuesManager: IssuesManager;
  #issuesListener: EventDescriptor | null = null;

  constructor(issuesManager = IssuesManager.instance()) {
    super();
    this.#issuesManager = issuesManager;
  }

  protected override getForId(id: string): Issue | null {
    // Finds shown issues only, as the manager doesn't index the others.
    return this.#issuesManager.getIssueById(id) ?? null;
  }

  #onIssueAdded({data: {issue}}: EventTargetEvent<IssueAddedEvent>): void {
    const id = issue.getIssueId();
    if (id) {
      this.onResolve(id, issue);
    }
  }

  protected override startListening(): void {
    // Repeated calls keep the first descriptor, so that `stopListening` can remove the listener.
    this.#issuesListener ??= this.#issuesManager.addEventListener('IssueAdded', this.#onIssueAdded, this);
  }

  protected override stopListening(): void {
    if (this.#issuesListener) {
      removeEventListeners([this.#issuesListener]);
      this.#issuesListener = null;
    }
  }
}
