/*
 * Renders values whose meaning depends on layout or on which alternative is in use. The authored
 * text is built and returned at once; pixel results come later from resolveValues() and replace or
 * dim parts of the same elements. In a trace, applyEvaluation() decides whether a length or a
 * function shows its result on the current line. Alternatives that don't apply get the class
 * `inactive-value`.
 */
import type {SyntaxNode} from '@lezer/common';
import {
  AutoBaseMatch,
  GridTemplateMatch,
  LengthMatch,
  MathFunctionMatch,
  PositionTryMatch,
} from '#core/sdk/css/CSSPropertyParserMatchers.ts';
import {clipboardOnly, editorIndent} from '#panels/elements/styles/cssText.ts';
import type {RenderingContext} from './Renderer.ts';
import {Renderer, rendererBase, setSourceText, span, valueNodes} from './Renderer.ts';
import {functionName, type RendererHost, resolveValues} from './RendererHost.ts';

function renderSpan(nodes: readonly SyntaxNode[], context: RenderingContext, isInactive = false): HTMLElement {
  const element = span(...Renderer.render(nodes, context).nodes);
  element.classList.toggle('inactive-value', isInactive);
  return element;
}

/** Puts each row of a grid template on a line of its own. */
export class GridTemplateRenderer extends rendererBase(GridTemplateMatch) {
  render({node, lines}: GridTemplateMatch, context: RenderingContext): Node[] {
    // A template with a single row, or none, stays on the line of the property.
    if (lines.length <= 1) {
      return Renderer.render(valueNodes(node), context).nodes;
    }
    // The first row gets a break too, so the rows start below the property name. The break stands
    // for `\n` in the source text, and the indent of two levels is there only for copied text.
    return lines.flatMap(line => [
      setSourceText(document.createElement('br'), '\n'),
      clipboardOnly(editorIndent().repeat(2)),
      ...Renderer.render(line, context).nodes,
    ]);
  }
}

export class LengthRenderer extends rendererBase<LengthMatch, RendererHost>(LengthMatch) {
  render({text}: LengthMatch, context: RenderingContext): Node[] {
    const element = span(text);
    // A function rather than a promise, so no request is sent until a trace or the tooltip needs
    // the result.
    const resolve = async (): Promise<string | undefined> => (await resolveValues(this.host, text))[0];
    // A length has no arguments, so its depth is 1 and it is replaced on the first evaluation
    // line. In `calc(1em * 2)` the length turns into pixels there and the calc() around it on the
    // second. An empty answer keeps the text.
    if (context.tracing?.applyEvaluation([])) {
      void resolve().then(pixels => element.replaceChildren(pixels || text));
    }
    this.host.row?.attachTooltip(element, 'length', 'length-popover', async () => {
      const pixels = await resolve();
      // A length that resolves to itself, such as `16px`, has nothing to add, so there is no
      // tooltip.
      return pixels && pixels !== text ? span(pixels) : null;
    });
    return [element];
  }
}

export class MathFunctionRenderer extends rendererBase<MathFunctionMatch, RendererHost>(MathFunctionMatch) {
  render(match: MathFunctionMatch, context: RenderingContext): Node[] {
    const {matchedResult, tracing} = context;
    const children = tracing?.evaluation(match.args);
    const args = match.args.map((nodes, i) => renderSpan(nodes, children?.[i].renderingContext(context) ?? context));
    const element = span(
      functionName(this.host, match.func, match, context),
      '(',
      ...args.flatMap((arg, i) => (i ? [', ', arg] : [arg])),
      ')',
    );
    const whole = matchedResult.getComputedText(match.node);
    // This has to follow the rendering of the arguments, whose contexts then hold the depth
    // reached. The result replaces the whole call, name and brackets included, unless it is
    // missing or the same as the text.
    if (children && tracing?.applyEvaluation(children)) {
      void resolveValues(this.host, whole).then(
        ([result]) => result && result !== whole && element.replaceChildren(result),
      );
    } else if (match.func !== 'calc') {
      // calc() doesn't choose between its arguments, but functions such as min() do. The whole and
      // its arguments are resolved in one call, so `results[i]` belongs to `args[i]`. With a font
      // size of 16px, `min(10px, 2em)` gives 10px for the whole and 10px and 32px for the
      // arguments, so the second is dimmed.
      const texts = match.args.map(nodes => matchedResult.getComputedTextRange(nodes[0], nodes.at(-1)!));
      void resolveValues(this.host, whole, ...texts).then(([result, ...results]) => {
        // With percentages, no argument may equal the result, so it isn't known which one wins.
        if (results.includes(result)) {
          // Arguments that tie with the result all stay undimmed.
          for (const [i, arg] of args.entries()) {
            arg.classList.toggle('inactive-value', results[i] !== result);
          }
        }
      });
    }
    return [element];
  }
}

/** Strikes through the fallbacks that are not in use. */
export class PositionTryRenderer extends rendererBase<PositionTryMatch, RendererHost>(PositionTryMatch) {
  render({preamble, fallbacks}: PositionTryMatch, context: RenderingContext): Node[] {
    const active = this.host.matchedStyles.activePositionFallbackIndex();
    const nodes = Renderer.render(preamble, context).nodes;
    for (const [index, fallback] of fallbacks.entries()) {
      // The first fallback needs a space only if a preamble was rendered before it; the later ones
      // follow a comma.
      nodes.push(
        document.createTextNode(index ? ', ' : nodes.length ? ' ' : ''),
        renderSpan(fallback, context, index !== active),
      );
    }
    return nodes;
  }
}

export class AutoBaseRenderer extends rendererBase<AutoBaseMatch, RendererHost>(AutoBaseMatch) {
  render({auto, base}: AutoBaseMatch, context: RenderingContext): Node[] {
    // The prefix test covers `base` as well as longer keywords such as `base-select`. Without a
    // computed `appearance` the first argument counts as the active one.
    const isBase = this.host.computedStyles.get('appearance')?.startsWith('base') ?? false;
    return [
      span('-internal-auto-base(', renderSpan(auto, context, isBase), ', ', renderSpan(base, context, !isBase), ')'),
    ];
  }
}
