/**
 * The text of an editor with a line for each of its blocks, as the user would type it again. `textContent` joins the
 * lines, and `innerText` puts empty ones between paragraphs.
 */
export function editableText(editor: Element): string {
  const lines: string[] = [];
  let line: string | undefined;
  const endLine = (): void => {
    if (line !== undefined) {
      lines.push(line);
      line = undefined;
    }
  };
  const visit = (node: Node, keepsSpace: boolean): void => {
    if (node instanceof Text) {
      // Editors mark empty places with this character.
      const text = node.data.replaceAll('\ufeff', '');
      const collapsed = text.replace(/[ \t\r\n]+/g, ' ');
      const shown = keepsSpace ? text : line ? collapsed : collapsed.trimStart();
      line = shown ? (line ?? '') + shown : line;
    } else if (node instanceof HTMLBRElement) {
      line ??= '';
      endLine();
    } else if (node instanceof Element) {
      const {display, whiteSpaceCollapse} = getComputedStyle(node);
      if (display === 'none') {
        return;
      }
      const isBlock = node !== editor && !/^(inline|contents)/.test(display);
      if (isBlock) {
        endLine();
      }
      for (const child of node.childNodes) {
        visit(child, whiteSpaceCollapse !== 'collapse');
      }
      if (isBlock) {
        endLine();
      }
    }
  };
  visit(editor, false);
  endLine();
  return lines.join('\n');
}
