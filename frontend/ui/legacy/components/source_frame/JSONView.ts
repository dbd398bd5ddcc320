import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {ObjectPropertiesSection} from '#ui/legacy/components/object_ui/ObjectPropertiesSection.ts';
import type {SearchableView} from '#ui/legacy/views/SearchableView.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './jsonView.css?inline';
import {parseLongJSON} from './parseLongJSON.ts';
import {SearchedTreeView} from './SearchedTreeView.ts';

export interface ParsedJSON<Data = unknown> {
  data: Data;
  /** The text around the JSON, as in a response that wraps it in a function call. */
  prefix: string;
  suffix: string;
}

interface Brackets {
  start: number;
  end: number;
  /** The length of the text between the brackets; -1 when there are none. */
  length: number;
}

/** A text with more characters than this around the JSON isn't treated as JSON. */
const MAX_SURROUNDINGS = 80;

/** A JSON value as a tree. */
export class JSONView extends SearchedTreeView {
  readonly parsedJSON: ParsedJSON;
  readonly startCollapsed: boolean;
  protected initialized = false;

  constructor(parsedJSON: ParsedJSON, startCollapsed = false) {
    super();
    this.registerRequiredCSS(styles);
    this.parsedJSON = parsedJSON;
    this.startCollapsed = startCollapsed;
    this.element.classList.add('json-view');
    this.element.setAttribute('jslog', `${VisualLogging.section('json-view')}`);
  }

  /** Null for a text that is no JSON object or array. */
  static async createView(text: string): Promise<SearchableView | null> {
    const parsedJSON = await JSONView.parseJSON(text);
    return typeof parsedJSON?.data === 'object' ? JSONView.wrap(new JSONView(parsedJSON)) : null;
  }

  static createViewSync(data: unknown): SearchableView {
    const searchableView = JSONView.wrap(new JSONView({data, prefix: '', suffix: ''}));
    searchableView.element.tabIndex = 0;
    return searchableView;
  }

  static async parseJSON(text: string): Promise<ParsedJSON | null> {
    const json = JSONView.extractJSON(text);
    if (!json) {
      return null;
    }
    try {
      const data = await parseLongJSON(json.data);
      return data ? {...json, data} : null;
    } catch {
      return null;
    }
  }

  /** The JSON within a text: alone, behind a guard against scripts, or as the argument of a call. */
  static extractJSON(text: string): ParsedJSON<string> | null {
    if (text.startsWith('<')) {
      return null;
    }
    const object = JSONView.findBrackets(text, '{', '}');
    const list = JSONView.findBrackets(text, '[', ']');
    const {start, end, length} = list.length > object.length ? list : object;
    if (length === -1 || text.length - length > MAX_SURROUNDINGS) {
      return null;
    }
    const prefix = text.slice(0, start);
    const suffix = text.slice(end + 1);
    const isArgument = suffix.trim().startsWith(')') && prefix.trim().endsWith('(');
    return suffix.trim() && !isArgument ? null : {data: text.slice(start, end + 1), prefix, suffix};
  }

  static findBrackets(text: string, open: string, close: string): Brackets {
    const start = text.indexOf(open);
    const end = text.lastIndexOf(close);
    return {start, end, length: start === -1 || end < start ? -1 : end - start - 1};
  }

  protected override get alwaysReveals(): boolean {
    return true;
  }

  override wasShown(): void {
    super.wasShown();
    if (!this.initialized) {
      this.initialized = true;
      this.#createTree();
    }
  }

  #createTree(): void {
    const {data, prefix, suffix} = this.parsedJSON;
    const object = RemoteObject.fromLocalObject(data);
    const section = new ObjectPropertiesSection(object, prefix + object.description + suffix, undefined, true);
    section.enableContextMenu();
    section.setEditable(false);
    if (!this.startCollapsed) {
      section.expand();
    }
    this.treeOutline = section;
    this.element.append(section.element);
    section.firstChild()?.select(true, false);
  }
}
