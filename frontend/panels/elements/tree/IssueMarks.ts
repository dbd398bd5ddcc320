/*
 * Collects the issues reported for DOM nodes and keeps the matching parts of the tree's rows
 * marked, with a hover popover that lists the issues. An issue enters through the event listener
 * or addKnownIssues(), is resolved to a node asynchronously, and is stored by node before the
 * affected row rebuilds its title. mark() then reads that store for a freshly built title and
 * records which issues each marked element carries. The popover looks only at this second record,
 * so an element has to pass through mark() before hovering it can show anything.
 */
import type {EventDescriptor} from '#core/common/events/EventTarget.ts';
import {removeEventListeners} from '#core/common/events/EventTarget.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {DeferredDOMNode} from '#core/sdk/dom/DeferredDOMNode.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import type {Issue} from '#models/issues_manager/Issue.ts';
import {IssuesManager} from '#models/issues_manager/IssuesManager.ts';
import {getIssueKindIconData} from '#ui/components/issue_counter/IssueCounter.ts';
import '#ui/components/icon_button/Icon.ts';
import type {GlassPane} from '#ui/legacy/overlays/GlassPane.ts';
import {PopoverHelper, type PopoverRequest} from '#ui/legacy/overlays/PopoverHelper.ts';
import {html, render} from '#ui/lit/lit.ts';
import {getElementIssueDetails} from './ElementIssueUtils.ts';
import type {ElementsTreeElement} from './ElementsTreeElement.ts';
import type {ElementsTreeOutline} from './ElementsTreeOutline.ts';
import {NodeMarkup} from './NodeMarkup.ts';
import {canShowInlineText} from './shownNodes.ts';

const UIStrings = {
  viewIssue: 'View Issue:',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/tree/IssueMarks', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const POPOVER_DELAY_MS = 300;

/** Underlines the tags and attributes that the page has reported issues about. */
export class IssueMarks {
  readonly #outline: ElementsTreeOutline;
  /**
   * Keyed weakly by node, so the entries for a replaced document can go away with its nodes.
   */
  readonly #issuesByNode = new WeakMap<DOMNode, Set<Issue>>();
  /**
   * Keyed by title elements, which are replaced whenever a title is rebuilt; mark() has to fill
   * this again for the new elements.
   */
  readonly #issuesByElement = new WeakMap<Element, Issue[]>();
  readonly #listeners: EventDescriptor[];

  constructor(outline: ElementsTreeOutline) {
    this.#outline = outline;
    this.#listeners = [IssuesManager.instance().addEventListener('IssueAdded', ({data}) => void this.#add(data.issue))];
    new PopoverHelper(outline.contentElement, event => this.#popoverFor(event), 'elements.issue').setTimeout(
      POPOVER_DELAY_MS,
    );
    this.addKnownIssues();
  }

  dispose(): void {
    removeEventListeners(this.#listeners);
  }

  /** Called for each new document: most issues are reported before the tree shows it. */
  addKnownIssues(): void {
    for (const issue of IssuesManager.instance().issues()) {
      void this.#add(issue);
    }
  }

  /** Marks the parts of a title that was just built: the attribute that an issue names, else the tag name. */
  mark(row: ElementsTreeElement): void {
    const node = row.node();
    const text = row.markupElement.querySelector('.webkit-html-text-node');
    const tagName = row.markupElement.querySelector('.webkit-html-tag-name');
    const attributes = [...row.markupElement.querySelectorAll('.webkit-html-attribute')];
    // An issue that names no attribute, or one the node no longer has, falls back to the tag name.
    // A text row has no tag name, so there the text itself is marked.
    for (const issue of this.#issuesByNode.get(node) ?? []) {
      const name = getElementIssueDetails(issue)?.attribute;
      const attribute = attributes.find(each => NodeMarkup.attributeNameOf(each) === name);
      // The first child of an attribute span is its name span, so the value stays unmarked.
      this.#markPart(attribute?.firstElementChild ?? tagName ?? text, issue);
    }
    // The text child is shown inside this row, so its issues are looked up here under the child
    // node.
    if (canShowInlineText(node)) {
      for (const issue of this.#issuesByNode.get(node.firstChild!) ?? []) {
        this.#markPart(text, issue);
      }
    }
  }

  /**
   * Does nothing for null, as with the row of a closing tag, which holds neither an opening tag
   * name nor text. Several issues can pile up on one element, and the popover lists them in this
   * order.
   */
  #markPart(element: Element | null, issue: Issue): void {
    if (element) {
      element.classList.add('violating-element');
      this.#issuesByElement.set(element, [...(this.#issuesByElement.get(element) ?? []), issue]);
    }
  }

  /**
   * Without a node id, a root or a resolvable node the issue is dropped here, which is why
   * addKnownIssues() goes through the whole list again for a new document.
   */
  async #add(issue: Issue): Promise<void> {
    const nodeId = getElementIssueDetails(issue)?.nodeId;
    const root = this.#outline.rootDOMNode;
    const node =
      nodeId &&
      root &&
      (await new DeferredDOMNode(issue.model()?.target() ?? root.domModel().target(), nodeId).resolvePromise());
    if (node) {
      // The set is read after the await, so issues for one node that resolve at the same time
      // don't overwrite each other. Being a set, it also absorbs an issue that arrives both from
      // the listener and from addKnownIssues().
      this.#issuesByNode.set(node, new Set(this.#issuesByNode.get(node)).add(issue));
      const {treeElementByNode} = this.#outline;
      // A short text has no row of its own.
      (treeElementByNode.get(node) ?? treeElementByNode.get(node.parentNode!))?.updateTitle();
    }
  }

  #popoverFor(event: Event): PopoverRequest | null {
    // The pointer may be over a descendant of the marked element, so the search goes upwards.
    const element = (event.target as Element).closest('.violating-element');
    const issues = element && this.#issuesByElement.get(element);
    if (!issues) {
      return null;
    }
    const line = (issue: Issue) => html`<div style="display: flex; align-items: center; gap: var(--sys-size-3)">
      <rorezuvu-icon .data=${getIssueKindIconData(issue.getKind())} @click=${() => reveal(issue)}></rorezuvu-icon>
      <button class="text-button link-style" @click=${() => reveal(issue)}>${i18nString(UIStrings.viewIssue)}</button>
      ${getElementIssueDetails(issue)?.tooltip}
    </div>`;
    const show = async (popover: GlassPane): Promise<boolean> => {
      render(issues.map(line), popover.contentElement.createChild('div'));
      return true;
    };
    return {box: element.boxInWindow(), show};
  }
}
