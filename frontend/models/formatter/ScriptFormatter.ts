import {type ResourceType, resourceTypes} from '#core/common/ResourceType.ts';
import {moduleSetting} from '#core/common/Settings.ts';
import {DEFAULT_COMPARATOR, upperBound} from '#core/platform/ArrayUtilities.ts';
import {findLineEndingIndexes} from '#core/platform/StringUtilities.ts';
import type {FormatMapping} from './FormatterActions.ts';
import {formatterWorkerPool} from './FormatterWorkerPool.ts';

/** Where the positions of a text and of its laid out form meet; all lines and columns count from 0. */
export interface FormatterSourceMapping {
  originalToFormatted(lineNumber: number, columnNumber?: number): [line: number, column: number];
  formattedToOriginal(lineNumber: number, columnNumber?: number): [line: number, column: number];
}

export interface ScriptFormatterResult {
  formattedContent: string;
  formattedMapping: FormatterSourceMapping;
}

const indentOfSettings = () => moduleSetting<string>('text-editor-indent').get();

/** A text that is no document, script or style sheet comes back as it is. */
export async function format(
  contentType: ResourceType,
  mimeType: string,
  content: string,
  indent: string = indentOfSettings(),
): Promise<ScriptFormatterResult> {
  return contentType === resourceTypes.Document || contentType.isScript() || contentType.isStyleSheet()
    ? formatScriptContent(mimeType, content, indent)
    : {formattedContent: content, formattedMapping: new IdentityPositionMapping()};
}

/** Fails only when the worker does; what does not parse comes back with its line breaks made alike. */
export async function formatScriptContent(
  mimeType: string,
  content: string,
  indent: string = indentOfSettings(),
): Promise<ScriptFormatterResult> {
  // The separators end lines of scripts, as engines count them. In JSON they only stand in strings, as themselves.
  const lineBreaks = mimeType.endsWith('json') ? /\r\n?/g : /\r\n?|[\u2028\u2029]/g;
  const originalContent = content.replace(lineBreaks, '\n').replace(/^\uFEFF/, '');
  const result = await formatterWorkerPool().format(mimeType, originalContent, indent);
  if (!result) {
    throw new Error('The text could not be formatted');
  }
  return {
    formattedContent: result.content,
    formattedMapping: new FormattedPositionMapping(
      findLineEndingIndexes(originalContent),
      findLineEndingIndexes(result.content),
      result.mapping,
    ),
  };
}

export class IdentityPositionMapping implements FormatterSourceMapping {
  originalToFormatted(lineNumber: number, columnNumber = 0): [number, number] {
    return [lineNumber, columnNumber];
  }

  formattedToOriginal(lineNumber: number, columnNumber = 0): [number, number] {
    return [lineNumber, columnNumber];
  }
}

export class FormattedPositionMapping implements FormatterSourceMapping {
  readonly originalLineEndings: readonly number[];
  readonly formattedLineEndings: readonly number[];
  readonly mapping: FormatMapping;

  constructor(originalLineEndings: readonly number[], formattedLineEndings: readonly number[], mapping: FormatMapping) {
    this.originalLineEndings = originalLineEndings;
    this.formattedLineEndings = formattedLineEndings;
    this.mapping = mapping;
  }

  originalToFormatted(lineNumber: number, columnNumber = 0): [number, number] {
    const {original, formatted} = this.mapping;
    const offset = toOffset(this.originalLineEndings, lineNumber, columnNumber);
    return toPosition(this.formattedLineEndings, this.convertPosition(original, formatted, offset));
  }

  formattedToOriginal(lineNumber: number, columnNumber = 0): [number, number] {
    const {original, formatted} = this.mapping;
    const offset = toOffset(this.formattedLineEndings, lineNumber, columnNumber);
    return toPosition(this.originalLineEndings, this.convertPosition(formatted, original, offset));
  }

  /** What one text has in excess between two listed places belongs to the second of them. */
  convertPosition(from: ArrayLike<number>, to: ArrayLike<number>, offset: number): number {
    const index = upperBound(from, offset, DEFAULT_COMPARATOR) - 1;
    return Math.min(to[index] + offset - from[index], to[index + 1] ?? Number.POSITIVE_INFINITY);
  }
}

function toOffset(lineEndings: readonly number[], lineNumber: number, columnNumber: number): number {
  return (lineNumber ? lineEndings[lineNumber - 1] + 1 : 0) + columnNumber;
}

function toPosition(lineEndings: readonly number[], offset: number): [number, number] {
  const lineNumber = upperBound(lineEndings, offset - 1, DEFAULT_COMPARATOR);
  return [lineNumber, lineNumber ? offset - lineEndings[lineNumber - 1] - 1 : offset];
}
