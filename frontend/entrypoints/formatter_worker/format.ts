/*
 * Chooses a formatter by MIME type and lets it fill a new builder, whose text and position mapping
 * make up the result. Formatters signal a syntax error by throwing. A single catch turns that into
 * the unchanged text, also when the error lies in a script within a document.
 */
import type {FormatResult} from '#models/formatter/FormatterActions.ts';
import {CSSFormatter} from './CSSFormatter.ts';
import {FormattedContentBuilder} from './FormattedContentBuilder.ts';
import {HTMLFormatter} from './HTMLFormatter.ts';
import {JavaScriptFormatter} from './JavaScriptFormatter.ts';
import {JSONFormatter} from './JSONFormatter.ts';

/** Pretty-prints a text of a formattable type. Other types and texts with syntax errors are returned unchanged. */
export function format(mimeType: string, text: string, indentString?: string): FormatResult {
  const builder = new FormattedContentBuilder(indentString || '    ');
  try {
    switch (mimeType) {
      case 'text/html':
        new HTMLFormatter(builder).format(text);
        break;
      case 'text/css':
        new CSSFormatter(builder).format(text, 0, text.length);
        break;
      case 'application/javascript':
      case 'text/javascript':
        new JavaScriptFormatter(builder).format(text, 0, text.length);
        break;
      case 'application/json':
      case 'application/manifest+json':
        new JSONFormatter(builder).format(text, 0, text.length);
        break;
      default:
        // The whole text is one token at offset 0.
        builder.addToken(text, 0);
    }
    return {mapping: builder.mapping, content: builder.content()};
  } catch (error) {
    console.error(error);
    // The builder may hold half of the output by now, so nothing of it is used.
    return {mapping: {original: [0], formatted: [0]}, content: text};
  }
}
