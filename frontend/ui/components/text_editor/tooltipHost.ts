import {autocompletion} from '@codemirror/autocomplete';
import {EditorState, type Extension} from '@codemirror/state';
import {EditorView, type Rect, showTooltip, tooltips} from '@codemirror/view';
import {WindowBoundsServiceImpl} from '#services/window_bounds/window_bounds.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';

let host: HTMLElement | null = null;

/** Has the styles of the page's editors, as far as their tooltips need them. */
function createHost(look: Extension): HTMLElement {
  const tooltip = showTooltip.of({pos: 0, create: () => ({dom: document.createElement('div')})});
  const state = EditorState.create({extensions: [look, autocompletion(), tooltip]});
  const element = document.createElement('div');
  element.className = 'editor-tooltip-host';
  // The first of the list overrides those that follow.
  const rules = state
    .facet(EditorView.styleModule)
    .toReversed()
    .map(module => module.getRules());
  adoptStyles(element.attachShadow({mode: 'open'}), rules.join('\n'));
  document.body.append(element);
  return element;
}

/** Shows the tooltips of every editor in one place of the page, where no editor's box cuts them. */
export function tooltipsInHost(look: Extension): Extension {
  if (!host?.isConnected) {
    host = createHost(look);
  }
  return tooltips({parent: host.shadowRoot as unknown as HTMLElement, tooltipSpace: spaceForTooltips});
}

function spaceForTooltips(): Rect {
  return WindowBoundsServiceImpl.instance().getRorEzuvuBoundingElement().getBoundingClientRect();
}
