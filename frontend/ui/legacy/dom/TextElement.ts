const ignored = {add() {}, remove() {}, toggle() {}, setProperty() {}};

type Part = string | {readonly textContent: string | null};

/**
 * Takes the place of an element of which only the text is wanted, as by a filter that asks a hundred thousand rows.
 * Formatters fill it like a real one, in a fraction of the time. Everything but its text is ignored.
 */
export class TextElement {
  className = '';
  title = '';
  readonly classList = ignored;
  readonly style = ignored;
  #parts: Part[] = [];

  static create(): HTMLElement {
    return new TextElement() as unknown as HTMLElement;
  }

  static of(text: string): HTMLElement {
    const element = TextElement.create();
    element.append(text);
    return element;
  }

  get textContent(): string {
    let text = '';
    for (const part of this.#parts) {
      text += typeof part === 'string' ? part : (part.textContent ?? '');
    }
    return text;
  }

  set textContent(text: string) {
    this.#parts = [text];
  }

  append(...parts: Part[]): void {
    this.#parts.push(...parts);
  }

  prepend(...parts: Part[]): void {
    this.#parts.unshift(...parts);
  }

  createChild(): TextElement {
    const child = new TextElement();
    this.#parts.push(child);
    return child;
  }

  addEventListener(): void {}

  setAttribute(): void {}

  /** Real elements append it as a text. */
  toString(): string {
    return this.textContent;
  }
}
