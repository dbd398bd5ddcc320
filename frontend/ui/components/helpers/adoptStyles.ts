/** The text of a style sheet, as `import styles from './X.css?inline'` gives it, or a record that holds it. */
export type StyleText = string | {readonly cssText: string};

const sheets = new WeakMap<Document, Map<string, CSSStyleSheet>>();

/**
 * Gives a shadow root (or a document) exactly these sheets, each parsed once per document. A page drops them when the
 * element moves to another document: an element that may move calls this again from its `adoptedCallback`.
 */
export function adoptStyles(root: ShadowRoot | Document, ...styles: StyleText[]): void {
  const document = root.ownerDocument ?? (root as Document);
  const view = document.defaultView;
  if (!view) {
    return;
  }
  let known = sheets.get(document);
  if (!known) {
    known = new Map();
    sheets.set(document, known);
  }
  const adopted: CSSStyleSheet[] = [];
  for (const style of styles) {
    const text = typeof style === 'string' ? style : style.cssText;
    let sheet = known.get(text);
    if (!sheet) {
      sheet = new view.CSSStyleSheet();
      sheet.replaceSync(text);
      known.set(text, sheet);
    }
    adopted.push(sheet);
  }
  root.adoptedStyleSheets = adopted;
}
