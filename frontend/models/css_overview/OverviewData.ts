import type {ColorValue} from '#core/common/color/ColorFormat.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';

/** Backend node ids by colour key. */
export type NodesByColor = Map<string, Set<Protocol.DOM.BackendNodeId>>;

/** Backend node ids by font family, metric ("font-size", "font-weight", "line-height") and value. */
export type FontInfo = Map<string, Map<string, Map<string, Protocol.DOM.BackendNodeId[]>>>;

export interface ContrastIssue {
  nodeId: Protocol.DOM.BackendNodeId;
  /** The WCAG ratio. With the experiment "apca", the signed APCA contrast. */
  contrastRatio: number;
  textColor: ColorValue;
  backgroundColor: ColorValue;
  thresholdsViolated: {aa: boolean; aaa: boolean; apca: boolean};
}

export interface UnusedDeclaration {
  declaration: string;
  nodeId: Protocol.DOM.BackendNodeId;
}

export interface NodeStyleStats {
  backgroundColors: NodesByColor;
  textColors: NodesByColor;
  fillColors: NodesByColor;
  borderColors: NodesByColor;
  /** By the keys of text and background colour, joined with "_". */
  textColorContrastIssues: Map<string, ContrastIssue[]>;
  fontInfo: FontInfo;
  /** By the reason why they are unused. */
  unusedDeclarations: Map<string, UnusedDeclaration[]>;
  elementCount: number;
}

export interface GlobalStyleStats {
  styleRules: number;
  inlineStyles: number;
  externalSheets: number;
  /** The number of distinct selectors of each kind. */
  stats: {type: number; class: number; id: number; universal: number; attribute: number; nonSimple: number};
}

export type MediaQueries = Map<string, Protocol.CSS.CSSMedia[]>;

export interface OverviewData extends NodeStyleStats {
  globalStyleStats: GlobalStyleStats;
  mediaQueries: MediaQueries;
}

export function emptyNodeStyleStats(): NodeStyleStats {
  return {
    backgroundColors: new Map(),
    textColors: new Map(),
    fillColors: new Map(),
    borderColors: new Map(),
    textColorContrastIssues: new Map(),
    fontInfo: new Map(),
    unusedDeclarations: new Map(),
    elementCount: 0,
  };
}

export function emptyGlobalStyleStats(): GlobalStyleStats {
  const stats = {type: 0, class: 0, id: 0, universal: 0, attribute: 0, nonSimple: 0};
  return {styleRules: 0, inlineStyles: 0, externalSheets: 0, stats};
}

/** The value for a key. Created if the key is new. */
export function entryOf<K, V>(map: Map<K, V>, key: K, create: () => NoInfer<V>): V {
  if (!map.has(key)) {
    map.set(key, create());
  }
  return map.get(key)!;
}
