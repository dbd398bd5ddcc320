import {type ResourceType, resourceTypes} from '#core/common/resources/ResourceType.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {DEFAULT_COMPARATOR, upperBound} from '#core/platform/ArrayUtilities.ts';
import {findLineEndingIndexes} from '#core/platform/StringUtilities.ts';
import type {FormatMapping} from './FormatterActions.ts';
import {formatterWorkerPool} from './FormatterWorkerPool.ts';

/** Maps positions between an original text and its formatted version. All lines and columns start at 0. */
export interface FormatterSourceMapping {
  originalToFormatted(lineNumber: number, columnNumber?: number): [line: number, column: number];
  formattedToOriginal(lineNumber: number, columnNumber?: number): [line: number, column: number];
}

export interface ScriptFormatterResult {
  formattedContent: string;
  formattedMapping: FormatterSourceMapping;
}

const indentOfSettings = () => moduleSetting<string>('text-editor-indent').get();

/** Only documents, scripts and style sheets are formatted. Other texts are returned unchanged. */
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

/** Rejects only if the worker fails. Text that can't be parsed is returned with normalised line breaks. */
export async function formatScriptContent(
  mimeType: string,
  content: string,
  indent: string = indentOfSettings(),
): Promise<ScriptFormatterResult> {
  // In scripts, engines also treat the Unicode separators as line breaks. In JSON, they occur only as part of strings.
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

  /** If the text is longer in one version between two pairs of offsets, its extra part is mapped to the second pair. */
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
