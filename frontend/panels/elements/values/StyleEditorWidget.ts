import type {StylePropertyEditor} from '#panels/elements/components/StylePropertyEditor.ts';
import type {StylePropertiesSection} from '#panels/elements/styles/StylePropertiesSection.ts';
import type {StylesSidebarPane} from '#panels/elements/styles/StylesSidebarPane.ts';
import {Button} from '#ui/components/buttons/Button.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';

let instance: StyleEditorWidget | undefined;

/** The popover of the flexbox and grid editors. Every choice is written into the section at once. */
export class StyleEditorWidget extends VBox {
  #editor: StylePropertyEditor | undefined;
  #section: StylePropertiesSection | undefined;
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

  /** Each write renders the rows again. An open editor then moves to the new button that has the same `triggerKey`. */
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
      widget.#triggerKey = triggerKey;
      await widget.render();
      helper.show(widget, button, () => widget.#onHidden());
    });
    if (instance && helper.isShowing(instance) && instance.#triggerKey === triggerKey) {
      helper.setAnchorElement(button);
      instance.#section = section;
    }
    return button;
  }

  async render(): Promise<void> {
    const section = this.#section;
    const editor = this.#editor;
    const computed = await section?.parentPane.computedStyleModel().fetchComputedStyle();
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
  }
}
