/*
 * Turns a DOM snapshot into statistics about colours, fonts, contrast problems and unused
 * declarations. One pass over the laid-out nodes looks up each element's styles by their position
 * in the exported list of style names, so the snapshot must have been captured with exactly that
 * list. All findings go into one result object, where elements are recorded by backend node id.
 */
import * as Color from '#core/common/color/Color.ts';
import type {ColorValue} from '#core/common/color/ColorFormat.ts';
import {Legacy} from '#core/common/color/ColorValues.ts';
import {ContrastInfo} from '#core/common/color/ContrastInfo.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {experiments} from '#core/root/Runtime.ts';
import {CSSOverviewUnusedDeclarations, type StyleOf} from './CSSOverviewUnusedDeclarations.ts';
import {
  type ContrastIssue,
  emptyNodeStyleStats,
  entryOf,
  type NodeStyleStats,
  type NodesByColor,
} from './OverviewData.ts';

const SIDES = ['top', 'bottom', 'left', 'right'];
const FONT_METRICS = ['font-size', 'font-weight', 'line-height'];
/**
 * Names are in lower case because node names are lowered before the lookup.
 */
const SVG_SHAPES = new Set(
  'altglyph circle ellipse path polygon polyline rect svg text textpath tref tspan'.split(' '),
);
/**
 * Width and height do take effect on these, even when they are inline.
 */
const REPLACED_ELEMENTS = new Set(['iframe', 'video', 'embed', 'img']);

/** The computed styles to include in a snapshot, in this order. */
export const SNAPSHOT_STYLES = [
  'background-color',
  'color',
  'fill',
  ...SIDES.flatMap(side => [`border-${side}-width`, `border-${side}-color`]),
  'font-family',
  ...FONT_METRICS,
  ...'position top right bottom left display width height vertical-align'.split(' '),
];
const STYLE_POSITIONS = new Map(SNAPSHOT_STYLES.map((name, index) => [name, index]));

/** The text that identifies a colour: hexadecimal for sRGB colours, the original text for other colour spaces. */
export function colorKey(color: ColorValue): string {
  return color instanceof Legacy ? color.asString(color.detectHEXFormat()) : color.asString();
}

export function nodeStyleStats({
  documents,
  strings,
}: Pick<Protocol.DOMSnapshot.CaptureSnapshotResponse, 'documents' | 'strings'>): NodeStyleStats {
  const stats = emptyNodeStyleStats();
  // Cached, because a page has many elements but few colours.
  const colors = new Map<string, {color: ColorValue; key: string} | null>();
  // Unparsable texts are cached as null, and entryOf tests with has, so they aren't parsed again
  // either.
  const parse = (text: string) =>
    entryOf(colors, text, () => {
      const color = Color.parse(text);
      return color && {color, key: colorKey(color)};
    });

  for (const {nodes, layout} of documents) {
    // Without ids and names nothing can be attributed to a node, so such a document only adds its
    // number of layout entries.
    if (!nodes.backendNodeId || !nodes.nodeName) {
      stats.elementCount += layout.nodeIndex.length;
      continue;
    }
    // The two indexes differ: entry selects from the layout arrays, nodeIndex from the node
    // arrays.
    for (const [entry, nodeIndex] of layout.nodeIndex.entries()) {
      const nodeId = nodes.backendNodeId[nodeIndex];
      const nodeName = (strings[nodes.nodeName[nodeIndex]] ?? '').toLowerCase();
      if (nodeName.startsWith('#')) {
        // A text has the styles of its element, which is counted itself.
        continue;
      }
      stats.elementCount++;
      const style: StyleOf = name => strings[layout.styles[entry][STYLE_POSITIONS.get(name)!]] ?? '';
      const record = (name: string, target: NodesByColor): ColorValue | null => {
        const parsed = parse(style(name));
        // Fully transparent colours aren't seen, so they are neither recorded nor checked for
        // contrast.
        if (!parsed || parsed.color.alpha === 0) {
          return null;
        }
        entryOf(target, parsed.key, () => new Set()).add(nodeId);
        return parsed.color;
      };

      record('background-color', stats.backgroundColors);
      const textColor = record('color', stats.textColors);
      if (SVG_SHAPES.has(nodeName)) {
        record('fill', stats.fillColors);
      }
      for (const side of SIDES) {
        if (style(`border-${side}-width`) !== '0px') {
          record(`border-${side}-color`, stats.borderColors);
        }
      }
      if (style('font-family')) {
        // A new family gets a map for each metric at once, which is why the lookup by metric below
        // can't fail.
        const metrics = entryOf(
          stats.fontInfo,
          style('font-family'),
          () => new Map(FONT_METRICS.map(name => [name, new Map()])),
        );
        // Using style as the filter drops metrics whose value is empty.
        for (const name of FONT_METRICS.filter(style)) {
          entryOf(metrics.get(name)!, style(name), () => []).push(nodeId);
        }
      }
      const background = parse(strings[layout.blendedBackgroundColors?.[entry] ?? -1] ?? '');
      if (textColor && background) {
        // The contrast is judged with the opacity applied, while the colour recorded above stays
        // as declared.
        const faded = textColor.asLegacyColor().blendWithAlpha(layout.textColorOpacities?.[entry] ?? 1);
        const issue = contrastIssue(nodeId, faded, background.color, style);
        if (issue) {
          entryOf(stats.textColorContrastIssues, `${colorKey(faded)}_${background.key}`, () => []).push(issue);
        }
      }
      const unused = new CSSOverviewUnusedDeclarations(stats.unusedDeclarations, nodeId, style);
      unused.checkForUnusedPositionValues();
      if (!SVG_SHAPES.has(nodeName) && !REPLACED_ELEMENTS.has(nodeName)) {
        unused.checkForUnusedWidthAndHeightValues();
      }
      unused.checkForInvalidVerticalAlignment();
    }
  }
  return stats;
}

function contrastIssue(
  nodeId: Protocol.DOM.BackendNodeId,
  textColor: Legacy,
  backgroundColor: ColorValue,
  style: StyleOf,
): ContrastIssue | null {
  const info = new ContrastInfo({
    backgroundColors: [colorKey(backgroundColor.asLegacyColor())],
    computedFontSize: style('font-size'),
    computedFontWeight: style('font-weight'),
  });
  if (info.isNull()) {
    return null;
  }
  info.setColor(textColor);
  // Only the flags of the chosen method can become true.
  const thresholdsViolated = {aa: false, aaa: false, apca: false};
  let ratio: number;
  if (experiments.isEnabled('apca')) {
    ratio = info.contrastRatioAPCA() ?? 0;
    const threshold = info.contrastRatioAPCAThreshold();
    // APCA contrast is signed, so its size is compared: -50 violates a threshold of 60. A missing
    // threshold counts as a violation here.
    thresholdsViolated.apca = !threshold || Math.abs(ratio) < threshold;
  } else {
    ratio = info.contrastRatio() ?? 0;
    // A ratio of 5 passes a threshold of 4.5 but violates one of 7. A missing threshold becomes 0,
    // which no ratio falls below.
    thresholdsViolated.aa = ratio < (info.contrastRatioThreshold('aa') ?? 0);
    thresholdsViolated.aaa = ratio < (info.contrastRatioThreshold('aaa') ?? 0);
  }
  return Object.values(thresholdsViolated).includes(true)
    ? {nodeId, contrastRatio: ratio, textColor, backgroundColor, thresholdsViolated}
    : null;
}
