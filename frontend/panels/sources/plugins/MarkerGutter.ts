/*
 * Keeps a set of gutter markers in the editor's state and installs the gutter itself only when
 * there is something to show. The extension starts as an empty compartment and must be part of the
 * editor before show is called, since show fills, updates or empties that slot.
 */
import {Compartment, type Extension, RangeSet, StateEffect, StateField} from '@codemirror/state';
import {type GutterMarker, gutter} from '@codemirror/view';
import type {TextEditor} from '#ui/components/text_editor/TextEditor.ts';
import {updateEditor} from '#ui/legacy/components/source_frame/updateEditor.ts';

type GutterOptions = Pick<Parameters<typeof gutter>[0], 'class' | 'domEventHandlers'>;

/** A gutter that is visible only while it has markers. The markers move with the text. */
export class MarkerGutter {
  readonly #slot = new Compartment();
  readonly #replace = StateEffect.define<RangeSet<GutterMarker>>();
  readonly #field = StateField.define<RangeSet<GutterMarker>>({
    create: () => RangeSet.empty,
    update: (markers, {effects, changes}) =>
      effects.find(effect => effect.is(this.#replace))?.value ?? markers.map(changes),
  });
  readonly #gutter: Extension;

  constructor(options: GutterOptions, theme: Extension) {
    this.#gutter = [gutter({...options, markers: ({state}) => state.field(this.#field)}), theme];
  }

  extension(): Extension {
    return this.#slot.of([]);
  }

  /**
   * A gutter that is not installed gets its markers as the field's initial value, because a field
   * outside the state would not see the effect. Empty markers uninstall it, or do nothing if it is
   * not there.
   */
  show(editor: TextEditor, markers: RangeSet<GutterMarker>): void {
    const isInstalled = editor.state.field(this.#field, false) !== undefined;
    if (markers.size && isInstalled) {
      updateEditor(editor, {effects: this.#replace.of(markers)});
    } else if (markers.size || isInstalled) {
      const content = markers.size ? [this.#field.init(() => markers), this.#gutter] : [];
      updateEditor(editor, {effects: this.#slot.reconfigure(content)});
    }
  }
}
