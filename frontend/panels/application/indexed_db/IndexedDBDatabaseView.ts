/*
 * Reports on one database and offers to delete or refresh it. The rows are rendered from the
 * `IDBDatabaseInfo` last passed to `update`, so new data has to be handed in there. Both buttons
 * act through the model, and their effects come back as the model's events rather than as return
 * values used here.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {StorageMetadataView} from '#panels/application/components/StorageMetadataView.ts';
import {button, divider, row, section} from '#panels/application/components/templates.ts';
import {succeeded} from '#panels/application/outcomes.ts';
import {ConfirmDialog} from '#ui/legacy/overlays/ConfirmDialog.ts';
import {html} from '#ui/lit/lit.ts';
import type {IDBDatabaseInfo} from './IDBDatabaseInfo.ts';
import type {IndexedDBModel} from './IndexedDBModel.ts';

const UIStrings = {
  version: 'Version',
  objectStores: 'Object stores',
  deleteDatabase: 'Delete database',
  refreshDatabase: 'Refresh database',
  databaseWillBeRemoved: 'The database and everything in it will be removed.',
  confirmDeleteDatabase: 'Delete the "{PH1}" database?',
} as const;
const str_ = i18n.registerUIStrings('panels/application/indexed_db/IndexedDBDatabaseView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Where a database is stored, and what it holds. */
export class IndexedDBDatabaseView extends StorageMetadataView {
  readonly #model: IndexedDBModel;
  /**
   * Set by `update`, which the constructor calls, so the title and the report can rely on it.
   */
  #database!: IDBDatabaseInfo;

  constructor(model: IndexedDBModel, database: IDBDatabaseInfo) {
    super();
    this.#model = model;
    this.update(database);
  }

  update(database: IDBDatabaseInfo): void {
    // Stored before `setBucketOf`, so that any rendering from then on reads the new database.
    this.#database = database;
    this.setBucketOf(this.#model.target(), database.databaseId.storageBucket);
  }

  override getTitle(): string {
    return this.#database.databaseId.name;
  }

  /**
   * Puts the rows about the database after those of the base class.
   */
  protected override renderReportContent(): unknown {
    const {version, objectStores, databaseId} = this.#database;
    return [
      super.renderReportContent(),
      row(i18nString(UIStrings.version), version),
      row(i18nString(UIStrings.objectStores), objectStores.size),
      divider,
      section(html`<div class="line">
        ${button(i18nString(UIStrings.deleteDatabase), () => this.#deleteDatabase(), 'delete-database')}
        ${button(i18nString(UIStrings.refreshDatabase), () => this.#model.refreshDatabase(databaseId), 'refresh-database')}
      </div>`),
    ];
  }

  async #deleteDatabase(): Promise<void> {
    // Taken before the dialog opens. An `update` during the wait then can't change which database
    // gets deleted.
    const {databaseId} = this.#database;
    const isConfirmed = await ConfirmDialog.show(
      i18nString(UIStrings.databaseWillBeRemoved),
      i18nString(UIStrings.confirmDeleteDatabase, {PH1: databaseId.name}),
      this,
      {jslogContext: 'delete-database-confirmation'},
    );
    if (isConfirmed) {
      // The outcome needs no handling here: the model loads the names again after deleting and
      // dispatches `DatabaseRemoved` if the database has gone.
      succeeded(await this.#model.deleteDatabase(databaseId));
    }
  }
}

// An element class has to be registered before its constructor can run, so this must happen when
// the module loads.
customElements.define('rorezuvu-indexed-db-database-view', IndexedDBDatabaseView);
