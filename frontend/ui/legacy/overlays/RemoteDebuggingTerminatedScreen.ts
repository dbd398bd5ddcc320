/*
 * Builds the screen that reports a lost debugging connection and shows it in a dimmed dialog.
 * `show` makes the dialog, puts the screen into it and hands over a callback that hides the
 * dialog, since the screen itself doesn't know what holds it. The content is rendered once, in the
 * constructor. Two values of the global object decide whether the details and the request for
 * feedback are part of it. Finally the disconnection is reported to the metrics.
 */
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {rnPerfMetrics} from '#core/host/RNPerfMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Runtime} from '#core/root/Runtime.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import {Dialog} from './Dialog.ts';
import styles from './remoteDebuggingTerminatedScreen.css?inline';

const UIStrings = {
  title: 'RorEzuvu is disconnected',
  debuggingConnectionWasClosed: 'Debugging connection was closed. Reason: ',
  debuggingConnectionWasClosedDetails: 'Details: ',
  reconnectWhenReadyByReopening: 'Reconnect when ready (will reload RorEzuvu)',
  reconnectRorezuvu: 'Reconnect `RorEzuvu`',
  closeDialog: 'Dismiss',
  closeDialogDetail: 'Dismiss this dialog and continue using `RorEzuvu` while disconnected',
  sendFeedbackMessage: '[QZ-only] Please send feedback if this disconnection is unexpected.',
  sendFeedbackLaunchIdMessage: 'Please include the following session ID:',
  sendFeedback: 'Send feedback',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/RemoteDebuggingTerminatedScreen', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** How the socket was closed. */
export type ConnectionLostDetails = Record<string, unknown>;

/** A page that hosts the frontend may set these. */
interface PageValues {
  /**
   * What the feedback button opens. When it is missing, null or empty, the whole feedback block is
   * left out.
   */
  QZ_ONLY__reactNativeFeedbackLink?: string | null;
  /**
   * Unless this is set, the details stay off the screen; the metrics get them all the same.
   */
  enableDisplayingFullDisconnectedReason?: boolean;
}

/** Tells that the connection to the app is gone. Only reloading the frontend brings it back. */
export class RemoteDebuggingTerminatedScreen extends VBox {
  constructor(reason: string, details: ConnectionLostDetails | undefined, onClose: () => void) {
    super(true);
    this.registerRequiredCSS(styles);
    // Read once for each screen, so the page must have set the values before `show` runs; a later
    // change has no effect on an open screen.
    const {QZ_ONLY__reactNativeFeedbackLink: feedbackLink, enableDisplayingFullDisconnectedReason: showsDetails} =
      globalThis as PageValues;
    const reconnect = createTextButton(i18nString(UIStrings.reconnectRorezuvu), () => window.location.reload(), {
      className: 'primary-button',
      jslogContext: 'reconnect',
    });
    const dismiss = createTextButton(i18nString(UIStrings.closeDialog), onClose, {jslogContext: 'dismiss'});
    render(
      html`
        <h1 class="remote-debugging-terminated-title">${i18nString(UIStrings.title)}</h1>
        <div class="remote-debugging-terminated-message">
          <span>${i18nString(UIStrings.debuggingConnectionWasClosed)}</span>
          <div class="remote-debugging-terminated-reason">${reason}</div>
          ${showsDetails ? renderDetails(details) : nothing}
        </div>
        ${feedbackLink ? renderFeedback(feedbackLink) : nothing}
        <div class="remote-debugging-terminated-options">
          <div class="remote-debugging-terminated-label">
            ${i18nString(UIStrings.reconnectWhenReadyByReopening)}
          </div>
          ${reconnect}
          <div class="remote-debugging-terminated-label">${i18nString(UIStrings.closeDialogDetail)}</div>
          ${dismiss}
        </div>`,
      this.contentElement,
      {host: this},
    );
  }

  static show(reason: string, details?: ConnectionLostDetails): void {
    const dialog = new Dialog(i18nString(UIStrings.title), 'remote-debnugging-terminated');
    dialog.setSizeBehavior('MeasureContent');
    dialog.setDimmed(true);
    // The callback hides the dialog made above. The screen goes in before the dialog is shown, so
    // its size can be measured from real content.
    new RemoteDebuggingTerminatedScreen(reason, details, () => dialog.hide()).show(dialog.contentElement);
    dialog.show();
    rnPerfMetrics.remoteDebuggingTerminated(details);
  }
}

/**
 * Gives the details as JSON with an indent of two, so `{code: 1}` takes three lines. Without
 * details the box stays, but empty. `.value` sets the property, as a textarea has no `value`
 * attribute.
 */
function renderDetails(details?: ConnectionLostDetails): TemplateResult {
  return html`
    <span>${i18nString(UIStrings.debuggingConnectionWasClosedDetails)}</span>
    <div class="remote-debugging-terminated-reason">
      <textarea disabled rows="5" .value=${details ? JSON.stringify(details, null, 2) : ''}></textarea>
    </div>`;
}

/**
 * Asks for feedback and, if there is a `launchId` query parameter, shows it for the user to
 * include. Without one, the sentence that announces it is left out too.
 */
function renderFeedback(link: string): TemplateResult {
  const launchId = Runtime.queryParam('launchId');
  const sendFeedback = createTextButton(
    i18nString(UIStrings.sendFeedback),
    () => InspectorFrontendHostInstance.openInNewTab(link),
    {jslogContext: 'sendFeedback'},
  );
  return html`
    <div class="remote-debugging-terminated-feedback-container">
      <div class="remote-debugging-terminated-feedback-label">${i18nString(UIStrings.sendFeedbackMessage)}</div>
      ${
        launchId
          ? html`
            <div class="remote-debugging-terminated-feedback-label">
              ${i18nString(UIStrings.sendFeedbackLaunchIdMessage)}
            </div>
            <div class="remote-debugging-terminated-feedback-launch-id">${launchId}</div>`
          : nothing
      }
      <br />
      ${sendFeedback}
    </div>`;
}
