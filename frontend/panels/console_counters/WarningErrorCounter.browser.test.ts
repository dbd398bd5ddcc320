/*
 * Checks the counter's title, numbers and visibility in a browser while messages arrive in the
 * console models of two targets. The counter updates with a delay, so each step first waits for
 * one visible result and then checks the others directly.
 */
import {expect, it, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ConsoleMessage, type MessageLevel, type MessageSource} from '#core/sdk/runtime/ConsoleMessage.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {setUpPage} from '#testing/page.ts';
import {createTarget} from '#testing/targets.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {WarningErrorCounter} from './WarningErrorCounter.ts';

it('counts the errors and warnings of all targets, and is there only while there are any', async () => {
  setUpPage();
  registerModels();
  // The counter's resize observer calls just this one method of the inspector view, so the stub
  // needs no other.
  vi.spyOn(InspectorView, 'instance').mockReturnValue({toolbarItemResized() {}} as never);
  const {target} = createTarget();
  const {target: elsewhere} = createTarget({id: 'elsewhere', type: Type.NODE});
  const [model, other] = [target, elsewhere].map(each => each.model(ConsoleModel)!);
  const counter = WarningErrorCounter.instance({forceNew: true});
  document.body.append(counter.item().element);
  const log = (to: ConsoleModel, level: MessageLevel, source: MessageSource = 'console-api') =>
    to.addMessage(new ConsoleMessage(null, source, level, ''));
  const shown = () =>
    Array.from(
      counter.consoleCounter.shadowRoot!.querySelectorAll('.icon-button-title'),
      ({textContent}) => textContent,
    );
  const title = () => counter.consoleCounter.title;

  // Neither a violation nor an info message counts. The title is set even when all numbers are
  // zero, so waiting for it shows that an update has run and that the item is not merely still in
  // its initial hidden state.
  log(model, 'error', 'violation');
  log(model, 'info');
  await vi.waitFor(() => expect(title()).not.toBe(''));
  expect(counter.item().visible()).toBe(false);

  log(model, 'error');
  await vi.waitFor(() => expect(title()).toBe('Open Console to view 1 error'));
  expect([counter.item().visible(), shown()]).toEqual([true, ['1']]);

  // Together with the error of the first target this makes 2 errors.
  log(other, 'error');
  log(other, 'warning');
  await vi.waitFor(() => expect(title()).toBe('Open Console to view 2 errors, 1 warning'));
  expect(shown()).toEqual(['2', '1']);
  expect(counter.issueCounter.checkVisibility()).toBe(false);

  ConsoleModel.requestClearMessages();
  await vi.waitFor(() => expect(counter.item().visible()).toBe(false));
});
