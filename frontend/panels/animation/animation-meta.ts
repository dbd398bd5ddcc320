/*
 * Makes the animation panel known to the rest of the frontend without loading it: register() adds
 * the model, the drawer view and the revealer, and the last two import the panel's code only on
 * demand.
 */
import {RevealerDestination, registerRevealer} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {AnimationGroup} from '#core/sdk/animation/AnimationGroup.ts';
import {AnimationModel} from '#core/sdk/animation/AnimationModel.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Capability} from '#core/sdk/target/Target.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  animations: 'Animations',
  showAnimations: 'Show Animations',
} as const;
const str_ = i18n.registerUIStrings('panels/animation/animation-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/**
 * Importing this module registers only its strings; the rest waits for this call.
 */
export function register(): void {
  // Started with the target, so that the view also has what played before it was opened.
  SDKModel.register(AnimationModel, {capabilities: Capability.DOM, autostart: true});

  // A module is evaluated once, so the view and the revealer share its state, whichever of them is
  // loaded first.
  const load = () => import('./AnimationTimeline.ts');
  registerViewExtension({
    id: 'animations',
    location: 'drawer-view',
    title: i18nLazyString(UIStrings.animations),
    commandPrompt: i18nLazyString(UIStrings.showAnimations),
    order: 0,
    persistence: 'closeable',
    loadView: async () => (await load()).AnimationTimeline.instance(),
  });
  registerRevealer({
    contextTypes: () => [AnimationGroup],
    destination: RevealerDestination.ANIMATIONS_PANEL,
    loadRevealer: async () => new (await load()).AnimationGroupRevealer(),
  });
}
