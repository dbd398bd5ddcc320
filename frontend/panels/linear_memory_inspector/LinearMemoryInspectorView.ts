import type {HighlightInfo} from '#ui/components/linear_memory_inspector/addresses.ts';
import {
  type AddressChangedEvent,
  LinearMemoryInspector,
  type MemoryRequestEvent,
  type SettingsChangedEvent,
} from '#ui/components/linear_memory_inspector/LinearMemoryInspector.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {loadSettings, saveSettings} from './interpreterSettings.ts';
import type {RemoteArrayBufferWrapper} from './RemoteArrayBufferWrapper.ts';

/** The tab of one buffer: feeds the inspector element with the bytes that it asks for. */
export class LinearMemoryInspectorView extends VBox {
  /** The object of a language plugin whose bytes are marked. Shown with the next data. */
  highlightInfo?: HighlightInfo;
  readonly #memory: RemoteArrayBufferWrapper;
  readonly #inspector = new LinearMemoryInspector();
  #address = 0;
  #firstTimeOpen = true;
  #reads = 0;

  constructor(memory: RemoteArrayBufferWrapper, address = 0) {
    super();
    this.#memory = memory;
    this.updateAddress(address);
    this.#inspector.addEventListener('memoryrequest', event => {
      const {start, end, address} = (event as MemoryRequestEvent).data;
      this.updateAddress(address);
      void this.#show(memory.getMemoryRange(start, end).then(bytes => ({memory: bytes, offset: start})));
    });
    this.#inspector.addEventListener('addresschanged', event => {
      this.#address = (event as AddressChangedEvent).data;
    });
    this.#inspector.addEventListener('settingschanged', event => {
      event.stopPropagation();
      saveSettings((event as SettingsChangedEvent).data);
    });
    this.#inspector.addEventListener('deletememoryhighlight', () => {
      this.highlightInfo = undefined;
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
    void this.#show(this.#memory.getMemoryForAddress(this.#address));
  }

  /** Of reads that overlap, only the latest is shown. */
  async #show(reading: Promise<{memory: Uint8Array; offset: number}>): Promise<void> {
    const read = ++this.#reads;
    const {memory, offset} = await reading;
    if (read !== this.#reads || !memory.length) {
      return;
    }
    // The user has meanwhile selected an address of the old window, which the new one doesn't contain.
    if (this.#address < offset || this.#address >= offset + memory.length) {
      this.refreshData();
      return;
    }
    const settings = this.#firstTimeOpen ? loadSettings() : undefined;
    this.#firstTimeOpen = false;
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
}
