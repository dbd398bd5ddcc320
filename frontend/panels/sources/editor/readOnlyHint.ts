import type {Extension} from '@codemirror/state';
import {EditorView} from '@codemirror/view';
import {addInfobar, removeInfobar} from '#ui/legacy/components/source_frame/infobars.ts';
import {Infobar} from '#ui/legacy/overlays/Infobar.ts';

/** Tells users who type into a read-only text why that has no effect. The function returns null if nobody knows. */
export function readOnlyHint(reason: () => string | null): Extension {
  let bar: Infobar | null = null;
  return EditorView.domEventHandlers({
    beforeinput(_event, view) {
      const text = view.state.readOnly && !bar ? reason() : null;
      if (text) {
        const shown = new Infobar('info', text, [], undefined, 'read-only');
        shown.setCloseCallback(() => {
          bar = null;
          view.dispatch({effects: removeInfobar.of(shown)});
        });
        bar = shown;
        view.dispatch({effects: addInfobar.of(shown)});
      }
      return false;
    },
  });
}
