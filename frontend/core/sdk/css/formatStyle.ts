import {createCssTokenizer} from '#models/text_utils/CodeMirrorUtils.ts';
import {cssMetadata, GridAreaRowRegex} from './CSSMetadata.ts';

function isDisabledDeclaration(comment: string): boolean {
  const colon = comment.indexOf(':');
  return colon !== -1 && cssMetadata().isCSSPropertyName(comment.slice(2, colon).trim());
}

function startsDeclaration(tag: string): boolean {
  return /def|string|meta|property/.test(tag) || (tag.includes('variableName') && tag !== 'variableName.function');
}

/**
 * Puts each declaration of a style on a line of its own, including disabled ones, and removes superfluous semicolons.
 * Without an indentation, the style stays on one line.
 */
export async function formatStyle(styleText: string, indentation: string, endIndentation: string): Promise<string> {
  const continuation = indentation.slice(endIndentation.length) + indentation;
  const lineStart = indentation && `\n${indentation}`;
  let result = '';
  /** The declaration that is being read. */
  let declaration: string | null = null;
  let name = '';
  let needsSemicolon = false;
  /** Inside brackets, semicolons and closing braces belong to the value. */
  let depth = 0;

  const outsideDeclaration = (token: string, tag: string) => {
    const isComment = tag.includes('comment');
    if (isComment && isDisabledDeclaration(token)) {
      result = result.trimEnd() + lineStart + token;
    } else if (startsDeclaration(tag)) {
      declaration = token;
    } else if (token !== ';' || needsSemicolon) {
      result += token;
      if (token.trim() && !isComment) {
        needsSemicolon = token !== ';' && token !== '{';
      }
    }
  };

  const insideDeclaration = (text: string, token: string) => {
    if (!depth && (token === '}' || token === ';')) {
      result = result.trimEnd() + lineStart + text.trim().replace(/:$/, ': ') + token;
      declaration = null;
      name = '';
      needsSemicolon = false;
      return;
    }
    if (['(', '{'].includes(token)) {
      depth++;
    } else if (depth && [')', '}'].includes(token)) {
      depth--;
    }
    const startsRow =
      cssMetadata().isGridAreaDefiningProperty(name) &&
      GridAreaRowRegex.exec(token)?.index === 0 &&
      !/\]\s*$/.test(text);
    if (!name && token === ':') {
      name = text;
    }
    declaration = (startsRow ? `${text.trimEnd()}\n${continuation}` : text) + token;
  };

  await createCssTokenizer()(`*{${styleText}}`, (token, tag) =>
    declaration === null ? outsideDeclaration(token, tag ?? '') : insideDeclaration(declaration, token),
  );
  const body = (result + (declaration ?? '')).slice(2, -1).trimEnd();
  return indentation ? `${body}\n${endIndentation}` : body;
}
