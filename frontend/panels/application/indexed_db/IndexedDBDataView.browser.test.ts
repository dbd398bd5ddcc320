import {expect, test} from 'vitest';
import {page, userEvent} from 'vitest/browser';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {setUpPage} from '#testing/page.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {IndexedDBDataView} from './IndexedDBDataView.ts';
import type {IndexedDBModel} from './IndexedDBModel.ts';

test('several entries can be deleted from the end by the same button, however long the next one takes to load', async () => {
  setUpPage();
  const names = ['Assam', 'Ceylon', 'Sencha'];
  const model = {
    async requestData() {
      // The delay keeps the reload pending after a deletion, while no row is selected.
      await new Promise(resolve => setTimeout(resolve, 100));
      const entries = names.map(name => {
        const value = RemoteObject.fromLocalObject(name);
        return {key: value, primaryKey: value, value};
      });
      return {entries, hasMore: false};
    },
    getMetadata: async () => null,
    deleteEntry: async () => void names.pop(),
  } as Partial<IndexedDBModel> as IndexedDBModel;
  const store = {name: 'teas', keyPath: null, autoIncrement: false, indexes: new Map()};
  // The callback reads `view` only after a deletion, when the constant has long been assigned.
  const view: IndexedDBDataView = new IndexedDBDataView(model, {} as never, store, null, () => view.refreshData());
  const root = new VBox();
  root.element.style.cssText = 'width: 600px; height: 400px';
  root.markAsRoot();
  root.show(document.body);
  view.show(root.element);

  await page.getByText('Sencha').last().click();
  await page.getByRole('button', {name: 'Delete selected'}).click();
  // Rows count from 0, so after Sencha (2) has gone, Ceylon (1) is the last row.
  await expect.poll(() => document.querySelector('.selected .number-column')?.textContent).toBe('1');
  // Enter reaches the button only if it has kept the focus since the click.
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => names).toEqual(['Assam']);
  root.detach();
});
