import {ResourceTreeModel} from '#core/sdk/ids.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {dialogText, failureText} from '../replay/failureTexts.ts';
import type {TimeLimit} from '../replay/TimeLimit.ts';
import {StepError} from './replayErrors.ts';

/**
 * Waits for work that needs answers of a page. Rejects, with a text for the user, as soon as a dialog of the page keeps
 * it from answering, and when the time is up. The work itself goes on once the page answers again.
 */
export async function whileResponsive<T>(target: Target, work: Promise<T>, limit: TimeLimit): Promise<T> {
  const resourceTree = target.model(ResourceTreeModel);
  let reject: (error: Error) => void = () => {};
  const blocked = new Promise<never>((_, onReject) => {
    reject = onReject;
  });
  const look = () => {
    if (resourceTree?.openDialog) {
      reject(new StepError(dialogText(resourceTree.openDialog)));
    }
  };
  resourceTree?.addEventListener('JavaScriptDialogOpening', look);
  look();
  try {
    return await limit.race(Promise.race([work, blocked]), () => failureText('noAnswer', {time: limit.milliseconds}));
  } finally {
    resourceTree?.removeEventListener('JavaScriptDialogOpening', look);
  }
}
