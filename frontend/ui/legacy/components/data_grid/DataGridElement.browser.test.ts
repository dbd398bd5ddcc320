/*
 * Runs the data grid custom element in a real browser and checks what it draws and which events it
 * sends. show() renders a plain table as the element's light DOM, the element draws its own table
 * in its shadow root, and the helpers read that drawn table while the listeners write to a shared
 * log. A further show() within a test goes into the same container, so lit updates the existing
 * element, which is how markup changes are tested. Changes to the markup or the element must be
 * followed by settled() or a polling wait wherever drawing happens later.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {setUpPage} from '#testing/page.ts';
import * as RenderCoordinator from '#ui/components/render_coordinator/render_coordinator.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {GlassPanePanes} from '#ui/legacy/overlays/GlassPane.ts';
import {html, render} from '#ui/lit/lit.ts';
import {DataGridElement} from './DataGridElement.ts';
import {DataGridElementNode} from './DataGridElementNode.ts';

interface Row {
  name: string;
  size?: number;
  flag?: boolean;
  state?: string;
}

let container: HTMLElement;
let element: DataGridElement;
let log: unknown[];

// The order matters: the new ShortcutRegistry is handed the ActionRegistry instance that exists
// after the reset, so no test keeps actions from the one before.
beforeEach(() => {
  setUpPage({'active-keybind-set': 'rorEzuvuDefault', 'user-shortcuts': []});
  ActionRegistry.reset();
  ShortcutRegistry.instance({forceNew: true, actionRegistry: ActionRegistry.instance()});
  container = document.body.appendChild(document.createElement('div'));
  log = [];
});
afterEach(() => container.remove());

async function show(rows: readonly Row[], {editable = false, title = 'Name', size = 'Size'} = {}): Promise<void> {
  // Rows become their data-name, and the placeholder row, which has none, becomes 'new'. Details
  // that aren't elements, such as null or the object of a sort or create event, pass through
  // unchanged.
  const nameOf = (row: unknown) => (row instanceof Element ? (row.getAttribute('data-name') ?? 'new') : row);
  // Only the edit event carries its row inside the detail, so node alone is replaced there. The
  // log then holds plain data that toEqual can compare.
  const note = (event: Event) => {
    const {detail} = event as CustomEvent;
    log.push([event.type, event.type === 'edit' ? {...detail, node: nameOf(detail.node)} : nameOf(detail)]);
  };
  // The rows are mapped without keys, so lit reuses each tr by position: if the first name goes
  // from a to x, the same tr element gets new content. Tests on focus and leftover classes depend
  // on this.
  render(
    html`<rorezuvu-data-grid name="Things" style="width: 400px; height: 200px"
      @select=${note} @sort=${note} @edit=${note} @create=${note} @delete=${note}>
      <table>
        <tr>
          <th id="name" sortable ?editable=${editable}><b>${title}</b></th>
          <th id="size" sortable hideable align="right" width="60px">${size}</th>
          <th id="flag" type="boolean" ?editable=${editable}>Flag</th>
        </tr>
        ${rows.map(
          row => html`<tr data-name=${row.name} class=${`row ${row.state ?? ''}`} ?selected=${row.state === 'selected'}
              ?dirty=${row.state === 'dirty'}>
            <td title="tip"><i @click=${() => log.push(`icon of ${row.name}`)}>*</i>${row.name}</td>
            <td data-value=${row.size ?? 0}>${row.size ?? 0} B</td>
            <td ?data-value=${row.flag}></td>
          </tr>`,
        )}
        ${editable ? html`<tr placeholder></tr>` : ''}
      </table>
    </rorezuvu-data-grid>`,
    container,
  );
  element = container.querySelector('rorezuvu-data-grid')!;
  await settled();
}

/**
 * The timer turn lets queued microtasks, such as mutation observer callbacks, run first, so that
 * drawing they request is already scheduled when done() is awaited.
 */
async function settled(): Promise<void> {
  await new Promise(resolve => setTimeout(resolve));
  await RenderCoordinator.done();
}

/**
 * Queried anew on each call, because sorting, filtering and markup changes alter the drawn rows.
 * With editable set, the placeholder row counts too and shows up in texts() as ''.
 */
const rows = (): HTMLElement[] => [...element.shadowRoot!.querySelectorAll<HTMLElement>('.data-grid-data-grid-node')];
const texts = (): string[] => rows().map(row => row.textContent);
const headers = (): HTMLElement[] => [...element.shadowRoot!.querySelectorAll<HTMLElement>('thead th:not(.corner)')];

