/*
 * Models a node as a box with ports and works out its size. The constructor places the inputs, and
 * #fit then sets the size and places the outputs. Each addParamPort puts one more port below the
 * inputs and fits the box again, which moves the outputs too, because they are centred on the
 * height. The port ids come from functions that EdgeView uses as well, so the ends of an edge
 * match the keys of the ports map.
 */
import * as TextMeasuring from '#ui/legacy/dom/TextMeasuring.ts';
import {
  BottomPaddingWithoutParam,
  BottomPaddingWithParam,
  LeftMarginOfText,
  LeftSideTopPadding,
  NodeLabelFontStyle,
  ParamLabelFontStyle,
  RightMarginOfText,
  TotalInputPortHeight,
  TotalOutputPortHeight,
  TotalParamPortHeight,
} from './GraphStyle.ts';
import {calculateInputPortXY, calculateOutputPortXY, calculateParamPortXY, type Point} from './NodeRendererUtility.ts';

export interface Port extends Point {
  id: string;
  type: 'In' | 'Out' | 'Param';
  /** Only set for params. */
  label?: string;
}

/**
 * Edges find their ports by these strings, so the format must stay the same for nodes and edges. A
 * missing index counts as 0.
 */
export const generateInputPortId = (nodeId: string, inputIndex = 0): string => `${nodeId}-input-${inputIndex}`;
export const generateOutputPortId = (nodeId: string, outputIndex = 0): string => `${nodeId}-output-${outputIndex}`;
export const generateParamPortId = (nodeId: string, paramId: string): string => `${nodeId}-param-${paramId}`;

/**
 * Created at the first measurement and then shared by all nodes.
 */
let measuringContext: CanvasRenderingContext2D | undefined;

export function measureTextWidth(text: string, font: string): number {
  if (!measuringContext) {
    const context = document.createElement('canvas').getContext('2d');
    if (!context) {
      // Thrown before the shared variable is set, so the next call tries again.
      throw new Error('Unable to create canvas context.');
    }
    measuringContext = context;
  }
  // Saving and restoring keeps the font of one call from leaking into the shared context.
  measuringContext.save();
  measuringContext.font = font;
  const width = TextMeasuring.measureTextWidth(measuringContext, text);
  measuringContext.restore();
  return width;
}

/** Numbers the nodes of one graph. A number is never given twice. */
export class NodeLabelGenerator {
  totalNumberOfNodes = 0;

  generateLabel(nodeType: string): string {
    // Cuts 'Node' off the end only: 'GainNode' becomes 'Gain 1', while 'ChannelSplitter' keeps its
    // name. The counter rises before it is used, so numbering starts at 1.
    return `${nodeType.replace(/Node$/, '')} ${++this.totalNumberOfNodes}`;
  }
}

/** An audio node as it would be drawn: its size follows its ports and their labels. */
export class NodeView {
  readonly id: string;
  readonly type: string;
  readonly numberOfInputs: number;
  readonly numberOfOutputs: number;
  readonly label: string;
  readonly size = {width: 0, height: 0};
  /**
   * Intermediate lengths kept between fits. The section heights are fixed by the constructor,
   * while maxTextLength can only grow.
   */
  readonly layout = {inputPortSectionHeight: 0, outputPortSectionHeight: 0, maxTextLength: 0, totalHeight: 0};
  /**
   * Keeps the order of insertion: inputs, outputs, then params.
   */
  readonly ports = new Map<string, Port>();

  constructor(id: string, type: string, numberOfInputs: number, numberOfOutputs: number, label: string) {
    this.id = id;
    this.type = type;
    this.numberOfInputs = numberOfInputs;
    this.numberOfOutputs = numberOfOutputs;
    this.label = label;

    const {layout} = this;
    // At least one row is reserved, so a node without inputs still has a section of 29.
    layout.inputPortSectionHeight = TotalInputPortHeight * Math.max(1, numberOfInputs) + LeftSideTopPadding;
    layout.outputPortSectionHeight = TotalOutputPortHeight * numberOfOutputs;
    for (let i = 0; i < numberOfInputs; i++) {
      const portId = generateInputPortId(id, i);
      this.ports.set(portId, {id: portId, type: 'In', ...calculateInputPortXY(i)});
    }
    // Comes after both section heights are set, since #fit reads them. A node starts without
    // params, hence the other padding.
    this.#fit(BottomPaddingWithoutParam, measureTextWidth(label, NodeLabelFontStyle));
  }

  getPortsByType(type: Port['type']): Port[] {
    return [...this.ports.values()].filter(port => port.type === type);
  }

  addParamPort(paramId: string, paramType: string): void {
    // Counted before the new port is added, so the first param gets index 0.
    const index = this.getPortsByType('Param').length;
    const id = generateParamPortId(this.id, paramId);
    const position = calculateParamPortXY(index, this.layout.inputPortSectionHeight);
    this.ports.set(id, {id, type: 'Param', label: paramType, ...position});
    // Covers all params so far and not just the new one: the second gives 14 * 2 + 8 = 36.
    const heightOfParams = TotalParamPortHeight * (index + 1) + BottomPaddingWithParam;
    this.#fit(heightOfParams, measureTextWidth(paramType, ParamLabelFontStyle));
  }

  /**
   * The height passed in replaces that of the previous fit, so callers give the whole space below
   * the inputs. The text length is merely compared with the widest one so far.
   */
  #fit(heightBelowInputs: number, textLength: number): void {
    const {layout, size} = this;
    // The taller side wins: one input and three outputs give max(29 + 6, 72) = 72.
    layout.totalHeight = Math.max(layout.inputPortSectionHeight + heightBelowInputs, layout.outputPortSectionHeight);
    layout.maxTextLength = Math.max(layout.maxTextLength, textLength);
    // Rounded up to whole pixels: a text of 61.4 gives 12 + 61.4 + 30 = 103.4, so 104.
    size.width = Math.ceil(LeftMarginOfText + layout.maxTextLength + RightMarginOfText);
    size.height = layout.totalHeight;
    // Runs after the size is set, because the positions depend on it. The ids stay the same, so
    // the old entries are overwritten.
    for (let i = 0; i < this.numberOfOutputs; i++) {
      const id = generateOutputPortId(this.id, i);
      this.ports.set(id, {id, type: 'Out', ...calculateOutputPortXY(i, size, this.numberOfOutputs)});
    }
  }
}
