/*
 * Turns a line diff into a listing with line numbers, markers and highlighted code. The diff is
 * first flattened into rows, while both texts are put together again in full. Each text is then
 * highlighted as a whole, and the rows pick their pieces out of it by line number and token
 * length. Highlighting is asynchronous, so the element remembers its latest data and drops results
 * that have been overtaken.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {charDiff, type LineDiff, Operation} from '#models/text_utils/TextDiff.ts';
import {html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import * as CodeHighlighter from '../code_highlighter/CodeHighlighter.ts';
import {codeHighlighterStyles} from '../code_highlighter/codeHighlighterStyles.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import diffViewStyles from './diffView.css?inline';

const UIStrings = {
  deletions: 'Deletion:',
  additions: 'Addition:',
  changesDiffViewer: 'Changes diff viewer',
  SkippingDMatchingLines: '( … Skipping {PH1} matching lines … )',
} as const;
const str_ = i18n.registerUIStrings('ui/components/diff_view/DiffView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** How many unchanged lines are shown behind a change, and how many before the next one. */
const LINES_BEHIND = 3;
const LINES_BEFORE = 4;

/**
 * The values also become part of the class names of the rendered cells, so the style sheet depends
 * on them.
 */
export const RowType = Object.freeze({
  DELETION: 'deletion',
  ADDITION: 'addition',
  EQUAL: 'equal',
  SPACER: 'spacer',
} as const);
export type RowType = (typeof RowType)[keyof typeof RowType];

export interface Token {
  /**
   * Joined, the tokens of a row give its line exactly, since their lengths determine the position
   * in the highlighted text. Only the note in a spacer is not part of either text.
   */
  text: string;
  className: string;
}

export interface Row {
  /** The line numbers reached in both texts. They start at 1. */
  originalLineNumber: number;
  /**
   * In a deletion this is merely the number reached so far, not one of its own. The same holds for
   * the original number of an addition.
   */
  currentLineNumber: number;
  tokens: Token[];
  type: RowType;
}

/**
 * The lines include those that no row shows. Line numbers would otherwise point to the wrong
 * place, and the highlighter would lack context.
 */
export interface DiffRows {
  originalLines: readonly string[];
  currentLines: readonly string[];
  rows: readonly Row[];
}

/** What a listing of the changes shows: the changed lines, and a few of the unchanged ones around them. */
export function buildDiffRows(diff: LineDiff): DiffRows {
  const originalLines: string[] = [];
  const currentLines: string[] = [];
  const rows: Row[] = [];
  let originalLineNumber = 0;
  let currentLineNumber = 0;

  // Advances the counters as a side effect, so the rows of each text must be created in the order
  // of its lines. A spacer advances neither.
  const createRow = (text: string, type: RowType): Row => {
    originalLineNumber += type === RowType.DELETION || type === RowType.EQUAL ? 1 : 0;
    currentLineNumber += type === RowType.ADDITION || type === RowType.EQUAL ? 1 : 0;
    return {originalLineNumber, currentLineNumber, tokens: text ? [{text, className: 'inner-diff'}] : [], type};
  };
  const addRows = (lines: readonly string[], type: RowType) => {
    for (const line of lines) {
      rows.push(createRow(line, type));
    }
  };

  // Shows the start of a stretch if a change precedes it, and its end if one follows. If it is
  // both first and last, the texts are equal and nothing is listed.
  const addUnchangedLines = (lines: readonly string[], isFirst: boolean, isLast: boolean) => {
    const shownFirst = isFirst ? 0 : Math.min(LINES_BEHIND, lines.length);
    addRows(lines.slice(0, shownFirst), RowType.EQUAL);
    // The counters may stay behind here, as no row follows.
    if (isLast) {
      return;
    }
    // Of 9 lines between two changes, 9 - 3 - 4 = 2 are skipped. Short stretches would give a
    // negative number, hence the lower limit of 0.
    const skipped = Math.max(0, lines.length - shownFirst - LINES_BEFORE);
    if (skipped && !isFirst) {
      rows.push(createRow(i18nString(UIStrings.SkippingDMatchingLines, {PH1: skipped}), RowType.SPACER));
    }
    // Lines without a row still count, or all later rows would have wrong numbers and content.
    originalLineNumber += skipped;
    currentLineNumber += skipped;
    addRows(lines.slice(shownFirst + skipped), RowType.EQUAL);
  };

  // Compares the lines as one joined text, so that changes may reach across line breaks, and then
  // splits the result into rows again. The deleted lines are listed before the inserted ones.
  const addReplacement = (deleted: readonly string[], inserted: readonly string[]) => {
    const deletions = [createRow('', RowType.DELETION)];
    const additions = [createRow('', RowType.ADDITION)];
    for (const [operation, text] of charDiff(deleted.join('\n'), inserted.join('\n'), true)) {
      const className = operation === Operation.Equal ? '' : 'inner-diff';
      // The first segment continues the current row, and each further one follows a line break and
      // starts a new row. A break in an equal part does so on both sides.
      for (const [index, segment] of text.split('\n').entries()) {
        if (index && operation !== Operation.Insert) {
          deletions.push(createRow('', RowType.DELETION));
        }
        if (index && operation !== Operation.Delete) {
          additions.push(createRow('', RowType.ADDITION));
        }
        // An empty line ends up without tokens, just as in `createRow`.
        if (segment && operation !== Operation.Insert) {
          deletions.at(-1)!.tokens.push({text: segment, className});
        }
        if (segment && operation !== Operation.Delete) {
          additions.at(-1)!.tokens.push({text: segment, className});
        }
      }
    }
    rows.push(...deletions, ...additions);
  };

  for (let i = 0; i < diff.length; i++) {
    const [operation, lines] = diff[i];
    if (operation === Operation.Equal) {
      addUnchangedLines(lines, i === 0, i === diff.length - 1);
      originalLines.push(...lines);
      currentLines.push(...lines);
    } else if (operation === Operation.Insert) {
      addRows(lines, RowType.ADDITION);
      currentLines.push(...lines);
    } else {
      originalLines.push(...lines);
      const next = diff[i + 1];
      // A deletion with an insertion right behind it is a replacement. Both entries are used up at
      // once, hence the extra step of the index.
      if (next?.[0] === Operation.Insert) {
        i++;
        addReplacement(lines, next[1]);
        currentLines.push(...next[1]);
      } else {
        addRows(lines, RowType.DELETION);
      }
    }
  }
  return {originalLines, currentLines, rows};
}

