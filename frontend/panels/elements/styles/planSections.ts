/*
 * Turns matched styles into an ordered list of blocks and a list of section factories, without
 * constructing a section itself. A factory belongs to the block that is last in the plan when it
 * is added, so a block has to be pushed before its sections. The node's own cascade comes first,
 * then pseudo-elements and highlights, then the at-rules. Within a cascade, a change of ancestor
 * or layer starts a further block.
 */
import * as i18n from '#core/i18n/i18n.ts';
import * as StringUtilities from '#core/platform/StringUtilities.ts';
import type {CSSStyleDeclaration} from '#core/sdk/css/CSSStyleDeclaration.ts';
import {CSSStyleRule} from '#core/sdk/css/CSSStyleRule.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {linkifyNodeReference} from '#panels/elements/DOMLinkifier.ts';
import {SectionBlock} from './SectionBlock.ts';
import {type SectionContext, StylePropertiesSection} from './StylePropertiesSection.ts';
import type {StylesSidebarPane} from './StylesSidebarPane.ts';
import {
  FontPaletteValuesRuleSection,
  FunctionRuleSection,
  HighlightPseudoStylePropertiesSection,
  KeyframePropertiesSection,
  PositionTryRuleSection,
  RegisteredPropertiesSection,
} from './specialSections.ts';

