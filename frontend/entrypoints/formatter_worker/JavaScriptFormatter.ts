/*
 * Writes the tokens of a script with white space chosen by their place in the syntax tree.
 * Entering a node writes the tokens before it on behalf of its parent, leaving it writes those
 * that remain of its own. #index runs through the tokens once, in step with the walk. Layouts are
 * strings of one-letter commands, which #write() turns into calls of the builder.
 */
import {type AnyNode, tokTypes} from 'acorn';
import type {FormattedContentBuilder} from './FormattedContentBuilder.ts';
import {type Layout, layoutAfter, layoutOfToken} from './javaScriptLayout.ts';
import {blockComment, lineComment, parseWithTokens, TokenList} from './parseJavaScript.ts';
import {SyntaxTreeWalker} from './SyntaxTreeWalker.ts';

const {_return, _throw, _break, _continue, arrow, incDec} = tokTypes;

/**
 * Pretty-prints scripts without changing their meaning: only white space changes, and never where a line break matters.
 */
export class JavaScriptFormatter {
  readonly #builder: FormattedContentBuilder;
  #text = '';
  /**
   * Tokens count from the start of the script. The builder wants offsets in the whole text, so
   * this is added.
   */
  #textOffset = 0;
  #tokens = new TokenList();
  #index = 0;

  constructor(builder: FormattedContentBuilder) {
    this.#builder = builder;
  }

  /** Throws when the text between the offsets isn't a valid script. */
  format(text: string, from: number, to: number): void {
    this.#text = text.slice(from, to);
    this.#textOffset = from;
    this.#index = 0;
    const {program, tokens} = parseWithTokens(this.#text);
    this.#tokens = tokens;
    const walker = new SyntaxTreeWalker(
      node => {
        // The program has no parent. Comments before its first statement are written when that
        // statement is entered.
        const parent = walker.ancestors.at(-1);
        if (parent) {
          this.#writeTokens(node.start, parent, walker.ancestors.at(-2));
        }
      },
      node => {
        const parent = walker.ancestors.at(-1);
        this.#writeTokens(node.end, node, parent);
        this.#write(layoutAfter(node, parent, walker.ancestors.at(-2)));
      },
    );
    walker.walk(program);
  }

  #writeTokens(end: number, node: AnyNode, parent: AnyNode | undefined): void {
    const tokens = this.#tokens;
    // The "${" of a template follows its text directly.
    const enforces = this.#builder.setEnforceSpaceBetweenWords(node.type !== 'TemplateLiteral');
    while (this.#index < tokens.length && tokens.start(this.#index) < end) {
      const type = tokens.type(this.#index);
      const token = this.#text.slice(tokens.start(this.#index), tokens.end(this.#index));
      if (type === lineComment) {
        // Without the break, the next token would become part of the comment.
        this.#write('tn', token);
      } else if (type === blockComment) {
        this.#write(this.#mayBreakLine() ? 'tn' : 'ts', token);
      } else {
        this.#write(layoutOfToken(node, parent, type, token), token);
      }
      this.#index++;
    }
    this.#builder.setEnforceSpaceBetweenWords(enforces);
  }

  /** Whether the comment stands where a line break doesn't end the statement, as it would behind `return`. */
  #mayBreakLine(): boolean {
    const tokens = this.#tokens;
    const isComment = (index: number) => tokens.type(index) === blockComment || tokens.type(index) === lineComment;
    let before = this.#index - 1;
    while (before >= 0 && isComment(before)) {
      before--;
    }
    // The end of the text is a token too.
    let after = this.#index + 1;
    while (isComment(after)) {
      after++;
    }
    // A line break behind return ends the statement: a value that follows the comment would no
    // longer be returned.
    const isBound =
      before >= 0 &&
      ([_return, _throw, _break, _continue].includes(tokens.type(before)) ||
        ['async', 'yield'].includes(this.#text.slice(tokens.start(before), tokens.end(before))));
    // No line break may stand before an arrow, and one before ++ would make it belong to the next
    // expression.
    return !isBound && ![arrow, incDec].includes(tokens.type(after));
  }

  /**
   * Runs the commands from left to right, so "tn" breaks the line behind the token and "nt" before
   * it.
   */
  #write(layout: Layout, token = ''): void {
    const builder = this.#builder;
    for (let i = 0; i < layout.length; i++) {
      switch (layout[i]) {
        case 't':
          // Keeps a blank line of the original. With a break already asked for, this makes two,
          // which is one blank line.
          if (this.#isBehindBlankLine()) {
            builder.addNewLine(true);
          }
          builder.addToken(token, this.#textOffset + this.#tokens.start(this.#index));
          break;
        case 's':
          builder.addSoftSpace();
          break;
        case 'S':
          builder.addHardSpace();
          break;
        case 'n':
          builder.addNewLine();
          break;
        case '>':
          builder.increaseNestingLevel();
          break;
        case '<':
          builder.decreaseNestingLevel();
      }
    }
  }

  #isBehindBlankLine(): boolean {
    const start = this.#tokens.start(this.#index);
    let lines = 0;
    // The first token has none before it, so counting starts with the text.
    for (let i = this.#index ? this.#tokens.end(this.#index - 1) : 0; i < start; i++) {
      if (this.#text[i] === '\n') {
        lines++;
      }
    }
    // One line break merely ends a line; "a;\n\nb" has two, with a blank line between them.
    return lines > 1;
  }
}
