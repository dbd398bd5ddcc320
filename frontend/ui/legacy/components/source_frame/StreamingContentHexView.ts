/*
 * Shows bytes in a linear memory inspector, handing it a window instead of the whole content. A
 * memory is set, a window is cut around the last known address, and the inspector asks for another
 * window by event when it needs one. The streaming subclass swaps in a new memory whenever chunks
 * arrive while it is visible. Since the address is kept apart from the memory, such a swap doesn't
 * move the view.
 */
import {decode} from '#core/common/resources/Base64.ts';
import {base64ToSize} from '#core/platform/StringUtilities.ts';
import type {StreamingContentData} from '#models/text_utils/StreamingContentData.ts';
import {
  type AddressChangedEvent,
  LinearMemoryInspector,
  type MemoryRequestEvent,
} from '#ui/components/linear_memory_inspector/LinearMemoryInspector.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {followChunks} from './followChunks.ts';

const BYTES_BEFORE_ADDRESS = 500;
const WINDOW_SIZE = 4000;

/** The part of `Uint8Array` that the viewer needs. */
interface Memory {
  readonly length: number;
  subarray(start: number, end: number): Uint8Array;
}

/** Decodes only the requested bytes. */
class Base64Memory implements Memory {
  readonly length: number;
  readonly #base64: string;

  constructor(base64: string) {
    this.length = base64ToSize(base64);
    this.#base64 = base64;
  }

  subarray(start: number, end: number): Uint8Array {
    // Four characters are three bytes.
    const group = Math.floor(start / 3);
    // Cuts at whole groups, since a group can't be decoded in part. For bytes 500 to 4500, group
    // is 166, so characters 664 to 6000 are decoded. They begin at byte 498, and the last step
    // drops the 2 bytes before 500. An end past the content is clamped by both cuts.
    const text = this.#base64.slice(4 * group, 4 * Math.ceil(end / 3));
    return new Uint8Array(decode(text)).subarray(start - 3 * group, end - 3 * group);
  }
}

/** Shows bytes. The inspector element gets only a window of them at a time. */
export class MemoryHexView extends VBox {
  #memory: Memory = new Uint8Array([0]);
  #address = 0;
  readonly #inspector = new LinearMemoryInspector();

  constructor() {
    super(false);
    this.#inspector.addEventListener('memoryrequest', event => this.#onMemoryRequest(event as MemoryRequestEvent));
    this.#inspector.addEventListener('addresschanged', event => {
      this.#address = (event as AddressChangedEvent).data;
    });
    this.contentElement.append(this.#inspector);
  }

  override wasShown(): void {
    super.wasShown();
    this.refreshData();
  }

  setMemory(memory: Memory): void {
    this.#memory = memory;
    this.refreshData();
  }

  refreshData(): void {
    // Address 1200 gives the window 700 to 4700, and address 200 one that starts at 0.
    const start = Math.max(0, this.#address - BYTES_BEFORE_ADDRESS);
    this.#show(start, start + WINDOW_SIZE, this.#address);
  }

  #show(start: number, end: number, address: number): void {
    this.#inspector.data = {
      memory: this.#memory.subarray(start, end),
      address,
      memoryOffset: start,
      outerMemoryLength: this.#memory.length,
      hideValueInspector: true,
    };
  }

  #onMemoryRequest({data: {start, end, address}}: MemoryRequestEvent): void {
    if (address < start || address >= end) {
      throw new Error('Requested address is out of bounds.');
    }
    if (start < 0 || start > end || start >= this.#memory.length) {
      throw new Error('Requested range is out of bounds.');
    }
    // Widens small requests to a full window, while larger ones are kept as they are.
    this.#show(start, Math.max(end, start + WINDOW_SIZE), address);
  }
}

/** Shows the bytes of a body. The scroll position stays while the body grows. */
export class StreamingContentHexView extends MemoryHexView {
  readonly #streamingContent: StreamingContentData;
  #stopFollowing?: () => void;

  constructor(streamingContent: StreamingContentData) {
    super();
    this.#streamingContent = streamingContent;
  }

  override wasShown(): void {
    // Chunks that arrived while the view was hidden weren't followed, so the content is read again
    // before it is shown.
    this.#updateMemory();
    super.wasShown();
    this.#stopFollowing = followChunks(this.#streamingContent, () => this.#updateMemory());
  }

  override willHide(): void {
    super.willHide();
    this.#stopFollowing?.();
  }

  #updateMemory(): void {
    this.setMemory(new Base64Memory(this.#streamingContent.content().base64));
  }
}