/** Renders single lines of a text with highlighting. */
class HighlightedLines {
  readonly #highlighter: CodeHighlighter.CodeHighlighter;
  /** By line number, which starts at 1. */
  readonly #lineStarts = [0, 0];

  /**
   * Private because highlighting has to be awaited first, which `create` does.
   */
  private constructor(highlighter: CodeHighlighter.CodeHighlighter, lines: readonly string[]) {
    this.#highlighter = highlighter;
    for (const [index, {length}] of lines.entries()) {
      // The added 1 is the line break from joining. The lines `ab` and `c` give the starts 0 and 3
      // for the numbers 1 and 2; index 0 is just a filler.
      this.#lineStarts.push(this.#lineStarts[index + 1] + length + 1);
    }
  }

  static async create(lines: readonly string[], mimeType: string): Promise<HighlightedLines> {
    return new HighlightedLines(await CodeHighlighter.create(lines.join('\n'), mimeType), lines);
  }

  /**
   * Expects the tokens to cover the line from its start without gaps, as each one begins where the
   * previous one ended.
   */
  render(lineNumber: number, tokens: readonly Token[]): unknown[] {
    let position = this.#lineStarts[lineNumber];
    return tokens.map(({text, className}) => {
      const pieces: unknown[] = [];
      this.#highlighter.highlightRange(position, position + text.length, (piece, style) => {
        pieces.push(style ? html`<span class=${style}>${piece}</span>` : piece);
      });
      position += text.length;
      return className ? html`<span class=${className}>${pieces}</span>` : pieces;
    });
  }
}

function renderRow(row: Row, original: HighlightedLines, current: HighlightedLines): TemplateResult {
  const {type, tokens, originalLineNumber, currentLineNumber} = row;
  const isDeletion = type === RowType.DELETION;
  const isAddition = type === RowType.ADDITION;
  const originalNumber = isDeletion || type === RowType.EQUAL ? originalLineNumber : '';
  const currentNumber = isAddition || type === RowType.EQUAL ? currentLineNumber : '';
  const marker = isDeletion ? '-' : isAddition ? '+' : '';
  const markerClass = isDeletion || isAddition ? `diff-line-marker diff-line-${type}` : 'diff-line-marker';
  const label = isDeletion ? i18nString(UIStrings.deletions) : isAddition ? i18nString(UIStrings.additions) : '';
  // The note in a spacer occurs in neither text, so it bypasses the highlighter. Unchanged lines
  // are taken from the current text.
  const content =
    type === RowType.SPACER
      ? tokens.map(({text}) => text)
      : isDeletion
        ? original.render(originalLineNumber, tokens)
        : current.render(currentLineNumber, tokens);
  const jslog = VisualLogging.link('changes.reveal-source').track({click: true});
  // The marker cell is hidden from assistive technology, so this label tells it about the kind of
  // change.
  const hidden = label ? html`<span class="diff-hidden-text">${label}</span>` : nothing;
  // White space in the last cell would be visible.
  return html`
    <div class="diff-line-number" aria-hidden="true">${originalNumber}</div>
    <div class="diff-line-number" aria-hidden="true">${currentNumber}</div>
    <div class=${markerClass} aria-hidden="true">${marker}</div>
    <div class="diff-line-content diff-line-${type}" data-line-number=${currentNumber} jslog=${jslog}
      >${hidden}${content}</div>`;
}

export interface DiffViewData {
  diff: LineDiff;
  /** That of both texts, by which they are highlighted. */
  mimeType: string;
}

/** Lists the lines in which two texts differ. */
export class DiffView extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #data?: DiffViewData;
  /** Settles when the latest data is shown. */
  loaded: Promise<void>;

  /**
   * The data is optional because an element created from its tag gets no arguments.
   */
  constructor(data?: DiffViewData) {
    super();
    adoptStyles(this.#shadow, diffViewStyles, codeHighlighterStyles);
    this.loaded = data ? this.#show(data) : Promise.resolve();
  }

  set data(data: DiffViewData) {
    this.loaded = this.#show(data);
  }

  async #show(data: DiffViewData): Promise<void> {
    this.#data = data;
    const {originalLines, currentLines, rows} = buildDiffRows(data.diff);
    const [original, current] = await Promise.all([
      HighlightedLines.create(originalLines, data.mimeType),
      HighlightedLines.create(currentLines, data.mimeType),
    ]);
    // Newer data has arrived during the wait. Rendering now could overwrite it, so this call ends
    // without showing anything, and its promise still resolves.
    if (data !== this.#data) {
      return;
    }
    render(
      html`<div class="diff-listing" aria-label=${i18nString(UIStrings.changesDiffViewer)}>
        ${rows.map(row => renderRow(row, original, current))}
      </div>`,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-diff-view', DiffView);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-diff-view': DiffView;
  }
}
