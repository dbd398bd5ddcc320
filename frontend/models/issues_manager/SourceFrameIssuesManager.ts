/*
 * Turns issues into messages on editor lines. Both a new issue and a full update lead to `#add`,
 * which waits for the title and then adds the message, unless the messages were cleared in the
 * meantime.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {PresentationSourceFrameMessageManager} from '#models/bindings/PresentationConsoleMessageHelper.ts';
import {Message} from '#models/workspace/UISourceCode.ts';
import {type Issue, type IssueKind, toZeroBasedLocation} from './Issue.ts';
import type {IssuesManager} from './IssuesManager.ts';
import {getIssueTitleFromMarkdownDescription} from './MarkdownIssueDescription.ts';

export class IssueMessage extends Message {
  readonly #kind: IssueKind;

  constructor(title: string, kind: IssueKind, clickHandler: () => void) {
    super('Issue', title, clickHandler);
    this.#kind = kind;
  }

  getIssueKind(): IssueKind {
    return this.#kind;
  }
}

/** Marks issues in the editor if they concern a single line of a script or style sheet. */
export class SourceFrameIssuesManager {
  readonly issuesManager: IssuesManager;
  /** Created for the first message. */
  #messages?: PresentationSourceFrameMessageManager;
  /**
   * Number of full updates so far. `#add` compares it before and after its wait.
   */
  #clearings = 0;

  constructor(issuesManager: IssuesManager) {
    this.issuesManager = issuesManager;
    issuesManager.addEventListener('IssueAdded', ({data}) => void this.#add(data.issue));
    issuesManager.addEventListener('FullUpdateRequired', () => {
      // Counted before the issues are added again, so calls still waiting from earlier become
      // stale and only the new calls add messages.
      this.#clearings++;
      this.#messages?.clear();
      for (const issue of issuesManager.issues()) {
        void this.#add(issue);
      }
    });
  }

  async #add(issue: Issue): Promise<void> {
    const location = toZeroBasedLocation(issue.locationInEditor());
    const target = issue.model()?.target();
    const description = location && issue.getDescription();
    // Compared with `undefined` because 0 is a valid line, the first one.
    if (!target || location?.lineNumber === undefined || !description) {
      return;
    }
    const {lineNumber: line} = location;
    const clearings = this.#clearings;
    const title = await getIssueTitleFromMarkdownDescription(description);
    // Without the comparison, an issue removed by a full update could still get a mark, and a
    // remaining one could get two.
    if (title && clearings === this.#clearings) {
      const {url, scriptId, columnNumber: column = -1} = location;
      const message = new IssueMessage(title, issue.getKind(), () => void reveal(issue));
      this.#messages ??= new PresentationSourceFrameMessageManager();
      this.#messages.addMessage(message, {url, scriptId, line, column}, target);
    }
  }
}
