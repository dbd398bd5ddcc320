/*
 * Shows the paint commands of a snapshot as a tree, one row for each command in the range, with
 * its parameters as children. `setCommandLog` replaces the log and shows all of it; `updateWindow`
 * sets another range. Both store their state and ask for an update, and `doUpdate` then brings the
 * attached rows into line with the range.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {PaintProfilerLogItem} from '#core/sdk/layers/PaintProfiler.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {TreeOutlineInShadow} from '#ui/legacy/tree/TreeOutline.ts';
import {ThrottledWidget} from '#ui/legacy/widget/ThrottledWidget.ts';
import styles from './layerViewer.css?inline';
import type {CommandRange} from './PaintProfilerView.ts';

const UIStrings = {
  commandLog: 'Command Log',
} as const;
const str_ = i18n.registerUIStrings('panels/layer_viewer/PaintProfilerCommandLogView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const MAX_TEXT_LENGTH = 100;
const MAX_INLINE_MEMBERS = 4;

/**
 * Null counts as bulky too, so `parameterText` tests for it separately, and an object with a null
 * member is shown by its name.
 */
const isBulky = (value: unknown): boolean =>
  typeof value === 'object' || (typeof value === 'string' && value.length > MAX_TEXT_LENGTH);

/** Only the name, if the value doesn't fit into a line. */
function parameterText([name, value]: [string, unknown]): string {
  if (typeof value !== 'object' || !value) {
    return value !== null && isBulky(value) ? name : JSON.stringify(value);
  }
  // A rectangle of four numbers gives `0, 0, 10, 5`. A fifth member, a nested object or a string
  // of more than 100 characters leaves just the name.
  const members = Object.values(value);
  return members.length > MAX_INLINE_MEMBERS || members.some(isBulky) ? name : members.join(', ');
}

/**
 * Goes down into nested objects at once, so an object must not contain itself.
 */
function appendProperties(parent: TreeElement, object: object): void {
  for (const [name, value] of Object.entries(object)) {
    const title = document.createElement('span');
    const row = new TreeElement(title);
    title.append(`${name}: `);
    parent.appendChild(row);
    if (value && typeof value === 'object') {
      appendProperties(row, value);
    } else {
      title.createChild('span', `cm-js-${value === null ? 'null' : typeof value}`).textContent = JSON.stringify(value);
    }
  }
}

class LogTreeElement extends TreeElement {
  readonly item: PaintProfilerLogItem;

  constructor(item: PaintProfilerLogItem) {
    super(
      `${item.method}(${Object.entries(item.params ?? {})
        .map(parameterText)
        .join(', ')})`,
      Boolean(item.params),
    );
    this.item = item;
  }

  override async onpopulate(): Promise<void> {
    appendProperties(this, this.item.params ?? {});
  }
}

/** Lists a range of a snapshot's commands. When the range changes, rows that are still in it are reused. */
export class PaintProfilerCommandLogView extends ThrottledWidget {
  readonly #outline = new TreeOutlineInShadow();
  #log: readonly PaintProfilerLogItem[] = [];
  /**
   * Indexed by place in the log, with gaps for commands that haven't been shown yet. A row outside
   * the range stays here without a parent.
   */
  #rows: LogTreeElement[] = [];
  #range: CommandRange | null = null;

  constructor() {
    super();
    this.setMinimumSize(100, 25);
    this.element.classList.add('overflow-auto');
    this.#outline.registerRequiredCSS(styles);
    ARIAUtils.setLabel(this.#outline.contentElement, i18nString(UIStrings.commandLog));
    this.element.append(this.#outline.element);
    this.setDefaultFocusedElement(this.#outline.contentElement);
  }

  setCommandLog(log: readonly PaintProfilerLogItem[]): void {
    this.#log = log;
    this.#rows = [];
    this.#outline.removeChildren();
    this.updateWindow({left: 0, right: log.length});
  }

  updateWindow(range: CommandRange | null): void {
    this.#range = range;
    this.update();
  }

  protected override async doUpdate(): Promise<void> {
    // No range means 0 to 0, which takes out all rows.
    const {left = 0, right = 0} = this.#range ?? {};
    for (const [index, item] of this.#log.entries()) {
      const isInRange = index >= left && index < right;
      if (isInRange && !this.#rows[index]?.parent) {
        this.#rows[index] ??= new LogTreeElement(item);
        // The walk goes upwards, so rows before `left` are already gone and the earlier rows of
        // the range are in place. Going from 5–8 to 3–8 puts row 3 at position 0 and row 4 at 1,
        // ahead of the old row 5.
        this.#outline.insertChild(this.#rows[index], index - left);
      } else if (!isInRange && this.#rows[index]?.parent) {
        this.#outline.removeChild(this.#rows[index]);
      }
    }
  }
}
