/*
 * Checks Context with small marker classes: what is held for a class, when its listeners hear of a
 * change, and when a declared listener gets loaded. The first two tests use a Context of their
 * own, while the last replaces the shared one. Its registerListener call adds to a list of the
 * whole module.
 */
import {expect, it, vi} from 'vitest';
import {Context, registerListener} from './Context.ts';

class Selection {}
class TextSelection extends Selection {}
class Unrelated {}

it('holds one object for each class and announces real changes only', () => {
  const context = new Context();
  const seen: unknown[] = [];
  const listener = ({data}: {data: Selection | null}): void => void seen.push(data);
  context.addFlavorChangeListener(Selection, listener);
  const selection = new Selection();

  // Nothing is held yet, so null equals the current state and isn't announced.
  context.setFlavor(Selection, null);
  context.setFlavor(Selection, selection);
  context.setFlavor(Selection, selection);
  expect(context.flavors()).toEqual(new Set([Selection]));
  context.setFlavor(Selection, null);
  expect(seen).toEqual([selection, null]);
  expect(context.flavor(Selection)).toBeNull();
  expect(context.flavors().size).toBe(0);

  context.removeFlavorChangeListener(Selection, listener);
  context.setFlavor(Selection, selection);
  expect(seen).toHaveLength(2);
  // Removing the last listener dropped the emitter, so this makes a new one.
  context.addFlavorChangeListener(Selection, listener);
  context.setFlavor(Selection, null);
  expect(seen).toHaveLength(3);
});

it('keeps a subclass apart from its base', () => {
  const context = new Context();
  context.setFlavor(TextSelection, new TextSelection());
  expect(context.flavor(Selection)).toBeNull();
});

it('loads a declared listener only when a flavor of its own class changes', async () => {
  const flavorChanged = vi.fn();
  const loadListener = vi.fn(async () => ({flavorChanged}));
  registerListener({contextTypes: () => [Selection], loadListener});
  const context = Context.instance({forceNew: true});
  const selection = new Selection();

  context.setFlavor(Unrelated, new Unrelated());
  context.setFlavor(TextSelection, new TextSelection());
  expect(loadListener).not.toHaveBeenCalled();

  context.setFlavor(Selection, selection);
  // The loader returns a promise, so the listener is called only after setFlavor has returned.
  expect(flavorChanged).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(flavorChanged).toHaveBeenCalledWith(selection));
});
