/*
 * Turns an error into DOM nodes in two stages: a span with the plain description at once, and
 * later the parsed stack followed by the chain of causes. A loop looks up the exception details
 * and cause of one error after another, and falls back to linkified text where the stack can't be
 * parsed. The stack formatter can also be called directly with a text, and its null result tells
 * the caller to show that text in another way. Frames are built synchronously, while inlined
 * functions and original source files arrive afterwards and change elements that are already in
 * place. The row supplies the message, linkifier and link registry to all of these steps.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {rnPerfMetrics} from '#core/host/RNPerfMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import {RemoteError} from '#core/sdk/runtime/RemoteError.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import type {RowContext} from '../rows/RowContext.ts';
import {
  augmentErrorStackWithScriptIds,
  concatErrorDescriptionAndIssueSummary,
  isErrorText,
  type ParsedErrorFrameLink,
  parseSourcePositionsFromErrorStack,
} from './ErrorStackParser.ts';
import {getInlineFrames} from './inlineFrames.ts';
import {linkifyStringAsFragment} from './linkifyText.ts';

const UIStrings = {
  causedBy: 'Caused by: ',
  syntaxErrorLocation: ' (at {PH1})',
  showIgnorelistedFrames: 'Show ignore-listed frames',
  showLess: 'Show less',
} as const;
const str_ = i18n.registerUIStrings('panels/console/ErrorFormatter', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Files that need a compiler. */
const COMPILED_FILE = /^file:.*\.([cm]?ts|[jt]sx)$/;

/** Shows errors with links in their stack frames. */
export class ErrorFormatter {
  readonly #row: RowContext;

  constructor(row: RowContext) {
    this.#row = row;
  }

  /** Shows the error's text at once, and adds links and causes when they are known. */
  formatParameterAsError(error: RemoteObject): HTMLElement {
    const element = document.createElement('span');
    element.textContent = error.description ?? '';
    this.#row.fillLater(element, () => this.#formatChain(error));
    return element;
  }

