/*
 * Turns the parts of a CSS value that refer to something else into links. Each `render` receives a
 * match from the property parser and returns the DOM nodes that stand in for the matched text.
 * Jumps to declarations and at-rules go through the host's pane, and a reference that resolves to
 * a color gets a swatch around its link. While a value is being traced, a variable can be replaced
 * by what it stands for instead of being linked. Animation buttons and anchors are looked up
 * asynchronously, so their containers are returned first and filled in later.
 */
import * as Color from '#core/common/color/Color.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import * as ASTUtils from '#core/sdk/css/ASTUtils.ts';
import {CSSFunctionRule} from '#core/sdk/css/CSSFunctionRule.ts';
import {cssMetadata} from '#core/sdk/css/CSSMetadata.ts';
import {
  AnchorFunctionMatch,
  CSSWideKeywordMatch,
  LinkableNameMatch,
  PositionAnchorMatch,
  substitutableValue,
  VariableMatch,
} from '#core/sdk/css/CSSPropertyParserMatchers.ts';
import type {DeclarationSource} from '#core/sdk/css/DeclarationSource.ts';
import {AnimationModel} from '#core/sdk/ids.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {AnchorFunctionLinkSwatch} from '#panels/elements/components/AnchorFunctionLinkSwatch.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {LinkSwatch, type LinkSwatchData} from '#ui/legacy/components/inline_editor/LinkSwatch.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {followColors, renderColorSwatch} from './colorRenderers.ts';
import type {RenderingContext} from './Renderer.ts';
import {addControl, adoptControls, Renderer, type Rendering, rendererBase, span} from './Renderer.ts';
import {functionName, type RendererHost, SwatchType} from './RendererHost.ts';

const UIStrings = {
  /** @example {--gap} PH1 */
  sIsNotDefined: '{PH1} is not defined',
  jumpToAnimationsPanel: 'Jump to Animations panel',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/values/linkRenderers', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

function createLink(data: LinkSwatchData): LinkSwatch {
  const link = new LinkSwatch();
  link.data = data;
  return link;
}

export class VariableRenderer extends rendererBase<VariableMatch, RendererHost>(VariableMatch) {
  render(match: VariableMatch, context: RenderingContext): Node[] {
    const {pane, matchedStyles, row} = this.host;
    const resolved = match.resolveVariable();
    const value = match.computedText();
    // Not the same test as `isDefined` below. A variable can resolve and still have no value to
    // substitute; it is then linked as defined while its fallback supplies the value.
    const usesFallback = substitutableValue(resolved) === null;
    // Tried before a link is built, because in a trace the substitution takes the place of the
    // whole `var()`. Its controls are passed on to the surrounding context.
    const substitution = this.#substitute(match, usesFallback ? undefined : resolved?.declaration, context);
    if (substitution) {
      return adoptControls(context, substitution);
    }

    const onLinkActivate = (): void => {
      userMetrics.actionTaken(Action.CustomPropertyLinkClicked);
      userMetrics.swatchActivated(SwatchType.VAR_LINK);
      if (resolved) {
        pane.jumpToDeclaration(resolved.declaration);
      }
    };
    const link = createLink({text: match.name, isDefined: Boolean(resolved), onLinkActivate});
    link.className = 'css-var-link';
    row?.attachTooltip(link, 'custom-property-var', 'elements.css-var', () =>
      pane.getVariablePopoverContents(matchedStyles, match.name, resolved?.value),
    );
    const rule = match.style.parentRule;
    // A name that belongs to the enclosing CSS function rule itself is shown as plain text below,
    // without a link.
    const isOfFunction = rule instanceof CSSFunctionRule && rule.hasOwnVariable(match.name);
    // Rendered even if the variable supplies the value: the fallback remains part of the visible
    // text, and its color controls may be needed further down.
    const fallback = Renderer.render(match.fallback, context);
    const element = span(
      functionName(this.host, 'var', match, context),
      '(',
      isOfFunction ? match.name : link,
      ...(match.fallback.length ? [', ', ...fallback.nodes] : []),
      ')',
    );
    element.dataset.title = value ?? '';
    element.setAttribute('jslog', `${VisualLogging.link('css-variable').track({click: true, hover: true})}`);

    // With `--gap: 4px` the computed text is no color, and the bare span is returned. With a value
    // of `red` the same span ends up inside a swatch.
    const color = value ? Color.parse(value) : null;
    if (!color) {
      return [element];
    }
    const swatch = renderColorSwatch(this.host, color, element);
    addControl(context, 'color', swatch);
    // Here the color comes from the fallback, so the swatch has to follow the controls in it. When
    // the variable supplies the value, changes to a color in the fallback must not affect this
    // swatch.
    if (usesFallback) {
      followColors(swatch, fallback.cssControls);
    }
    return [swatch];
  }

  /** The substitution for the reference on this line of a trace, if there is one. */
  #substitute(
    match: VariableMatch,
    source: DeclarationSource | undefined,
    context: RenderingContext,
  ): Rendering | null {
    // Null outside a trace, and also when the trace has no substitution to make at this point. The
    // caller then goes on to render the link.
    const tracing = context.tracing?.substitution();
    if (!tracing) {
      return null;
    }
    // No source means that the fallback is in effect. If there is none either, nothing can be
    // substituted and the reference stays a link.
    if (!source) {
      return match.fallback.length ? Renderer.render(match.fallback, tracing.renderingContext(context)) : null;
    }
    const {matchedStyles, computedStyles} = this.host;
    const parsed = tracing.cachedParsedValue(source.declaration, matchedStyles, computedStyles);
    // These nodes come from the variable's own declaration and not from the property being
    // rendered, so they get read-only renderers made for the style that holds that declaration.
    return Renderer.renderValueNodes(
      {value: source.value ?? ''},
      parsed,
      this.host.readOnlyRenderers(source.style),
      tracing,
    );
  }
}

