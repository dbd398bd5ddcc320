import {codeHighlighterStyles} from '#ui/components/code_highlighter/codeHighlighterStyles.ts';
import objectValueStyles from '#ui/legacy/components/object_ui/objectValue.css?inline';
import rowStyle from './consoleViewMessage.css?inline';

/** The style sheets that the shadow root around the rows needs. */
export const rowStyles: readonly string[] = [objectValueStyles, codeHighlighterStyles.cssText, rowStyle];