describe('the shown table', () => {
  it('follows the markup', async () => {
    await show([{name: 'a', size: 9, flag: true}, {name: 'b'}]);
    expect(element).toBeInstanceOf(DataGridElement);
    expect(headers().map(header => header.textContent)).toEqual(['Name', 'Size', 'Flag']);
    // The text joins icon, name and size: '*' + 'a' + '9 B'. A set flag adds no text, only one
    // child element in its cell.
    expect(texts()).toEqual(['*a9 B', '*b0 B']);
    expect(rows()[0].querySelector('.flag-column')!.childElementCount).toBe(1);
    expect(rows()[0].firstElementChild!.getAttribute('title')).toBe('tip');
    await show([{name: 'x', state: 'dirty'}, {name: 'b'}, {name: 'c', size: 10}], {title: 'Title'});
    expect(headers()[0].textContent).toBe('Title');
    expect(texts()).toEqual(['*x0 B', '*b0 B', '*c10 B']);
    expect(rows()[0].matches('.revealed.row.dirty')).toBe(true);
    await show([{name: 'c'}]);
    // The remaining tr was the dirty row x before, so the drawn row must also lose a class when
    // the markup does.
    expect([texts(), rows()[0].classList.contains('dirty')]).toEqual([['*c0 B'], false]);
  });

  it('tells screen readers which flags are still set', async () => {
    await show([{name: 'a', flag: true}]);
    const text = () => DataGridElementNode.get(element.querySelector('[data-name]'))!.nodeAccessibleText;
    expect(text()).toBe('Name: *a, Size: 0 B, Flag: checked');
    await show([{name: 'a'}]);
    expect(text()).toBe('Name: *a, Size: 0 B, Flag: ');
  });

  it('sorts by the values of the cells and keeps the order when a header changes', async () => {
    await show(
      [
        {name: 'a', size: 10},
        {name: 'b', size: 9},
        {name: 'c', size: 100},
      ],
      {editable: true},
    );
    await userEvent.click(headers()[1]);
    await settled();
    // The order comes from data-value as numbers: 9, 10, 100. Sorting the cell texts would give 10
    // B, 100 B, 9 B. The empty placeholder stays last.
    expect(texts()).toEqual(['*b9 B', '*a10 B', '*c100 B', '']);
    expect(log).toEqual([['sort', {columnId: 'size', ascending: true}]]);
    await show(
      [
        {name: 'a', size: 10},
        {name: 'b', size: 9},
        {name: 'c', size: 100},
      ],
      {editable: true, size: 'Bytes'},
    );
    await userEvent.click(headers()[1]);
    await settled();
    // Descending order proves that the sort state outlived the renamed header; had it been lost,
    // this click would have sorted ascending again. The placeholder is last in this direction too.
    expect(texts()).toEqual(['*c100 B', '*a10 B', '*b9 B', '']);
  });

  it('hands clicks to the handlers of the markup, whatever columns are hidden', async () => {
    await show([{name: 'a'}]);
    await userEvent.click(rows()[0].querySelector('i')!);
    // The click lands on the icon drawn in the shadow root, yet the listener sits on the icon in
    // the markup, so the grid has to pass the click on.
    expect(log).toContain('icon of a');
    headers()[0].dispatchEvent(new PointerEvent('contextmenu', {bubbles: true, button: 2, pointerType: 'mouse'}));
    // The menu is drawn in a glass pane outside the element, so all panes are searched, and the
    // search repeats until the item exists.
    const item = await vi.waitFor(() => {
      const items = [...GlassPanePanes].flatMap(pane => [...pane.contentElement.querySelectorAll<HTMLElement>('*')]);
      const found = items.find(
        candidate => candidate.matches('.soft-context-menu-item') && /Size/.test(candidate.textContent),
      );
      expect(found).toBeTruthy();
      return found!;
    });
    expect(GlassPanePanes.size).toBe(1);
    await userEvent.click(item);
    await settled();
    expect(headers().map(header => header.textContent)).toEqual(['Name', 'Flag']);
    expect(texts()).toEqual(['*a']);
  });

  it('is as wide as its element, also inline', async () => {
    await show([{name: 'a'}]);
    element.inline = true;
    // Drops the 200px from the markup, so that the height measured below comes from the content.
    element.style.height = '';
    await settled();
    expect(element.offsetHeight).toBe(43);
    element.style.width = '300px';
    // The right edge is measured from the viewport, so the limit leaves 10 pixels beyond the 300
    // for the element's own offset.
    await vi.waitFor(() => expect(headers().at(-1)!.getBoundingClientRect().right).toBeLessThanOrEqual(310));
    element.striped = true;
    expect(element.shadowRoot!.querySelector('.striped-data-grid')).toBeTruthy();
    // The value counts, not mere presence as with boolean HTML attributes: the string 'false'
    // turns the stripes off.
    element.setAttribute('striped', 'false');
    expect(element.shadowRoot!.querySelector('.striped-data-grid')).toBeNull();
  });

  it('counts the rows that pass its filters', async () => {
    await show([{name: 'a'}, {name: 'b'}]);
    element.filters = [{key: 'name', text: 'b', negative: false}];
    await settled();
    expect([texts(), element.ariaRowCount]).toEqual([['*b0 B'], '1']);
  });
});

