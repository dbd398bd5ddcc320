/*
 * Connects one remote buffer to the element that draws it. The element's memory requests, a
 * refresh and the showing of the tab all lead to `#show`, which brings the buffer up to date,
 * reads a window of bytes and hands it over together with address, settings and highlight.
 * `#address` is the position kept between reads. `#reads` numbers them, so that a slow older read
 * can't replace the result of a newer one.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {HighlightInfo} from '#ui/components/linear_memory_inspector/addresses.ts';
import {
  type AddressChangedEvent,
  LinearMemoryInspector,
  type MemoryRequestEvent,
  type SettingsChangedEvent,
} from '#ui/components/linear_memory_inspector/LinearMemoryInspector.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {loadSettings, saveSettings} from './interpreterSettings.ts';
import type {RemoteArrayBufferWrapper} from './RemoteArrayBufferWrapper.ts';

const UIStrings = {
  bufferIsGone: 'The buffer has no bytes any more',
  whyBufferIsGone: 'The program has emptied it or has transferred its bytes to another buffer.',
} as const;
const str_ = i18n.registerUIStrings('panels/linear_memory_inspector/LinearMemoryInspectorView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The tab of one buffer: feeds the inspector element with the bytes that it asks for. */
export class LinearMemoryInspectorView extends VBox {
  /** The object of a language plugin whose bytes are marked. Shown with the next data. */
  highlightInfo?: HighlightInfo;
  readonly #memory: RemoteArrayBufferWrapper;
  readonly #setTitle: (title: string) => void;
  readonly #inspector = new LinearMemoryInspector();
  readonly #placeholder = new EmptyWidget(i18nString(UIStrings.bufferIsGone), i18nString(UIStrings.whyBufferIsGone));
  #address = 0;
  #firstTimeOpen = true;
  #reads = 0;

  constructor(memory: RemoteArrayBufferWrapper, address = 0, setTitle: (title: string) => void = () => {}) {
    super();
    this.#memory = memory;
    this.#setTitle = setTitle;
    // Needs `#memory` to be set. An empty buffer is refused even with the default address, since 0
    // is not below a length of 0.
    this.updateAddress(address);
    this.#inspector.addEventListener('memoryrequest', event => {
      const {start, end, address} = (event as MemoryRequestEvent).data;
      this.updateAddress(address);
      void this.#show({start, end});
    });
    // No read is started here; the position is kept for the next one.
    this.#inspector.addEventListener('addresschanged', event => {
      this.#address = (event as AddressChangedEvent).data;
    });
    this.#inspector.addEventListener('settingschanged', event => {
      event.stopPropagation();
      saveSettings((event as SettingsChangedEvent).data);
    });
    this.#inspector.addEventListener('deletememoryhighlight', () => {
      this.highlightInfo = undefined;
      // Changing the field alone draws nothing; the element learns of it with the next data.
      this.refreshData();
    });
    this.contentElement.append(this.#inspector);
  }

  override wasShown(): void {
    super.wasShown();
    this.refreshData();
  }

  updateAddress(address: number): void {
    if (address < 0 || address >= this.#memory.length()) {
      throw new Error('Requested address is out of bounds.');
    }
    this.#address = address;
  }

  refreshData(): void {
    void this.#show();
  }

  /** By default, the bytes around the address. Of reads that overlap, only the latest is shown. */
  async #show(range?: {start: number; end: number}): Promise<void> {
    const read = ++this.#reads;
    await this.#memory.update();
    const length = this.#memory.length();
    // A newer call began during the wait and will set title and data itself.
    if (read !== this.#reads) {
      return;
    }
    this.#setTitle(this.#memory.title());
    this.#showBytes(length > 0);
    if (!length) {
      return;
    }
    // The buffer may have shrunk: with 100 bytes left, address 500 becomes 99.
    this.#address = Math.min(this.#address, length - 1);
    // A range that begins after the address can't contain it. The test also keeps `getMemoryRange`
    // from throwing for a start beyond the end: with 100 bytes left and the address cut to 99, a
    // request from 400 falls back to the window around 99, which begins at 0.
    const {memory, offset} =
      range && range.start <= this.#address
        ? {memory: await this.#memory.getMemoryRange(range.start, range.end), offset: range.start}
        : await this.#memory.getMemoryForAddress(this.#address);
    // No bytes means that the read failed, so the element keeps what it shows.
    if (read !== this.#reads || !memory.length) {
      return;
    }
    // The user has meanwhile selected an address of the old window, which the new one doesn't contain.
    if (this.#address < offset || this.#address >= offset + memory.length) {
      this.refreshData();
      return;
    }
    // Saved settings are passed on once, with the first data that gets this far; reads given up
    // earlier don't use up the flag.
    const settings = this.#firstTimeOpen ? loadSettings() : undefined;
    this.#firstTimeOpen = false;
    // Asked again, because `getRange` updates the buffer when it finds it replaced.
    const outerMemoryLength = this.#memory.length();
    const {startAddress = -1, size = 0} = this.highlightInfo ?? {};
    this.#inspector.data = {
      memory,
      address: this.#address,
      memoryOffset: offset,
      outerMemoryLength,
      valueTypes: settings?.valueTypes,
      valueTypeModes: settings?.modes,
      endianness: settings?.endianness,
      // Skip a highlight outside of the memory, which the element would refuse.
      highlightInfo: size > 0 && startAddress >= 0 && startAddress < outerMemoryLength ? this.highlightInfo : undefined,
    };
  }

  /**
   * The element is also unconnected while the whole view is outside the document. Appending it
   * again is harmless then, and a placeholder that is skipped for this reason follows with the
   * refresh in `wasShown`.
   */
  #showBytes(hasBytes: boolean): void {
    if (hasBytes && !this.#inspector.isConnected) {
      this.#placeholder.detach();
      this.contentElement.append(this.#inspector);
    } else if (!hasBytes && this.#inspector.isConnected) {
      this.#inspector.remove();
      this.#placeholder.show(this.contentElement);
    }
  }
}
