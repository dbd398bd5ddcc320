/*
 * Equips the editor for style sheets. CSSPlugin returns the extensions when the editor is built:
 * keys that step numbers, completion for pure style sheets, and a slot for the swatches, which are
 * loaded later and shared through a module variable. Completion looks at the syntax node before
 * the cursor, offers class names or property values from the page's data, and otherwise leaves the
 * answer to the standard CSS source.
 */
import type {CompletionContext, CompletionResult} from '@codemirror/autocomplete';
import {autocompletion} from '@codemirror/autocomplete';
import {cssCompletionSource} from '@codemirror/lang-css';
import {Compartment, type EditorState, type Extension, Prec} from '@codemirror/state';
import {EditorView} from '@codemirror/view';
import type {SyntaxNode} from '@lezer/common';
import * as i18n from '#core/i18n/i18n.ts';
import {CSSModel} from '#core/sdk/ids.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {CSSWorkspaceBinding} from '#models/bindings/CSSWorkspaceBinding.ts';
import {IgnoreListManager} from '#models/bindings/IgnoreListManager.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {parsedTree} from '#ui/components/text_editor/parsedTree.ts';
import type {TextEditor} from '#ui/components/text_editor/TextEditor.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {updateEditor} from '#ui/legacy/components/source_frame/updateEditor.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {AddDebugInfoURLDialog} from '../debugger/AddSourceMapURLDialog.ts';
import {Plugin} from './Plugin.ts';

