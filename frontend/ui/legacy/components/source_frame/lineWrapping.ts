import {EditorView, type PluginValue, ViewPlugin} from '@codemirror/view';

/**
 * Of a very long line, the editor draws the visible part and leaves gaps in place of the rest. It estimates the height
 * of such a line, and places everything beside the text by that: line numbers, breakpoints, clicks. Below the line they
 * would belong to other lines than they stand beside, so a gap takes up what the estimate is wrong by.
 */
class GapFitter implements PluginValue {
  constructor(view: EditorView) {
    this.#fitLater(view);
  }

  update({view}: {view: EditorView}): void {
    this.#fitLater(view);
  }

  #fitLater(view: EditorView): void {
    view.requestMeasure({key: this, read: () => null, write: () => fitGaps(view)});
  }
}

function fitGaps(view: EditorView): void {
  for (const gap of view.contentDOM.querySelectorAll<HTMLElement>('.cm-line > div[style*="height"]:last-of-type')) {
    const line = gap.parentElement!;
    const {height} = view.lineBlockAt(view.posAtDOM(line));
    const heightOf = (element: HTMLElement) => element.getBoundingClientRect().height / view.scaleY;
    const excess = heightOf(line) - height;
    if (Math.abs(excess) > 0.1) {
      // The style's own text is rounded to six digits, so the gap would never fit, and the editor would give up drawing.
      gap.style.height = `${Math.max(0, heightOf(gap) - excess)}px`;
    }
  }
}

/** Wraps lines of any length. */
export const lineWrapping = [EditorView.lineWrapping, ViewPlugin.fromClass(GapFitter)];
