/*
 * Turns code and a MIME type into pieces of text with class names. languageFromMIME finds the
 * loader for the type and keeps its result; create parses the whole code with that language, or
 * makes a tree without tokens if there is none. CodeHighlighter then walks the tree and fills the
 * gaps between tokens with plain pieces, and highlightNode makes spans of them. The tree's
 * positions index into the string that was parsed, so a tree must stay with its own code.
 */
import {css} from '@codemirror/lang-css';
import {html} from '@codemirror/lang-html';
import {javascript, javascriptLanguage} from '@codemirror/lang-javascript';
import {HighlightStyle, LanguageSupport, StreamLanguage, type StreamParser} from '@codemirror/language';
import {NodeType, Tree} from '@lezer/common';
import {highlightTree, tags} from '@lezer/highlight';

/** The classes of highlighted code, in editors and outside of them; `codeHighlighterStyles` has their colours. */
export const highlightStyle: HighlightStyle = HighlightStyle.define([
  {tag: tags.variableName, class: 'token-variable'},
  {tag: tags.definition(tags.variableName), class: 'token-definition'},
  {tag: tags.propertyName, class: 'token-property'},
  {tag: [tags.typeName, tags.className, tags.namespace, tags.macroName], class: 'token-type'},
  {tag: [tags.special(tags.name), tags.constant(tags.className)], class: 'token-variable-special'},
  {tag: tags.standard(tags.variableName), class: 'token-builtin'},
  {tag: [tags.number, tags.literal, tags.unit], class: 'token-number'},
  {tag: tags.string, class: 'token-string'},
  {tag: [tags.special(tags.string), tags.regexp, tags.escape], class: 'token-string-special'},
  {tag: [tags.atom, tags.labelName, tags.bool], class: 'token-atom'},
  {tag: tags.keyword, class: 'token-keyword'},
  {tag: [tags.comment, tags.quote], class: 'token-comment'},
  {tag: tags.meta, class: 'token-meta'},
  {tag: tags.invalid, class: 'token-invalid'},
  {tag: tags.tagName, class: 'token-tag'},
  {tag: tags.attributeName, class: 'token-attribute'},
  {tag: tags.attributeValue, class: 'token-attribute-value'},
  {tag: tags.inserted, class: 'token-inserted'},
  {tag: tags.deleted, class: 'token-deleted'},
  {tag: tags.heading, class: 'token-heading'},
  {tag: tags.link, class: 'token-link'},
  {tag: tags.strikethrough, class: 'token-strikethrough'},
  {tag: tags.strong, class: 'token-strong'},
  {tag: tags.emphasis, class: 'token-emphasis'},
]);

/**
 * Bundled loaders give the support itself, the others a promise of it. languageFromMIME is async,
 * so its callers see a promise in both cases.
 */
type Language = LanguageSupport | Promise<LanguageSupport>;

/**
 * Wraps a tokenizer of the legacy modes, which reads line by line, in the type that the other
 * language packages give, so that create can parse with either kind.
 */
const streamLanguage = (parser: StreamParser<unknown>) => new LanguageSupport(StreamLanguage.define(parser));
/**
 * Kotlin, Dart and Scala share this module. As a function it starts the import only when one of
 * them is asked for.
 */
const clike = () => import('@codemirror/legacy-modes/mode/clike');

// The languages of pages and of typical app data are bundled. Others load when they are first needed.
const languages: Array<[mimeTypes: string[], load: () => Language]> = [
  [
    [
      'application/javascript',
      'application/ecmascript',
      'application/x-ecmascript',
      'application/x-javascript',
      'text/ecmascript',
      'text/javascript1.0',
      'text/javascript1.1',
      'text/javascript1.2',
      'text/javascript1.3',
      'text/javascript1.4',
      'text/javascript1.5',
      'text/jscript',
      'text/livescript',
      'text/x-ecmascript',
      'text/x-javascript',
      'text/javascript',
      'text/jsx',
    ],
    () => javascript({jsx: true}),
  ],
  [['text/typescript'], () => javascript({typescript: true})],
  [['text/typescript-jsx'], () => javascript({typescript: true, jsx: true})],
  [['text/css'], css],
  [['text/html'], () => html({autoCloseTags: false, selfClosingTags: true})],
  [
    ['application/json', 'application/manifest+json'],
    () => new LanguageSupport(javascriptLanguage.configure({top: 'SingleExpression'})),
  ],
  [
    ['application/xml', 'application/xhtml+xml', 'image/svg+xml'],
    async () => (await import('@codemirror/lang-xml')).xml(),
  ],
  [['application/wasm'], async () => (await import('@codemirror/lang-wast')).wast()],
  [['text/x-c++src'], async () => (await import('@codemirror/lang-cpp')).cpp()],
  [['text/x-go'], async () => streamLanguage((await import('@codemirror/legacy-modes/mode/go')).go)],
  [['text/x-java'], async () => (await import('@codemirror/lang-java')).java()],
  [['text/x-kotlin'], async () => streamLanguage((await clike()).kotlin)],
  [['application/x-httpd-php'], async () => (await import('@codemirror/lang-php')).php()],
  [['text/x-python'], async () => (await import('@codemirror/lang-python')).python()],
  [['text/markdown'], async () => (await import('@codemirror/lang-markdown')).markdown()],
  [['text/x-sh'], async () => streamLanguage((await import('@codemirror/legacy-modes/mode/shell')).shell)],
  [
    ['text/x-coffeescript'],
    async () => streamLanguage((await import('@codemirror/legacy-modes/mode/coffeescript')).coffeeScript),
  ],
  [['text/x-clojure'], async () => streamLanguage((await import('@codemirror/legacy-modes/mode/clojure')).clojure)],
  [['application/vnd.dart'], async () => streamLanguage((await clike()).dart)],
  [['text/x-gss'], async () => streamLanguage((await import('@codemirror/legacy-modes/mode/css')).gss)],
  [['text/x-less'], async () => (await import('@codemirror/lang-less')).less()],
  [['text/x-sass'], async () => (await import('@codemirror/lang-sass')).sass({indented: true})],
  [['text/x-scala'], async () => streamLanguage((await clike()).scala)],
  [['text/x-scss'], async () => (await import('@codemirror/lang-sass')).sass()],
  [['text/x.angular'], async () => (await import('@codemirror/lang-angular')).angular()],
  [['text/x.svelte'], async () => (await import('@replit/codemirror-lang-svelte')).svelte()],
  [['text/x.vue'], async () => (await import('@codemirror/lang-vue')).vue()],
];