  /**
   * Each round shows one error and then decides whether its cause becomes the next one. A string
   * cause is added as text and ends the chain, as does a cause that is neither a string nor an
   * error, which adds nothing.
   */
  async #formatChain(error: RemoteObject): Promise<Array<Node | string>> {
    const shown: RemoteObject[] = [];
    const nodes: Array<Node | string> = [];
    for (let current: RemoteObject | undefined = error; current; ) {
      const remoteError = RemoteError.objectAsError(current);
      const [exceptionDetails, cause] = await this.#lookUp(current, remoteError);
      const formatted =
        this.tryFormatAsError(remoteError.errorStack, exceptionDetails) ?? this.#linkify(remoteError.errorStack);
      if (current === error) {
        nodes.push(formatted);
      } else {
        appendCause(nodes, formatted);
      }
      // The current error is recorded before its cause is checked, so an error that is its own
      // cause ends the loop after one round. Clearing the variable makes stopping the default: a
      // further round needs a cause that isn't yet in the list.
      shown.push(current);
      current = undefined;
      if (cause?.subtype === 'error') {
        const isKnown = await this.#row.ask('loop', cause, () => isOneOf(cause, shown));
        current = isKnown ? undefined : cause;
      } else if (cause?.type === 'string') {
        appendCause(nodes, String(cause.value));
      }
    }
    return nodes;
  }

  #lookUp(
    error: RemoteObject,
    remoteError: RemoteError,
  ): Promise<[Protocol.Runtime.ExceptionDetails | undefined, cause: RemoteObject | undefined]> {
    // Both requests run in parallel, and the result is a pair in this fixed order, which the
    // caller destructures.
    return this.#row.ask('error', error, () => Promise.all([remoteError.exceptionDetails(), remoteError.cause()]));
  }

  /** Returns null if the text is no error with a stack. */
  tryFormatAsError(stack: string, exceptionDetails?: Protocol.Runtime.ExceptionDetails): HTMLElement | null {
    const runtimeModel = this.#row.message.runtimeModel();
    if (!runtimeModel) {
      return null;
    }
    // The row is marked even though no element results, and the caller then falls back to its
    // plain form of the text.
    if (this.#row.isTextOnly) {
      if (isErrorText(stack)) {
        this.#row.markAsShownOtherwise();
      }
      return null;
    }
    // The summary is joined to the text before parsing, so it becomes part of the first line and
    // the frame lines stay as they are.
    const issueSummary = exceptionDetails?.exceptionMetaData?.['issueSummary'];
    const text = typeof issueSummary === 'string' ? concatErrorDescriptionAndIssueSummary(stack, issueSummary) : stack;
    const frames = parseSourcePositionsFromErrorStack(runtimeModel, text);
    if (!frames?.length) {
      return null;
    }
    // This has to come before the loop below, because the script ids are read when the links are
    // created.
    if (exceptionDetails?.stackTrace) {
      augmentErrorStackWithScriptIds(frames, exceptionDetails.stackTrace);
    }

    const container = document.createElement('span');
    container.className = 'formatted-stack';
    for (const [index, {line, link, isCallFrame}] of frames.entries()) {
      // Every entry but the last gets its newline back, so the text of the container keeps the
      // line structure of the stack. One entry may itself hold several lines, since the parser
      // joins neighbouring frames that have no location.
      const lineEnd = index < frames.length - 1 ? '\n' : '';
      if (link) {
        this.#appendFrame(container, link, lineEnd);
        continue;
      }
      const place =
        exceptionDetails && line.startsWith('SyntaxError')
          ? this.#createScriptLocationLinkForSyntaxError(exceptionDetails)
          : null;
      if (place) {
        // The placeholder is filled with a NUL character, which marks where the link belongs in
        // the translated text. In English, the split gives " (at " and ")", and the link element
        // goes between them.
        const [before, after] = i18nString(UIStrings.syntaxErrorLocation, {PH1: '\0'}).split('\0');
        container.append(this.#linkify(line), before, place, after + lineEnd);
      } else if (isCallFrame) {
        container.createChild('span', 'formatted-builtin-stack-frame').append(this.#linkify(line + lineEnd));
      } else {
        container.append(this.#linkify(line + lineEnd));
      }
    }
    reportUnresolvedLinks(container);
    // Only live links can turn out to be ignore-listed.
    if (container.querySelector('.formatted-stack-frame > .rorezuvu-link:not([data-fallback-anchor])')) {
      container.append(this.#createIgnoredFramesToggle(container));
    }
    return container;
  }

  /**
   * The toggle for ignore-listed frames. The style sheet shows it only if the stack also has other frames. Its label is
   * never copied.
   */
  #createIgnoredFramesToggle(stack: HTMLElement): HTMLElement {
    const toggle = document.createElement('button');
    toggle.className = 'ignored-frames-toggle text-button link-style';
    // The class on the stack is the sole record of the state; the click handler reads it and
    // passes the opposite. The label sits in a data attribute, so the button has no text node that
    // a copy could pick up.
    const show = (isShown: boolean): void => {
      stack.classList.toggle('show-hidden-rows', isShown);
      toggle.dataset['label'] = i18nString(isShown ? UIStrings.showLess : UIStrings.showIgnorelistedFrames);
      ARIAUtils.setExpanded(toggle, isShown);
    };
    toggle.addEventListener('click', event => {
      event.consume(true);
      show(!stack.classList.contains('show-hidden-rows'));
    });
    show(false);
    return this.#row.parts.addLink(toggle);
  }

  #appendFrame(container: HTMLElement, link: ParsedErrorFrameLink, lineEnd: string): void {
    const {prefix, enclosedInBraces} = link;
    const suffix = link.suffix + lineEnd;
    const {element, anchor} = this.#createFrame(prefix, link, suffix);
    container.append(element);
    if (enclosedInBraces) {
      // Cuts the function name off the prefix but keeps what stands before it. For "    at format
      // (", the length is 15, so the search runs backwards from index 12, the last letter of the
      // name, and finds the space at 6. That leaves "    at", to which the names of the inlined
      // functions are added.
      const beforeName = prefix.slice(0, prefix.lastIndexOf(' ', prefix.length - 3));
      void this.#expandInlineStackFrames(beforeName, suffix, link, element).then(isExpanded => {
        // The original frame stays visible until its replacements are in the document, and for
        // good if there are none. Its anchor was registered with the row and has to be taken out
        // along with the element.
        if (isExpanded) {
          element.remove();
          this.#row.parts.removeLink(anchor);
        }
      });
    }
  }

  /**
   * Positions are zero-based, as the parser delivers them. The anchor is returned separately so
   * that the caller can unregister it when the frame is replaced.
   */
  #createFrame(
    prefix: string,
    {scriptId, url, lineNumber, columnNumber}: Partial<ParsedErrorFrameLink> & {url: string},
    suffix: string,
    inlineFrameIndex = 0,
  ): {element: HTMLElement; anchor: HTMLElement} {
    const element = document.createElement('span');
    element.className = 'formatted-stack-frame';
    const anchor =
      this.#linkifyOriginalLocation(url, lineNumber, columnNumber) ??
      this.#row.linkifier.linkifyScriptLocation(this.#row.message.idScope, scriptId ?? null, url, lineNumber, {
        columnNumber,
        inlineFrameIndex,
        showColumnNumber: true,
      });
    element.append(this.#linkify(prefix), this.#row.parts.addLink(anchor), this.#linkify(suffix));
    return {element, anchor};
  }

  /**
   * Some tools compile a file when Node loads it, and have errors name the lines of the file. The script has the same URL.
   * TypeScript with a source map is always compiled. Other scripts are if they don't have the line. Returns null for a
   * place in the script.
   */
  #linkifyOriginalLocation(url: string, lineNumber = 0, columnNumber = 0): HTMLElement | null {
    const target = this.#row.message.target();
    const debuggerModel = target?.type() === Type.NODE ? target.model(DebuggerModel) : null;
    if (
      !debuggerModel?.scriptsForSourceURL(url).some(({sourceMapURL}) => sourceMapURL) ||
      (!COMPILED_FILE.test(url) && debuggerModel.createRawLocationByURL(url, lineNumber, columnNumber))
    ) {
      return null;
    }
    const link = Linkifier.linkifyURL(url, {lineNumber, columnNumber, showColumnNumber: true, omitPath: true});
    // The link is returned before the source file is known, and is bound to the place in that file
    // once the lookup finishes.
    void DebuggerWorkspaceBinding.instance()
      .uiSourceCodeForSourceMapSourceURLPromise(debuggerModel, url, false)
      .then(file => Linkifier.bindUILocation(link, file.uiLocation(lineNumber, columnNumber)));
    return link;
  }

  /** Inserts the functions that a compiler has merged into this frame. Returns whether there were any. */
  async #expandInlineStackFrames(
    beforeName: string,
    suffix: string,
    {url, lineNumber, columnNumber}: ParsedErrorFrameLink,
    frame: HTMLElement,
  ): Promise<boolean> {
    const debuggerModel = this.#row.message.target()?.model(DebuggerModel);
    if (!debuggerModel) {
      return false;
    }
    const {frames} = await getInlineFrames(debuggerModel, url, lineNumber, columnNumber);
    for (const [index, {name}] of frames.entries()) {
      const place = {url, lineNumber, columnNumber};
      // Each new frame goes directly before the old one, so they end up in index order. The old
      // frame must still have a parent here, because before() does nothing on a detached node; the
      // caller removes it only after this method has finished.
      frame.before(this.#createFrame(`${beforeName} ${name} (`, place, suffix, index).element);
    }
    return frames.length > 0;
  }

  /** A syntax error has no frame of its own: the code with the error never ran. */
  #createScriptLocationLinkForSyntaxError({
    scriptId,
    lineNumber,
    columnNumber,
    url,
  }: Protocol.Runtime.ExceptionDetails): HTMLElement | null {
    const {idScope} = this.#row.message;
    const debuggerModel = idScope?.isCurrent() ? idScope.target.model(DebuggerModel) : null;
    // If the details carry no URL, the script's own one is used, which can be looked up only while
    // the scope is current. The result is null if either the script id or the URL is still
    // missing, and the line is then shown without a location.
    const sourceURL = url || (scriptId && debuggerModel?.scriptForId(scriptId)?.sourceURL);
    if (!scriptId || !sourceURL) {
      return null;
    }
    const options = {columnNumber, inlineFrameIndex: 0, showColumnNumber: true};
    const link = this.#row.linkifier.linkifyScriptLocation(idScope, scriptId, sourceURL, lineNumber, options);
    return this.#row.parts.addLink(link);
  }

  #linkify(text: string): DocumentFragment | string {
    return linkifyStringAsFragment(text, this.#row);
  }
}

