/*
 * Drives a ListWidget in a real page, mostly through key presses, with an owner that keeps its
 * strings in an array. The owner rebuilds the whole list after a commit but takes out a single row
 * after a removal, so both ways of updating are covered. The expectations read what is visible,
 * what has the focus and which errors are shown, not private state. Each test gets a fresh owner
 * and list, filled with a, b and c.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {setUpPage} from '#testing/page.ts';
import {Editor, ListWidget, type ListWidgetDelegate} from './ListWidget.ts';

/** A list of names, none of which may be empty. The kind is there to have a second control. */
class Names implements ListWidgetDelegate<string> {
  readonly names: string[] = [];
  readonly list: ListWidget<string>;
  readonly editor = new Editor<string>();

  constructor() {
    this.list = new ListWidget(this);
    // Blanks alone count as empty. Both text inputs share this check, so a form with two blank
    // ones yields two messages.
    const notEmpty = (_item: string, _index: number, control: {value: string}) => {
      const valid = Boolean(control.value.trim());
      return valid ? {valid} : {valid, errorMessage: 'empty'};
    };
    this.editor.contentElement().append(
      this.editor.createInput('name', 'text', 'Name', notEmpty),
      this.editor.createInput('nick', 'text', 'Nick', notEmpty),
      this.editor.createSelect('kind', ['One kind', 'Other'], () => ({valid: true})),
    );
  }

  update(names: string[]): void {
    // Changes the array in place, as the field is readonly; splice cuts Infinity down to the
    // current length.
    this.names.splice(0, Infinity, ...names);
    this.list.clear();
    for (const name of names) {
      this.list.appendItem(name, true);
    }
  }

  renderItem(item: string): Element {
    const element = document.createElement('div');
    element.textContent = item;
    return element;
  }

  /**
   * The array and the list must shrink together, since the list reports later removals by index.
   */
  removeItemRequested(_item: string, index: number): void {
    this.names.splice(index, 1);
    this.list.removeItem(index);
  }

  beginEdit(item: string): Editor<string> {
    this.editor.control('name').value = item;
    this.editor.control('nick').value = item;
    return this.editor;
  }

  /**
   * A new name goes to the end, wherever its editor stood. Otherwise the name is found by value,
   * so equal names would all change. Either way every row is built anew, and elements fetched
   * earlier are no longer in the list.
   */
  commitEdit(item: string, editor: Editor<string>, isNew: boolean): void {
    const {value} = editor.control('name');
    this.update(isNew ? [...this.names, value] : this.names.map(name => (name === item ? value : name)));
  }
}

let names: Names;
/**
 * A function, because `names` is a new object in each test.
 */
const listElement = (): Element => names.list.contentElement.querySelector('.list')!;
/** What the user sees from top to bottom: a separator reads "-", the editor "editor". */
const visible = (): string[] =>
  [...listElement().children]
    .filter(element => element.checkVisibility())
    .map(element => {
      if (element.classList.contains('list-separator')) {
        return '-';
      }
      // For an item the first child is what `renderItem` returned, which leaves out the text of
      // the controls behind it. For the placeholder it is the element inside the paragraph.
      return element.classList.contains('editor-container') ? 'editor' : element.firstChild!.textContent!;
    });
const item = (name: string): HTMLElement =>
  [...listElement().querySelectorAll<HTMLElement>('.list-item')].find(
    ({firstChild}) => firstChild!.textContent === name,
  )!;
const press = async (name: string, title: 'Edit' | 'Remove'): Promise<void> => {
  [...item(name).querySelectorAll('rorezuvu-button')].find(button => button.title === title)!.focus();
  await userEvent.keyboard('{Enter}');
};
/** With its line breaks. */
const errors = (): string =>
  // biome-ignore lint/performance/useDomNodeTextContent: line breaks are what is tested
  names.editor.element.querySelector<HTMLElement>('.list-widget-input-validation-error')!.innerText;
/**
 * The commit button comes after the cancel button, so it is the last one in the editor.
 */
const commitButton = () => [...names.editor.element.querySelectorAll('rorezuvu-button')].at(-1)!;
/**
 * Asks the shadow root, because `document.activeElement` would stop at the host of the shadow
 * tree.
 */
const focused = (): Element | null => names.list.shadowRoot!.activeElement;

beforeEach(() => {
  setUpPage();
  names = new Names();
  names.list.markAsRoot();
  names.list.show(document.body);
  names.update(['a', 'b', 'c']);
});

afterEach(() => names.list.detach());

describe('separators', () => {
  /** In `before`, letters are items; in `removed`, the one that goes. */
  it.each([
    ['-a', '', ['a']],
    ['a--b', '', ['a', '-', 'b']],
    ['a-b-c', 'b', ['a', '-', 'c']],
    ['a-b', 'b', ['a']],
    ['a-b', 'a', ['b']],
    ['a-bc', 'b', ['a', '-', 'c']],
    ['a-', '', ['a']],
  ])('of "%s" without "%s"', (before, removed, after) => {
    names.list.clear();
    for (const entry of before) {
      if (entry === '-') {
        names.list.appendSeparator();
      } else {
        names.list.appendItem(entry, false);
      }
    }
    if (removed) {
      // Separators have no index of their own: in "a-bc" the item "b" has index 1, not 2.
      names.list.removeItem(before.replaceAll('-', '').indexOf(removed));
    }
    expect(visible()).toEqual(after);
  });
});

