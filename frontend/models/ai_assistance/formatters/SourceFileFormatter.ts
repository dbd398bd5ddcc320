/*
 * Turns a file of the workspace into text: its name, URL, source map, the initiator chain of the
 * request that loaded it, and its content in a code fence. formatFile collects these parts and
 * drops the empty ones. The chain comes from NetworkRequestFormatter, so URLs of other origins are
 * replaced here as well.
 */
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {resourceForURL} from '#models/bindings/ResourceUtils.ts';
import {SASSSourceMapping} from '#models/bindings/SASSSourceMapping.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {NetworkRequestFormatter} from './NetworkRequestFormatter.ts';

const MAX_CONTENT_LENGTH = 10_000;

/** Describes a file, whose content must have been loaded, to the AI service. */
export class SourceFileFormatter {
  readonly #file: UISourceCode;

  constructor(file: UISourceCode) {
    this.#file = file;
  }

  /** The file's source map. For an original source, also the compiled files. */
  static formatSourceMapDetails(file: UISourceCode, debuggerWorkspaceBinding: DebuggerWorkspaceBinding): string {
    const isFromSourceMap = file.contentType().isFromSourceMap();
    const scripts =
      isFromSourceMap || file.contentType().isScript() ? debuggerWorkspaceBinding.scriptsForUISourceCode(file) : [];
    // Scripts without a source map URL add no entry.
    const sourceMapURLs = scripts.flatMap(({sourceMapURL}) => sourceMapURL || []);
    if (!sourceMapURLs.length) {
      return '';
    }
    // Leave out inline maps, which can be longer than the file.
    const text = `Source map: ${sourceMapURLs.map(url => (url.startsWith('data:') ? '<inline>' : url))}`;
    const mappedFrom = isFromSourceMap
      ? [
          ...scripts.flatMap(script => debuggerWorkspaceBinding.uiSourceCodeForScript(script)?.url() ?? []),
          ...SASSSourceMapping.uiSourceOrigin(file),
        ]
      : [];
    return mappedFrom.length ? `${text}\nSource mapped from: ${mappedFrom}` : text;
  }

  formatFile(): string {
    const file = this.#file;
    // A file without a resource or a request gets no chain, and its entry is filtered out below.
    const request = resourceForURL(file.url())?.request;
    return [
      `File name: ${file.displayName()}`,
      `URL: ${file.url()}`,
      SourceFileFormatter.formatSourceMapDetails(file, DebuggerWorkspaceBinding.instance()),
      request ? `Request initiator chain:\n${new NetworkRequestFormatter(request).formatRequestInitiatorChain()}` : '',
      `File content:\n${this.#formatContent()}`,
    ]
      .filter(entry => entry.trim())
      .join('\n');
  }

  #formatContent(): string {
    // Takes the working copy, so edits that haven't been saved are included.
    const content = this.#file.workingCopyContentData();
    const text = content.isTextContent ? content.text : '<binary data>';
    // A text of exactly 10,000 characters stays whole; one of 10,001 loses its last character and
    // gets three dots.
    const shown = text.length > MAX_CONTENT_LENGTH ? `${text.slice(0, MAX_CONTENT_LENGTH)}...` : text;
    return `\`\`\`\n${shown}\n\`\`\``;
  }
}
