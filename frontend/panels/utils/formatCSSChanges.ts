import type {CSSAtRule, CSSRule, CSSStyleRule} from '#models/formatter/FormatterActions.ts';
import {formatterWorkerPool} from '#models/formatter/FormatterWorkerPool.ts';
import {type LineDiff, lineDiff, Operation} from '#models/text_utils/TextDiff.ts';

/** A declaration, a rule without a block, or the beginning of a rule. */
interface Piece {
  /** The selectors and conditions it stands in, outermost first. */
  path: string[];
  /** Empty for the beginning of a rule, which only serves to compare. */
  text: string;
  /** The rule that holds the declaration. */
  rule?: CSSRule;
  line: number;
  column: number;
}

/** Rejects if one of the texts can't be parsed, because everything in the other one would then look changed. */
export async function formatCSSChangesFromDiff(diff: LineDiff): Promise<string> {
  const parseWithout = (otherSide: Operation): Promise<CSSRule[]> => {
    const lines = diff.flatMap(([operation, changed]) => (operation === otherSide ? [] : changed));
    return new Promise((resolve, reject) => {
      const rules: CSSRule[] = [];
      formatterWorkerPool().runChunkedTask('parseCSS', {content: lines.join('\n')}, (isLastChunk, chunk) => {
        if (!chunk) {
          reject(new Error('The style sheet could not be parsed'));
        }
        rules.push(...(chunk ?? []));
        if (isLastChunk) {
          resolve(rules);
        }
      });
    });
  };
  return formatCSSChanges(...(await Promise.all([parseWithout(Operation.Insert), parseWithout(Operation.Delete)])));
}

/**
 * The differences between two style sheets as CSS that can be pasted: each changed declaration stands within its own
 * selectors and conditions, and what is no longer there stands in comments.
 */
export function formatCSSChanges(originalRules: readonly CSSRule[], currentRules: readonly CSSRule[]): string {
  const [original, current] = [originalRules, currentRules].map(piecesOf);
  const keysOf = (pieces: Piece[]) => pieces.map(({path, text}) => [...path, text].join('\n'));
  const writer = new BlockWriter();
  let [originalIndex, currentIndex] = [0, 0];
  for (const [operation, {length}] of lineDiff(keysOf(original), keysOf(current))) {
    if (operation === Operation.Delete) {
      for (const {path, text} of original.slice(originalIndex, originalIndex + length)) {
        // Comments don't nest.
        writer.write(path, text && `/* ${text.replace(/\/\*\s*|\s*\*\//g, '')} */`);
      }
    } else if (operation === Operation.Insert) {
      for (const {path, text, rule} of current.slice(currentIndex, currentIndex + length)) {
        writer.write(path, text, rule);
      }
    }
    originalIndex += operation === Operation.Insert ? 0 : length;
    currentIndex += operation === Operation.Delete ? 0 : length;
  }
  return writer.finish();
}

const onOneLine = (text: string) => text.trim().replace(/\s*\n\s*/g, ' ');

function piecesOf(rules: readonly CSSRule[]): Piece[] {
  const pieces = rules.flatMap(rule => ('atRule' in rule ? pieceOfAtRule(rule) : piecesOfStyleRule(rule)));
  return pieces.sort((a, b) => a.line - b.line || a.column - b.column);
}

function pieceOfAtRule(rule: CSSAtRule): Piece {
  const text = onOneLine(rule.atRule);
  const path = rule.ancestors.map(onOneLine);
  const {lineNumber: line, columnNumber: column, hasBlock} = rule;
  return hasBlock ? {path: [...path, text], text: '', line, column} : {path, text: `${text};`, line, column};
}

function piecesOfStyleRule(rule: CSSStyleRule): Piece[] {
  const path = [...rule.ancestors, rule.selectorText].filter(Boolean).map(onOneLine);
  const head = {path, text: '', rule, line: rule.lineNumber, column: rule.columnNumber};
  const declarations = rule.properties.map(({name, value, disabled, range}) => {
    const declaration = `${name}: ${onOneLine(value)};`;
    const text = disabled ? `/* ${declaration} */` : declaration;
    return {path, text, rule, line: range.startLine, column: range.startColumn};
  });
  return rule.selectorText ? [head, ...declarations] : declarations;
}

/** Writes lines into nested blocks, which it opens and closes as needed. */
class BlockWriter {
  #text = '';
  #openBlocks: string[] = [];
  /** The rule whose declarations the innermost block holds. */
  #rule: CSSRule | undefined;

  /** Texts with different rules never share the innermost block: two font faces, for example, must stay two. */
  write(path: readonly string[], text: string, rule?: CSSRule): void {
    if (!text) {
      return;
    }
    const firstNew = path.findIndex((block, index) => block !== this.#openBlocks[index]);
    let shared = firstNew === -1 ? path.length : firstNew;
    if (rule && this.#rule && rule !== this.#rule && shared === path.length) {
      shared = Math.max(0, shared - 1);
    }
    this.#closeTo(shared);
    for (const block of path.slice(shared)) {
      this.#writeLine(`${block} {`, this.#text.endsWith('}\n'));
      this.#openBlocks.push(block);
    }
    this.#rule = rule ?? this.#rule;
    this.#writeLine(text, this.#text.endsWith('}\n'));
  }

  finish(): string {
    this.#closeTo(0);
    return this.#text.trimEnd();
  }

  #closeTo(depth: number): void {
    while (this.#openBlocks.length > depth) {
      this.#openBlocks.pop();
      this.#rule = undefined;
      this.#writeLine('}');
    }
  }

  #writeLine(line: string, isAfterBlock = false): void {
    this.#text += `${isAfterBlock ? '\n' : ''}${'  '.repeat(this.#openBlocks.length)}${line}\n`;
  }
}
