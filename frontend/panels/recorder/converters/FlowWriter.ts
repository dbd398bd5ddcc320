import type {Step, UserFlow} from '../models/Schema.ts';
import type {SourceMap} from './Converter.ts';

/** Collects lines and indents them by their blocks. */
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

  /** Indents every line of a text of several lines. */
  line(text: string): this {
    for (const line of text.split('\n')) {
      this.#lines.push((this.unit.repeat(this.#depth) + line).trimEnd());
    }
    return this;
  }

  /** Starts a block for the lines that follow. */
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

/** Writes recordings in one format. It can also write a single step without its recording. */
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
