/*
 * Drives ShortcutRegistry in a browser page, from the key press to the action that runs. Tests
 * declare actions with register and then call createRegistry, in this order, because the registry
 * reads the declared bindings when it is built. Keys come either from userEvent through the
 * document listener below or, for chords with fake timers, straight into handleKey. The outcome is
 * read from two shared lists, one of the actions that ran and one of the keys left to the page,
 * which are emptied before each test.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {setUpPage} from '#testing/page.ts';
import {KeyboardShortcut, type StoredShortcut} from '#ui/legacy/dom/KeyboardShortcut.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {type ActionRegistration, registerActionExtension} from './ActionRegistration.ts';
import {ActionRegistry} from './ActionRegistry.ts';
import {Context} from './Context.ts';
import {ForwardedInputEventHandler} from './ForwardedInputEventHandler.ts';
import {ForwardedShortcut, KeyTimeout, ShortcutRegistry} from './ShortcutRegistry.ts';

/** The ids of the actions that ran. */
let ran: string[] = [];
/** Keys that a page would still see. */
let untouched: string[] = [];
let input: HTMLInputElement;

/**
 * Reading `defaultPrevented` right after the call works because handleShortcut consumes the event
 * before it first waits. The promise itself isn't awaited.
 */
const onKeyDown = (event: KeyboardEvent): void => {
  if (!event.handled) {
    void ShortcutRegistry.instance().handleShortcut(event);
  }
  if (!event.defaultPrevented) {
    untouched.push(event.key);
  }
};

/**
 * Declares an action whose delegate notes its id and reports `handles`; false makes the registry
 * go on to the next action for the key. The fields of `registration` are spread last and so
 * replace the defaults, even the delegate.
 */
function register(
  actionId: string,
  shortcuts: (string | {shortcut: string; platform?: string; keybindSets?: string[]})[],
  registration: Partial<ActionRegistration> = {},
  handles = true,
): void {
  registerActionExtension({
    actionId,
    bindings: shortcuts.map(binding => (typeof binding === 'string' ? {shortcut: binding} : binding)),
    loadActionDelegate: async () => ({
      handleAction(_context, id) {
        ran.push(id);
        return handles;
      },
    }),
    ...registration,
  });
}

/**
 * The action registry is made first because ShortcutRegistry throws when it has to be built
 * without one.
 */
function createRegistry(): ShortcutRegistry {
  const actionRegistry = ActionRegistry.instance({forceNew: true});
  return ShortcutRegistry.instance({forceNew: true, actionRegistry});
}

/**
 * Titles have hair spaces around the plus sign; without them they compare as plain 'Ctrl+P'.
 */
const titles = (actionId: string): string[] =>
  ShortcutRegistry.instance()
    .shortcutsForAction(actionId)
    .map(shortcut => shortcut.title().replaceAll('\u200A', ''));

const descriptors = (...texts: string[]) => texts.map(KeyboardShortcut.makeDescriptorFromBindingShortcut);

beforeEach(() => {
  setUpPage({'active-keybind-set': 'rorEzuvuDefault', 'user-shortcuts': []});
  ran = [];
  untouched = [];
  ActionRegistry.reset();
  Context.instance({forceNew: true});
  document.addEventListener('keydown', onKeyDown);
  input = document.body.appendChild(document.createElement('input'));
});

