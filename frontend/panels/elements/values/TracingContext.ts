import type {CSSMatchedStyles} from '#core/sdk/css/CSSMatchedStyles.ts';
import type {CSSProperty} from '#core/sdk/css/CSSProperty.ts';
import type {BottomUpTreeMatching} from '#core/sdk/css/CSSPropertyParser.ts';
import {BaseVariableMatch, VariableMatch} from '#core/sdk/css/CSSPropertyParserMatchers.ts';
import type {CSSRegisteredProperty} from '#core/sdk/css/CSSRegisteredProperty.ts';
import type {Highlighting} from './Highlighting.ts';
import type {RenderingContext} from './Renderer.ts';

/**
 * Says how far the current line of a trace goes. The same value is rendered once for each line: first with one more
 * level of var() substituted each time, then with one more level of functions evaluated, from the inside out.
 */
export class TracingContext {
  readonly highlighting: Highlighting;
  #parent: TracingContext | null = null;
  #parsedValues = new Map<object, BottomUpTreeMatching | null>();
  #substitutionDepth = 0;
  #hasMoreSubstitutions: boolean;
  #evaluationPass = 0;
  #appliedEvaluations = 0;
  #hasMoreEvaluations = true;

  constructor(highlighting: Highlighting, matchedResult?: BottomUpTreeMatching) {
    this.highlighting = highlighting;
    this.#hasMoreSubstitutions = matchedResult?.hasMatches(VariableMatch, BaseVariableMatch) ?? false;
  }

  /** Starts the next substitution line, if there is one. */
  nextSubstitution(): boolean {
    if (!this.#hasMoreSubstitutions) {
      return false;
    }
    this.#substitutionDepth++;
    this.#hasMoreSubstitutions = false;
    return true;
  }

  /** Starts the next evaluation line, if there is one. */
  nextEvaluation(): boolean {
    if (this.#hasMoreSubstitutions) {
      throw new Error('Need to apply substitutions first');
    }
    if (!this.#hasMoreEvaluations) {
      return false;
    }
    this.#appliedEvaluations = 0;
    this.#hasMoreEvaluations = false;
    this.#evaluationPass++;
    return true;
  }

  didApplyEvaluations(): boolean {
    return this.#appliedEvaluations > 0;
  }

  /** The context for the value of a variable; null when the reference stays a reference on this line. */
  substitution(): TracingContext | null {
    if (this.#substitutionDepth > 0) {
      return this.#child(this.#substitutionDepth - 1);
    }
    for (const context of this.#withAncestors()) {
      context.#hasMoreSubstitutions = true;
    }
    return null;
  }

  /** One context for each argument of a function. */
  evaluation(args: readonly unknown[]): TracingContext[] {
    return args.map(() => this.#child(this.#substitutionDepth));
  }

  /** Whether the function whose arguments were rendered with these contexts shows as its value on this line. */
  applyEvaluation(children: readonly TracingContext[]): boolean {
    const depth = Math.max(0, ...children.map(child => child.#appliedEvaluations)) + 1;
    const applies = depth <= this.#evaluationPass;
    for (const context of this.#withAncestors()) {
      // An argument that isn't evaluated yet has used up the depth of this line, so no enclosing function is evaluated.
      context.#appliedEvaluations = Math.max(context.#appliedEvaluations, applies ? depth : 0);
      context.#hasMoreEvaluations ||= !applies;
    }
    return applies;
  }

  renderingContext(context: RenderingContext): RenderingContext {
    return {...context, tracing: this};
  }

  /** Parses a declaration once for the whole trace: its matches must be the same objects on every line. */
  cachedParsedValue(
    declaration: CSSProperty | CSSRegisteredProperty,
    matchedStyles: CSSMatchedStyles,
    computedStyles: Map<string, string>,
  ): BottomUpTreeMatching | null {
    if (!this.#parsedValues.has(declaration)) {
      this.#parsedValues.set(declaration, declaration.parseValue(matchedStyles, computedStyles));
    }
    return this.#parsedValues.get(declaration)!;
  }

  #child(substitutionDepth: number): TracingContext {
    const child = new TracingContext(this.highlighting);
    child.#parent = this;
    child.#parsedValues = this.#parsedValues;
    child.#substitutionDepth = substitutionDepth;
    child.#evaluationPass = this.#evaluationPass;
    return child;
  }

  #withAncestors(): TracingContext[] {
    return [this, ...(this.#parent ? this.#parent.#withAncestors() : [])];
  }
}
