import type {Extension} from '@codemirror/state';
import {EditorView} from '@codemirror/view';
import {addInfobar, removeInfobar} from '#ui/legacy/components/source_frame/infobars.ts';
import {Infobar} from '#ui/legacy/overlays/Infobar.ts';

/**
 * Tells users who type into a read-only text why that has no effect, until the text can be edited. The function returns
 * null if nobody knows.
 */
export function readOnlyHint(reason: () => string | null): Extension {
  let bar: Infobar | null = null;
  const hide = (view: EditorView): void => {
    // When the editor has moved to another tab, its new view hides the bar.
    if (bar && view.dom.isConnected) {
      const effects = removeInfobar.of(bar);
      bar = null;
      view.dispatch({effects});
    }
  };
  return [
    EditorView.domEventHandlers({
      beforeinput(_event, view) {
        const text = view.state.readOnly && !bar ? reason() : null;
        if (text) {
          bar = new Infobar('info', text, [], undefined, 'read-only');
          bar.setCloseCallback(() => hide(view));
          view.dispatch({effects: addInfobar.of(bar)});
        }
        return false;
      },
    }),
    EditorView.updateListener.of(({state, view}) => {
      if (bar && !state.readOnly) {
        // The editor refuses changes during an update.
        queueMicrotask(() => hide(view));
      }
    }),
  ];
}
