import {codeHighlighterStyles} from '#ui/components/code_highlighter/codeHighlighterStyles.ts';
import objectValueStyles from '#ui/legacy/components/object_ui/objectValue.css?inline';
import rowStyle from './consoleViewMessage.css?inline';

/** What the root around the rows needs to show them. */
export const rowStyles: readonly string[] = [objectValueStyles, codeHighlighterStyles.cssText, rowStyle];
