/*
 * Draws a button with an icon for one issue, which is handed over directly or looked up by its id.
 * Assigning `data` checks it, draws with what is known so far and starts an asynchronous pass that
 * may fill in the issue and later its title, drawing again after each. That pass and the drawing
 * share the stored data object, so its identity tells whether a late title still belongs to what
 * is shown.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {Issue} from '#models/issues_manager/Issue.ts';
import type {IssueResolver} from '#models/issues_manager/IssueResolver.ts';
import {html, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import '../icon_button/Icon.ts';
import * as RenderCoordinator from '../render_coordinator/render_coordinator.ts';
import {getIssueKindIconData} from './IssueCounter.ts';
import styles from './issueLinkIcon.css?inline';

const UIStrings = {
  clickToShowIssue: 'Click to show issue in the issues tab',
  clickToShowIssueWithTitle: 'Click to open the issue tab and show issue: {title}',
  issueUnavailable: 'Issue unavailable at this time',
} as const;
const str_ = i18n.registerUIStrings('ui/components/issue_counter/IssueLinkIcon', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface IssueLinkIconData {
  issue?: Issue | null;
  /** An issue that is known by its id alone, until the resolver finds it. */
  issueId?: string;
  issueResolver?: IssueResolver;
  additionalOnClickAction?: () => void;
  /** Replaces what a click does to show the issue. Stays in force until another is given. */
  revealOverride?: (revealable: unknown) => Promise<void>;
}

/** An icon that leads to an issue. */
export class IssueLinkIcon extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #data: IssueLinkIconData = {};
  #title: string | null = null;
  #revealOverride?: (revealable: unknown) => Promise<void>;

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }

  /**
   * Hands out a fresh object with the override merged in, so replacing a field of it has no effect
   * until it is assigned back.
   */
  get data(): IssueLinkIconData {
    return {...this.#data, ...(this.#revealOverride && {revealOverride: this.#revealOverride})};
  }

  /**
   * Throws before anything is stored, so a refused value leaves the former data in place. The rest
   * pattern makes a new object, which is why filling in the issue later does not touch the
   * caller's.
   */
  set data({revealOverride, ...data}: IssueLinkIconData) {
    if (!data.issue) {
      if (!data.issueId) {
        throw new Error('Either `issue` or `issueId` must be provided');
      }
      if (!data.issueResolver) {
        throw new Error('An `issueResolver` must be provided if an `issueId` is provided.');
      }
    }
    this.#data = data;
    // The title of the former issue must not stand in the tooltip of the new one while its own is
    // loaded.
    this.#title = null;
    this.#revealOverride = revealOverride ?? this.#revealOverride;
    void this.#render();
    void this.#resolve(data);
  }

  /** Ignores an answer that arrives after the data was replaced. */
  async #resolve(data: IssueLinkIconData): Promise<void> {
    if (!data.issue) {
      try {
        // Writes into the object that `#data` holds, unless that was replaced meanwhile; then the
        // drawing below shows the newer data.
        data.issue = await data.issueResolver!.waitFor(data.issueId!);
      } catch {
        return;
      }
      await this.#render();
    }
    const description = data.issue.getDescription();
    if (description) {
      const {getIssueTitleFromMarkdownDescription} = await import('#models/issues_manager/MarkdownIssueDescription.ts');
      const title = await getIssueTitleFromMarkdownDescription(description);
      if (title && data === this.#data) {
        this.#title = title;
        await this.#render();
      }
    }
  }

  readonly handleClick = (event: MouseEvent): void => {
    if (event.button !== 0) {
      return;
    }
    const {issue, additionalOnClickAction} = this.#data;
    if (issue) {
      void (this.#revealOverride ?? reveal)(issue);
    }
    // Runs without an issue as well, so a click on an unresolved icon still has this effect.
    additionalOnClickAction?.();
    event.stopImmediatePropagation();
  };

  #tooltip(): string {
    if (this.#title) {
      return i18nString(UIStrings.clickToShowIssueWithTitle, {title: this.#title});
    }
    return i18nString(this.#data.issue ? UIStrings.clickToShowIssue : UIStrings.issueUnavailable);
  }

  #render(): Promise<void> {
    // The data is read when the write runs, not when it is queued, so a queued drawing shows the
    // latest state.
    return RenderCoordinator.write(() => {
      const {issue} = this.#data;
      const iconName = issue ? getIssueKindIconData(issue.getKind()).iconName : 'issue-questionmark-filled';
      render(
        html`<button
          class=${issue ? 'link' : ''}
          title=${this.#tooltip()}
          jslog=${VisualLogging.link('issue').track({click: true})}
          @click=${this.handleClick}
          ><rorezuvu-icon name=${iconName}></rorezuvu-icon></button
        >`,
        this.#shadow,
        {host: this},
      );
    });
  }
}

customElements.define('rorezuvu-issue-link-icon', IssueLinkIcon);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-issue-link-icon': IssueLinkIcon;
  }
}
