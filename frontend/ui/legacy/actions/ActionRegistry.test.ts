/*
 * Checks registration and lookup together: actions go into the shared registration list, and a
 * registry made afterwards picks those on offer. That order matters, because a registry doesn't
 * see later registrations. Every test therefore registers first and then, where it needs a
 * registry, asks for one with `forceNew`.
 */
import {beforeEach, describe, expect, it, vi} from 'vitest';
import {createSettings} from '#testing/settings.ts';
import {
  type ActionRegistration,
  getLocalizedActionCategory,
  maybeRemoveActionExtension,
  registerActionExtension,
} from './ActionRegistration.ts';
import {ActionRegistry} from './ActionRegistry.ts';
import {Context} from './Context.ts';

class Panel {}
class OtherPanel {}

const handleAction = vi.fn(() => true);

function register(actionId: string, registration: Partial<ActionRegistration> = {}): void {
  // The spread comes last, so a test can replace the default delegate, even with `undefined`.
  registerActionExtension({actionId, loadActionDelegate: async () => ({handleAction}), ...registration});
}

beforeEach(() => {
  // Registrations live in a module-wide map, and a leftover id would make the next registration of
  // it throw.
  ActionRegistry.reset();
  // Clears the recorded calls but keeps the implementation that returns true.
  handleAction.mockClear();
  createSettings({'is-on': true, 'is-off': false});
});

it('refuses a repeated and a malformed id', () => {
  register('main.toggle-dock');
  expect(() => register('main.toggle-dock')).toThrow("Duplicate action ID 'main.toggle-dock'");
  expect(() => register('Toggle Dock')).toThrow("Invalid action ID 'Toggle Dock'");
  expect(maybeRemoveActionExtension('main.toggle-dock')).toBe(true);
  expect(maybeRemoveActionExtension('main.toggle-dock')).toBe(false);
});

it('offers the actions whose gates are open, by order and then by registration', () => {
  register('late', {order: 10});
  // Without an order it counts as 0 and ties with `second`. The sort is stable, so registration
  // order decides between them.
  register('first');
  register('second', {order: 0, setting: 'is-on'});
  register('setting-off', {setting: 'is-off'});
  register('setting-unknown', {setting: 'nobody-registered-this'});
  register('condition-false', {condition: () => false});
  register('early', {order: -1});
  const registry = ActionRegistry.instance({forceNew: true});
  expect(registry.actions().map(action => action.id())).toEqual(['early', 'first', 'second', 'late']);
  expect(() => registry.getAction('setting-off')).toThrow("Cannot find registered action with ID 'setting-off'");
});

it('finds the actions that apply to the current flavors', async () => {
  register('anywhere');
  // The null entry is skipped, and one matching class is enough.
  register('in-panel', {contextTypes: () => [OtherPanel, null, Panel]});
  register('in-other-panel', {contextTypes: () => [OtherPanel]});
  // An empty list matches no flavor, whereas a missing list, as for `anywhere`, applies
  // everywhere.
  register('nowhere', {contextTypes: () => []});
  register('without-code', {loadActionDelegate: undefined});
  register('disabled');
  const registry = ActionRegistry.instance({forceNew: true});
  registry.getAction('disabled').setEnabled(false);
  // `execute` passes on the current `Context.instance()`, so the new context has to be that
  // instance for the last expectation.
  const context = Context.instance({forceNew: true});
  context.setFlavor(Panel, new Panel());

  // The ids run against the order of registration to show that the result follows the order asked
  // for.
  const ids = ['without-code', 'unknown', 'nowhere', 'in-other-panel', 'in-panel', 'disabled', 'anywhere'];
  expect(registry.applicableActions(ids, context).map(action => action.id())).toEqual(['in-panel', 'anywhere']);
  expect(await registry.getAction('without-code').execute()).toBe(false);
  expect(await registry.getAction('anywhere').execute()).toBe(true);
  expect(handleAction).toHaveBeenCalledWith(context, 'anywhere');
});

it('names what a toggled action would do next', () => {
  register('pause', {
    toggleable: true,
    title: () => 'Pause or resume',
    options: [
      {value: true, title: () => 'Pause'},
      {value: false, title: () => 'Resume'},
    ],
  });
  // The action starts untoggled, and the title comes from the option whose `value` differs from
  // that state: true, hence `Pause`.
  const action = ActionRegistry.instance({forceNew: true}).getAction('pause');
  const toggled = vi.fn();
  action.addEventListener('Toggled', ({data}) => toggled(data));
  expect(action.title()).toBe('Pause');
  action.setToggled(true);
  // Repeating the same state dispatches no second event.
  action.setToggled(true);
  expect(action.title()).toBe('Resume');
  expect(toggled.mock.calls).toEqual([[true]]);
});

describe('getLocalizedActionCategory', () => {
  // `toString` exists on every object by inheritance, so it shows that only own keys are looked up
  // as categories.
  it.each([
    ['JAVASCRIPT_PROFILER', 'JavaScript Profiler'],
    ['', ''],
    ['toString', 'toString'],
  ])('%j: %j', (category, title) => expect(getLocalizedActionCategory(category)).toBe(title));
});
