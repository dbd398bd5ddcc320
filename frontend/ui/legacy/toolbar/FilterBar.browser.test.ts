/*
 * Runs the filter bar and its type filter in a real browser page, with real clicks and keys. One
 * root widget per test holds what is being tried and is detached afterwards. The tests follow a
 * change from the control through its event to the bar or the setting, and also back from the
 * setting to the buttons.
 */
import {afterEach, beforeAll, beforeEach, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {Settings} from '#core/common/settings/Settings.ts';
import {setUpPage} from '#testing/page.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {CheckboxFilterUI} from './CheckboxFilterUI.ts';
import {FilterBar} from './FilterBar.ts';
import {type Item, NamedBitSetFilterUI, NamedBitSetFilterUIElement} from './NamedBitSetFilterUI.ts';
import {TextFilterUI} from './TextFilterUI.ts';

beforeAll(() => setUpPage());

const items = (...names: string[]): Item[] => names.map(name => ({name, label: () => name, jslogContext: name}));

let root: VBox;
beforeEach(() => {
  root = new VBox();
  root.markAsRoot();
  root.show(document.body);
});
afterEach(() => root.detach());

it('is shown while its setting and its panel want it, and tells of its filters all the time', async () => {
  const bar = new FilterBar('test', false);
  const changed = vi.fn();
  bar.addEventListener('Changed', changed);
  const isVisible = (): boolean => bar.element.checkVisibility();
  root.element.append(bar.filterButton().element);
  bar.show(root.element);
  // The bar has been shown in the root, but its setting starts as false, so it stays hidden until
  // the button turns the setting on.
  expect(isVisible()).toBe(false);
  await userEvent.click(bar.filterButton().element);
  expect([isVisible(), bar.setting().get()]).toEqual([true, true]);

  const text = new TextFilterUI();
  const checkbox = new CheckboxFilterUI('invert', 'Invert', true);
  bar.addFilter(text);
  bar.addFilter(checkbox);
  // The checkbox began checked and therefore active. Unchecking it from code sends no event, yet
  // hasActiveFilter is right because it asks the filters each time.
  checkbox.setChecked(false);
  expect([bar.hasActiveFilter(), changed.mock.calls.length]).toEqual([false, 0]);
  bar.focus();
  await userEvent.keyboard('x');
  expect([text.value(), bar.hasActiveFilter()]).toEqual(['x', true]);
  expect(changed).toHaveBeenCalled();

  // Disabling only hides the bar; the typed "x" goes on filtering.
  bar.setEnabled(false);
  expect([isVisible(), bar.hasActiveFilter()]).toEqual([false, true]);
  bar.setEnabled(true);
  expect(isVisible()).toBe(true);
  bar.clear();
  expect([bar.hasActiveFilter(), bar.element.querySelector('.text-filter')]).toEqual([false, null]);
});

it('selects types by click and key, one or several, and keeps them in the setting', async () => {
  // No button is called "unknown", so that name is dropped and the empty selection becomes "All".
  const setting = Settings.instance().createSetting<Record<string, boolean>>('types', {unknown: true});
  const filter = new NamedBitSetFilterUI(items('doc', 'css', 'js'), setting);
  root.element.append(filter.element());
  const selected = (): string => [...filter.element().querySelectorAll('.selected')].map(bit => bit.textContent).join();
  const bit = (name: string): Element => filter.element().querySelector(`.${name}`)!;
  expect([selected(), filter.isActive(), filter.accept('doc')]).toEqual(['All', false, true]);

  await userEvent.click(bit('doc'));
  await userEvent.click(bit('js'), {modifiers: ['Control']});
  expect([selected(), filter.accept('css'), setting.get()]).toEqual(['doc,js', false, {doc: true, js: true}]);
  // The buttons stand as all, doc, css, js, so one step left of the clicked js is css. Moving the
  // focus selects nothing; Enter without a modifier then replaces doc and js by css.
  await userEvent.keyboard('{ArrowLeft}');
  expect(document.activeElement).toBe(bit('css'));
  await userEvent.keyboard('{Enter}');
  expect(selected()).toBe('css');
  await userEvent.click(bit('css'), {modifiers: ['Control']});
  expect(selected()).toBe('All');
  setting.set({js: true});
  expect(selected()).toBe('js');
  // "All" cannot be combined with a type, so the modifier makes no difference here.
  await userEvent.click(bit('all'), {modifiers: ['Control']});
  expect(selected()).toBe('All');
});

it('draws a template element anew only for options that differ', () => {
  const element = new NamedBitSetFilterUIElement();
  const changed = vi.fn();
  element.addEventListener('filterChanged', changed);
  element.options = {items: items('doc', 'css')};
  const filter = element.getOrCreateNamedBitSetFilterUI();
  (filter.element().querySelector('.css') as HTMLElement).click();
  expect(changed).toHaveBeenCalledOnce();
  element.options = {items: items('doc', 'css')};
  expect(element.getOrCreateNamedBitSetFilterUI()).toBe(filter);
  // The old filter had css selected. Its replacement starts at "All" and therefore accepts even a
  // name it has no button for.
  element.options = {items: items('doc', 'js')};
  expect(element.getOrCreateNamedBitSetFilterUI().accept('css')).toBe(true);
  expect(element.shadowRoot?.querySelectorAll('.filter-bitset-filter')).toHaveLength(1);
  expect(element.shadowRoot?.textContent).toContain('js');
});
