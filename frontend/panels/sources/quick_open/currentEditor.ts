import {Context, type ContextType} from '#ui/legacy/actions/Context.ts';
import type {SourcesView} from '../editor/SourcesView.ts';
import type {UISourceCodeFrame} from '../editor/UISourceCodeFrame.ts';
import {panelFlavor} from '../loadPanel.ts';

/** The editor area while it is shown. This doesn't load the panel, so that the dialog opens at once. */
export function currentSourcesView(): SourcesView | null {
  const [type] = panelFlavor('SourcesView')() as Array<ContextType<SourcesView>>;
  return type ? Context.instance().flavor(type) : null;
}

export function currentSourceFrame(): UISourceCodeFrame | null {
  return currentSourcesView()?.currentSourceFrame() ?? null;
}
