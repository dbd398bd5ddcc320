/*
 * Follows the single `ConsoleView` through one long scenario: opened in the drawer, taken over by
 * the panel, given back, closed and opened again. After the steps it checks which widget holds the
 * view, whether the drawer is minimized or visible, and whether the clear action is available.
 * Each step starts from the state that the one before has left, so their order matters.
 */
import {expect, it} from 'vitest';
import {userEvent} from 'vitest/browser';
import {Console} from '#core/common/events/Console.ts';
import {setUpConsole} from '#testing/consoleView.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {registerLocationResolver, registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';
import {RootView} from '#ui/legacy/widget/RootView.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {ConsolePanel, WrapperView} from './ConsolePanel.ts';
import {ConsoleView} from './ConsoleView.ts';

it('the one view of the Console is in its panel while that shows, else in the drawer', async () => {
  const {log} = await setUpConsole({language: 'en-US', currentDockState: 'undocked', 'shortcut-panel-switch': false});
  // A second panel tab is needed, so that the Console's panel can be hidden by switching to this
  // one.
  registerViewExtension({
    id: 'other',
    location: 'panel',
    title: () => 'Other',
    commandPrompt: () => 'Show Other',
    loadView: async () => new VBox(),
  });
  // Both locations resolve to the same inspector view, which has the main area and the drawer.
  for (const name of ['panel', 'drawer-view']) {
    registerLocationResolver({name, loadResolver: async () => InspectorView.instance()});
  }
  const rootView = new RootView();
  InspectorView.instance().show(rootView.element);
  rootView.attachToDocument(document);
  const show = (id: string) => ViewManager.instance().showView(id);
  const execute = (id: string) => ActionRegistry.instance().getAction(id).execute();
  // Looks the action up among those available now, so the result changes with the current context.
  const canClear = () =>
    ActionRegistry.instance()
      .availableActions()
      .some(action => action.id() === 'console.clear');
  // Gives the widget around the view, or null while the view isn't showing. Each call also checks
  // that the context flavor agrees, so every use of it tests both.
  const holder = () => {
    const view = ConsoleView.instance();
    expect(Context.instance().flavor(ConsoleView)).toBe(view.isShowing() ? view : null);
    return view.isShowing() ? view.parentWidget() : null;
  };

  await show('other');
  expect(canClear()).toBe(false);

  await execute('console.toggle');
  await expect.poll(holder).toBe(WrapperView.instance());
  await expect.poll(() => ConsoleView.instance().hasFocus()).toBe(true);
  expect(canClear()).toBe(true);
  log('x');
  await expect.poll(() => ConsoleView.instance().itemCount()).toBe(1);

  // The drawer is still open here, so the panel has to take the view from it, and the drawer is
  // minimized.
  await show('console');
  expect([holder(), InspectorView.instance().isDrawerMinimized()]).toEqual([ConsolePanel.instance(), true]);
  // Leaving the panel reverses this: the wrapper holds the view again and the drawer is restored.
  await show('other');
  expect([holder(), InspectorView.instance().isDrawerMinimized()]).toEqual([WrapperView.instance(), false]);

  // The view must have the focus here, or the next toggle would focus the prompt and not close the
  // drawer.
  await Console.instance().showPromise();
  expect(ConsoleView.instance().hasFocus()).toBe(true);
  await execute('console.toggle');
  await expect.poll(holder).toBeNull();
  expect([InspectorView.instance().drawerVisible(), canClear()]).toEqual([false, false]);
  await execute('console.toggle');
  await expect.poll(holder).toBe(WrapperView.instance());

  // Revealing the Console must not take the focus from a field in which the user types. This is
  // tried with the drawer open and again right after closing it; the typed text has to end up in
  // the field.
  const field = document.body.appendChild(document.createElement('input'));
  field.focus();
  await Console.instance().showPromise();
  InspectorView.instance().closeDrawer();
  field.focus();
  await Console.instance().showPromise();
  await userEvent.keyboard('typed on');
  expect([field.value, holder()]).toEqual(['typed on', WrapperView.instance()]);
  field.remove();
  // Removing the field has dropped its focus, so this toggle focuses the prompt and leaves the
  // drawer open.
  await execute('console.toggle');

  // Clearing must leave the focus in the prompt: the key pressed next has to arrive there without
  // a click.
  await execute('console.clear');
  expect(ConsoleView.instance().itemCount()).toBe(0);
  await userEvent.keyboard('1');
  const prompt = await ConsoleView.instance().prompt.load();
  expect(prompt.text()).toBe('1');
});
