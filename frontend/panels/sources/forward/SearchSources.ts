/** Revealing it opens the search of all files, with the query in its field. */
export class SearchSources {
  readonly query: string;

  constructor(query: string) {
    this.query = query;
  }
}
