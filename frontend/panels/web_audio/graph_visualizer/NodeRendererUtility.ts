/*
 * Computes where a node's ports lie: inputs and params run down the left edge, outputs down the
 * right one.
 */
import {
  AudioParamRadius,
  InputPortRadius,
  LeftSideTopPadding,
  TotalInputPortHeight,
  TotalOutputPortHeight,
  TotalParamPortHeight,
} from './GraphStyle.ts';

export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

// Positions are relative to the node's top left corner.

export function calculateInputPortXY(portIndex: number): Point {
  // The first input is at 10 + 5 = 15, the second at 39.
  return {x: 0, y: InputPortRadius + LeftSideTopPadding + portIndex * TotalInputPortHeight};
}

export function calculateOutputPortXY(portIndex: number, {width, height}: Size, numberOfOutputs: number): Point {
  // Spreads the outputs evenly around half the height: a single one lies exactly there, and two at
  // a height of 60 lie at 18 and 42.
  return {x: width, y: height / 2 + (TotalOutputPortHeight * (2 * portIndex - numberOfOutputs + 1)) / 2};
}

export function calculateParamPortXY(portIndex: number, offsetY: number): Point {
  // offsetY is where the input section ends. Each param has a row of 14, and its centre lies one
  // radius above the row's end: 29 + 14 - 5 = 38.
  return {x: 0, y: offsetY + TotalParamPortHeight * (portIndex + 1) - AudioParamRadius};
}
