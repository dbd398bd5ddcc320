import type {Variant} from '#ui/components/buttons/Button.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import confirmDialogStyles from './confirmDialog.css?inline';
import {Dialog} from './Dialog.ts';

export interface Question<Answer> {
  header?: string;
  message: string;
  jslogContext?: string;
  /** The first one takes the focus. */
  buttons: ReadonlyArray<{label: string; variant?: Variant; jslogContext: string; answer: Answer}>;
  /** The answer when the dialog is closed in any other way. */
  dismissed: Answer;
}

/** Shows a small dialog and waits for the answer. */
export async function ask<Answer>(
  {header, message, jslogContext, buttons, dismissed}: Question<Answer>,
  where?: Document | Element,
): Promise<Answer> {
  const dialog = new Dialog(message, jslogContext);
  dialog.setSizeBehavior('MeasureContent');
  dialog.setDimmed(true);
  const content = createShadowRootWithCoreStyles(dialog.contentElement, {cssFile: confirmDialogStyles}).createChild(
    'div',
    'widget',
  );
  if (header) {
    content.createChild('span', 'header').textContent = header;
  }
  content.createChild('div', 'message').createChild('span').textContent = message;
  const buttonBar = content.createChild('div', 'button');

  const {promise, resolve} = Promise.withResolvers<Answer>();
  const elements = buttons.map(({label, variant, jslogContext, answer}) =>
    createTextButton(label, () => resolve(answer), {variant, jslogContext}),
  );
  buttonBar.append(...elements);
  dialog.setOutsideClickCallback(event => {
    event.consume();
    resolve(dismissed);
  });
  // Closed by Escape, or pushed aside by another dialog.
  dialog.addEventListener('hidden', () => resolve(dismissed));
  dialog.show(where);
  elements[0]?.focus();

  const answer = await promise;
  dialog.hide();
  return answer;
}
