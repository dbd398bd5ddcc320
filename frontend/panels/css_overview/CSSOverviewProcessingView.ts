/*
 * Shows that the page is being processed and offers a button to cancel. The view neither stops the
 * capture nor removes itself: it sends "RequestOverviewCancel" through the controller, and the
 * panel detaches it.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {OverviewController} from '#models/css_overview/OverviewController.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';

const UIStrings = {
  processingPage: 'Processing page',
  cancel: 'Cancel',
} as const;
const str_ = i18n.registerUIStrings('panels/css_overview/CSSOverviewProcessingView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export class CSSOverviewProcessingView extends VBox {
  constructor(controller: Pick<OverviewController, 'dispatchEventToListeners'>) {
    super();
    this.element.classList.add('empty-state', 'overflow-auto');
    this.element.createChild('h1', 'empty-state-header').textContent = i18nString(UIStrings.processingPage);
    const cancel = createTextButton(
      i18nString(UIStrings.cancel),
      () => controller.dispatchEventToListeners('RequestOverviewCancel'),
      {jslogContext: 'css-overview.cancel-processing'},
    );
    this.element.append(cancel);
    // The panel calls focus() right after showing this view, and that call is meant to land on the
    // cancel button.
    this.setDefaultFocusedElement(cancel);
  }
}
