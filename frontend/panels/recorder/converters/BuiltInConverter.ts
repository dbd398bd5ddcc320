/*
 * Adapts a plain description of a format to the converter interface: id, name and file extension
 * come straight from the description, and the text comes from its writer with the indentation
 * given on construction.
 */
import type {Step, UserFlow} from '../models/Schema.ts';
import type {Converter, SourceMap} from './Converter.ts';
import {type FlowWriter, writeFlow, writeStep} from './FlowWriter.ts';

export interface Format {
  id: string;
  name: string;
  fileExtension: string;
  mediaType: string;
  writer: FlowWriter;
  /** Writes single steps, if the writer of recordings isn't used for them. */
  stepWriter?: FlowWriter;
  stepIndentation?: string;
}

/** A format that the Recorder writes itself. */
export class BuiltInConverter implements Converter {
  readonly #format: Format;
  readonly #indentation: string;

  constructor(format: Format, indentation: string) {
    this.#format = format;
    this.#indentation = indentation;
  }

  getId(): string {
    return this.#format.id;
  }

  getFormatName(): string {
    return this.#format.name;
  }

  getFilename(flow: UserFlow): string {
    return flow.title + this.#format.fileExtension;
  }

  getMediaType(): string {
    return this.#format.mediaType;
  }

  async stringify(flow: UserFlow): Promise<[string, SourceMap]> {
    return writeFlow(this.#format.writer, flow, this.#indentation);
  }

  async stringifyStep(step: Step): Promise<string> {
    // The defaults apply where the format leaves the fields out: single steps then use the writer
    // and the indentation of whole recordings. A format may replace one and keep the other.
    const {writer, stepWriter = writer, stepIndentation = this.#indentation} = this.#format;
    return writeStep(stepWriter, step, stepIndentation);
  }
}
