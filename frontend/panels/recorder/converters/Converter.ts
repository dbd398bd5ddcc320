import type {Step, UserFlow} from '../models/Schema.ts';

/**
 * Maps steps to lines of a text: the version 1, then for each step its first line, counted from 0, and its number of
 * lines.
 */
export type SourceMap = number[];

/** A format that recordings can be shown, copied and exported in. */
export interface Converter {
  getId(): string;
  getFormatName(): string;
  getFilename(flow: UserFlow): string;
  getMediaType(): string | undefined;
  stringify(flow: UserFlow): Promise<[text: string, sourceMap: SourceMap | undefined]>;
  stringifyStep(step: Step): Promise<string>;
}
