/*
 * Styles what the debugger draws in the editor: breakpoints in the gutter and inside lines, the
 * execution position, variable values, the evaluated expression and the places to continue to.
 * Both sorts of breakpoints are built from the same shape and sign, and get their look through
 * custom properties: the rules for kinds and states set `--breakpoint-color` and
 * `--breakpoint-opacity`, and the pseudo-elements read them. With forced colours, where the
 * browser replaces backgrounds, outlines in system colours mark the execution line, the values and
 * the continue targets.
 */
import {EditorView} from '@codemirror/view';

/** A tab that points to the right. It is a shape and not an image, so that it takes its colours from the theme. */
const tab = {
  content: '""',
  position: 'absolute',
  clipPath: 'polygon(0 0, calc(100% - 4px) 0, 100% 50%, calc(100% - 4px) 100%, 0 100%)',
  borderRadius: '2px',
  backgroundColor: 'var(--breakpoint-color)',
  opacity: 'var(--breakpoint-opacity, 100%)',
  forcedColorAdjust: 'none',
};

/** Tells the kinds of breakpoints apart without relying on colours. */
const sign = {position: 'absolute', left: '3px', color: 'var(--sys-color-surface)', fontWeight: 'bold'};
/**
 * Sets variables only, so the tab keeps the colour of its kind but drops from the default 100% to
 * 35% opacity. The line number normally has the surface colour, which needs a filled tab behind
 * it, so it changes to the colour for text on a surface.
 */
const faded = {'--breakpoint-opacity': '35%', '--breakpoint-text': 'var(--sys-color-on-surface)'};

/**
 * The order of the breakpoint rules matters, because one element carries several of these classes
 * and the later of two equally specific rules wins. The colours of conditional breakpoints and
 * logpoints must follow the base rule, and `faded` must follow the 70% of unbound ones, so that an
 * unbound and disabled breakpoint ends at 35%. `isolation` gives a breakpoint its own stacking
 * context: the tab's `zIndex` of -1 then puts it behind the line number, but not behind the
 * gutter's background.
 */
export const debuggerTheme = EditorView.theme({
  // The dialog of a breakpoint takes its width from this.
  '.cm-scroller': {containerType: 'inline-size', outline: 'none'},
  '&.source-frame-debugger-script': {backgroundColor: 'var(--sys-color-app-base-container)'},
  '.cm-lineNumbers .cm-gutterElement': {cursor: 'pointer', userSelect: 'none'},
  '.cm-lineNumbers .cm-nonBreakableLine': {color: 'var(--sys-color-state-disabled)', cursor: 'default'},

  '.cm-breakpoint, .cm-inlineBreakpoint': {
    '--breakpoint-color': 'var(--sys-color-primary)',
    position: 'relative',
    isolation: 'isolate',
  },
  '.cm-breakpoint-conditional, .cm-inlineBreakpoint-conditional': {'--breakpoint-color': 'var(--sys-color-orange)'},
  '.cm-breakpoint-logpoint, .cm-inlineBreakpoint-logpoint': {'--breakpoint-color': 'var(--sys-color-pink)'},
  '.cm-breakpoint-unbound': {'--breakpoint-opacity': '70%'},
  '.cm-breakpoint-disabled, .cm-inlineBreakpoint-disabled': faded,
  ':host-context(.breakpoints-deactivated) & :is(.cm-breakpoint, .cm-inlineBreakpoint)': faded,

  '.cm-lineNumbers .cm-gutterElement.cm-breakpoint': {
    color: 'var(--breakpoint-text, var(--sys-color-surface))',
    forcedColorAdjust: 'none',
  },
  '.cm-breakpoint::before': {...tab, zIndex: '-1', top: '0', right: '0', left: '1px', height: '1lh'},
  '.cm-breakpoint-conditional::after': {...sign, top: '0', content: '"?"'},
  '.cm-breakpoint-logpoint::after': {...sign, top: '0', content: '":"'},

  '.cm-inlineBreakpoint': {
    display: 'inline-block',
    width: '11px',
    height: '12px',
    marginRight: '1px',
    fontSize: '10px',
    lineHeight: '12px',
    verticalAlign: '-2px',
    cursor: 'pointer',
  },
  '.cm-inlineBreakpoint::before': {...tab, inset: '0'},
  '.cm-inlineBreakpoint-conditional::after': {...sign, left: '1px', content: '"?"'},
  '.cm-inlineBreakpoint-logpoint::after': {...sign, left: '1px', content: '":"'},

  // Translucent, because the selection is drawn behind the lines.
  '.cm-executionLine': {
    backgroundColor: 'color-mix(in srgb, var(--sys-color-yellow-bright) 16%, transparent)',
    outline: '1px solid color-mix(in srgb, var(--sys-color-yellow-bright) 50%, transparent)',
    outlineOffset: '-1px',
  },
  '.cm-executionToken': {backgroundColor: 'color-mix(in srgb, var(--sys-color-yellow-bright) 35%, transparent)'},
  '.cm-variableValues': {
    display: 'inline-block',
    maxWidth: '100ch',
    marginLeft: '2ch',
    padding: '0 4px',
    overflow: 'hidden',
    borderRadius: 'var(--sys-shape-corner-extra-small)',
    color: 'var(--sys-color-on-surface-subtle)',
    backgroundColor: 'var(--sys-color-neutral-container)',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    verticalAlign: 'top',
    userSelect: 'none',
  },
  '.cm-evaluatedExpression': {
    borderRadius: '2px',
    backgroundColor: 'var(--sys-color-tonal-container)',
    outline: '1px solid var(--sys-color-tonal-outline)',
  },
  '.cm-continueToLocation, .cm-continueToLocation-async': {
    borderRadius: '2px',
    backgroundColor: 'var(--sys-color-tonal-container)',
    cursor: 'pointer',
    '&:hover': {outline: '1px solid var(--sys-color-primary)'},
  },
  '.cm-continueToLocation-async': {backgroundColor: 'var(--sys-color-green-container)'},

  '@media (forced-colors: active)': {
    '.cm-executionLine': {outline: '2px solid Highlight'},
    '.cm-variableValues, .cm-continueToLocation, .cm-continueToLocation-async': {outline: '1px solid GrayText'},
  },
});
