/*
 * Brings any outcome of loading into one shape: text, a disassembly where there is one, and an
 * error. A rejected load also ends up in `error`, so callers need no catch of their own.
 */
import {disassembleWasm} from '#core/sdk/debugger/disassembleWasm.ts';
import {ContentData, type ContentDataOrError} from '#models/text_utils/ContentData.ts';
import {WasmDisassembly} from '#models/text_utils/WasmDisassembly.ts';
import {textOf} from './longText.ts';

export interface ReadContent {
  /** Null for binary content. */
  text: string | null;
  disassembly?: WasmDisassembly;
  /** Why there is no text. */
  error?: string;
}

/** The text of any content. For a WebAssembly module this is its disassembly. */
export async function readContent(
  contentPromise: Promise<ContentDataOrError>,
  binaryMessage: string,
): Promise<ReadContent> {
  try {
    const content = await contentPromise;
    if (ContentData.isError(content)) {
      // The message serves as the text too, so here both fields are set.
      return {text: content.error, error: content.error};
    }
    if (content instanceof WasmDisassembly) {
      return {text: content.text, disassembly: content};
    }
    if (content.isTextContent) {
      return {text: await textOf(content)};
    }
    if (content.mimeType === 'application/wasm') {
      // A failed disassembly is only logged. The module is then treated like other binary content.
      const disassembly = await disassembleWasm(content.base64).catch(error => console.error(error));
      if (disassembly) {
        return {text: disassembly.text, disassembly};
      }
    }
    return {text: null, error: binaryMessage};
  } catch (error) {
    return {text: null, error: error instanceof Error ? error.message : String(error)};
  }
}
