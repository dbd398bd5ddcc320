import type {StylePropertiesSection} from '#panels/elements/styles/StylePropertiesSection.ts';

const FONT_PROPERTIES = ['font-family', 'font-size', 'line-height', 'font-weight', 'letter-spacing'];

/** Opens the font editor for a section. Every change is written at once, so Escape takes nothing back. */
export class FontEditorSectionManager {
  readonly #section: StylePropertiesSection;

  constructor(section: StylePropertiesSection) {
    this.#section = section;
  }

  async showPopover(anchor: Element): Promise<void> {
    const section = this.#section;
    const helper = section.parentPane.swatchPopoverHelper();
    if (helper.isShowing()) {
      helper.hide(true);
      return;
    }
    // From now on, the pane keeps the section, although the editor has yet to load.
    section.parentPane.setEditingStyle(true);
    const {FontEditor} = await import('#ui/legacy/components/inline_editor/FontEditor.ts');
    const editor = new FontEditor(section.authoredValues(FONT_PROPERTIES));
    editor.addEventListener(
      'FontChanged',
      ({data}) => void section.setPropertyValue(data.propertyName, data.value, true),
    );
    editor.addEventListener('FontEditorResized', () => helper.reposition());
    helper.show(editor, anchor, () => {
      section.parentPane.setEditingStyle(false);
      section.parentPane.refreshUpdate(section);
    });
  }
}
