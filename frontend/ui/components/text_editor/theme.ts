/*
 * Builds the CodeMirror extensions that give an editor the colours, fonts and shapes of the page.
 * The look itself is fixed: it names CSS custom properties, so a change of their values on the
 * page shows at once, with no work in the editor. Whether the editor counts as dark can't follow
 * that way, so this flag sits in a compartment that can be reconfigured on a living editor.
 * `editorTheme` joins the two, with the flag as `themeOfPage` finds it at the time of the call.
 */
import {Compartment, type Extension} from '@codemirror/state';
import {EditorView} from '@codemirror/view';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';

/**
 * CodeMirror gives a bracket without a partner a background of its own; the transparent one here
 * removes it, so that just the wavy line is left.
 */
const squiggle = {
  textDecoration: 'underline wavy var(--sys-color-error-bright)',
  backgroundColor: 'transparent',
};

/**
 * In these selectors `&` stands for the editor's outer element, and the others are matched inside
 * of it. The long selector for the focused selection has to be as specific as the one in
 * CodeMirror's base theme, or the default colour would win. In `.cm-highlightSpace` the
 * `background` shorthand has to stay before size and position, because it resets both. Fold
 * markers are hidden by opacity until the gutter is hovered or the editor has the focus, while the
 * marker of a folded range stays visible, so that it can be found again.
 */
const editorLook = EditorView.theme({
  '&.cm-editor': {
    color: 'var(--sys-color-on-surface)',
    cursor: 'text',
  },
  '&.cm-focused': {outline: 'none'},
  '.cm-scroller': {font: 'var(--sys-typescale-mono)', fontVariantLigatures: 'none'},
  '.cm-content': {padding: '0', caretColor: 'var(--sys-color-on-surface)'},
  '.cm-line': {padding: '0 2px 0 4px'},
  '.cm-placeholder': {color: 'var(--sys-color-on-surface-subtle)'},
  '.cm-completionHint': {color: 'var(--sys-color-on-surface-subtle)', whiteSpace: 'pre'},

  '.cm-cursor, .cm-dropCursor': {borderLeft: '1px solid var(--sys-color-on-surface)'},
  '.cm-selectionBackground': {backgroundColor: 'var(--sys-color-surface-variant)'},
  '&.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground': {
    backgroundColor: 'var(--sys-color-state-focus-select)',
  },
  '.cm-selectionMatch': {backgroundColor: 'var(--sys-color-neutral-container)'},
  '&.cm-focused .cm-matchingBracket': {
    backgroundColor: 'var(--sys-color-neutral-container)',
    outline: '1px solid var(--sys-color-neutral-outline)',
  },
  '&.cm-focused .cm-nonmatchingBracket': squiggle,
  '.cm-specialChar': {color: 'var(--sys-color-error)'},
  '.cm-highlightSpace': {
    background: 'radial-gradient(circle at 50% 55%, var(--sys-color-neutral-outline) 20%, transparent 0) no-repeat',
    backgroundSize: '.4em',
    backgroundPosition: 'calc(min(50%, 0px)) center',
  },
  '.cm-trailingSpace': {backgroundColor: 'var(--sys-color-error-container)'},
  '.cm-highlightedLine': {backgroundColor: 'var(--sys-color-yellow-container)'},

  '.cm-gutters': {
    border: 'none',
    color: 'var(--sys-color-on-surface-subtle)',
    backgroundColor: 'var(--sys-color-surface)',
  },
  '.cm-lineNumbers .cm-gutterElement': {minWidth: '28px', padding: '0 4px 0 8px'},
  '.cm-foldGutter .cm-gutterElement': {display: 'flex', width: '14px', alignItems: 'center', cursor: 'pointer'},
  '.cm-foldGutterElement:not(.cm-foldGutterElement-folded)': {opacity: '0', transition: 'opacity 100ms'},
  '.cm-gutters:hover .cm-foldGutterElement, &.cm-focused .cm-foldGutterElement': {opacity: '1'},
  '.cm-foldPlaceholder': {
    margin: '0 4px',
    padding: '0 4px',
    border: 'none',
    borderRadius: 'var(--sys-shape-corner-extra-small)',
    color: 'var(--sys-color-on-surface-subtle)',
    backgroundColor: 'var(--sys-color-neutral-container)',
  },
  '.cm-panels': {color: 'var(--sys-color-on-surface)', backgroundColor: 'var(--sys-color-app-base-container)'},

  // Above every pane and dialog that may hold the editor
  '.cm-tooltip': {
    zIndex: '1000000',
    border: 'none',
    borderRadius: 'var(--sys-shape-corner-small)',
    color: 'var(--sys-color-on-surface)',
    backgroundColor: 'var(--sys-color-surface)',
    boxShadow: '0 0 0 1px var(--sys-color-divider), var(--sys-elevation-3)',
  },
  '.cm-tooltip.cm-tooltip-autocomplete': {
    overflow: 'hidden',
    '& > ul': {font: 'var(--sys-typescale-mono)', minWidth: '160px', maxHeight: '200px'},
    '& > ul > li': {padding: '2px 10px', lineHeight: '16px'},
  },
  '.cm-tooltip-autocomplete ul li:hover': {backgroundColor: 'var(--sys-color-state-hover-on-subtle)'},
  '.cm-tooltip-autocomplete ul li[aria-selected]': {
    color: 'var(--sys-color-on-tonal-container)',
    background: 'var(--sys-color-tonal-container)',
  },
  '.cm-completionMatchedText': {color: 'var(--sys-color-primary)', fontWeight: 'bold', textDecoration: 'none'},
  'li[aria-selected] .cm-completionMatchedText': {color: 'inherit'},
  '.cm-secondaryCompletion': {color: 'var(--sys-color-on-surface-subtle)'},
  '.cm-argumentHints': {
    maxWidth: 'min(600px, 90vw)',
    padding: '2px 8px',
    '& > .source-code': {font: 'var(--sys-typescale-mono)', whiteSpace: 'pre-wrap'},
  },

  '@media (forced-colors: active)': {
    '.cm-tooltip': {border: '1px solid CanvasText'},
    '.cm-tooltip-autocomplete ul li[aria-selected]': {forcedColorAdjust: 'none'},
    // The layer lies behind the text, which keeps its own colour.
    '&.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground, .cm-selectionBackground': {
      forcedColorAdjust: 'none',
      opacity: '50%',
    },
  },
});

/** Tells the editor's own parts and those of its extensions that the theme is dark. */
export const darkTheme: Extension = EditorView.theme({}, {dark: true});

/** Holds `darkTheme` while the page is dark. */
export const themeSlot = new Compartment();

/**
 * A snapshot: an editor that is already open keeps its flag until
 * `themeSlot.reconfigure(themeOfPage())` is dispatched to it. For a theme name other than 'dark'
 * the empty array clears the slot.
 */
export function themeOfPage(): Extension {
  return ThemeSupport.instance().themeName() === 'dark' ? darkTheme : [];
}

/**
 * Use it once per editor state, since CodeMirror throws when the same compartment occurs twice in
 * a configuration. Many editors can share `themeSlot`, as its content belongs to the state, so a
 * change of theme has to be dispatched to each of them.
 */
export function editorTheme(): Extension {
  return [editorLook, themeSlot.of(themeOfPage())];
}