/**
 * Links a keyword such as `inherit` to the declaration it resolves to. If there is no such
 * declaration, the keyword stays plain text.
 */
export class CSSWideKeywordRenderer extends rendererBase<CSSWideKeywordMatch, RendererHost>(CSSWideKeywordMatch) {
  render(match: CSSWideKeywordMatch): Node[] {
    const source = match.resolveProperty();
    if (!source) {
      return [document.createTextNode(match.text)];
    }
    const link = createLink({
      text: match.text,
      isDefined: true,
      jslogContext: 'css-wide-keyword-link',
      onLinkActivate: () => this.host.pane.jumpToDeclaration(source),
    });
    // The value is parsed only where a color makes sense. For `color: inherit` that resolves to
    // `color: red`, the link gets a red swatch; for `width: inherit` it stays alone. Custom
    // properties can hold anything, so they are tried too.
    const takesColor = source.name.startsWith('--') || cssMetadata().isColorAwareProperty(source.name);
    const {matchedStyles, computedStyles} = this.host;
    const value = takesColor ? source.declaration.parseValue(matchedStyles, computedStyles) : null;
    const color = value && Color.parse(value.getComputedPropertyValueText());
    return [color ? renderColorSwatch(this.host, color, link) : link];
  }
}

/** Links the name of an animation, a font palette or a position fallback to its at-rule. */
export class LinkableNameRenderer extends rendererBase<LinkableNameMatch, RendererHost>(LinkableNameMatch) {
  render({text, propertyName}: LinkableNameMatch): Node[] {
    const {block, rules, jslogContext, metric} = this.#details(propertyName);
    // The list may contain empty entries, for example when there is no font palette rule. The name
    // then counts as not defined.
    const isDefined = rules.some(rule => rule?.name().text === text);
    const onLinkActivate = (): void => {
      // Font palettes come without a metric, so their clicks are not counted here.
      if (metric) {
        userMetrics.swatchActivated(metric);
      }
      this.host.pane.jumpToSectionBlock(`${block} ${text}`);
    };
    const tooltip = isDefined ? undefined : {title: i18nString(UIStrings.sIsNotDefined, {PH1: text})};
    const link = createLink({text, isDefined, tooltip, jslogContext, onLinkActivate});
    return [propertyName.startsWith('animation') ? this.#withGroupLink(text, link) : link];
  }

  /** Adds a button to the Animations view before an animation that plays or has played on the selected node. */
  #withGroupLink(name: string, link: LinkSwatch): HTMLElement {
    // Returned before the lookup ends. Without a node, a model or a matching group, the link
    // simply stays alone in it.
    const container = span(link);
    const node = this.host.pane.node();
    // Entry pages without that view don't have the model.
    const models = node?.domModel().target().models();
    const model = models?.get(AnimationModel.modelName) as AnimationModel | undefined;
    // `node!` holds because a model can only come from a node. If the model is undefined, the
    // optional call does not evaluate its arguments.
    void model?.getAnimationGroupForAnimation(name, node!.id).then(group => {
      if (group) {
        const icon = Icon.create('animation', 'open-in-animations-panel value-icon-button');
        icon.title = i18nString(UIStrings.jumpToAnimationsPanel);
        icon.setAttribute('jslog', `${VisualLogging.link('open-in-animations-panel').track({click: true})}`);
        icon.setAttribute('role', 'button');
        icon.addEventListener('mouseup', event => {
          event.consume(true);
          void reveal(group);
        });
        link.before(icon);
      }
    });
    return container;
  }

