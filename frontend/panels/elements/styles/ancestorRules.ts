import {reveal} from '#core/common/registration/Revealer.ts';
import {CSSContainerQuery} from '#core/sdk/css/CSSContainerQuery.ts';
import {CSSMedia} from '#core/sdk/css/CSSMedia.ts';
import type {CSSQuery} from '#core/sdk/css/CSSQuery.ts';
import {CSSScope} from '#core/sdk/css/CSSScope.ts';
import type {CSSStyleRule} from '#core/sdk/css/CSSStyleRule.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {type CSSQueryData, CSSQuery as CSSQueryElement} from '#panels/elements/components/CSSQuery.ts';
import {QueryContainer} from '#panels/elements/components/QueryContainer.ts';
import {clipboardOnly, editorIndent} from './cssText.ts';
import type {StylePropertiesSection} from './StylePropertiesSection.ts';

/** The opening line of an enclosing at-rule; null for one that is always true, such as "@media screen". */
export function createQueryLine(section: StylePropertiesSection, query: CSSQuery): HTMLElement | null {
  const edit = query.styleSheetId
    ? (event: MouseEvent) => section.header.handleQueryRuleClick(query, event)
    : undefined;
  const line = (queryPrefix: string, jslogContext: string, more?: Partial<CSSQueryData>): HTMLElement =>
    queryElement({queryPrefix, queryText: query.text, onQueryTextClick: edit, jslogContext, ...more});
  if (query instanceof CSSScope) {
    return line('@scope', 'scope');
  }
  if (!query.text) {
    return null;
  }
  if (query instanceof CSSContainerQuery) {
    return line('@container', 'container-query', {
      queryName: query.name && !query.text.startsWith(`${query.name} `) ? query.name : undefined,
    });
  }
  if (!(query instanceof CSSMedia)) {
    return line('@supports', 'supports');
  }
  if (!query.text.includes('(') && query.text !== 'print') {
    return null;
  }
  if (query.source === 'mediaRule') {
    return line('@media', 'media-query');
  }
  const queryText = query.source === 'importRule' ? `@import ${query.text}` : `media="${query.text}"`;
  return line('', 'media-query', {queryText, onQueryTextClick: undefined});
}

function queryElement(data: CSSQueryData): HTMLElement {
  const element = new CSSQueryElement();
  element.data = data;
  return element;
}

/** Indents a line on the screen, and in the text that a selection copies. */
export function indentElement<T extends HTMLElement>(element: T, level: number): T {
  const indent = clipboardOnly(editorIndent().repeat(level));
  indent.slot = 'indent';
  element.prepend(indent);
  element.style.paddingLeft = `${level}ch`;
  return element;
}

export function createClosingBrace(level: number): HTMLElement {
  const brace = document.createElement('div');
  brace.className = 'sidebar-pane-closing-brace';
  brace.textContent = '}';
  return indentElement(brace, level);
}

/** No real style sheet nests its rules half as deep. Each rule draws all those around it, so a short text could freeze the page. */
const MAX_ANCESTORS = 40;

/** The opening lines of the at-rules and style rules around a rule, outermost first. */
export function createAncestorLines(section: StylePropertiesSection, rule: CSSStyleRule): HTMLElement[] {
  const remaining: Record<string, Array<CSSQuery | string>> = {
    MediaRule: [...rule.media],
    ContainerRule: [...rule.containerQueries],
    ScopeRule: [...rule.scopes],
    SupportsRule: [...rule.supports],
    StyleRule: [...(rule.nestingSelectors ?? [])],
  };
  // Media queries of the sheet's link or import have no rule type.
  const ancestors = [...rule.ruleTypes.flatMap(type => remaining[type]?.shift() ?? []), ...remaining.MediaRule];
  if (ancestors.length > MAX_ANCESTORS) {
    ancestors.splice(MAX_ANCESTORS / 2, ancestors.length - MAX_ANCESTORS, '…');
  }
  return ancestors
    .reverse()
    .flatMap(ancestor =>
      typeof ancestor === 'string'
        ? queryElement({queryPrefix: '', queryText: ancestor, jslogContext: 'nesting'})
        : (createQueryLine(section, ancestor) ?? []),
    );
}

/** A link to the element that a size query is evaluated against; null when there is none. */
export async function createContainerLink(query: CSSContainerQuery, node: DOMNode): Promise<HTMLElement | null> {
  const container = query.text.startsWith('style(') ? null : await query.getContainerForNode(node.id);
  if (!container) {
    return null;
  }
  const {containerNode} = container;
  const link = new QueryContainer();
  link.data = {
    queryName: query.name,
    container: {
      nodeNameNicelyCased: containerNode.nodeNameInCorrectCase(),
      getAttribute: name => containerNode.getAttribute(name),
      highlightNode: mode => containerNode.highlight(mode),
      clearHighlight: () => OverlayModel.hideDOMNodeHighlight(),
    },
    onContainerLinkClick: () => {
      void reveal(containerNode);
      void containerNode.scrollIntoView();
    },
  };
  link.addEventListener('queriedsizerequested', async () => {
    const details = await container.getContainerSizeDetails();
    if (details) {
      link.updateContainerQueriedSizeDetails(details);
    }
  });
  return link;
}
