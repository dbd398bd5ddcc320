/*
 * Gathers the data of a CSS overview from a page through several protocol agents. Computed styles
 * come from a DOM snapshot that `nodeStyleStats` evaluates, media queries from the CSS agent, and
 * rule counts from a script evaluated in the page, whose selector texts are then counted here. The
 * requests don't depend on each other's results.
 */
import * as Color from '#core/common/color/Color.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {experiments} from '#core/root/Runtime.ts';
import {CSSModel} from '#core/sdk/ids.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Capability, type Target} from '#core/sdk/target/Target.ts';
import {nodeStyleStats, SNAPSHOT_STYLES} from './nodeStyleStats.ts';
import {emptyGlobalStyleStats, type GlobalStyleStats, type MediaQueries, type NodeStyleStats} from './OverviewData.ts';

interface SheetFacts {
  inlineStyles: number;
  externalSheets: number;
  /**
   * Missing if the evaluation returned no value, which `getGlobalStylesheetStats` uses to detect
   * failure.
   */
  selectors?: string[];
}

/** Runs in the page. Rules in sheets from other origins can't be read there, so they aren't counted. */
const READ_STYLE_SHEETS = `(() => {
  const result = {inlineStyles: 0, externalSheets: 0, selectors: []};
  const readRules = parent => {
    let rules = [];
    try {
      rules = parent.cssRules ?? [];
    } catch {}
    for (const rule of rules) {
      if (rule instanceof CSSStyleRule) result.selectors.push(rule.selectorText);
      if (rule.styleSheet) readSheet(rule.styleSheet);
      else readRules(rule);
    }
  };
  const readSheet = sheet => {
    if (sheet.href) result.externalSheets++;
    else if (sheet.ownerNode) result.inlineStyles++;
    readRules(sheet);
  };
  [...document.styleSheets, ...document.adoptedStyleSheets].forEach(readSheet);
  return result;
})()`;

/**
 * Matches attribute selectors, names with their prefix, and the marks `*`, `,`, `(` and `)`.
 * Quoted strings may contain `]`. Arguments of `:nth-…`, `:lang`, `:dir` and `::part` are taken
 * along, or else `odd` would count as a type. Other parentheses, as in `:not(.a)`, are matched
 * singly, so the selectors inside are counted. Combinators match nothing.
 */
const SELECTOR_PART =
  /\[(?:"(?:\\.|[^"\\])*"|[^\]])*\]|(?:[.#]|::?)?(?:\\.|[\w\u0080-\uffff-])+(?:(?<=:(?:nth-[\w-]+|lang|dir|part))\([^)]*\))?|[*,()]/g;
const KIND_BY_START: Readonly<Record<string, 'class' | 'id' | 'universal' | 'attribute'>> = {
  '.': 'class',
  '#': 'id',
  '*': 'universal',
  '[': 'attribute',
};

/** Counts the distinct simple selectors of each kind, and the compound and complex ones. */
export function countSelectors(selectorLists: readonly string[]): GlobalStyleStats['stats'] {
  const {stats} = emptyGlobalStyleStats();
  // One set serves all kinds, because the texts keep their prefix: `a` and `.a` stay distinct.
  const seen = new Set<string>();
  const count = (kind: keyof typeof stats, text: string): void => {
    stats[kind] += Number(!seen.has(text));
    seen.add(text);
  };
  for (const list of selectorLists) {
    let [depth, parts, start] = [0, 0, 0];
    // The added comma ends the last selector like the others. In `p.faint, [lang]`, the comma at 7
    // closes two parts, so `p.faint` is `nonSimple`. The added one at 15 closes only `[lang]`,
    // which is simple.
    for (const {0: part, index} of `${list},`.matchAll(SELECTOR_PART)) {
      if (part === '(' || part === ')') {
        depth += part === '(' ? 1 : -1;
      } else if (part !== ',') {
        parts++;
        // Pseudo-classes and pseudo-elements have no kind, but they do make a selector compound:
        // `a:hover` has two parts.
        if (!part.startsWith(':')) {
          count(KIND_BY_START[part[0]] ?? 'type', part);
        }
      } else if (depth === 0) {
        // Commas inside parentheses don't end a selector, so `:is(a, .b)` stays one, with three
        // parts.
        if (parts > 1) {
          count('nonSimple', list.slice(start, index).trim());
        }
        [parts, start] = [0, index + 1];
      }
    }
  }
  return stats;
}

/** Collects information about the styles of a page. Stores nothing: every operation requests the current state. */
export class CSSOverviewModel extends SDKModel {
  static readonly modelName = 'CSSOverviewModel';

  /** Null if the target isn't a page. Registers the model on demand, so that pages which never use it don't load it. */
  static forTarget(target: Target): CSSOverviewModel | null {
    SDKModel.register(CSSOverviewModel, {capabilities: Capability.DOM, autostart: false});
    return target.model(CSSOverviewModel);
  }

  /**
   * Neither request is awaited, so callers don't learn whether the node could be highlighted.
   */
  highlightNode(backendNodeId: Protocol.DOM.BackendNodeId): void {
    const overlay = this.target().overlayAgent();
    void overlay.invoke_hideHighlight();
    void overlay.invoke_highlightNode({
      backendNodeId,
      highlightConfig: {
        contentColor: Color.PageHighlight.Content.toProtocolRGBA(),
        showInfo: true,
        contrastAlgorithm: experiments.isEnabled('apca') ? 'apca' : 'aa',
      },
    });
  }

  /** Rejects if the page returns no snapshot. */
  async getNodeStyleStats(): Promise<NodeStyleStats> {
    // The snapshot lists style values in the order of `computedStyles`, so `nodeStyleStats` must
    // read them by the same list.
    const snapshot = await this.target().getAgent('DOMSnapshot').invoke_captureSnapshot({
      computedStyles: SNAPSHOT_STYLES,
      includeTextColorOpacities: true,
      includeBlendedBackgroundColors: true,
    });
    // The agent reports failures in the response, so they are turned into a rejection here.
    const error = snapshot.getError();
    if (error) {
      throw new Error(error);
    }
    return nodeStyleStats(snapshot);
  }

  getComputedStyleForNode(nodeId: Protocol.DOM.NodeId): Promise<Protocol.CSS.GetComputedStyleForNodeResponse> {
    return this.target().cssAgent().invoke_getComputedStyleForNode({nodeId});
  }

  async getMediaQueries(): Promise<MediaQueries> {
    // Before, the page knows no style sheet and answers with an empty list.
    await this.target().model(CSSModel)?.whenEnabled();
    const {medias = []} = await this.target().cssAgent().invoke_getMediaQueries();
    // Leaves out queries from the `media` attribute of linked sheets. Equal texts share one entry,
    // so two rules for `(min-width: 1px)` give one key with two values.
    return Map.groupBy(
      medias.filter(({source}) => source !== 'linkedSheet'),
      ({text}) => text,
    );
  }

  async getGlobalStylesheetStats(): Promise<GlobalStyleStats | undefined> {
    // `returnByValue` delivers the result as plain data, not as a reference to an object in the
    // page.
    const {result} = await this.target()
      .runtimeAgent()
      .invoke_evaluate({expression: READ_STYLE_SHEETS, returnByValue: true, silent: true});
    const {inlineStyles, externalSheets, selectors} = (result?.value ?? {}) as SheetFacts;
    // `styleRules` includes rules with repeated selectors, whereas `countSelectors` counts each
    // distinct text once.
    return Array.isArray(selectors)
      ? {styleRules: selectors.length, inlineStyles, externalSheets, stats: countSelectors(selectors)}
      : undefined;
  }
}
