import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import type {ElementsTreeOutline} from './ElementsTreeOutline.ts';

const INDENT_PER_LEVEL = 12;

/** A row of a DOM tree. It spans the whole width because of the gutter, so it indents its content itself. */
export class IndentedRow extends TreeElement {
  /** In pixels. */
  indent = 0;

  outline(): ElementsTreeOutline | null {
    return this.treeOutline as ElementsTreeOutline | null;
  }

  get hovered(): boolean {
    return this.listItemElement.classList.contains('hovered');
  }

  set hovered(hovered: boolean) {
    this.listItemElement.classList.toggle('hovered', hovered);
  }

  /** A closing tag lines up with its opening tag, whose child it is. */
  isClosingTag(): boolean {
    return false;
  }

  override onbind(): void {
    if (this.parent instanceof IndentedRow) {
      this.indent = this.parent.indent + (this.isClosingTag() ? 0 : INDENT_PER_LEVEL);
    }
    this.listItemElement.style.setProperty('--indent', `${this.indent}px`);
  }
}
