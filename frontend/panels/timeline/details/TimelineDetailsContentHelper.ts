/*
 * Builds the DOM of a details view from titled blocks whose rows pair a title with text, a link or
 * a stack trace. addSection opens a block and makes its body the current one, and the append
 * methods end in appendElementRow, which adds a row to that body. The blocks gather in `fragment`,
 * which a caller can insert into the page. Locations and stack traces go through the linkifier.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {buildStackTracePreviewContents} from '#ui/legacy/components/utils/JSPresentationUtils.ts';
import type {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {SourceMapsResolver} from '../utils/SourceMapsResolver.ts';

type StackTrace = Protocol.Runtime.StackTrace;

/** A copy in which the functions have the names that their source maps give them. */
function withResolvedNames({callFrames = [], parent, ...rest}: StackTrace): StackTrace {
  // The trace and its frames are spread into new objects, so the stack in the recording keeps its
  // own names. A frame falls back to its recorded name if the resolver finds no name or an empty
  // one. The recursion follows `parent` until a trace has none.
  return {
    ...rest,
    callFrames: callFrames.map(frame => ({
      ...frame,
      functionName: SourceMapsResolver.resolvedCodeLocationForCallFrame(frame)?.name || frame.functionName,
    })),
    parent: parent && withResolvedNames(parent),
  };
}

/** Builds a description as sections of labelled rows. Rows that need a link are left out without a linkifier. */
export class TimelineDetailsContentHelper {
  /**
   * Inserting a fragment into a document moves its children out, so it can be handed over once.
   */
  readonly fragment = document.createDocumentFragment();
  readonly target: Target | null;
  readonly linkifier: Linkifier | null;
  /**
   * The body that takes the next row, null until the first section is added.
   */
  #body: HTMLElement | null = null;

  constructor(target: Target | null, linkifier: Linkifier | null) {
    this.target = target;
    this.linkifier = linkifier;
  }

  addSection(title?: string, swatchColor?: string): HTMLElement {
    const block = this.fragment.createChild('div', 'timeline-details-view-block');
    if (title) {
      const heading = block.createChild('div', 'timeline-details-chip-title');
      if (swatchColor) {
        heading.createChild('div', 'timeline-details-swatch').style.backgroundColor = swatchColor;
      }
      heading.append(title);
    }
    this.#body = block.createChild('div', 'vbox timeline-details-chip-body');
    return this.#body;
  }

  /** Adds no row if the trace has no value. */
  appendTextRow(title: string, value: unknown): void {
    // Zero and false are values too and get the rows "0" and "false", which a plain truth test
    // would drop.
    if (value !== undefined && value !== null && value !== '') {
      this.appendElementRow(title, String(value));
    }
  }

  appendElementRow(title: string, content: Node | string, isWarning = false, isStacked = false): void {
    // A row that is added before the first section opens a section without a title.
    const row = (this.#body ?? this.addSection()).createChild('div', 'timeline-details-view-row');
    row.dataset.rowTitle = title;
    row.classList.toggle('timeline-details-warning', isWarning);
    row.classList.toggle('timeline-details-stack-values', isStacked);
    row.createChild('div', 'timeline-details-view-row-title').textContent = title;
    row.createChild('div', 'timeline-details-view-row-value').append(content);
  }

  /** Lines and columns count from 0. */
  appendLocationRow(
    title: string,
    url: string,
    line?: number,
    columnNumber?: number,
    scriptId: string | null = null,
  ): void {
    const options = {tabStop: true, columnNumber, showColumnNumber: true, inlineFrameIndex: 0, omitOrigin: true};
    // Without a linkifier, or when it returns no link, the row is skipped, so no title stands
    // there without a value.
    const link = this.linkifier?.maybeLinkifyScriptLocation(this.target, scriptId, url, line, options);
    if (link) {
      this.appendElementRow(title, link);
    }
  }

  /** -1 as the end means that the end is unknown. */
  appendLocationRange(title: string, url: string, startLine: number, endLine = 0): void {
    const link = this.linkifier?.maybeLinkifyScriptLocation(this.target, null, url, startLine, {tabStop: true});
    if (link) {
      const content = document.createElement('span');
      // Shows the 0-based lines from 1: 4 and 9 become [5…10]. With -1 as the end, `endLine + 1`
      // is 0, which `||` replaces by an empty text, so the result is [5…].
      content.append(link, ` [${startLine + 1}…${endLine + 1 || ''}]`);
      this.appendElementRow(title, content);
    }
  }

  createChildStackTraceElement(stackTrace: StackTrace): void {
    if (this.linkifier) {
      const options = {stackTrace: withResolvedNames(stackTrace), tabStops: true, showColumnNumber: true};
      const {element} = buildStackTracePreviewContents(this.target, this.linkifier, options);
      this.appendElementRow('', element, false, true);
    }
  }
}
