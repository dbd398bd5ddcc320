/*
 * Turns an element into a place to drop things from outside. While matching items are dragged over
 * it, a mask with the message lies inside the element, and from then on the mask, not the element,
 * listens for the drop or the leave. Both remove the mask, and only a drop while enabled reaches
 * the handler.
 */
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import dropTargetStyles from './dropTarget.css?inline';

export interface TransferType {
  kind: 'string' | 'file';
  type: RegExp;
}

export const Type = Object.freeze({
  URI: {kind: 'string', type: /text\/uri-list/},
  Folder: {kind: 'file', type: /^$/},
  File: {kind: 'file', type: /.*/},
  WebFile: {kind: 'file', type: /\w+/},
  ImageFile: {kind: 'file', type: /image\/.*/},
}) satisfies Readonly<Record<string, TransferType>>;

/** Accepts what is dragged in from outside. During the drag, a message covers the element. */
export class DropTarget {
  readonly #element: Element;
  readonly #transferTypes: readonly TransferType[];
  readonly #messageText: string;
  readonly #handleDrop: (dataTransfer: DataTransfer) => void;
  #enabled = true;
  #dragMaskElement: Element | null = null;

  constructor(
    element: Element,
    transferTypes: readonly TransferType[],
    messageText: string,
    handleDrop: (dataTransfer: DataTransfer) => void,
  ) {
    element.addEventListener('dragenter', event => this.#onDragEnter(event as DragEvent), true);
    element.addEventListener('dragover', event => this.#onDragOver(event as DragEvent), true);
    this.#element = element;
    this.#transferTypes = transferTypes;
    this.#messageText = messageText;
    this.#handleDrop = handleDrop;
  }

  setEnabled(enabled: boolean): void {
    this.#enabled = enabled;
  }

  /**
   * One matching item is enough, whatever else is dragged along. Without a dataTransfer the list
   * is empty and nothing matches.
   */
  #matches({dataTransfer}: DragEvent): boolean {
    return (
      this.#enabled &&
      [...(dataTransfer?.items ?? [])].some(item =>
        this.#transferTypes.some(({kind, type}) => kind === item.kind && type.test(item.type)),
      )
    );
  }

  #onDragEnter(event: DragEvent): void {
    if (this.#matches(event)) {
      event.consume(true);
    }
  }

  #onDragOver(event: DragEvent): void {
    if (!this.#matches(event)) {
      return;
    }
    // A match implies at least one item, so dataTransfer can't be null here.
    event.dataTransfer!.dropEffect = 'copy';
    // Browsers allow a drop only where the default action of dragover is prevented.
    event.consume(true);
    // Dragover fires again and again during a drag; the first mask is kept.
    if (this.#dragMaskElement) {
      return;
    }
    const mask = this.#element.createChild('div', '');
    this.#dragMaskElement = mask;
    createShadowRootWithCoreStyles(mask, {cssFile: dropTargetStyles}).createChild(
      'div',
      'drop-target-message',
    ).textContent = this.#messageText;
    mask.addEventListener('drop', event => this.#onDrop(event as DragEvent), true);
    mask.addEventListener('dragleave', event => this.#onDragLeave(event), true);
  }

  #onDrop(event: DragEvent): void {
    event.consume(true);
    this.#removeMask();
    // Asked again, because the target may have been disabled since the mask appeared.
    if (this.#enabled && event.dataTransfer) {
      this.#handleDrop(event.dataTransfer);
    }
  }

  #onDragLeave(event: Event): void {
    event.consume(true);
    this.#removeMask();
  }

  #removeMask(): void {
    this.#dragMaskElement?.remove();
    this.#dragMaskElement = null;
  }
}
