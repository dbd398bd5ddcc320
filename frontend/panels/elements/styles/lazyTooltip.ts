import {Tooltip} from '#ui/components/tooltips/Tooltip.ts';

/** What a tooltip shows when it opens; null keeps it shut. It is asked anew each time. */
export type TooltipContent = () => HTMLElement | null | Promise<HTMLElement | null>;

/**
 * Gives the anchor a rich tooltip that is only made when the pointer or the focus first arrives: a pane has thousands
 * of anchors. The tooltip goes into `parent`, outside the value, so that its text is never taken for CSS.
 */
export function attachLazyTooltip(
  anchor: HTMLElement,
  parent: HTMLElement,
  options: {id: string; jslogContext: string; useHotkey?: boolean},
  getContent: TooltipContent,
): void {
  const {id, jslogContext, useHotkey = false} = options;
  let tooltip: Tooltip | undefined;

  const prepare = async (event?: Event): Promise<void> => {
    if (tooltip?.open) {
      return;
    }
    const content = await getContent();
    if (!content || !anchor.isConnected) {
      tooltip?.remove();
      tooltip = undefined;
      anchor.removeAttribute('aria-details');
      return;
    }
    if (tooltip) {
      tooltip.replaceChildren(content);
      return;
    }
    // Not earlier: screen readers would look for an element that doesn't exist.
    anchor.setAttribute('aria-details', id);
    const created = (tooltip = new Tooltip({id, anchor, jslogContext, variant: 'rich'}));
    created.useHotkey = useHotkey;
    created.append(content);
    parent.append(created);
    if (useHotkey) {
      created.addEventListener(
        'toggle',
        () => created.open && anchor.hasFocus() && (created.firstElementChild as HTMLElement).focus(),
      );
      created.addEventListener('keydown', key => {
        if (key.key === 'Escape' || (key.altKey && key.key === 'ArrowDown')) {
          key.consume(true);
          created.hidePopover();
          anchor.focus();
        }
      });
    }
    // The tooltip was created too late to get this event itself.
    if (anchor.matches(':hover') || (!useHotkey && anchor.hasFocus())) {
      created.showTooltip(event);
    }
  };
  anchor.addEventListener('mouseenter', prepare);
  anchor.addEventListener('focus', prepare);
  if (Tooltip.lastOpenedTooltipId === id) {
    void prepare();
  }
}
