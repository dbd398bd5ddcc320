import type {Step, UserFlow} from '../models/Schema.ts';
import type {SourceMap} from './Converter.ts';

/** Collects lines, each with the indentation of the blocks that it stands in. */
export class LineWriter {
  readonly unit: string;
  readonly #lines: string[] = [];
  #depth = 0;

  constructor(unit: string) {
    this.unit = unit;
  }

  get lineCount(): number {
    return this.#lines.length;
  }

  /** A text of several lines is moved in as a whole. */
  line(text: string): this {
    for (const line of text.split('\n')) {
      this.#lines.push((this.unit.repeat(this.#depth) + line).trimEnd());
    }
    return this;
  }

  /** Starts a block; the lines that follow stand in it. */
  open(line: string): this {
    this.line(line);
    this.#depth++;
    return this;
  }

  close(line: string): this {
    this.#depth--;
    return this.line(line);
  }

  toString(): string {
    return `${this.#lines.join('\n')}\n`;
  }
}

/** Writes recordings in one format. A step may also be written alone, without the recording that it is from. */
export interface FlowWriter {
  beforeSteps(out: LineWriter, flow: UserFlow): void;
  step(out: LineWriter, step: Step, place?: {flow: UserFlow; index: number}): void;
  afterSteps(out: LineWriter, flow: UserFlow): void;
}

export function writeFlow(writer: FlowWriter, flow: UserFlow, unit: string): [string, SourceMap] {
  const out = new LineWriter(unit);
  const sourceMap = [1];
  writer.beforeSteps(out, flow);
  for (const [index, step] of flow.steps.entries()) {
    const firstLine = out.lineCount;
    writer.step(out, step, {flow, index});
    sourceMap.push(firstLine, out.lineCount - firstLine);
  }
  writer.afterSteps(out, flow);
  return [out.toString(), sourceMap];
}

export function writeStep(writer: FlowWriter, step: Step, unit: string): string {
  const out = new LineWriter(unit);
  writer.step(out, step);
  return out.toString();
}
