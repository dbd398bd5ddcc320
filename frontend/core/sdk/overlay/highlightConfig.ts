/*
 * Builds the config that tells the backend which parts of a node to highlight and in which
 * colours. A mode is first turned into just the parts it needs, and these are then laid over a
 * base with the info, ruler and tooltip flags. Colours come from the page palette by name, through
 * a helper that the persistent overlays use as well.
 */
import {PageHighlight} from '#core/common/color/ColorPalettes.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {experiments} from '#core/root/Runtime.ts';

type HighlightConfig = Protocol.Overlay.HighlightConfig;

/** The highlighted parts of a node: everything, one of its boxes, or the effect of one layout property. */
export type HighlightMode =
  | 'all'
  | 'content'
  | 'padding'
  | 'border'
  | 'margin'
  | 'gap'
  | 'row-gap'
  | 'column-gap'
  | 'grid-areas'
  | 'grid-template-columns'
  | 'grid-template-rows'
  | 'justify-content'
  | 'align-content'
  | 'align-items'
  | 'flexibility'
  | 'container-outline';

export function paletteColor(name: keyof typeof PageHighlight): Protocol.DOM.RGBA {
  return PageHighlight[name].toProtocolRGBA();
}

/**
 * Returns only the fields that the mode sets. There is no default branch, so a new mode needs its
 * own case here.
 */
function partsOfMode(mode: HighlightMode): HighlightConfig {
  const line = paletteColor('LayoutLine');
  const gap = paletteColor('GapBackground');
  const hatch = paletteColor('GapHatch');
  const dashed = {color: line, pattern: 'dashed'} as const;
  const dotted = {color: line, pattern: 'dotted'} as const;
  const space = {hatchColor: hatch, fillColor: gap};
  const content = {contentColor: paletteColor('Content')};
  const rowGaps = {rowGapColor: gap, rowHatchColor: hatch};
  const columnGaps = {columnGapColor: gap, columnHatchColor: hatch};
  const rowLines = {rowLineColor: line, rowLineDash: true};
  const columnLines = {columnLineColor: line, columnLineDash: true};
  // Every flex container config gets the dashed container border; the given parts come after it
  // and would override it.
  const flex = (parts: Protocol.Overlay.FlexContainerHighlightConfig) => ({
    flexContainerHighlightConfig: {containerBorder: dashed, ...parts},
  });

  switch (mode) {
    case 'all':
      // Calls itself once for 'flexibility', so both modes describe flex items in the same way.
      return {
        ...content,
        paddingColor: paletteColor('Padding'),
        borderColor: paletteColor('Border'),
        marginColor: paletteColor('Margin'),
        eventTargetColor: paletteColor('EventTarget'),
        shapeColor: paletteColor('Shape'),
        shapeMarginColor: paletteColor('ShapeMargin'),
        gridHighlightConfig: {...rowGaps, ...columnGaps, ...rowLines, ...columnLines},
        ...flex({
          itemSeparator: dotted,
          lineSeparator: dashed,
          mainDistributedSpace: space,
          crossDistributedSpace: space,
          rowGapSpace: space,
          columnGapSpace: space,
        }),
        ...partsOfMode('flexibility'),
      };
    case 'content':
      return content;
    case 'padding':
      return {paddingColor: paletteColor('Padding')};
    case 'border':
      return {borderColor: paletteColor('Border')};
    case 'margin':
      return {marginColor: paletteColor('Margin')};
    case 'gap':
    case 'row-gap':
    case 'column-gap': {
      // The mode does not say whether the container is a grid or a flexbox, so both configs are
      // filled. For 'row-gap', rows is true and columns is false; spreading false adds nothing, so
      // only the row fields join the borders. 'gap' makes both true.
      const rows = mode !== 'column-gap';
      const columns = mode !== 'row-gap';
      const border = {gridBorderColor: paletteColor('GridBorder'), gridBorderDash: true};
      return {
        gridHighlightConfig: {...border, ...(rows && rowGaps), ...(columns && columnGaps)},
        ...flex({...(rows && {rowGapSpace: space}), ...(columns && {columnGapSpace: space})}),
      };
    }
    case 'grid-areas': {
      const areas = {showAreaNames: true, areaBorderColor: paletteColor('GridAreaBorder')};
      return {gridHighlightConfig: {...rowLines, ...columnLines, ...areas}};
    }
    case 'grid-template-columns':
      return {...content, gridHighlightConfig: columnLines};
    case 'grid-template-rows':
      return {...content, gridHighlightConfig: rowLines};
    case 'justify-content':
      return flex({mainDistributedSpace: space});
    case 'align-content':
      return flex({crossDistributedSpace: space});
    case 'align-items':
      return flex({lineSeparator: dashed, crossAlignment: {color: line}});
    case 'flexibility':
      return {
        flexItemHighlightConfig: {
          baseSizeBox: {hatchColor: hatch},
          baseSizeBorder: dotted,
          flexibilityArrow: {color: line},
        },
      };
    case 'container-outline':
      return {containerQueryContainerHighlightConfig: {containerBorder: dashed}};
  }
}

export function buildHighlightConfig(mode: HighlightMode, showDetailedTooltip: boolean): HighlightConfig {
  // One setting switches both the rulers and the extension lines.
  const showRulers = moduleSetting<boolean>('show-metrics-rulers').get();
  // The mode's parts come last and replace the empty configs as a whole, without merging.
  // 'justify-content' replaces only flexContainerHighlightConfig, so the grid and flex item
  // configs stay empty; 'content' leaves all three empty.
  return {
    showInfo: mode === 'all' || mode === 'container-outline',
    showRulers,
    showExtensionLines: showRulers,
    showStyles: showDetailedTooltip,
    showAccessibilityInfo: showDetailedTooltip,
    gridHighlightConfig: {},
    flexContainerHighlightConfig: {},
    flexItemHighlightConfig: {},
    contrastAlgorithm: experiments.isEnabled('apca') ? 'apca' : 'aa',
    ...partsOfMode(mode),
  };
}
