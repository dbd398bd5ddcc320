import {SearchableView} from '#ui/legacy/SearchableView.ts';
import {VBox} from '#ui/legacy/Widget.ts';

export interface ParsedJSON {
  data: unknown;
  /** What stands around the JSON, as in a response that wraps it in a call. */
  prefix: string;
  suffix: string;
}

/** A JSON value as a tree. */
export class JSONView extends VBox {
  readonly parsedJSON: ParsedJSON;
  readonly startCollapsed: boolean;

  constructor(parsedJSON: ParsedJSON, startCollapsed = false) {
    super();
    this.parsedJSON = parsedJSON;
    this.startCollapsed = startCollapsed;
  }

  /** Null for a text that is no JSON object or array. */
  static async createView(_text: string): Promise<SearchableView | null> {
    return null;
  }

  static createViewSync(data: unknown): SearchableView {
    const view = new JSONView({data, prefix: '', suffix: ''});
    return new SearchableView(view as never, null);
  }
}
