import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import {Directives, html, type TemplateResult} from '#ui/lit/lit.ts';

const countCopy = (): void => userMetrics.actionTaken(Action.NetworkPanelCopyValue);

/**
 * A row of the Headers tab, whose value wraps beside the name. Several rows can be selected and copied together, and
 * then read "name: value".
 */
export function nameAndValue(
  name: unknown,
  value: unknown,
  classes: Readonly<Record<string, boolean | undefined>> = {},
): TemplateResult {
  // No white space between the elements, because it would be copied.
  return html`<div class=${Directives.classMap({row: true, ...classes})}><span class="name">${name}<span
    class="separator">: </span></span><span class="value" @copy=${countCopy}>${value}</span></div>`;
}
