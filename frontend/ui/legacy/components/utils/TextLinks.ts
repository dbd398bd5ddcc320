/*
 * Builds plain text elements that say what links to script places would say, without keeping them
 * up to date. Script locations and console call frames share one private lookup, which tries the
 * name of a lost script, then the name known for the raw location, then a text made from the URL.
 * Stack traces take a similar path of their own, because their name may come from a deeper frame.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {MaxLengthForDisplayedURLs} from '#ui/legacy/dom/Labels.ts';
import {TextElement} from '#ui/legacy/dom/TextElement.ts';
import {type Linkifier, type LinkifyOptions, textOfURL} from './Linkifier.ts';
import {trimmedText} from './linkText.ts';
import {
  findRawLocation,
  findRawLocations,
  hasFiles,
  type IdOwner,
  knownNameOf,
  nameOfLostScript,
} from './scriptPlaces.ts';

/** Makes the links to places in scripts. */
export type ScriptLinks = Pick<
  Linkifier,
  'linkifyScriptLocation' | 'maybeLinkifyConsoleCallFrame' | 'linkifyStackTraceTopFrame'
>;

/** Takes the place of a linkifier where only the texts of its links are wanted. They say the same as new live links. */
export class TextLinks implements ScriptLinks {
  readonly #maxLength: number;

  constructor(maxLength: number) {
    this.#maxLength = maxLength;
  }

  linkifyScriptLocation(
    owner: IdOwner,
    scriptId: string | null,
    url: string,
    lineNumber?: number,
    options: LinkifyOptions = {},
  ): HTMLElement {
    return (
      this.#linkify(owner, scriptId, url, lineNumber, options) ??
      TextElement.of(trimmedText(textOfURL(url), MaxLengthForDisplayedURLs))
    );
  }

  maybeLinkifyConsoleCallFrame(
    owner: IdOwner,
    {scriptId, url, lineNumber, columnNumber}: Protocol.Runtime.CallFrame,
    options: LinkifyOptions = {},
  ): HTMLElement | null {
    // The frame's column stands after the spread, so it wins over a column in the options.
    return this.#linkify(owner, String(scriptId), url, lineNumber, {...options, columnNumber});
  }

  #linkify(
    owner: IdOwner,
    scriptId: string | null,
    url: string,
    lineNumber: number | undefined,
    {columnNumber, showColumnNumber, inlineFrameIndex}: LinkifyOptions,
  ): HTMLElement | null {
    // A missing line counts as 0 for the lookup, while `textOfURL` below still receives undefined.
    const place = {scriptId, url, lineNumber: lineNumber ?? 0, columnNumber};
    const lostName = nameOfLostScript(owner, place);
    if (lostName) {
      return TextElement.of(trimmedText(lostName, MaxLengthForDisplayedURLs));
    }
    const location = findRawLocation(owner, place, inlineFrameIndex);
    const name = location && knownNameOf([location], showColumnNumber);
    const text =
      name ?? (url && textOfURL(url, {omitPath: hasFiles(owner), lineNumber, columnNumber, showColumnNumber}));
    // A found location yields an element even if its text is empty; with neither, null lets
    // `linkifyScriptLocation` show the bare URL instead.
    return text || location ? TextElement.of(trimmedText(text, this.#maxLength)) : null;
  }

  linkifyStackTraceTopFrame(owner: IdOwner, stackTrace: Protocol.Runtime.StackTrace): HTMLElement {
    // The trace needs at least one call frame, since the next line reads the top one unchecked.
    const [topFrame] = stackTrace.callFrames;
    const {url, lineNumber, columnNumber} = topFrame;
    const text =
      knownNameOf(findRawLocations(owner, stackTrace)) ??
      textOfURL(url, {
        text: nameOfLostScript(owner, topFrame),
        omitPath: hasFiles(owner),
        lineNumber,
        columnNumber,
      });
    return TextElement.of(trimmedText(text, this.#maxLength));
  }
}