describe('editing', () => {
  it('happens in the place of the item, and Escape brings it and the focus back', async () => {
    // Listens from before the button is pressed, so neither the Enter that opens the editor nor
    // the Escape that closes it may reach the document.
    const onKeyDown = vi.fn();
    document.addEventListener('keydown', onKeyDown);
    await press('b', 'Edit');
    expect([visible(), commitButton().textContent]).toEqual([['a', 'editor', 'c'], 'Save']);
    expect(focused()).toBe(names.editor.control('name'));
    await userEvent.keyboard('{Escape}');
    expect(visible()).toEqual(['a', 'b', 'c']);
    // The focus was on the Edit button within the item, so anything inside the item will do.
    expect(item('b').contains(focused())).toBe(true);
    expect(onKeyDown).not.toHaveBeenCalled();
    document.removeEventListener('keydown', onKeyDown);
  });

  it('Enter commits, except in a list of choices', async () => {
    await press('b', 'Edit');
    await userEvent.keyboard('!');
    // Has to bubble, as the editor listens for Enter on an element around the control. Here it
    // must ignore the key because the target is a select.
    names.editor.control('kind').dispatchEvent(new KeyboardEvent('keydown', {key: 'Enter', bubbles: true}));
    expect(visible()).toEqual(['a', 'editor', 'c']);
    await userEvent.keyboard('{Enter}');
    expect(visible()).toEqual(['a', 'b!', 'c']);
    // The commit has rebuilt the rows, so the button that opened the editor is gone and the new
    // row itself takes the focus.
    expect(focused()).toBe(item('b!'));
  });

  it('another item drops the edit of the first', async () => {
    await press('a', 'Edit');
    await userEvent.keyboard('!');
    await press('c', 'Edit');
    // Shows "a" and not "a!": what was typed into the first editor is lost.
    expect(visible()).toEqual(['a', 'b', 'editor']);
    // Index 2 is the item hidden behind the editor, so both have to go.
    names.list.removeItem(2);
    expect(visible()).toEqual(['a', 'b']);
  });

  it('does not survive hiding the list', async () => {
    await press('a', 'Edit');
    names.list.hideWidget();
    names.list.showWidget();
    expect(visible()).toEqual(['a', 'b', 'c']);
  });
});

it('a new item stands where it will be; the placeholder gives way', async () => {
  const placeholder = document.createElement('p');
  placeholder.innerHTML = '<i>nothing</i>';
  names.list.setEmptyPlaceholder(placeholder);
  names.list.addNewItem(1, 'new');
  // The editor opens before the item that has index 1 at that moment.
  expect([visible(), commitButton().textContent]).toEqual([['a', 'editor', 'b', 'c'], 'Add']);
  names.update([]);
  expect(visible()).toEqual(['nothing']);
  names.list.addNewItem(0, 'new');
  // An open editor counts as content, so the placeholder stays away until Escape.
  expect(visible()).toEqual(['editor']);
  await userEvent.keyboard('{Escape}');
  expect(visible()).toEqual(['nothing']);
  names.list.addNewItem(0, 'new');
  await userEvent.keyboard('{Enter}');
  expect([visible(), names.list.element.hasFocus()]).toEqual([['new'], true]);
});

it('an invalid form cannot be committed, and says why once the user has typed', async () => {
  names.list.addNewItem(3, '');
  // Both inputs are blank from the start: committing is blocked at once, yet no message is shown.
  expect([errors(), commitButton().disabled]).toEqual(['', true]);
  await userEvent.keyboard(' ');
  expect(errors()).toBe('empty\nempty');
  expect(names.editor.control('name').getAttribute('aria-invalid')).toBe('true');
  await userEvent.keyboard('x{Enter}');
  // Enter is ignored while the second input is still blank, and only that input's message is left.
  expect([errors(), visible().at(-1)]).toEqual(['empty', 'editor']);
  await userEvent.fill(names.editor.control('nick') as HTMLInputElement, 'y');
  expect([errors(), commitButton().disabled]).toEqual(['', false]);
  expect(() => names.editor.control('age')).toThrow('Control with name age does not exist, please verify.');
});

it('after a removal the focus stays in the list', async () => {
  for (const [name, next] of [
    ['b', 'c'],
    ['c', 'a'],
    ['a', ''],
  ] as const) {
    await press(name, 'Remove');
    // Removing "b" leaves "c" at its index. Removing "c", the last, falls back to "a", and with no
    // item left the list element takes the focus.
    expect(focused()).toBe(next ? item(next) : listElement());
  }
});