// Real timers come back here, so that a test with fake ones doesn't stall the polling of the next.
afterEach(() => {
  document.removeEventListener('keydown', onKeyDown);
  input.remove();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe('a key press', () => {
  it('runs the first action that handles it and is taken from the page', async () => {
    register('declines', ['Ctrl+Shift+P'], {order: 1}, false);
    register('accepts', ['Ctrl+Shift+P'], {order: 2});
    register('too-late', ['Ctrl+Shift+P'], {order: 3});
    createRegistry();
    await userEvent.keyboard('{Control>}{Shift>}P{/Shift}{/Control}');
    // Delegates are loaded asynchronously, so the actions may still be running when the keyboard
    // call is done.
    await expect.poll(() => ran).toEqual(['declines', 'accepts']);
    await userEvent.keyboard('x');
    // Modifiers alone are left to the page, and so is x, which has no binding. P is absent because
    // it was consumed.
    expect(untouched).toEqual(['Control', 'Shift', 'x']);
  });

  it('is meant for the view that has the focus, when several on the screen know it', async () => {
    class List extends VBox {}
    class Log extends VBox {}
    const views = [List, Log].map(viewClass => {
      const view = new viewClass();
      view.element.tabIndex = 0;
      view.markAsRoot();
      view.show(document.body);
      register(`clear-${viewClass.name.toLowerCase()}`, ['Ctrl+L'], {contextTypes: () => [viewClass]});
      // With both flavors set, both actions apply to Ctrl+L, and only the focus can decide between
      // them.
      Context.instance().setFlavor(viewClass, view);
      return view;
    });
    createRegistry();
    // The reverse of the order of registration, so the expected result can't come from that order.
    for (const view of views.toReversed()) {
      view.element.focus();
      await userEvent.keyboard('{Control>}l{/Control}');
    }
    await expect.poll(() => ran).toEqual(['clear-log', 'clear-list']);
    for (const view of views) {
      view.detach();
    }
  });

  it('belongs to the text field while one has the focus, unless it types nothing', async () => {
    for (const [id, key] of Object.entries({
      letter: 'A',
      shifted: 'Shift+B',
      undo: 'Ctrl+Z',
      chord: 'Ctrl+E',
      f: 'F8',
    })) {
      register(id, [key]);
    }
    createRegistry();
    input.focus();
    // The field gets 'a' and 'B', and Ctrl+Z undoes them, which leaves it empty although all three
    // keys are bound.
    await userEvent.keyboard('a{Shift>}B{/Shift}{Control>}z{/Control}');
    expect(ran).toEqual([]);
    expect(input.value).toBe('');
    // Ctrl+E carries Ctrl without Alt and F8 is a function key, so neither counts as text, while a
    // and b do.
    await userEvent.keyboard('ab{Control>}e{/Control}{F8}');
    await expect.poll(() => ran).toEqual(['chord', 'f']);
    expect(input.value).toBe('ab');
    // Without the focus in a field the same letter is a shortcut again.
    input.blur();
    await userEvent.keyboard('a');
    await expect.poll(() => ran).toEqual(['chord', 'f', 'letter']);
  });

  it('that opens a text field leaves what is typed meanwhile to it, even if it opens late', async () => {
    const field = document.createElement('input');
    // Stays pending until all keys are pressed, so the field opens only after them.
    const loaded = Promise.withResolvers<void>();
    const handleAction = async () => {
      await loaded.promise;
      input.after(field);
      field.focus();
      return true;
    };
    register('find', ['Ctrl+E'], {opensTextField: true, loadActionDelegate: async () => ({handleAction})});
    register('pause', ['F8']);
    register('step', ['Shift+F9']);
    register('close', ['Alt+W']);
    createRegistry();
    input.focus();
    // The a goes to the first field. After Ctrl+E, b and C are kept for the field to come, while
    // F8, Shift+F9 and Alt+W still run their actions. With the later d the new field reads 'bCd'.
    await userEvent.keyboard('a{Control>}e{/Control}b{F8}{Shift>}{F9}C{/Shift}{Alt>}wx{/Alt}');
    loaded.resolve();
    await expect.poll(() => ran).toEqual(['pause', 'step', 'close']);
    await userEvent.keyboard('d');
    expect([input.value, field.value]).toEqual(['a', 'bCd']);
    field.remove();
  });

  it('is swallowed while a dialog is open, except by a view listener', async () => {
    register('global', ['Ctrl+E']);
    const registry = createRegistry();
    const dialog = new Dialog('Test');
    dialog.show();
    // No handlers are given and no chord waits, so the open dialog stops the key after it was
    // consumed.
    await userEvent.keyboard('{Control>}e{/Control}');
    expect(untouched).not.toContain('e');
    expect(ran).toEqual([]);

    const handler = vi.fn(async () => true);
    // A listener with handlers isn't held back by the dialog. The q has no binding and stays with
    // the page.
    registry.addShortcutListener(dialog.contentElement, {global: handler});
    await userEvent.keyboard('{Control>}e{/Control}q');
    expect(handler).toHaveBeenCalledOnce();
    expect(untouched).toContain('q');
    dialog.hide();
  });
});

describe('a chord', () => {
  // Ctrl+K is both an action and the start of a chord, Ctrl+S is both an action and the end of
  // that chord, and Ctrl+B is only an action.
  beforeEach(() => {
    register('save', ['Ctrl+K Ctrl+S']);
    register('plain', ['Ctrl+K']);
    register('other', ['Ctrl+S']);
    register('bold', ['Ctrl+B']);
    createRegistry();
  });
  // Without an event the focus plays no part and no real key press is needed, which suits fake
  // timers.
  const pressKey = (text: string): void => {
    const [{key}] = descriptors(text);
    void ShortcutRegistry.instance().handleKey(key, text.at(-1)!);
  };

  it('runs only its own action when its keys follow each other', async () => {
    vi.useFakeTimers();
    pressKey('Ctrl+K');
    pressKey('Ctrl+S');
    // Twice the waiting time passes, to show that the timer of Ctrl+K was cancelled and 'plain'
    // doesn't follow.
    await vi.advanceTimersByTimeAsync(2 * KeyTimeout);
    expect(ran).toEqual(['save']);
  });

  it('gives way to the first key alone after a while', async () => {
    vi.useFakeTimers();
    pressKey('Ctrl+K');
    // At 999 ms the chord still waits; the one millisecond added below ends it.
    await vi.advanceTimersByTimeAsync(KeyTimeout - 1);
    expect(ran).toEqual([]);
    await vi.advanceTimersByTimeAsync(1);
    expect(ran).toEqual(['plain']);
    pressKey('Ctrl+S');
    // Advancing by 0 moves no time but lets the pending promises settle.
    await vi.advanceTimersByTimeAsync(0);
    expect(ran).toEqual(['plain', 'other']);
  });

  it('goes on waiting when a key follows that neither continues nor begins one', async () => {
    vi.useFakeTimers();
    pressKey('Ctrl+K');
    // Ctrl+B isn't below Ctrl+K in the tree and starts no chord, so handleKey returns early. The
    // prefix stays, and 'bold' doesn't run.
    pressKey('Ctrl+B');
    pressKey('Ctrl+S');
    await vi.advanceTimersByTimeAsync(0);
    expect(ran).toEqual(['save']);
  });
});

describe('bindings', () => {
  it('apply by platform and key set', () => {
    register('by-platform', [
      {shortcut: 'Meta+P', platform: 'mac'},
      {shortcut: 'Ctrl+P', platform: 'windows,linux'},
    ]);
    register('by-set', [
      {shortcut: 'Ctrl+1', keybindSets: ['rorEzuvuDefault']},
      {shortcut: 'Ctrl+2', keybindSets: ['vsCode']},
      {shortcut: 'Ctrl+3', keybindSets: ['rorEzuvuDefault', 'vsCode']},
    ]);
    register('only-vs', [{shortcut: 'Ctrl+4', keybindSets: ['vsCode']}]);
    const registry = createRegistry();
    expect(titles('by-platform')).toEqual(['Ctrl+P']);
    expect(titles('by-set')).toEqual(['Ctrl+1', 'Ctrl+3']);
    // The change listener rebuilds the bindings, so the same registry gives other titles from here
    // on.
    moduleSetting('active-keybind-set').set('vsCode');
    expect(titles('by-set')).toEqual(['Ctrl+2', 'Ctrl+3']);
    expect(titles('only-vs')).toEqual(['Ctrl+4']);
    // Its only binding names just 'vsCode', and a binding for sets counts as a default only if it
    // names the default set.
    expect(registry.actionHasDefaultShortcut('only-vs')).toBe(false);
  });

  it('are suppressed, not deleted, and come back', () => {
    register('print', ['Ctrl+P']);
    const registry = createRegistry();
    const [binding] = registry.shortcutsForAction('print');
    registry.removeShortcut(binding);
    // As another window that still lists it.
    registry.removeShortcut(binding);
    // The second removal found the binding suppressed already and stored nothing, hence the single
    // entry checked below.
    expect(titles('print')).toEqual([]);
    expect(registry.actionsForDescriptors(descriptors('Ctrl+P'))).toEqual([]);
    expect(registry.actionHasDefaultShortcut('print')).toBe(true);
    const [disabled] = registry.disabledDefaultsForAction('print');
    expect(moduleSetting('user-shortcuts').get()).toEqual([
      {descriptors: binding.descriptors, action: 'print', type: 'DisabledDefault', keybindSets: {}},
    ]);
    // Removing the suppressing entry deletes it from the setting, and the rebuild registers the
    // default again.
    registry.removeShortcut(disabled);
    expect(titles('print')).toEqual(['Ctrl+P']);
  });

  it("of the user come first, in tooltips too, and aren't stored twice", () => {
    register('print', ['Ctrl+P']);
    const registry = createRegistry();
    const add = (text: string) =>
      registry.registerUserShortcut(new KeyboardShortcut(descriptors(text), 'print', 'UserShortcut'));
    // Matches the default binding, so it is known and isn't stored.
    add('Ctrl+P');
    expect(moduleSetting<StoredShortcut[]>('user-shortcuts').get()).toEqual([]);
    add('F2');
    add('F2');
    expect(titles('print')).toEqual(['F2', 'Ctrl+P']);
    Tooltip.installWithActionBinding(input, 'Print', 'print');
    expect(input.title).toBe('Print - F2 - Ctrl\u200A+\u200AP');
  });

  // Each row holds one argument. In the list of the third, null has no action and the object has
  // no descriptors, so both are filtered out.
  it.each([[{}], ['text'], [[null, {action: 'print'}]]])('are built although %j was stored as shortcuts', stored => {
    register('print', ['Ctrl+P']);
    moduleSetting('user-shortcuts').set(stored);
    createRegistry();
    expect(titles('print')).toEqual(['Ctrl+P']);
  });
});

it('passes the keys of some actions to the host, and runs those that the host passes back', async () => {
  const tell = vi.spyOn(InspectorFrontendHostInstance, 'setWhitelistedShortcuts');
  class SourcesView {}
  // No SourcesView flavor is set, so the action can apply only through ForwardedShortcut. The keys
  // of its chord are sent to the host one by one.
  register('debugger.toggle-pause', ['F8', 'Ctrl+K Ctrl+P'], {contextTypes: () => [SourcesView, ForwardedShortcut]});
  register('not-forwarded', ['F9']);
  createRegistry();
  expect(tell).toHaveBeenLastCalledWith(
    '[{"keyCode":119,"modifiers":0},{"keyCode":75,"modifiers":2},{"keyCode":80,"modifiers":2}]',
  );
  const handler = new ForwardedInputEventHandler();
  const data = {key: 'F8', keyCode: 119, modifiers: 0};
  // Anything but a keydown is dropped before Context is touched.
  await handler.onKeyEventUnhandled({data: {type: 'keyup', ...data}});
  expect(ran).toEqual([]);
  await handler.onKeyEventUnhandled({data: {type: 'keydown', ...data}});
  expect(ran).toEqual(['debugger.toggle-pause']);
  expect(Context.instance().flavor(ForwardedShortcut)).toBeNull();
});
