/** A boundary point, as of a selection. */
export interface Place {
  node: Node;
  offset: number;
}

/**
 * The text of an editor with a line for each of its blocks, as the user would type it again. `textContent` joins the
 * lines, and `innerText` puts empty ones between paragraphs. `places` gets where each character begins, and where each
 * line ends.
 */
export function editableText(editor: Element, places?: Place[]): string {
  const lines: string[] = [];
  let line: string | undefined;
  const endLine = (place: Place): void => {
    if (line !== undefined) {
      lines.push(line);
      places?.push(place);
      line = undefined;
    }
  };
  const readText = (node: Text, keepsSpace: boolean): void => {
    const {data} = node;
    let followsSpace = false;
    for (let offset = 0; offset < data.length; offset++) {
      const character = data[offset];
      const isSpace = !keepsSpace && ' \t\r\n'.includes(character);
      // Editors mark empty places with this character.
      if (character !== '\ufeff' && !(isSpace && (followsSpace || !line))) {
        line = (line ?? '') + (isSpace ? ' ' : character);
        places?.push({node, offset});
        followsSpace = isSpace;
      }
    }
  };
  const visit = (node: Node, place: Place, keepsSpace: boolean): void => {
    if (node instanceof Text) {
      readText(node, keepsSpace);
    } else if (node instanceof HTMLBRElement) {
      line ??= '';
      endLine(place);
    } else if (node instanceof Element) {
      const {display, whiteSpaceCollapse} = getComputedStyle(node);
      if (display === 'none') {
        return;
      }
      const isBlock = node !== editor && !/^(inline|contents)/.test(display);
      if (isBlock) {
        endLine(place);
      }
      for (const [offset, child] of node.childNodes.entries()) {
        visit(child, {node, offset}, whiteSpaceCollapse !== 'collapse');
      }
      if (isBlock) {
        endLine({node, offset: node.childNodes.length});
      }
    }
  };
  visit(editor, {node: editor, offset: 0}, false);
  endLine({node: editor, offset: editor.childNodes.length});
  return lines.join('\n');
}
