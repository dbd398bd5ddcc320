/*
 * Holds fixed Legacy colours, built once when the module loads and shared by its importers. The
 * channels run from 0 to 255 and the alpha from 0 to 1; without an alpha a colour is opaque. Since
 * Legacy.setFormat changes an object in place, take another format with as() instead.
 */
import {Legacy} from './ColorValues.ts';

/**
 * One purple at different strengths, so that a change of its channels reaches the four entries
 * below together.
 */
const layout = (alpha: number): Legacy => Legacy.fromRGBA([127, 32, 210, alpha]);

/** What is drawn over the inspected page: the boxes of an element and the lines of its layout. */
export const PageHighlight = {
  Content: Legacy.fromRGBA([111, 168, 220, 0.66]),
  ContentLight: Legacy.fromRGBA([111, 168, 220, 0.5]),
  ContentOutline: Legacy.fromRGBA([9, 83, 148]),
  Padding: Legacy.fromRGBA([147, 196, 125, 0.55]),
  PaddingLight: Legacy.fromRGBA([147, 196, 125, 0.4]),
  Border: Legacy.fromRGBA([255, 229, 153, 0.66]),
  BorderLight: Legacy.fromRGBA([255, 229, 153, 0.5]),
  Margin: Legacy.fromRGBA([246, 178, 107, 0.66]),
  MarginLight: Legacy.fromRGBA([246, 178, 107, 0.5]),
  EventTarget: Legacy.fromRGBA([255, 196, 196, 0.66]),
  Shape: Legacy.fromRGBA([96, 82, 177, 0.8]),
  ShapeMargin: Legacy.fromRGBA([96, 82, 127, 0.6]),
  CssGrid: Legacy.fromRGBA([75, 0, 130]),
  LayoutLine: layout(1),
  GridBorder: layout(1),
  GapBackground: layout(0.3),
  GapHatch: layout(0.8),
  GridAreaBorder: Legacy.fromRGBA([26, 115, 232]),
};

export const SourceOrderHighlight = {
  ParentOutline: Legacy.fromRGBA([224, 90, 183]),
  ChildOutline: Legacy.fromRGBA([0, 120, 212]),
};

export const IsolationModeHighlight = {
  Resizer: Legacy.fromRGBA([222, 225, 230]),
  ResizerHandle: Legacy.fromRGBA([166, 166, 166]),
  Mask: Legacy.fromRGBA([248, 249, 249]),
};
