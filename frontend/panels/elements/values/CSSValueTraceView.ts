/*
 * Builds the trace of one CSS value as a dialog in its own shadow root. showTrace() renders the
 * same parsed value repeatedly while a TracingContext steps forward, first through the
 * substitutions and then through the evaluations, and hands the collected lines to #render(). The
 * Highlighting made for each trace gives rendered elements a tab stop, and focus() and the Tab
 * handling move among these stops.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {isEnterOrSpaceKey, keyIsArrowKey} from '#core/platform/KeyboardUtilities.ts';
import type {CSSMatchedStyles} from '#core/sdk/css/CSSMatchedStyles.ts';
import type {CSSProperty} from '#core/sdk/css/CSSProperty.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {html, render} from '#ui/lit/lit.ts';
import {Highlighting} from './Highlighting.ts';
import {type MatchRenderer, Renderer} from './Renderer.ts';
import {TracingContext} from './TracingContext.ts';
import '#ui/components/icon_button/Icon.ts';
import styles from './cssValueTraceView.css?inline';
import valueStyles from './values.css?inline';

const UIStrings = {
  isEqualTo: 'is equal to',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/values/CSSValueTraceView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Shows, line by line, how a value becomes its result: variables are substituted, then functions evaluated. */
export class CSSValueTraceView extends HTMLElement {
  readonly #shadow = createShadowRootWithCoreStyles(this, {cssFile: [valueStyles, styles]});

  /** Traces the whole value if no expression is given. An expression that doesn't parse changes nothing. */
  showTrace(
    property: CSSProperty,
    expression: string | null,
    matchedStyles: CSSMatchedStyles,
    computedStyles: Map<string, string>,
    renderers: readonly MatchRenderer[],
  ): void {
    const parsed =
      expression === null
        ? property.parseValue(matchedStyles, computedStyles)
        : property.parseExpression(expression, matchedStyles, computedStyles);
    if (!parsed) {
      return;
    }
    const tracing = new TracingContext(new Highlighting(), parsed);
    // Renders the whole value afresh on each call. Lines differ only through the state of
    // `tracing`, so this has to run right after the step that returned true.
    const renderLine = (): Node[] => Renderer.renderValueNodes(property, parsed, renderers, tracing).nodes;
    const substitutions: Node[][] = [];
    const evaluations: Node[][] = [];
    while (tracing.nextSubstitution()) {
      substitutions.push(renderLine());
    }
    while (tracing.nextEvaluation()) {
      evaluations.push(renderLine());
    }
    // The last evaluation is the result. This counts on nextEvaluation() having returned true at
    // least once.
    const result = evaluations.pop()!;
    // With no evaluation line left and none applied, the last substitution is dropped and the
    // result stands in its place.
    if (!evaluations.length && !tracing.didApplyEvaluations()) {
      substitutions.pop();
    }
    this.#render(substitutions, evaluations, result);
  }

  override focus(): void {
    this.#focusable()[0]?.focus();
  }

  #focusable(): HTMLElement[] {
    // Lines inside the closed details element also hold tab stops, and focusing one of those would
    // have no effect.
    return [...this.#shadow.querySelectorAll<HTMLElement>('[tabindex="0"]')].filter(element =>
      element.checkVisibility(),
    );
  }

  #onKeyDown(event: KeyboardEvent): void {
    if (event.key === 'Tab') {
      const stops = this.#focusable();
      const index = stops.indexOf(this.#shadow.activeElement as HTMLElement);
      // Tab goes round within the trace: of three stops, index 2 leads to 3 % 3 = 0, and Shift+Tab
      // from index 0 gives -1, which at() reads as the last.
      stops.at((index + (event.shiftKey ? -1 : 1)) % stops.length)?.focus();
      event.consume(true);
    } else if (!event.altKey && (keyIsArrowKey(event.key) || isEnterOrSpaceKey(event))) {
      event.consume();
    }
  }

  #render(substitutions: Node[][], evaluations: Node[][], result: Node[]): void {
    const arrow = html`<span class="trace-line-icon" aria-label=${i18nString(UIStrings.isEqualTo)}>↳</span>`;
    const line = (nodes: Node[]) => html`${arrow}<span class="trace-line">${nodes}</span>`;
    // The result is already taken out here. Of evaluations A, B and C, A becomes the summary and B
    // and C stay folded; a single one is a plain line.
    const [first, ...further] = evaluations;
    const steps = further.length
      ? html`<details>
          <summary tabindex="0">${arrow}<span class="trace-line"><rorezuvu-icon class="marker" name="triangle-right"></rorezuvu-icon>${first}</span></summary>
          <div>${further.map(line)}</div>
        </details>`
      : evaluations.map(line);
    // The arrow links a line to the one before it, so a result that stands alone gets none.
    const last =
      substitutions.length || first ? line(result) : html`<span class="trace-line full-row">${result}</span>`;
    // The `host` option makes lit call #onKeyDown with this element as `this`; without it the
    // private methods could not be reached.
    render(
      html`<div role="dialog" class="css-value-trace monospace" @keydown=${this.#onKeyDown}>${substitutions.map(line)}${steps}${last}</div>`,
      this.#shadow,
      {host: this},
    );
  }
}

customElements.define('rorezuvu-css-value-trace-view', CSSValueTraceView);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-css-value-trace-view': CSSValueTraceView;
  }
}
