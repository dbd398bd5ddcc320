/*
 * Registers the drawer view that lists issues and the revealer that opens a given issue there.
 * Both get their class from one pane module, which is imported only when one of them is first
 * loaded.
 */
import {RevealerDestination, registerRevealer} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Issue} from '#models/issues_manager/Issue.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  issues: 'Issues',
  showIssues: 'Show Issues',
} as const;
const str_ = i18n.registerUIStrings('panels/issues/issues-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export function register(): void {
  // Calling this twice costs little, since a dynamic import evaluates its module once and later
  // calls get the same one.
  const load = () => import('./IssuesPane.ts');
  registerViewExtension({
    id: 'issues-pane',
    location: 'drawer-view',
    title: i18nLazyString(UIStrings.issues),
    commandPrompt: i18nLazyString(UIStrings.showIssues),
    order: 100,
    persistence: 'closeable',
    loadView: async () => new (await load()).IssuesPane(),
  });
  registerRevealer({
    contextTypes: () => [Issue],
    destination: RevealerDestination.ISSUES_VIEW,
    loadRevealer: async () => new (await load()).IssueRevealer(),
  });
}
