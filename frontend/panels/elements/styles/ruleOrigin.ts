import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {CSSFunctionRule} from '#core/sdk/css/CSSFunctionRule.ts';
import {CSSKeyframeRule} from '#core/sdk/css/CSSKeyframeRule.ts';
import {CSSLocation} from '#core/sdk/css/CSSLocation.ts';
import type {CSSRule} from '#core/sdk/css/CSSRule.ts';
import type {CSSStyleDeclaration} from '#core/sdk/css/CSSStyleDeclaration.ts';
import {CSSStyleRule} from '#core/sdk/css/CSSStyleRule.ts';
import type {CSSStyleSheetHeader} from '#core/sdk/css/CSSStyleSheetHeader.ts';
import type {TextRange} from '#models/text_utils/TextRange.ts';
import {linkifyDeferredNodeReference} from '#panels/elements/DOMLinkifier.ts';
import type {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';

const UIStrings = {
  constructedStylesheet: 'constructed stylesheet',
  userAgentStylesheet: 'user agent stylesheet',
  injectedStylesheet: 'injected stylesheet',
  viaInspector: 'via inspector',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/styles/ruleOrigin', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** With `omitFocus`, only moves an editor that is already visible. */
export function revealSource(location: CSSLocation | null, omitFocus = false): void {
  const isEditorShowing = (id: string) => ViewManager.instance().isViewShowing(id);
  if (location && (!omitFocus || ['sources', 'sources.quick'].some(isEditorShowing))) {
    void reveal(location, omitFocus);
  }
}

/** Where a range of a style sheet starts in the resource that holds the sheet. */
export function cssLocation(header: CSSStyleSheetHeader, {startLine, startColumn}: TextRange): CSSLocation {
  return new CSSLocation(
    header,
    header.lineNumberInSource(startLine),
    header.columnNumberInSource(startLine, startColumn),
  );
}

function preludeRange(rule: CSSRule): TextRange | null | undefined {
  if (rule instanceof CSSStyleRule) {
    return rule.selectorRange();
  }
  if (rule instanceof CSSKeyframeRule) {
    return rule.key().range;
  }
  return rule instanceof CSSFunctionRule ? rule.functionName().range : null;
}

/** Null for a rule whose sheet has no source that could be shown. */
export function ruleLocation(rule: CSSRule | null): CSSLocation | null {
  const header = rule?.header();
  const start = (rule && preludeRange(rule)) ?? rule?.style.range;
  return header && start && !header.isAnonymousInlineStyleSheet() ? cssLocation(header, start) : null;
}

/** Where a rule comes from: a link to its source or to the element that holds it, or a word. */
export function createRuleOriginNode(linkifier: Linkifier, rule: CSSRule | null): Node {
  const header = rule?.header();
  const location = ruleLocation(rule);
  const isConstructed = Boolean(header?.isConstructedByNew());
  if (location && (!isConstructed || header?.sourceMapURL)) {
    return linkifier.linkifyCSSLocation(location);
  }
  let text = header ? '<style>' : '';
  if (isConstructed) {
    text = i18nString(UIStrings.constructedStylesheet);
  } else if (rule?.isUserAgent()) {
    text = i18nString(UIStrings.userAgentStylesheet);
  } else if (rule?.isInjected()) {
    text = i18nString(UIStrings.injectedStylesheet);
  } else if (rule?.isViaInspector()) {
    text = i18nString(UIStrings.viaInspector);
  }
  if (!header?.ownerNode) {
    return document.createTextNode(text);
  }
  const link = linkifyDeferredNodeReference(header.ownerNode);
  link.textContent = text;
  return link;
}

/** The selector of a style, or a text such as "element.style". */
export function styleTitle(style: CSSStyleDeclaration): string {
  switch (style.type) {
    case 'Inline':
      return 'element.style';
    case 'Transition':
      return 'transitions style';
    case 'Animation':
      return style.animationName() ? `${style.animationName()} animation` : 'animation style';
    default:
      return style.parentRule instanceof CSSStyleRule ? style.parentRule.selectorText() : '';
  }
}

/** Declarations that stand directly in a nested at-rule have no selector but that of the rule around it. */
export function selectorAround({parentRule}: CSSStyleDeclaration): string {
  return (parentRule instanceof CSSStyleRule && parentRule.nestingSelectors?.[0]) || '';
}
