/*
 * Builds the view that fills the log while it is empty. On the welcome page it shows the hint made
 * for that page; otherwise it picks header, explanation and button by whether recording is on,
 * whether the action is offered and which targets exist. Action, shortcut and label are chosen by
 * the same flag, so that the sentence and the button speak of the same action.
 */
import {documentationAddress} from '#core/common/resources/website.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {experiments, RNExperimentName} from '#core/root/Runtime.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {isWelcomePage, noAppHint} from '#panels/rn_welcome/forward/noAppHint.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';

const UIStrings = {
  recordingNetworkActivity: 'Currently recording network activity',
  performARequestOrReloadThePageBy:
    'Perform a request or reload the page by using the "{PH1}" button or by hitting {PH2}.',
  /** @example {--some-option} option */
  nodeNeedsOption: 'A Node process only reports its requests if it was started with {option}.',
  reloadPage: 'Reload page',
  noNetworkActivityRecorded: 'No network activity recorded',
  recordToDisplayNetworkActivity:
    'Record network log to display network activity by using the "{PH1}" button or by hitting {PH2}.',
  startRecording: 'Start recording',
} as const;
const str_ = i18n.registerUIStrings('panels/network/createRecordingHint', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The empty state of the log, which explains how to record requests. */
export function createRecordingHint(isRecording: boolean): EmptyWidget {
  if (isWelcomePage()) {
    const {header, text} = noAppHint();
    const hint = new EmptyWidget(header, text);
    hint.element.classList.add('network-status-pane');
    return hint;
  }
  // While recording, a reload brings requests; otherwise recording has to be started first.
  const actionId = isRecording ? 'inspector-main.reload' : 'network.toggle-recording';
  const registry = ActionRegistry.instance();
  // An app has no page to reload.
  const isOffered =
    registry.hasAction(actionId) && !(isRecording && experiments.isEnabled(RNExperimentName.REACT_NATIVE_SPECIFIC_UI));
  // Stays undefined when the action is not offered, and then both the sentence naming the shortcut
  // and the button are left out.
  const keys = isOffered ? ShortcutRegistry.instance().shortcutTitleForAction(actionId) : undefined;
  // Header and text are still untranslated here; i18nString() translates them below, where the
  // values for the placeholders are at hand.
  const header = isRecording ? UIStrings.recordingNetworkActivity : UIStrings.noNetworkActivityRecorded;
  const text = isRecording ? UIStrings.performARequestOrReloadThePageBy : UIStrings.recordToDisplayNetworkActivity;
  const label = i18nString(isRecording ? UIStrings.reloadPage : UIStrings.startRecording);

  const targets = TargetManager.instance().targets();
  // While recording, a Node target takes precedence over the sentence about reloading. The button
  // below does not depend on this choice.
  const explanation =
    isRecording && targets.some(target => target.type() === Type.NODE)
      ? i18nString(UIStrings.nodeNeedsOption, {option: '--experimental-network-inspection'})
      : keys && i18nString(text, {PH1: label, PH2: keys});

  const hint = new EmptyWidget(i18nString(header), explanation ?? '');
  hint.element.classList.add('network-status-pane');
  hint.appendLink(documentationAddress('network'));
  if (keys) {
    // The action is looked up at the click, not while the hint is built, and its result is not
    // awaited.
    const run = () => void registry.getAction(actionId).execute();
    hint.contentElement.append(createTextButton(label, run, {variant: 'tonal', jslogContext: actionId}));
  }
  return hint;
}