/** Also ends the previous line. This is invisible, but copied and saved text needs it. */
function appendCause(nodes: Array<Node | string>, cause: string | Node): void {
  // An error with two causes gives a span, a newline and two div elements, where the first div
  // ends with the second newline. Between two blocks, a separate newline could show up as an empty
  // line where white space is preserved.
  const before = nodes.at(-1);
  if (before instanceof HTMLDivElement) {
    before.append('\n');
  } else {
    nodes.push('\n');
  }
  const element = document.createElement('div');
  element.append(i18nString(UIStrings.causedBy), cause);
  nodes.push(element);
}

/** Detects errors that are their own cause. An object may have several ids, so the runtime must compare them. */
async function isOneOf(object: RemoteObject, others: readonly RemoteObject[]): Promise<boolean> {
  // This function is run in the inspected runtime with the cause as its receiver and the earlier
  // errors as arguments, so it can't use variables from the surrounding code.
  function includesThis(this: unknown, ...objects: unknown[]): boolean {
    return objects.includes(this);
  }
  // If the runtime gives no answer, equal descriptions count as the same error. This ends the
  // chain rather than risking an endless one.
  const answer = await object.callFunctionJSON(includesThis, others.map(RemoteObject.toCallArgument));
  return answer ?? others.some(({description}) => description === object.description);
}

function reportUnresolvedLinks(container: HTMLElement): void {
  if (!rnPerfMetrics.isEnabled()) {
    return;
  }
  const links = container.querySelectorAll<HTMLElement>('[data-fallback-anchor="1"]');
  if (links.length) {
    // The title of such a link holds the URL with its line and column. These are split off first,
    // so that several frames of one script are reported as a single URL. A stack without fallback
    // links counts as a success.
    const urls = [...links].map(({title}) => ParsedURL.splitLineAndColumn(title).url);
    rnPerfMetrics.stackTraceFrameUrlResolutionFailed([...new Set(urls)]);
  } else {
    rnPerfMetrics.stackTraceFrameUrlResolutionSucceeded();
  }
}
