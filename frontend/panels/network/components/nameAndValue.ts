import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import {Directives, html, type TemplateResult} from '#ui/lit/lit.ts';

const countCopy = (): void => userMetrics.actionTaken(Action.NetworkPanelCopyValue);

/**
 * A line of the Headers tab: the value wraps beside its name. Several lines can be selected and copied at once, and
 * read "name: value" then.
 */
export function nameAndValue(
  name: unknown,
  value: unknown,
  classes: Readonly<Record<string, boolean | undefined>> = {},
): TemplateResult {
  // No blanks between the elements: they would be copied.
  return html`<div class=${Directives.classMap({row: true, ...classes})}><span class="name">${name}<span
    class="separator">: </span></span><span class="value" @copy=${countCopy}>${value}</span></div>`;
}
