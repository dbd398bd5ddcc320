import {registerPanel} from '#panels/timeline/timeline-meta.ts';

/** The Performance panel for targets that only run scripts. A page registers this or the other one. */
export function register(): void {
  registerPanel(true, {order: 66, hasToolbar: false, isPreviewFeature: true});
}