describe('what the user does', () => {
  it('comes as events for the rows of the markup', async () => {
    await show([{name: 'a'}, {name: 'b', state: 'selected'}], {editable: true});
    // A row marked as selected in the markup is reported on first display, without user action.
    expect(log).toEqual([['select', 'b']]);
    log.length = 0;
    await userEvent.click(rows()[0].children[1]);
    await userEvent.keyboard('{Delete}');
    // Moving the selection first reports null for the row left, then the new row. Delete is only
    // reported: the row stays, and the next step edits it.
    expect(log).toEqual([
      ['select', null],
      ['select', 'a'],
      ['delete', 'a'],
    ]);
    log.length = 0;
    await userEvent.dblClick(rows()[0].firstElementChild!);
    await userEvent.keyboard('new{Enter}');
    // The old value includes the icon's text, and the typed text replaces all of it rather than
    // being appended.
    expect(log).toEqual([['edit', {node: 'a', columnId: 'name', valueBeforeEditing: '*a', newText: 'new'}]]);
  });

  it('goes on in the same cell if the row changes meanwhile', async () => {
    await show([{name: 'a', flag: true}, {name: 'b'}], {editable: true});
    await userEvent.click(rows()[0].firstElementChild!);
    await show([{name: 'x', size: 1}, {name: 'b'}], {editable: true});
    // Kept for the comparison at the end: this is the markup of a row that was updated in place
    // while one of its cells had focus.
    const [{innerHTML}] = rows();
    expect(rows()[0].firstElementChild!.hasFocus()).toBe(true);
    await userEvent.keyboard('{ArrowDown}{Delete}');
    expect(log.at(-1)).toEqual(['delete', 'b']);

    // The row looks like a new one.
    element = container.appendChild(element.cloneNode(true) as DataGridElement);
    await settled();
    // The element variable now points to the clone, so rows() reads rows drawn from the copied
    // markup, to be compared with the row updated in place.
    expect(innerHTML).toBe(rows()[0].innerHTML);
  });

  it('makes a new entry of what is typed into the last row', async () => {
    await show([{name: 'a'}], {editable: true});
    await userEvent.dblClick(rows()[1].firstElementChild!);
    // Tab goes from the name to the flag, skipping the size column, which isn't editable. The
    // entry isn't complete yet, so the update that follows must not discard it.
    await userEvent.keyboard('b{Tab}');
    // The markup changes for an unrelated reason.
    await show([{name: 'a', size: 1}], {editable: true});
    await userEvent.keyboard(' {Tab}');
    // The space ticks the flag and the Tab leaves the last editable cell, which creates the entry.
    // Size is absent from the detail because it was never entered.
    expect(log).toEqual([
      ['select', 'new'],
      ['select', null],
      ['create', {name: 'b', flag: true}],
    ]);
    // The markup has to supply the created row itself. The expected texts show b just once and an
    // emptied placeholder.
    await show([{name: 'a'}, {name: 'b', flag: true}], {editable: true});
    expect(texts()).toEqual(['*a0 B', '*b0 B', '']);
    await userEvent.click(rows()[2].firstElementChild!);
    await userEvent.click(rows()[0].children[1]);
    // Leaving the placeholder untouched still sends a create event, with an empty detail, and it
    // comes before the selection of the clicked row.
    expect(log.slice(3)).toEqual([
      ['select', 'new'],
      ['select', null],
      ['create', {}],
      ['select', 'a'],
    ]);
  });
});
