import type {StylePropertyEditor} from '#panels/elements/components/StylePropertyEditor.ts';
import type {StylePropertiesSection} from '#panels/elements/styles/StylePropertiesSection.ts';
import type {StylesSidebarPane} from '#panels/elements/styles/StylesSidebarPane.ts';
import {Button} from '#ui/components/buttons/Button.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';

let instance: StyleEditorWidget | undefined;

/** The popover of the flexbox and grid editors. Every choice is written into the section at once. */
export class StyleEditorWidget extends VBox {
  #editor: StylePropertyEditor | undefined;
  /** The section and the button that the editor belongs to, from the click until the editor closes. */
  #section: StylePropertiesSection | undefined;
  #trigger: HTMLElement | undefined;
  #triggerKey: string | undefined;
  #hasWritten = false;

  constructor() {
    super(true);
    this.element.classList.add('with-padding');
    this.contentElement.tabIndex = 0;
    this.contentElement.style.outline = 'none';
    this.setDefaultFocusedElement(this.contentElement);
  }

  static instance(): StyleEditorWidget {
    return (instance ??= new StyleEditorWidget());
  }

  /**
   * The rows are rendered again after each write, and perhaps while the editor opens. It then moves to the new button
   * that has the same `triggerKey`.
   */
  static createTriggerButton(
    pane: StylesSidebarPane,
    section: StylePropertiesSection,
    editorClass: new () => StylePropertyEditor,
    title: string,
    triggerKey: string,
  ): HTMLElement {
    const helper = pane.swatchPopoverHelper();
    const button = new Button();
    button.data = {variant: 'icon', size: 'MICRO', iconName: 'flex-wrap', title, jslogContext: 'flex-wrap'};
    button.classList.add('styles-pane-button');
    button.addEventListener('mouseup', event => event.stopPropagation());
    button.addEventListener('click', async event => {
      event.stopPropagation();
      helper.hide(true);
      const widget = StyleEditorWidget.instance();
      widget.#setEditor(editorClass);
      widget.#section = section;
      widget.#trigger = button;
      widget.#triggerKey = triggerKey;
      await widget.render();
      if (widget.#trigger?.isConnected) {
        helper.show(widget, widget.#trigger, () => widget.#onHidden());
      }
    });
    if (instance?.isAt(section, triggerKey)) {
      instance.#section = section;
      instance.#trigger = button;
      if (helper.isShowing(instance)) {
        helper.setAnchorElement(button);
      }
    }
    return button;
  }

  /** Whether it edits this place of the element, perhaps in rows that have been replaced since. */
  private isAt(section: StylePropertiesSection, triggerKey: string): boolean {
    return this.#triggerKey === triggerKey && this.#section?.matchedStyles.node() === section.matchedStyles.node();
  }

  async render(): Promise<void> {
    const computed = await this.#section?.parentPane.computedStyleModel().fetchComputedStyle();
    const section = this.#section;
    const editor = this.#editor;
    if (section && editor) {
      editor.data = {
        authoredProperties: section.authoredValues(
          editor.getEditableProperties().map(({propertyName}) => propertyName),
        ),
        computedProperties: computed?.computedStyle ?? new Map(),
      };
    }
  }

  #setEditor(editorClass: new () => StylePropertyEditor): void {
    if (this.#editor instanceof editorClass) {
      return;
    }
    const editor = (this.#editor = new editorClass());
    editor.addEventListener('propertyselected', ({data}) => void this.#write(data.name, data.value));
    editor.addEventListener('propertydeselected', ({data}) => void this.#write(data.name, ''));
    this.contentElement.replaceChildren(editor);
  }

  async #write(name: string, value: string): Promise<void> {
    this.#hasWritten = true;
    await this.#section?.setPropertyValue(name, value, false);
    await this.render();
  }

  /** All changes made while the editor was open are one undo step. */
  #onHidden(): void {
    const section = this.#section;
    if (section && this.#hasWritten) {
      void section.parentPane.runUserOperation(async () => section.style().cssModel().domModel().markUndoableState());
    }
    this.#hasWritten = false;
    this.#section = undefined;
    this.#trigger = undefined;
  }
}
