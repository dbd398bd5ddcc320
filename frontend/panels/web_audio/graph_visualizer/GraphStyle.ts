/** Lengths of a drawn graph, in CSS pixels, and its fonts. */
export const AudioParamRadius = 5;
export const BottomPaddingWithParam = 8;
export const BottomPaddingWithoutParam = 6;
export const InputPortRadius = 10;
export const LeftMarginOfText = 12;
export const LeftSideTopPadding = 5;
export const NodeLabelFontStyle = '14px Segoe UI, Arial';
export const ParamLabelFontStyle = '12px Segoe UI, Arial';
export const RightMarginOfText = 30;
export const TotalInputPortHeight = 24;
export const TotalOutputPortHeight = 24;
export const TotalParamPortHeight = 14;
