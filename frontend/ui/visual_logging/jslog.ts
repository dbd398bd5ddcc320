/*
 * Builds the text that a jslog attribute carries, such as "Toggle; track: click; context: a". Each
 * exported function is bound to one kind of visual element and makes a new builder, whose methods
 * append parts in the order they are called. The text is complete after each call and is read by
 * turning the builder into a string. Contexts pass through checkContextValue on the way, which
 * reports unknown ones but does not alter the text.
 */
import {checkContextValue} from './contextCheck.ts';
import type {VisualElementName} from './visualElements.ts';

/** The interactions to log; `keydown` takes `true` for any key or key names joined by "|", as "Enter|Escape". */
export interface TrackOptions {
  click?: boolean;
  dblclick?: boolean;
  hover?: boolean;
  drag?: boolean;
  change?: boolean;
  resize?: boolean;
  keydown?: boolean | string;
}

/** Writes the text of a `jslog` attribute; each call adds a part and returns the same builder. */
export class JslogBuilder {
  /**
   * Starts with the kind and only grows: a method called twice writes its part twice.
   */
  #text: string;

  constructor(type: VisualElementName) {
    this.#text = type;
  }

  context(value: string | number | undefined): this {
    // Zero is a context, whereas undefined and the empty text add nothing, so an optional value
    // can be passed on without a test.
    if (typeof value === 'number' || value) {
      checkContextValue(value);
      this.#text += `; context: ${value}`;
    }
    return this;
  }

  /** The name of a parent provider, for elements whose logical parent is not their ancestor in the page. */
  parent(provider: string): this {
    this.#text += `; parent: ${provider}`;
    return this;
  }

  track(options: TrackOptions): this {
    // Only true is shortened to the bare name; another value follows its name after a colon. The
    // options {resize: true, keydown: 'ArrowUp|ArrowDown'} become "resize, keydown:
    // ArrowUp|ArrowDown", in the order of the object's keys.
    const interactions = Object.entries(options).map(([name, value]) => (value === true ? name : `${name}: ${value}`));
    this.#text += `; track: ${interactions.join(', ')}`;
    return this;
  }

  /**
   * Lets a builder stand directly in a template string, which calls this by itself.
   */
  toString(): string {
    return this.#text;
  }
}

/** A context given here counts only as a text; numbers go through `context`. */
type Builder = (context?: string | number) => JslogBuilder;

/**
 * The builder is made inside the returned function, so calls of the same export share no text and
 * parts added to one element do not reach another.
 */
function builder(type: VisualElementName): Builder {
  return context => {
    const jslog = new JslogBuilder(type);
    // Trimming serves the test alone: a text of mere spaces is left out, any other is passed on
    // with its spaces.
    return typeof context === 'string' && context.trim() ? jslog.context(context) : jslog;
  };
}

/**
 * The argument is typed as VisualElementName, so a kind missing from that type fails to compile.
 * Its spelling goes into the text as it stands and can differ from the export's name by more than
 * the first letter, as with cssRuleHeader and CSSRuleHeader.
 */
export const action = builder('Action');
export const adorner = builder('Adorner');
export const animationClip = builder('AnimationClip');
export const bezierCurveEditor = builder('BezierCurveEditor');
export const bezierPresetCategory = builder('BezierPresetCategory');
export const breakpointMarker = builder('BreakpointMarker');
export const canvas = builder('Canvas');
export const close = builder('Close');
export const colorEyeDropper = builder('ColorEyeDropper');
export const controlPoint = builder('ControlPoint');
export const counter = builder('Counter');
export const cssColorMix = builder('CssColorMix');
export const cssRuleHeader = builder('CSSRuleHeader');
export const deviceModeRuler = builder('DeviceModeRuler');
export const dialog = builder('Dialog');
export const domBreakpoint = builder('DOMBreakpoint');
export const drawer = builder('Drawer');
export const dropDown = builder('DropDown');
export const elementsBreadcrumbs = builder('ElementsBreadcrumbs');
export const expand = builder('Expand');
export const filterDropdown = builder('FilterDropdown');
export const gutter = builder('Gutter');
export const item = builder('Item');
export const key = builder('Key');
export const link = builder('Link');
export const mediaInspectorView = builder('MediaInspectorView');
export const menu = builder('Menu');
export const metricsBox = builder('MetricsBox');
export const paletteColorShades = builder('PaletteColorShades');
export const pane = builder('Pane');
export const panel = builder('Panel');
export const panelTabHeader = builder('PanelTabHeader');
export const pieChart = builder('PieChart');
export const pieChartSlice = builder('PieChartSlice');
export const pieChartTotal = builder('PieChartTotal');
export const popover = builder('Popover');
export const preview = builder('Preview');
/** @public */
export const resizer = builder('Resizer');
export const responsivePresets = builder('ResponsivePresets');
export const section = builder('Section');
export const sectionHeader = builder('SectionHeader');
export const showStyleEditor = builder('ShowStyleEditor');
export const slider = builder('Slider');
export const tableCell = builder('TableCell');
export const tableHeader = builder('TableHeader');
export const tableRow = builder('TableRow');
export const textField = builder('TextField');
export const timeline = builder('Timeline');
export const toggle = builder('Toggle');
export const toggleSubpane = builder('ToggleSubpane');
export const toolbar = builder('Toolbar');
export const tree = builder('Tree');
export const treeItem = builder('TreeItem');
export const value = builder('Value');
