/*
 * Runs the byte viewer and the whole memory inspector in a box of known size and reads what they
 * draw from their nested shadow roots. The inspector asks for bytes it lacks by an event, and
 * `inspect` plays the host that answers by assigning new `data`. Requests and addresses are
 * collected in arrays that the tests read or empty. The length of a page depends on the layout, so
 * tests that need it measure it.
 */
import {beforeEach, describe, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {setUpPage} from '#testing/page.ts';
import {
  AddressChangedEvent,
  LinearMemoryInspector,
  type LinearMemoryInspectorData,
  MemoryRequestEvent,
  SettingsChangedEvent,
} from './LinearMemoryInspector.ts';
import {LinearMemoryViewer, type ResizeEvent} from './LinearMemoryViewer.ts';

beforeEach(() => {
  setUpPage();
  document.querySelector('.stage')?.remove();
});

/**
 * Puts the element in a box of fixed size, because the number of bytes on a page follows from the
 * space there is. The class name lets the setup of the next test remove the box.
 */
function place<T extends HTMLElement>(element: T, size = 'width: 800px; height: 240px'): T {
  const stage = document.createElement('div');
  stage.className = 'stage';
  stage.style.cssText = `${size}; display: flex`;
  stage.append(element);
  document.body.append(stage);
  return element;
}

/**
 * Each byte holds its own address modulo 256, so a drawn byte tells where it comes from: at 1500
 * it is 220, drawn as DC.
 */
const memory = Uint8Array.from({length: 2000}, (_, address) => address);

const shadow = (host: Element, selector: string) => host.shadowRoot!.querySelector<HTMLElement>(selector)!;
const all = (host: Element, selector: string) => [...host.shadowRoot!.querySelectorAll<HTMLElement>(selector)];

describe('the page of bytes', () => {
  async function showBytes(width: number, bytes = memory): Promise<{viewer: LinearMemoryViewer; pages: number[]}> {
    const viewer = place(new LinearMemoryViewer(), `width: ${width}px; height: 205px`);
    const pages: number[] = [];
    viewer.addEventListener('resize', event => pages.push((event as unknown as ResizeEvent).data));
    viewer.data = {memory: bytes, address: 0, memoryOffset: 0, focus: false};
    await expect.poll(() => pages.length).toBeGreaterThan(0);
    return {viewer, pages};
  }

  it('fills its element with whole groups of four', async () => {
    const {viewer, pages} = await showBytes(800);
    const rows = all(viewer, '.row');
    const bytesInRow = rows[0].querySelectorAll('.byte-cell').length;
    expect([rows.length, bytesInRow % 4, pages.at(-1)]).toEqual([10, 0, 10 * bytesInRow]);
    expect(bytesInRow).toBeGreaterThan(4);
    expect(rows[0].getBoundingClientRect().width).toBeLessThanOrEqual(800);
    const last = rows[0].querySelector('.cells:last-child')!.getBoundingClientRect();
    expect(last.right).toBeLessThanOrEqual(viewer.getBoundingClientRect().right);

    // At 100 px the page comes down to a single group of four bytes.
    expect((await showBytes(100)).pages.at(-1)).toBe(4);
  });

  it('has a character for most bytes, and nothing behind the end', async () => {
    // 0x20, 0x41 and 0x7F appear as themselves, 0x13 and 0x80 as a dot. Five bytes leave the sixth
    // cell empty, and a click on it selects nothing.
    const {viewer} = await showBytes(800, Uint8Array.of(0x13, 0x20, 0x41, 0x7f, 0x80));
    expect(
      all(viewer, '.text-cell')
        .slice(0, 6)
        .map(cell => cell.textContent),
    ).toEqual(['.', ' ', 'A', '\x7f', '.', '']);
    const selected = vi.fn();
    viewer.addEventListener('byteselected', selected);
    all(viewer, '.byte-cell')[5].click();
    expect(selected).not.toHaveBeenCalled();
    all(viewer, '.text-cell')[4].click();
    expect(selected.mock.lastCall![0].data).toBe(4);
  });

  it('refuses an address that lies elsewhere', () => {
    const viewer = new LinearMemoryViewer();
    const select = (address: number) => {
      // Sixteen bytes from 100 on cover 100 to 115. The address right behind them, 116, is still
      // accepted; 117 and 99 throw.
      viewer.data = {memory: memory.subarray(0, 16), address, memoryOffset: 100, focus: false};
    };
    select(116);
    expect(() => select(117)).toThrow('Address is out of bounds.');
    expect(() => select(99)).toThrow('Address is out of bounds.');
  });
});

describe('the inspector', () => {
  /** Its host has 2000 bytes and answers every request. */
  async function inspect(data: Partial<LinearMemoryInspectorData> = {}) {
    const inspector = place(new LinearMemoryInspector());
    const requests: Array<MemoryRequestEvent['data']> = [];
    const addresses: number[] = [];
    const host = {memory, address: 0, memoryOffset: 0, outerMemoryLength: memory.length, ...data};
    inspector.addEventListener(MemoryRequestEvent.eventName, event => {
      const {start, end, address} = (event as MemoryRequestEvent).data;
      requests.push({start, end, address});
      // Answers inside the dispatch, so the new bytes are there when the sending call returns.
      // `slice` stops at the end of the 2000 bytes if the page reaches beyond.
      inspector.data = {...host, memory: memory.slice(start, end), memoryOffset: start, address};
    });
    inspector.addEventListener(AddressChangedEvent.eventName, event =>
      addresses.push((event as AddressChangedEvent).data),
    );
    inspector.data = host;
    const viewer = shadow(inspector, 'rorezuvu-linear-memory-inspector-viewer');
    const navigator = shadow(inspector, 'rorezuvu-linear-memory-inspector-navigator');
    const input = shadow(navigator, 'input') as HTMLInputElement;
    const buttons = all(navigator, 'button') as HTMLButtonElement[];
    await expect.poll(() => all(viewer, '.row').length).toBeGreaterThan(1);
    const firstAddress = () => Number.parseInt(shadow(viewer, '.address').textContent!, 16);
    const type = async (text: string) => {
      await userEvent.click(input);
      await userEvent.fill(input, text);
    };
    return {inspector, requests, addresses, viewer, input, buttons, firstAddress, type};
  }

  it('asks for the page that the window does not hold', async () => {
    const {requests, firstAddress, type} = await inspect({memory: memory.subarray(0, 1000)});
    // Emptied in place, since the listener keeps pushing to this same array.
    requests.length = 0;
    await type('1500');
    expect(requests).toHaveLength(1);
    const [{start, end, address}] = requests;
    expect([address, start <= 1500 && 1500 < end, start % (end - start), firstAddress()]).toEqual([
      1500,
      true,
      0,
      start,
    ]);
  });

  it('keeps the old bytes while others are on their way, whatever is typed meanwhile', async () => {
    const {inspector, viewer, input, firstAddress, type} = await inspect({memory: memory.subarray(0, 1000)});
    let answer = () => {};
    const answerLater = (event: Event) => {
      event.stopImmediatePropagation();
      const {start, end, address} = (event as MemoryRequestEvent).data;
      answer = () => {
        inspector.data = {memory: memory.slice(start, end), memoryOffset: start, address, outerMemoryLength: 2000};
      };
    };
    // Capturing on the parent comes before the listener on the inspector, so stopping the event
    // there keeps `inspect` from answering at once. The bytes arrive when the test calls `answer`.
    inspector.parentElement!.addEventListener(MemoryRequestEvent.eventName, answerLater, true);
    // An error thrown in an event listener does not reach the code that dispatched the event but
    // is reported to the window, so it has to be caught there.
    const uncaught = vi.fn((event: ErrorEvent) => event.preventDefault());
    window.addEventListener('error', uncaught);
    await type('1500');
    await type('15000');
    window.removeEventListener('error', uncaught);
    expect(uncaught).not.toHaveBeenCalled();
    // 15000 lies beyond the 2000 bytes, so the field is marked invalid while the bytes from 0
    // stay. The late answer for 1500 then selects its byte but leaves the typed text and its mark
    // alone.
    expect([firstAddress(), input.className.includes('invalid')]).toEqual([0, true]);
    answer();
    expect(shadow(viewer, '.byte-cell.selected').textContent).toBe((1500 % 256).toString(16).toUpperCase());
    expect([input.value, input.className.includes('invalid')]).toEqual(['15000', true]);
  });

  it('a window that begins behind the page is no page either', async () => {
    const {inspector, viewer, requests} = await inspect();
    const pageLength = all(viewer, '.byte-cell').length;
    requests.length = 0;
    // The window begins three bytes into the second page, so that whole page is requested although
    // the address itself is held. The byte is compared with the address in unpadded hex, which
    // fits as long as the address lies between 16 and 255.
    const address = pageLength + 3;
    inspector.data = {memory: memory.subarray(address), address, memoryOffset: address, outerMemoryLength: 2000};
    expect(requests).toEqual([{start: pageLength, end: 2 * pageLength, address}]);
    expect(shadow(viewer, '.byte-cell.selected').textContent).toBe(address.toString(16).toUpperCase());
  });

  it('follows an address while it is typed, and takes the focus to the bytes when it is committed', async () => {
    const {viewer, input, type, addresses} = await inspect();
    await type('0x40');
    expect(addresses.at(-1)).toBe(0x40);
    expect(input.matches(':focus')).toBe(true);

    await type('9999');
    await userEvent.keyboard('{Enter}');
    // The refused 9999 leaves 0x40 in force, and its four characters end up selected. The upper
    // limit in the message is 2000 in hex.
    expect([addresses.at(-1), input.className.includes('invalid'), input.title]).toEqual([
      0x40,
      true,
      'Address has to be a number between 0x00000000 and 0x000007D0',
    ]);
    expect([input.selectionStart, input.selectionEnd]).toEqual([0, 4]);

    await userEvent.fill(input, '16');
    await userEvent.keyboard('{Enter}');
    // A valid address is rewritten with eight hex digits: 16 becomes 0x00000010. With the focus on
    // the bytes, the arrow key then moves on to 17.
    expect([input.value, shadow(viewer, '.view').matches(':focus')]).toEqual(['0x00000010', true]);
    await userEvent.keyboard('{ArrowRight}');
    expect(addresses.at(-1)).toBe(17);
  });

  it('the same key leads to the same byte again after a click', async () => {
    const {viewer, addresses} = await inspect();
    await userEvent.click(all(viewer, '.byte-cell')[5]);
    await userEvent.keyboard('{ArrowRight}');
    await userEvent.click(all(viewer, '.byte-cell')[5]);
    await userEvent.keyboard('{ArrowRight}');
    // The leading 0 comes from the first data. 6 has to be reported a second time, although it was
    // the last address reached by key, because the click on 5 lies in between.
    expect(addresses).toEqual([0, 5, 6, 5, 6]);
  });

  it('leaves the focus where it is when new bytes arrive', async () => {
    const {inspector} = await inspect();
    const other = document.createElement('input');
    inspector.parentElement!.append(other);
    other.focus();
    inspector.data = {memory, address: 5, memoryOffset: 0, outerMemoryLength: 2000};
    expect(document.activeElement).toBe(other);
  });

  it('goes by pages up to both ends, and back where it was', async () => {
    const {buttons, addresses} = await inspect({address: 1990});
    const [back, forward, previousPage, nextPage] = buttons;
    // A page on from 1990 would pass the end, so the move stops at the last byte, 1999.
    nextPage.click();
    expect(addresses.at(-1)).toBe(1999);
    previousPage.click();
    const before = addresses.at(-1);
    back.click();
    expect(addresses.at(-1)).toBe(1999);
    // Two steps back undo the two page moves. 1990 is the oldest entry, so only the way forward
    // remains open.
    back.click();
    expect([addresses.at(-1), back.disabled, forward.disabled]).toEqual([1990, true, false]);
    forward.click();
    forward.click();
    expect([addresses.at(-1), forward.disabled]).toEqual([before, true]);
  });

  it('marks an object and names it', async () => {
    const highlightInfo = {startAddress: 4, size: 3, name: 'point', type: 'int[]'};
    const {inspector, viewer} = await inspect({highlightInfo, address: 5});
    const chips = shadow(inspector, 'rorezuvu-linear-memory-highlight-chip-list');
    // Three bytes from 4 on are 4, 5 and 6; they count as focused since the selected address 5 is
    // among them.
    expect(all(viewer, '.byte-cell.highlight-area.focused-area').map(cell => cell.textContent)).toEqual([
      '04',
      '05',
      '06',
    ]);
    expect([shadow(chips, '.highlight-chip').className, shadow(chips, '.source-code').textContent]).toEqual([
      'highlight-chip focused',
      'point: int[]',
    ]);
    const forget = vi.fn();
    inspector.addEventListener('deletememoryhighlight', forget);
    shadow(chips, '.delete-highlight-button').click();
    expect(forget.mock.lastCall![0].data).toBe(highlightInfo);
  });

  it('reads values; what is chosen goes out as settings', async () => {
    const {inspector, addresses} = await inspect({address: 4});
    const settings = vi.fn();
    inspector.addEventListener(SettingsChangedEvent.eventName, event => settings((event as SettingsChangedEvent).data));
    const interpreter = shadow(inspector, 'rorezuvu-linear-memory-inspector-interpreter');
    const display = () => shadow(interpreter, 'rorezuvu-linear-memory-inspector-interpreter-display');
    // Reaches the grid by way of a type's label, then takes the value cell with the same index as
    // that label. This works only while labels and values stand in the same order and number.
    const findValue = (type: string) =>
      all(display(), 'span')
        .find(({textContent}) => textContent === type)!
        .parentElement!.querySelectorAll<HTMLElement>('.value-type-value-cell')[
        all(display(), '.value-type-cell, .value-type-cell-no-mode').findIndex(({textContent}) => textContent === type)
      ];
    // The bytes 4 and 5 read 0x0504, which is 1284, with the low byte first, and 0x0405, which is
    // 1029, in Big Endian.
    expect(findValue('Integer 16-bit').textContent!.trim()).toBe('1284');

    const endianness = shadow(interpreter, 'select') as HTMLSelectElement;
    await userEvent.selectOptions(endianness, 'Big Endian');
    expect([settings.mock.lastCall![0].endianness, findValue('Integer 16-bit').textContent!.trim()]).toEqual([
      'Big Endian',
      '1029',
    ]);
    await userEvent.selectOptions(all(display(), 'select')[1], 'hex');
    expect(findValue('Integer 16-bit').textContent!.trim()).toBe('0x405');

    const jump = findValue('Pointer 32-bit').querySelector('button')!;
    // In Big Endian the bytes 4 to 7 give 0x04050607, far beyond the 2000 bytes, so there is
    // nowhere to jump. The next data starts with 0, 0, 0, 3, a pointer to 3 within six bytes; for
    // that the chosen endianness has to outlast the new data.
    expect(jump.disabled).toBe(true);
    inspector.data = {memory: new Uint8Array([0, 0, 0, 3, 0, 0]), address: 0, memoryOffset: 0, outerMemoryLength: 6};
    findValue('Pointer 32-bit').querySelector('button')!.click();
    expect(addresses.at(-1)).toBe(3);

    // Brings up the list of value types. Its first box belongs to Integer 8-bit, and unticking it
    // takes that type out of the settings sent.
    shadow(interpreter, 'rorezuvu-button').click();
    const list = shadow(interpreter, 'rorezuvu-linear-memory-inspector-interpreter-settings');
    all(list, 'input')[0].click();
    expect(settings.mock.lastCall![0].valueTypes.has('Integer 8-bit')).toBe(false);
  });
});
