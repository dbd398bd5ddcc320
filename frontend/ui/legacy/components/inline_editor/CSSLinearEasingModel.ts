/*
 * Reads a linear() timing function into points that can be edited, and writes them back as CSS.
 * Parsing first collects stops, each one output with up to two percentages, then gives every point
 * a position, so a parsed model holds no NaN. The array is shared, not copied: points() returns
 * the live one, and the constructor keeps the one it gets.
 */
import {parser} from '@lezer/css';

export interface TimingPoint {
  /** In percent of the duration. */
  input: number;
  /** The progress; 1 is the end. */
  output: number;
}

interface Stop {
  output: number;
  inputs: number[];
}

const LINEAR = 'linear(0 0%, 1 100%)';

/** A linear() easing function: straight lines through at least two points. */
export class CSSLinearEasingModel {
  readonly #points: TimingPoint[];

  constructor(points: TimingPoint[]) {
    this.#points = points;
  }

  static parse(text: string): CSSLinearEasingModel | null {
    const stops = parseStops(text === 'linear' ? LINEAR : text);
    if (!stops || stops.length < 2) {
      return null;
    }
    const points: TimingPoint[] = [];
    let largest = -Infinity;
    for (const [index, {output, inputs}] of stops.entries()) {
      // A first stop without a percentage starts at 0 and a last one ends at 100, so the gaps
      // filled below have a known point on both sides.
      const implied = index === 0 ? [0] : index === stops.length - 1 ? [100] : [];
      const known = inputs.length ? inputs : implied;
      for (const input of known) {
        // Positions never run backwards: in linear(0 50%, 1 20%) the second point moves to 50%.
        largest = Math.max(largest, input);
        points.push({input: largest, output});
      }
      if (!known.length) {
        points.push({input: NaN, output});
      }
    }
    // Points without a position are spread evenly between their neighbours.
    for (const [index, point] of points.entries()) {
      if (Number.isNaN(point.input)) {
        const before = points[index - 1].input;
        const next = points.findIndex(({input}, i) => i > index && !Number.isNaN(input));
        // For linear(0, 0.5, 0.8, 1) the second point gets 0 + 100 / 3 = 33.33 and the third 33.33
        // + 66.67 / 2 = 66.67.
        point.input = before + (points[next].input - before) / (next - index + 1);
      }
    }
    return new CSSLinearEasingModel(points);
  }

  points(): readonly TimingPoint[] {
    return this.#points;
  }

  addPoint(point: TimingPoint, index = this.#points.length): void {
    this.#points.splice(index, 0, point);
  }

  /** Keeps at least two points: with fewer, the function isn't valid CSS. */
  removePoint(index: number): void {
    if (this.#points.length > 2) {
      this.#points.splice(index, 1);
    }
  }

  /**
   * Neither this nor addPoint sorts or clamps, so keeping the inputs in ascending order is up to
   * the caller.
   */
  setPoint(index: number, point: TimingPoint): void {
    this.#points[index] = point;
  }

  asCSSText(): string {
    const short = (value: number): number => Number(value.toFixed(2));
    const text = `linear(${this.#points.map(({input, output}) => `${short(output)} ${short(input)}%`).join(', ')})`;
    return text === LINEAR ? 'linear' : text;
  }
}

function parseStops(value: string): Stop[] | null {
  // The parser reads whole style sheets, so the text is wrapped as the value of a custom property.
  const source = `*{--a: ${value}}`;
  const call = parser
    .parse(source)
    .topNode.getChild('RuleSet')
    ?.getChild('Block')
    ?.getChild('Declaration')
    ?.getChild('CallExpression');
  const callee = call?.getChild('Callee');
  const list = call?.getChild('ArgList');
  if (!callee || !list || source.slice(callee.from, callee.to).toLowerCase() !== 'linear') {
    return null;
  }
  const stops: Stop[] = [];
  let outputs: number[] = [];
  let inputs: number[] = [];
  for (let node = list.firstChild?.nextSibling; node; node = node.nextSibling) {
    const text = source.slice(node.from, node.to);
    if (text === ',' || text === ')') {
      if (outputs.length !== 1 || inputs.length > 2) {
        return null;
      }
      stops.push({output: outputs[0], inputs});
      outputs = [];
      inputs = [];
      continue;
    }
    const number = Number(text.replace(/%$/, ''));
    if (node.name !== 'NumberLiteral' || Number.isNaN(number)) {
      return null;
    }
    (text.endsWith('%') ? inputs : outputs).push(number);
  }
  return stops;
}
