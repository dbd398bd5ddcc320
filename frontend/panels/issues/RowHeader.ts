import {getIssueKindDescription, type Issue, type IssueKind} from '#models/issues_manager/Issue.ts';
import {getHideIssueByCodeSetting, type IssueStatus} from '#models/issues_manager/IssuesManager.ts';
import {Adorner} from '#ui/components/adorners/Adorner.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {getIssueKindIconData} from '#ui/components/issue_counter/IssueCounter.ts';

/** The line of an issue or a group: icon, count and title. The first two show once they are set. */
export class RowHeader {
  readonly element = document.createElement('div');
  readonly #icon = new Icon();
  readonly #adorner = new Adorner();
  readonly #count = document.createElement('span');

  constructor(title: string) {
    this.element.className = 'header';
    this.#icon.classList.add('leading-issue-icon');
    this.#adorner.classList.add('aggregated-issues-count');
    this.#adorner.data = {name: 'countWrapper', content: this.#count};
    this.#icon.hidden = this.#adorner.hidden = true;
    this.element.append(this.#icon, this.#adorner);
    this.element.createChild('div', 'title').textContent = title;
  }

  setKind(kind: IssueKind): void {
    this.#icon.data = getIssueKindIconData(kind);
    this.#icon.title = getIssueKindDescription(kind);
    this.#icon.hidden = false;
  }

  setCount(count: number): void {
    this.#count.textContent = this.#adorner.ariaLabel = String(count);
    this.#adorner.hidden = false;
  }
}

/** Applies to all issues with the same codes, also to later ones. */
export function setIssueStatus(issues: Issue[], status: IssueStatus): void {
  const setting = getHideIssueByCodeSetting();
  setting.set({...setting.get(), ...Object.fromEntries(issues.map(issue => [issue.code(), status]))});
}

/** Tells assistive technology each item's place among the others. */
export function numberItems(items: Array<{listItemElement: HTMLElement}>): void {
  for (const [index, {listItemElement}] of items.entries()) {
    listItemElement.ariaPosInSet = String(index + 1);
    listItemElement.ariaSetSize = String(items.length);
  }
}