const UIStrings = {
  inheritedFroms: 'Inherited from ',
  /** @example {before} PH1 */
  pseudoSElement: 'Pseudo ::{PH1} element',
  /** @example {selection} PH1 */
  inheritedFromSPseudoOf: 'Inherited from ::{PH1} pseudo of ',
  layer: 'Layer',
  userAgentLayer: 'user agent stylesheet',
  implicitOuterLayer: 'implicit outer layer',
  clickToRevealLayer: 'Click to reveal layer in layer tree',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/styles/planSections', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const REGISTERED_PROPERTY_SECTION_NAME = '@property';
export const FUNCTION_SECTION_NAME = '@function';
const MAX_EXPANDED_SECTIONS = 5;

/**
 * A block can be without sections: the first is made up front, and the block of an ancestor stays
 * empty if its first rule opens a layer block.
 */
export interface SectionPlan {
  blocks: SectionBlock[];
  /** In display order. */
  sections: Array<{block: SectionBlock; create(): StylePropertiesSection}>;
  hasLayers: boolean;
}

/** Arranges a cascade in blocks. The caller creates the sections, which take most of the time. */
export function planSections(context: SectionContext): SectionPlan {
  const {matchedStyles, pane} = context;
  const plan: SectionPlan = {blocks: [new SectionBlock()], sections: [], hasLayers: false};
  const add = (create: () => StylePropertiesSection): void => {
    plan.sections.push({block: plan.blocks.at(-1)!, create});
  };
  const nodeLink = (node: DOMNode): Node => linkifyNodeReference(node, {preventKeyboardFocus: true});

  /** Adds the styles of one cascade, with a block for each ancestor and for consecutive rules of one layer. */
  const addCascade = (
    styles: readonly CSSStyleDeclaration[],
    Section: typeof StylePropertiesSection,
    inheritedBlock: (node: DOMNode) => SectionBlock,
    ownBlock?: () => SectionBlock,
  ): void => {
    // `undefined` equals neither a node nor null, so with `ownBlock` the first style shown opens a
    // block even if it isn't inherited. Null lets the node's own styles go into the block that the
    // plan starts with.
    let lastAncestor: DOMNode | null | undefined = ownBlock ? undefined : null;
    let lastLayer: string | null = null;
    for (const style of styles) {
      // Skipped before the ancestor is compared, so that an empty style doesn't open a block.
      if ((style.type === 'Transition' || style.type === 'Animation') && !style.allProperties().length) {
        continue;
      }
      const ancestor = matchedStyles.isInherited(style) ? matchedStyles.nodeForStyle(style) : null;
      if (ancestor !== lastAncestor) {
        plan.blocks.push(ancestor ? inheritedBlock(ancestor) : (ownBlock?.() ?? new SectionBlock()));
        lastAncestor = ancestor;
        // Layers start over with each ancestor: the same layer gets its heading again, and
        // unlayered rules stay right under the ancestor's heading until a layer appears.
        lastLayer = null;
      }
      const rule = style.parentRule;
      // An unlayered rule needs a heading only after a layered one, to show that the layer has
      // ended. Page rules in the layers none, `base`, `base`, none add two blocks: `base` and the
      // implicit outer layer.
      if (rule instanceof CSSStyleRule && (rule.layers.length || lastLayer !== null)) {
        // The origin is part of the key because unlayered user agent rules and unlayered page
        // rules both have an empty path but get different headings.
        const layer = `${rule.origin} ${layerPath(rule)}`;
        if (layer !== lastLayer) {
          plan.blocks.push(createLayerBlock(rule, pane));
          plan.hasLayers = true;
          lastLayer = layer;
        }
      }
      add(() => new Section(context, style));
    }
  };

  addCascade(
    matchedStyles.nodeStyles(),
    StylePropertiesSection,
    node => new SectionBlock([i18nString(UIStrings.inheritedFroms), nodeLink(node)], 'inherited'),
  );

  // Sorting looks only at the type, so custom highlights keep their order among themselves. The
  // types `after`, `highlight`, `before` become `before`, `after`, `highlight`.
  const pseudos = [
    ...[...matchedStyles.customHighlightPseudoNames()].map(name => ({
      type: 'highlight',
      PH1: `highlight(${name})`,
      styles: matchedStyles.customHighlightPseudoStyles(name),
    })),
    ...[...matchedStyles.pseudoTypes()].map(type => ({type, PH1: type, styles: matchedStyles.pseudoStyles(type)})),
  ].sort(
    (a, b) => Number(b.type === 'before') - Number(a.type === 'before') || StringUtilities.compare(a.type, b.type),
  );
  for (const {PH1, styles} of pseudos) {
    addCascade(
      styles,
      HighlightPseudoStylePropertiesSection,
      node =>
        new SectionBlock([i18nString(UIStrings.inheritedFromSPseudoOf, {PH1}), nodeLink(node)], 'inherited-pseudotype'),
      () => new SectionBlock([i18nString(UIStrings.pseudoSElement, {PH1})], 'pseudotype'),
    );
  }

  for (const rule of matchedStyles.keyframes()) {
    plan.blocks.push(new SectionBlock([`@keyframes ${rule.name().text}`], 'keyframes'));
    for (const keyframe of rule.keyframes()) {
      add(() => new KeyframePropertiesSection(context, keyframe));
    }
  }
  const palette = matchedStyles.fontPaletteValuesRule();
  if (palette) {
    plan.blocks.push(new SectionBlock([`@font-palette-values ${palette.name().text}`]));
    add(() => new FontPaletteValuesRuleSection(context, palette.style));
  }
  for (const rule of matchedStyles.positionTryRules()) {
    plan.blocks.push(new SectionBlock([`@position-try ${rule.name().text}`], 'position-try'));
    add(() => new PositionTryRuleSection(context, rule));
  }
  const addExpandable = <T>(
    title: string,
    rules: readonly T[],
    Section: new (context: SectionContext, rule: T) => StylePropertiesSection,
  ): void => {
    // Without rules there is no heading either. The flag is true for 5 rules and false for 6.
    if (rules.length) {
      plan.blocks.push(SectionBlock.createExpandable(title, rules.length <= MAX_EXPANDED_SECTIONS));
    }
    for (const rule of rules) {
      add(() => new Section(context, rule));
    }
  };
  addExpandable(REGISTERED_PROPERTY_SECTION_NAME, matchedStyles.registeredProperties(), RegisteredPropertiesSection);
  addExpandable(FUNCTION_SECTION_NAME, matchedStyles.functionRules(), FunctionRuleSection);
  return plan;
}

/**
 * The layers `base` and an unnamed one give `base.<anonymous>`. The path is empty only for a rule
 * outside layers, which `createLayerBlock` relies on.
 */
function layerPath({layers}: CSSStyleRule): string {
  return layers.map(({text}) => text || '<anonymous>').join('.');
}

function createLayerBlock(rule: CSSStyleRule, pane: StylesSidebarPane): SectionBlock {
  const path = layerPath(rule);
  const block = new SectionBlock([`${i18nString(UIStrings.layer)}\u00A0`], 'layer');
  block.isLayer = true;
  const title = block.titleElement()!;
  title.classList.add('layer-separator');
  // A rule outside layers has nothing to reveal, so its heading is plain text instead of a button.
  if (!path) {
    title.append(i18nString(rule.isUserAgent() ? UIStrings.userAgentLayer : UIStrings.implicitOuterLayer));
    return block;
  }
  const link = title.createChild('button', 'link');
  link.textContent = path;
  link.title = i18nString(UIStrings.clickToRevealLayer);
  link.addEventListener('click', () => void pane.revealLayer(path));
  return block;
}