const UIStrings = {
  addSourceMap: 'Add source map…',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/plugins/CSSPlugin', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Maps the id of each stepping action to the amount that it adds. The key bindings come from the
 * shortcut registry, under these same ids.
 */
const STEPS = {
  'sources.increment-css': 1,
  'sources.increment-css-by-ten': 10,
  'sources.decrement-css': -1,
  'sources.decrement-css-by-ten': -10,
};
/**
 * Syntax nodes in which a list of property values would be out of place, such as the digits of a
 * number or the inside of a string.
 */
const WITHOUT_VALUE_COMPLETION = new Set([
  'ColorLiteral',
  'NumberLiteral',
  'Unit',
  'StringLiteral',
  'Comment',
  'Important',
]);
/**
 * The climb to the surrounding declaration stops at these nodes. CallExpression is among them, so
 * the arguments of a function don't count as the value of the property.
 */
const OUTSIDE_OF_VALUE = new Set(['StyleSheet', 'Styles', 'Block', 'CallExpression']);
/**
 * Also matches empty text, so an open list stays valid when the typed word is deleted again.
 * WORD_END needs at least one character, which tells "no word before the cursor" apart.
 */
const WORD = /^[\w\-\u0080-\uffff]*$/;
const WORD_END = /[\w\-\u0080-\uffff]+/;

/** Adds to the number that the cursor is in or touches; its unit and its number of decimals stay. */
export function stepNumber(view: EditorView, step: number): boolean {
  const {state} = view;
  const {head} = state.selection.main;
  const tree = parsedTree(state, head);
  // Looks to the left of the cursor first, then to the right. With the cursor behind "10px", the
  // node on the left is the unit, whose parent is the number.
  const literal = ([-1, 1] as const)
    .map(side => tree.resolveInner(head, side))
    .map(node => (node.name === 'Unit' ? node.parent : node))
    .find(node => node?.name === 'NumberLiteral');
  // Takes the sign, digits and decimals and leaves the unit out: "1.50em" gives "1.50", with "50"
  // as the captured decimals.
  const match = literal && state.sliceDoc(literal.from, literal.to).match(/^[+-]?\d*(?:\.(\d+))?/);
  if (!literal || !match?.[0] || state.readOnly) {
    return false;
  }
  // Keeping the number of decimals also hides rounding noise: 1.1 minus 1 is 0.10000000000000009
  // in floating point and is written as "0.1". "1.5em" stepped by 10 becomes "11.5em".
  const insert = (Number(match[0]) + step).toFixed(Math.min(match[1]?.length ?? 0, 15));
  const {from} = literal;
  // Just the numeric part is replaced. The cursor ends up behind the new digits, where the next
  // step finds the same number.
  view.dispatch({
    changes: {from, to: from + match[0].length, insert},
    selection: {anchor: from + insert.length},
    userEvent: 'input',
  });
  return true;
}

/**
 * High precedence lets these keys be handled before editor bindings of ordinary precedence.
 */
const steppingKeys = Prec.high(
  EditorView.domEventHandlers({
    keydown(event, view) {
      const handlers = Object.entries(STEPS).map(([id, step]) => [id, async () => stepNumber(view, step)]);
      ShortcutRegistry.instance().getShortcutListener(Object.fromEntries(handlers))(event);
      // Returning true tells the editor that the key is dealt with, so that its own bindings skip
      // it.
      return event.defaultPrevented;
    },
  }),
);

function declarationAround(node: SyntaxNode | null): SyntaxNode | null {
  if (!node || OUTSIDE_OF_VALUE.has(node.name)) {
    return null;
  }
  return node.name === 'Declaration' ? node : declarationAround(node.parent);
}

/** The name of the property in whose value the position lies. */
function propertyAt(state: EditorState, node: SyntaxNode, pos: number): string | undefined {
  const declaration = declarationAround(node);
  const name = declaration?.getChild('PropertyName');
  const colon = declaration?.getChild(':');
  // The position must lie behind the colon; while the name itself is being typed, there is no
  // value to complete.
  if (name && colon && colon.to <= pos) {
    return state.sliceDoc(name.from, name.to);
  }
  // Without its semicolon, a declaration that is followed by others is parsed as a nested rule.
  const before = state.sliceDoc(Math.max(state.doc.lineAt(pos).from, pos - 200), pos);
  // Works on the text of the line, 200 characters at most. "a { color: re" yields "color", while
  // "a:hover" yields nothing because no blank follows the colon. A bracket after the colon also
  // prevents a match, so function arguments stay excluded.
  return before.match(/(?:^|[;{])\s*([\w-]+):\s[^;{}()]*$/)?.[1];
}

/**
 * The colour picker is large, and most sessions open no style sheet. Once it is there, text comes with its swatches and
 * doesn't move under the pointer.
 */
let cssSwatches: Extension | null = null;

/** For style sheets: completion, swatches, keys that step numbers, and a way to attach a source map. */
export class CSSPlugin extends Plugin {
  /**
   * A compartment allows its content to be exchanged in a running editor, which the late arrival
   * of the swatches requires.
   */
  readonly #swatchSlot = new Compartment();

  static override accepts(uiSourceCode: UISourceCode): boolean {
    return uiSourceCode.contentType().hasStyleSheets();
  }

  override editorExtension(): Extension {
    // `override` switches off the editor's default sources, so the standard CSS completion has to
    // be called here when there is nothing more specific.
    const complete = async (context: CompletionContext) =>
      (await this.#complete(context)) ?? cssCompletionSource(context);
    // The scripts and the markup of a document have their own completion.
    const isStyleSheet = this.uiSourceCode.contentType().isStyleSheet();
    return [
      steppingKeys,
      isStyleSheet ? autocompletion({override: [complete]}) : [],
      this.#swatchSlot.of(cssSwatches ?? []),
    ];
  }

  override editorInitialized(editor: TextEditor): void {
    // If the swatches were loaded before this editor was built, the slot already holds that very
    // object and nothing is left to do. Otherwise it holds an empty list, which differs from both
    // null and the loaded extension.
    if (this.#swatchSlot.get(editor.state) !== cssSwatches) {
      void import('./cssSwatches.ts').then(module => {
        // Stored for the whole module, so editors built from now on receive the swatches at once
        // in editorExtension.
        ({cssSwatches} = module);
        updateEditor(editor, {effects: this.#swatchSlot.reconfigure(cssSwatches)});
      });
    }
  }

  async #complete(context: CompletionContext): Promise<CompletionResult | null> {
    const {state, pos} = context;
    // No labels means null, not an empty list, so that the caller falls back to the standard
    // completion.
    const constants = (from: number, labels: readonly string[]) =>
      labels.length ? {from, options: labels.map(label => ({type: 'constant', label})), validFor: WORD} : null;
    const tree = parsedTree(state, pos);
    const node = tree.resolveInner(pos, -1);
    // Class names come from the style sheet that the page has loaded under this URL, the first one
    // if there are several. Without a page or a match, the standard completion takes over.
    if (node.name === 'ClassName') {
      const model = pageCSSModel();
      const [styleSheetId] = model?.getStyleSheetIdsForURL(this.uiSourceCode.url()) ?? [];
      return model && styleSheetId ? constants(node.from, await model.getClassNames(styleSheetId)) : null;
    }
    const name = WITHOUT_VALUE_COMPLETION.has(node.name) ? undefined : propertyAt(state, node, pos);
    if (!name) {
      return null;
    }
    const metadata = (await import('#core/sdk/css/CSSMetadata.ts')).cssMetadata();
    // In "color: re" the replaced range starts at the "r". Right after "color: " there is no word
    // yet, so it starts at the cursor.
    const from = context.matchBefore(WORD_END)?.from ?? pos;
    return metadata.isCSSPropertyName(name) ? constants(from, metadata.getPropertyValues(name)) : null;
  }

  override populateTextAreaContextMenu(contextMenu: ContextMenu): void {
    const model = pageCSSModel();
    const url = this.uiSourceCode.url();
    if (
      !model ||
      this.uiSourceCode.project().type() !== 'network' ||
      IgnoreListManager.instance().isUserIgnoreListedURL(url)
    ) {
      return;
    }
    // An empty answer from the dialog attaches nothing.
    const attach = (sourceMapURL: string) => {
      if (sourceMapURL) {
        CSSWorkspaceBinding.instance().getCSSModelInfo(model)?.addSourceMap(url, sourceMapURL);
      }
    };
    const ask = () => AddDebugInfoURLDialog.createAddSourceMapURLDialog(attach).show();
    contextMenu.debugSection().appendItem(i18nString(UIStrings.addSourceMap), ask, {jslogContext: 'add-source-map'});
  }
}

/**
 * Gives null if there is no primary page or it has no CSS model; callers then do without page
 * data.
 */
function pageCSSModel(): CSSModel | null {
  return TargetManager.instance().primaryPageTarget()?.model(CSSModel) ?? null;
}
