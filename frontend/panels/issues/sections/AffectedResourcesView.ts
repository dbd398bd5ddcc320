/*
 * Renders one collapsible section of an issue: a count as its label and a table of affected
 * resources below. A subclass turns the current issue into a SectionTable; update() clears the old
 * content, asks for that table, fills in the rows and reports the count to the owner. Cells for
 * requests, frames and scripts can be completed after the table is shown, so the resolver, the
 * linkifier and the frame listeners hold state for one rendering, which clear() drops. A new issue
 * shows only when setIssue() is followed by update().
 */
import {type EventDescriptor, type EventTargetEvent, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {Linkifier as ObjectLinkifier} from '#core/common/registration/Linkifier.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DeferredDOMNode} from '#core/sdk/dom/DeferredDOMNode.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {FrameManager} from '#core/sdk/page/FrameManager.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import type {Issue, ZeroBasedLocation} from '#models/issues_manager/Issue.ts';
import {RequestResolver} from '#models/logs/RequestResolver.ts';
import type {AggregatedIssue} from '#panels/issues/AggregatedIssue.ts';
import {keepFromTree} from '#panels/issues/components/HideIssuesMenu.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {RequestLinkIcon, type RequestLinkIconData} from '#ui/components/request_link_icon/RequestLinkIcon.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';

const UIStrings = {
  unknown: 'unknown',
  unavailable: 'no longer available',
  blocked: 'blocked',
  clickToRevealTheFramesDomNodeIn: 'Show the frame in the Elements panel',
} as const;
const str_ = i18n.registerUIStrings('panels/issues/sections/AffectedResourcesView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Called at the end of each update(), even if the count is the same as before. An implementation
 * must not call update() on the same section from here, as that would recurse without end.
 */
export interface SectionOwner {
  updateAffectedResourceVisibility(): void;
}

/** A string becomes a plain cell with that text. */
export type Cell = HTMLTableCellElement | string | undefined;

export interface SectionTable {
  /**
   * Must follow the order of the cells in a row. Without titles the table gets no header row.
   */
  titles?: string[];
  /**
   * Set on the rows with cells, not on the header row.
   */
  rowClass?: string;
  rows: Cell[][];
  /** Set when the count differs from the number of rows. */
  count?: number;
}

/**
 * With a null target the cell keeps the plain name and never turns into a link.
 */
export interface AffectedElement {
  backendNodeId: Protocol.DOM.BackendNodeId;
  nodeName: string;
  target: Target | null;
}

/** A table of one kind of affected resources, below their count. Hidden while it is empty. */
export abstract class AffectedResourcesView extends TreeElement {
  protected issue: AggregatedIssue;
  protected readonly affectedResourcesCountElement: HTMLElement;
  protected readonly affectedResources = document.createElement('table');
  protected readonly requestResolver = new RequestResolver();
  readonly #owner: SectionOwner;
  /**
   * The count from the last update(), which may differ from the number of rows. clear() leaves it
   * as it is.
   */
  #count = 0;
  #linkifier?: Linkifier;
  /**
   * Ids of frames that had no URL when their cell was made. An event for another frame does not
   * rebuild the table.
   */
  readonly #unresolvedFrames = new Set<string>();
  #frameListeners: EventDescriptor[] = [];

  constructor(owner: SectionOwner, issue: AggregatedIssue, id: string) {
    super(undefined, true, id);
    this.#owner = owner;
    this.issue = issue;
    this.toggleOnClick = true;
    // Stays hidden until an update() finds something to count.
    this.hidden = true;
    this.affectedResourcesCountElement = this.listItemElement.createChild('div', 'affected-resource-label');
    this.affectedResources.className = 'affected-resource-list';
    this.affectedResources.addEventListener('keydown', keepFromTree);
    // The table sits in a child element, so that expanding and collapsing the section shows and
    // hides it while the count stays visible.
    const body = new TreeElement();
    body.listItemElement.append(this.affectedResources);
    this.appendChild(body);
  }

  protected abstract getResourceNameWithCount(count: number): string;
  /**
   * Called by update() right after clear(). It may create cells with the helpers below, which
   * register what they wait for as a side effect, so it should not be called just to look at the
   * rows.
   */
  protected abstract createTable(): SectionTable;

  /**
   * Only swaps the issue. The old table and count stay until update() is called.
   */
  setIssue(issue: AggregatedIssue): void {
    this.issue = issue;
  }

  update(): void {
    // Has to come before createTable(), because creating the cells registers frames, requests and
    // a linkifier that a later clear() would throw away again.
    this.clear();
    const {titles = [], rowClass = 'affected-resource-directive', rows, count = rows.length} = this.createTable();
    // A count of zero hides the section, so a header would have nothing to describe.
    if (titles.length && count) {
      const header = this.affectedResources.createChild('tr');
      for (const title of titles) {
        header.createChild('th', 'affected-resource-header').textContent = title;
      }
    }
    // An undefined cell becomes an empty one instead of being skipped, which keeps the cells after
    // it below their titles.
    for (const cells of rows) {
      this.affectedResources
        .createChild('tr', rowClass)
        .append(...cells.map(cell => (typeof cell === 'object' ? cell : detailCell(cell ?? ''))));
    }
    this.updateAffectedResourceCount(count);
  }

  protected updateAffectedResourceCount(count: number): void {
    // Stored before the owner is told, so that isEmpty() already gives the new answer when the
    // owner asks.
    this.#count = count;
    this.affectedResourcesCountElement.textContent = this.getResourceNameWithCount(count);
    this.hidden = !count;
    this.#owner.updateAffectedResourceVisibility();
  }

  isEmpty(): boolean {
    return !this.#count;
  }

  /** Also stops waiting for requests, frames and scripts. */
  clear(): void {
    this.affectedResources.replaceChildren();
    this.requestResolver.clear();
    // Links made by this linkifier go away with the rows that held them; the next source location
    // cell creates a new one.
    this.#linkifier?.dispose();
    this.#linkifier = undefined;
    this.#unresolvedFrames.clear();
    removeEventListeners(this.#frameListeners);
    this.#frameListeners = [];
  }

  /**
   * Goes by the count and not by the rows. With any other count the section is left as it is, so
   * this never collapses it.
   */
  expandIfOneResource(): void {
    if (this.#count === 1) {
      this.expand();
    }
  }

  protected recordOpened(type: 'Element' | 'Request' | 'Cookie'): void {
    userMetrics.issuesPanelResourceOpened(this.issue.getCategory(), type);
  }

  protected createRequestCell(
    request: Protocol.Audits.AffectedRequest,
    options: RequestLinkIconData = {},
  ): HTMLTableCellElement {
    // The options are spread first, so a caller can add a header to highlight or ask for the
    // preflight request, but cannot replace the fields set here. The resolver is shared by the
    // whole table, which lets clear() cancel the waiting of all links at once.
    const link = new RequestLinkIcon();
    link.data = {
      ...options,
      affectedRequest: request,
      requestResolver: this.requestResolver,
      displayURL: true,
      additionalOnClickAction: () => this.recordOpened('Request'),
    };
    return detailCell(link, 'affected-resource-cell');
  }

  protected createFrameCell(frameId: string): HTMLTableCellElement {
    const manager = FrameManager.instance();
    const frame = manager.getFrame(frameId);
    // Covers both a frame that is not known yet and one that is known but has no URL so far.
    if (!frame?.url) {
      this.#unresolvedFrames.add(frameId);
      // One pair of listeners serves the whole table: three unresolved frames still add only two
      // listeners. The set of ids tells them apart.
      if (!this.#frameListeners.length) {
        this.#frameListeners = [
          manager.addEventListener('FrameAddedToTarget', this.#onFrameChanged, this),
          manager.addEventListener('FrameNavigated', this.#onFrameChanged, this),
        ];
      }
    }
    // Uses || and not ??, so that an empty string also falls through: first the URL that could not
    // be reached, then the frame's own URL, then the text for an unknown frame.
    const cell = detailCell(
      frame?.unreachableUrl() || frame?.url || i18nString(UIStrings.unknown),
      'affected-resource-cell',
    );
    if (frame) {
      const icon = new Icon();
      icon.name = 'code-circle';
      const button = document.createElement('button');
      button.className = 'link elements-panel';
      button.title = button.ariaLabel = i18nString(UIStrings.clickToRevealTheFramesDomNodeIn);
      button.append(icon);
      button.addEventListener('click', async () => {
        this.recordOpened('Element');
        // Looks the frame up again, as it may have gone or been replaced since the cell was made.
        // In that case nothing is revealed.
        const node = await manager.getFrame(frameId)?.getOwnerDOMNodeOrDocument();
        if (node) {
          await reveal(node);
        }
      });
      cell.prepend(button);
    }
    cell.addEventListener('mouseenter', () => void manager.getFrame(frameId)?.highlight());
    cell.addEventListener('mouseleave', () => OverlayModel.hideDOMNodeHighlight());
    return cell;
  }

  #onFrameChanged({data: {frame}}: EventTargetEvent<{frame: ResourceTreeFrame}>): void {
    // Rebuilds the whole table instead of patching one cell. clear() empties the set and removes
    // the listeners, and createFrameCell() adds them again only if some frame still has no URL.
    if (frame.url && this.#unresolvedFrames.has(frame.id)) {
      this.update();
    }
  }

  /** The cell shows the name at once and becomes a link later, so that rows keep their order. */
  protected createElementCell({backendNodeId, nodeName, target}: AffectedElement): HTMLTableCellElement {
    const cell = detailCell(nodeName || i18nString(UIStrings.unavailable));
    if (target) {
      // If the table is rebuilt before this settles, the link goes into a cell that is no longer
      // in the document.
      ObjectLinkifier.linkify(new DeferredDOMNode(target, backendNodeId)).then(
        link => {
          link.textContent = nodeName;
          link.addEventListener('click', () => this.recordOpened('Element'));
          // Opening the link with the keyboard is counted like a click; other keys, such as Tab,
          // are not.
          link.addEventListener('keydown', event => {
            if ((event as KeyboardEvent).key === 'Enter') {
              this.recordOpened('Element');
            }
          });
          cell.classList.add('affected-resource-element', 'rorezuvu-link');
          cell.replaceChildren(link);
        },
        // A page without the Elements panel has nothing to link to.
        () => {},
      );
    }
    return cell;
  }

  protected createSourceLocationCell(
    location: ZeroBasedLocation | undefined,
    target: Target | null,
  ): HTMLTableCellElement {
    const cell = detailCell('', 'affected-source-location');
    if (location) {
      const {scriptId = null, url, lineNumber, columnNumber} = location;
      const options = {columnNumber, inlineFrameIndex: 0, tabStop: true, jslogContext: 'source-location'};
      // Created on first use and then shared by all locations of the table until clear().
      this.#linkifier ??= new Linkifier(40);
      cell.append(
        lineNumber === undefined
          ? Linkifier.linkifyURL(url, options)
          : this.#linkifier.linkifyScriptLocation(target, scriptId, url, lineNumber, options),
      );
    }
    return cell;
  }
}

/**
 * A string is appended as a text node, so markup in names or headers taken from the page shows up
 * literally and is not parsed.
 */
export function detailCell(content: string | Node, className = '', tooltip = ''): HTMLTableCellElement {
  const cell = document.createElement('td');
  cell.className = className;
  if (tooltip) {
    cell.title = tooltip;
  }
  cell.append(content);
  return cell;
}

/**
 * The default lets callers pass an optional value directly; a missing one gives an empty cell.
 */
export function codeCell(text = ''): HTMLTableCellElement {
  return detailCell(text, 'code-example monospace');
}

/** `warning` is the text for what was only reported; without it the cell says that it was blocked. */
export function statusCell(warning: string | false): HTMLTableCellElement {
  // Made for calls of the form `flag && text`: a false flag arrives here as false and gives the
  // blocked cell.
  return warning
    ? detailCell(warning, 'affected-resource-report-only-status')
    : detailCell(i18nString(UIStrings.blocked), 'affected-resource-blocked-status');
}

/** Null once it has gone. */
export function targetOf(issue: Issue): Target | null {
  return issue.model()?.getTargetIfNotDisposed() ?? null;
}