/**
 * One entry for each MIME type, but all types of a group point to the same function object, which
 * serves as the key of the map below.
 */
const loaders = new Map(languages.flatMap(([mimeTypes, load]) => mimeTypes.map(mimeType => [mimeType, load])));
/**
 * Keyed by loader, not by MIME type, so aliases share one instance: once "text/jsx" has been
 * loaded, "text/javascript" finds the same support.
 */
const loaded = new Map<() => Language, Language>();

/** The editor's language for exactly this type; null for text that has none. */
export async function languageFromMIME(mimeType: string): Promise<LanguageSupport | null> {
  // The match is exact, including case and parameters: "text/javascript; charset=utf-8" finds
  // nothing and gives null.
  const load = loaders.get(mimeType);
  if (!load) {
    return null;
  }
  let language = loaded.get(load);
  if (!language) {
    language = load();
    // A promise is stored before it settles, so calls that overlap wait for the same load instead
    // of starting another.
    loaded.set(load, language);
  }
  return language;
}

/** Gets one piece of the code and its class, which is empty where nothing is highlighted. */
export type HighlightCallback = (text: string, style: string) => void;

/** Splits code outside of editors into pieces with their classes. */
export class CodeHighlighter {
  readonly code: string;
  readonly tree: Tree;

  constructor(code: string, tree: Tree) {
    this.code = code;
    this.tree = tree;
  }

  highlight(callback: HighlightCallback): void {
    this.highlightRange(0, this.code.length, callback);
  }

  /** The pieces are never empty and cover the range without gaps. */
  highlightRange(from: number, to: number, callback: HighlightCallback): void {
    // The end of the text given out so far. Because it starts at the beginning of the range, a
    // token that began earlier is cut there.
    let position = from;
    // Gives out the text between position and end, then moves on. If end isn't beyond position
    // nothing happens, which keeps out empty pieces, such as the gap between two tokens that
    // touch.
    const flush = (end: number, style: string) => {
      if (end > position) {
        callback(this.code.slice(position, end), style);
        position = end;
      }
    };
    highlightTree(
      this.tree,
      highlightStyle,
      (start, end, style) => {
        // highlightTree reports only stretches that have a class. The first call gives out the
        // plain text before such a stretch, the second the stretch itself: tokens at 0 to 3 and 4
        // to 5 of "let a" become "let", " " and "a".
        flush(start, '');
        flush(end, style);
      },
      from,
      to,
    );
    // The rest after the last token is plain. Without a language this is the whole range.
    flush(to, '');
  }
}

/**
 * Asynchronous only because the language may have to load; the parse then runs over the full code
 * in one go. Rejects if the load fails.
 */
export async function create(code: string, mimeType: string): Promise<CodeHighlighter> {
  const support = await languageFromMIME(mimeType);
  // A tree without tokens, as long as the code, stands in for a missing language, so
  // CodeHighlighter needs no case of its own for it.
  const tree = support ? support.language.parser.parse(code) : new Tree(NodeType.none, [], [], code.length);
  return new CodeHighlighter(code, tree);
}

/** Highlights the text of the element in place, unless the text changes meanwhile. */
export async function highlightNode(element: Element, mimeType: string): Promise<void> {
  // Markup inside the element isn't part of this text, so nested elements are lost when the pieces
  // replace them.
  const code = element.textContent ?? '';
  const highlighter = await create(code, mimeType);
  // Loading a language can take a while. If the text was replaced in that time, these pieces
  // belong to the old one and are dropped.
  if (element.textContent !== code) {
    return;
  }
  // Emptied only now, so the plain text stays visible while the language loads. Nothing below
  // waits, so no half-filled element is ever painted.
  element.replaceChildren();
  highlighter.highlight((text, style) => {
    if (style) {
      const token = document.createElement('span');
      token.className = style;
      // Set as text, like the plain pieces below, so that code such as "<b>" shows up literally
      // and isn't parsed as markup.
      token.textContent = text;
      element.append(token);
    } else {
      element.append(text);
    }
  });
}