  /**
   * Decides by the property's name alone. Whatever is neither an animation property nor
   * `font-palette` is treated as a position fallback, so another kind of name needs its own branch
   * before the last `return`.
   */
  #details(propertyName: string): {
    block: string;
    rules: ReadonlyArray<{name(): {text: string}} | null | undefined>;
    jslogContext: string;
    metric?: number;
  } {
    const {matchedStyles} = this.host;
    if (propertyName.startsWith('animation')) {
      return {
        block: '@keyframes',
        rules: matchedStyles.keyframes(),
        jslogContext: 'css-animation-name',
        metric: SwatchType.ANIMATION_NAME_LINK,
      };
    }
    if (propertyName === 'font-palette') {
      return {
        block: '@font-palette-values',
        rules: [matchedStyles.fontPaletteValuesRule()],
        jslogContext: 'css-font-palette',
      };
    }
    return {
      block: '@position-try',
      rules: matchedStyles.positionTryRules(),
      jslogContext: 'css-position-try',
      metric: SwatchType.POSITION_TRY_LINK,
    };
  }
}

/** Holds the identifier as text until the page has said which element it names; without one, the implicit anchor. */
function anchorLink({pane}: RendererHost, identifier: string | undefined, needsSpace = false): HTMLElement {
  // Callers insert this container right away, and only its children are replaced later. If the
  // pane has no node, the text stays.
  const container = span(identifier ?? '');
  void pane
    .node()
    ?.getAnchorBySpecifier(identifier)
    .then(anchorNode =>
      container.replaceChildren(
        new AnchorFunctionLinkSwatch({
          identifier,
          anchorNode,
          needsSpace,
          onLinkActivate: () => void reveal(anchorNode),
          // The lookup may end without an element. The swatch is created all the same, and
          // hovering then highlights nothing.
          onMouseEnter: () => anchorNode?.highlight(),
          onMouseLeave: () => OverlayModel.hideDOMNodeHighlight(),
        }),
      ),
    );
  return container;
}

/**
 * Handles two forms: a match without a function name is an anchor's name by itself, while a
 * function call gets a link for the implicit anchor in front of its arguments.
 */
export class AnchorFunctionRenderer extends rendererBase<AnchorFunctionMatch, RendererHost>(AnchorFunctionMatch) {
  render(match: AnchorFunctionMatch, context: RenderingContext): Node[] {
    if (!match.functionName) {
      return [anchorLink(this.host, match.text)];
    }
    // Drops the opening parenthesis, which the text below already writes. The closing one remains,
    // so `anchor(top)` leaves `top` and `)`: a length of 2 means that an argument follows the link
    // and a space is needed. For `anchor()` only the closing parenthesis is left.
    const rest = ASTUtils.children(match.node.getChild('ArgList')).slice(1);
    return [
      span(
        `${match.functionName}(`,
        anchorLink(this.host, undefined, rest.length > 1),
        ...Renderer.render(rest, context).nodes,
      ),
    ];
  }
}

/**
 * The whole matched text is the anchor's name, so it is looked up as it stands.
 */
export class PositionAnchorRenderer extends rendererBase<PositionAnchorMatch, RendererHost>(PositionAnchorMatch) {
  render({text}: PositionAnchorMatch): Node[] {
    return [anchorLink(this.host, text)];
  }
}
