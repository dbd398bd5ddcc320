import cssText from './codeHighlighter.css?inline';

/** The colours of highlighted code, for every shadow root that shows some. */
export const codeHighlighterStyles = {cssText};
