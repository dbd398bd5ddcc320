/*
 * Turns a base64 encoded WebAssembly module into text lines with their byte offsets. The module is
 * read three times: for its export names, for its name section, and then in chunks for the
 * disassembly itself, which uses the names found before. Progress goes out between chunks. An
 * exception from any of these steps becomes the final error message, so the caller gets an answer
 * either way.
 */
import {
  type IExportMetadata,
  type IFunctionBodyOffset,
  NameSectionReader,
  WasmDisassembler,
} from 'wasmparser/dist/esm/WasmDis.js';
import {BinaryReader, bytesToString, type IExportEntry} from 'wasmparser/dist/esm/WasmParser.js';
import {decode} from '#core/common/resources/Base64.ts';
import {Multimap} from '#core/platform/MapUtilities.ts';

const CHUNK_SIZE = 128 * 1024;

export interface Disassembly {
  lines: string[];
  /** For each line, where its code starts in the module. */
  offsets: number[];
  functionBodyOffsets: IFunctionBodyOffset[];
}

export type WorkerMessage =
  | {event: 'progress'; params: {percentage: number}}
  | {method: 'disassemble'; result: Disassembly}
  | {method: 'disassemble'; error: unknown};

/** Reports its progress and then, last of all, the disassembly or what went wrong. */
export function dissambleWASM({content}: {content: string}, postMessage: (message: WorkerMessage) => void): void {
  try {
    const progress = (percentage: number) => postMessage({event: 'progress', params: {percentage}});
    const result = disassemble(new Uint8Array(decode(content)), progress);
    // The loop reports nothing for the chunk that completes the module, so a module that fits into
    // one chunk sends just this 100.
    progress(100);
    postMessage({method: 'disassemble', result});
  } catch (error) {
    postMessage({method: 'disassemble', error});
  }
}

/**
 * Takes the whole underlying buffer and ignores the view's own offset and length, so the array
 * must span its buffer, as the one made from the decoded content does.
 */
function readerOf({buffer}: Uint8Array<ArrayBuffer>): BinaryReader {
  const reader = new BinaryReader();
  reader.setData(buffer, 0, buffer.byteLength);
  return reader;
}

function disassemble(module: Uint8Array<ArrayBuffer>, progress: (percentage: number) => void): Disassembly {
  const disassembler = new WasmDisassembler();
  disassembler.addOffsets = true;
  disassembler.exportMetadata = readExports(readerOf(module));
  const names = new NameSectionReader();
  names.read(readerOf(module));
  // Without usable names the disassembler keeps its default way of naming items.
  if (names.hasValidNames()) {
    disassembler.nameResolver = names.getNameResolver();
  }

  const parts = [];
  const reader = new BinaryReader();
  // The reader gets its unconsumed bytes and one more chunk.
  let consumed = 0;
  for (let end = 0, isComplete = false; !isComplete; ) {
    // The last round already had every remaining byte and still wasn't complete. Without this
    // check the loop would go on forever with the same data.
    if (end === module.length) {
      throw new Error('The module ends too early.');
    }
    end = Math.min(end + CHUNK_SIZE, module.length);
    // The slice starts at the first unconsumed byte. If 131,000 of the first 131,072 bytes were
    // consumed, the second slice would run from 131,000 to 262,144. The last argument tells the
    // reader whether more data can follow.
    reader.setData(module.buffer.slice(consumed, end), 0, end - consumed, end === module.length);
    // The start of the slice within the module is passed along, so that line offsets count from
    // the start of the module.
    isComplete = disassembler.disassembleChunk(reader, consumed);
    parts.push(disassembler.getResult());
    // If nothing was consumed, the start stays while the end moves on, so the next slice is a
    // whole chunk longer and can hold an item too large for this one.
    if (!isComplete && reader.position > 0) {
      consumed += reader.position;
      progress(Math.floor((consumed / module.length) * 100));
    }
  }
  return {
    lines: parts.flatMap(({lines}) => lines),
    offsets: parts.flatMap(({offsets = []}) => offsets),
    functionBodyOffsets: parts.flatMap(({functionBodyOffsets = []}) => functionBodyOffsets),
  };
}

/** The package declares these as constant enums, which a module that is compiled by itself can't import. */
const ReaderState = {ERROR: -1, BEGIN_SECTION: 3, EXPORT_SECTION_ENTRY: 17};
const EXPORT_SECTION = 7;

/** With these, the disassembly shows exports where the exported items are defined. */
function readExports(reader: BinaryReader): IExportMetadata {
  // Keyed by kind and index, because each kind counts its items from 0: "0 0" is the first
  // function and "2 0" the first memory. One item can be exported under several names.
  const names = new Multimap<string, string>();
  while (reader.read()) {
    const state: number = reader.state;
    if (state === ReaderState.ERROR) {
      // The reader records a failure as a state; throwing it here carries it to the caller's error
      // message.
      throw reader.error;
    }
    // Other sections, the code among them, are skipped whole, as they hold no export names.
    if (state === ReaderState.BEGIN_SECTION && (reader.result as {id: number}).id !== EXPORT_SECTION) {
      reader.skipSection();
    } else if (state === ReaderState.EXPORT_SECTION_ENTRY) {
      const {kind, index, field} = reader.result as IExportEntry;
      names.set(`${kind} ${index}`, bytesToString(field));
    }
  }
  const ofKind = (kind: number) => (index: number) => [...names.get(`${kind} ${index}`)];
  return {
    getFunctionExportNames: ofKind(0),
    getTableExportNames: ofKind(1),
    getMemoryExportNames: ofKind(2),
    getGlobalExportNames: ofKind(3),
    getTagExportNames: ofKind(4),
  };
}
