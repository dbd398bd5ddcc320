/*
 * Turns one WebSocket frame into a row of the message grid and into the content shown for it when
 * selected. describe() works out the column values and the text once, in the constructor, with
 * separate cases for errors, binary frames, text frames and other opcodes. binaryView() builds its
 * viewer on first use and keeps it with the node; a caller asks for it first and falls back on
 * dataText() when it gets null.
 */
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {base64ToSize} from '#core/platform/StringUtilities.ts';
import type {WebSocketFrame} from '#core/sdk/network/NetworkRequest.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {StreamingContentData} from '#models/text_utils/StreamingContentData.ts';
import {SortableDataGridNode} from '#ui/legacy/components/data_grid/SortableDataGridNode.ts';
import {BinaryResourceView} from './BinaryResourceView.ts';
import {createTimeElement} from './createTimeElement.ts';

const UIStrings = {
  continuationFrame: 'Continuation Frame',
  textMessage: 'Text Message',
  binaryMessage: 'Binary Message',
  connectionCloseMessage: 'Connection Close Message',
  pingMessage: 'Ping Message',
  pongMessage: 'Pong Message',
  /** @example {Text Message} PH1 @example {1} PH2 */
  sOpcodeSMask: '{PH1} (Opcode {PH2}, mask)',
  /** @example {Text Message} PH1 @example {1} PH2 */
  sOpcodeS: '{PH1} (Opcode {PH2})',
  na: 'N/A',
} as const;
const str_ = i18n.registerUIStrings('panels/network/ResourceWebSocketFrameNode', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const TEXT_FRAME = 1;
const BINARY_FRAME = 2;

const opCodeDescriptions: Readonly<Record<number, string>> = {
  0: UIStrings.continuationFrame,
  [TEXT_FRAME]: UIStrings.textMessage,
  [BINARY_FRAME]: UIStrings.binaryMessage,
  8: UIStrings.connectionCloseMessage,
  9: UIStrings.pingMessage,
  10: UIStrings.pongMessage,
};

/** What kind of frame it is. */
export function opCodeDescription(opCode: number, mask: boolean): string {
  // An opcode outside the table, such as 3, has no label and gives " (Opcode 3)", while 9 with a
  // mask gives "Ping Message (Opcode 9, mask)".
  const label = opCodeDescriptions[opCode];
  const format = mask ? UIStrings.sOpcodeSMask : UIStrings.sOpcodeS;
  return i18nString(format, {PH1: label ? i18nString(label) : '', PH2: opCode});
}

/** One frame of a WebSocket. */
export class ResourceWebSocketFrameNode extends SortableDataGridNode {
  readonly url: string;
  readonly frame: WebSocketFrame;
  readonly isTextFrame: boolean;
  readonly #dataText: string;
  #binaryView: BinaryResourceView | null = null;

  constructor(url: string, frame: WebSocketFrame) {
    // Runs before super(), where `this` can't be used yet, so describe() is a function outside the
    // class.
    const {data, length, dataText} = describe(frame);
    super({
      data,
      length,
      get time() {
        return createTimeElement(frame.time); // Created on demand, since few rows are ever visible.
      },
    });
    this.url = url;
    this.frame = frame;
    this.isTextFrame = frame.opCode === TEXT_FRAME;
    this.#dataText = dataText;
  }

  override createCells(element: Element): void {
    element.classList.add(`websocket-frame-view-row-${this.frame.type}`);
    super.createCells(element);
  }

  override nodeSelfHeight(): number {
    return 21;
  }

  /** The text that is shown when the frame is selected. */
  dataText(): string {
    return this.#dataText;
  }

  opCode(): number {
    return this.frame.opCode;
  }

  /** Returns null for text frames and for empty frames, such as most pings. */
  binaryView(): BinaryResourceView | null {
    const {type, text} = this.frame;
    // Text frames are ruled out by their opcode, since a message such as "abcd" would pass as
    // Base64.
    if (this.isTextFrame || type === 'error' || !isBase64(text)) {
      return null;
    }
    if (!this.#binaryView) {
      const content = StreamingContentData.from(new ContentData(text, true));
      this.#binaryView = new BinaryResourceView(content, '', resourceTypes.WebSocket);
    }
    return this.#binaryView;
  }
}

function describe({type, opCode, mask, text}: WebSocketFrame): {data: string; length: string; dataText: string} {
  // Checked before the opcode, so an error frame shows its message whatever opcode it has.
  if (type === 'error') {
    return {data: text, length: i18nString(UIStrings.na), dataText: text};
  }
  if (opCode === BINARY_FRAME) {
    // The payload is Base64 here, four characters for three bytes, so text.length would overstate
    // it.
    return {data: i18nString(UIStrings.binaryMessage), length: bytesToString(base64ToSize(text)), dataText: text};
  }
  // Frames such as pings show their description instead of their payload. The length is still that
  // of the payload, in UTF-16 units: "é" counts as 1.
  const data = opCode === TEXT_FRAME ? text : opCodeDescription(opCode, mask);
  return {data, length: String(text.length), dataText: data};
}

function isBase64(text: string): boolean {
  // The + asks for at least one character, so an empty payload fails and binaryView() returns null
  // for it.
  return /^[A-Za-z\d+/]+={0,2}$/.test(text);
}
