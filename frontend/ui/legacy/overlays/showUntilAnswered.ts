import type {Dialog} from './Dialog.ts';

/** Shows the dialog until its controls answer. Every other way to close it means no. */
export async function showUntilAnswered(
  dialog: Dialog,
  {promise, resolve}: PromiseWithResolvers<boolean>,
): Promise<boolean> {
  dialog.setDimmed(true);
  dialog.setOutsideClickCallback(event => {
    event.consume(true);
    resolve(false);
  });
  dialog.addEventListener('hidden', () => resolve(false));
  dialog.show();
  const answer = await promise;
  dialog.hide();
  return answer;
}
