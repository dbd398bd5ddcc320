import {Mutex} from '#core/common/async/Mutex.ts';
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {CSSModel} from '#core/sdk/css/CSSModel.ts';
import {aiWorldOf} from './aiWorld.ts';

export interface StyleChange {
  /** The agent that made the change. */
  groupId: string;
  /** The location of the rule that the selector comes from. */
  sourceLocation?: string;
  selector: string;
  /** Marks the element in the page. */
  className: string;
  styles: Record<string, string>;
}

function declarationsOf(styles: Record<string, string>, indentation: string): string {
  const toKebab = (name: string) =>
    name.startsWith('--') ? name : name.replace(/[A-Z]/g, letter => `-${letter.toLowerCase()}`);
  return Object.entries(styles)
    .map(([name, value]) => `${indentation}${toKebab(name)}: ${value};\n`)
    .join('');
}

function styleSheetTextOf(changes: readonly StyleChange[]): string {
  return changes
    .map(
      ({className, selector, styles}) => `.${className} {\n  ${selector}& {\n${declarationsOf(styles, '    ')}  }\n}`,
    )
    .join('\n');
}

function firstFailure(results: Array<PromiseSettledResult<unknown>>): PromiseRejectedResult | undefined {
  return results.find(result => result.status === 'rejected');
}

/** Style changes of agents. Each frame has an extra style sheet for them, so the page's own sheets stay unchanged. */
export class ChangeManager {
  readonly #mutex = new Mutex();
  /** The sheet of each frame. */
  readonly #styleSheets = new Map<CSSModel, Map<string, string>>();
  readonly #changes = new Map<string, StyleChange[]>();
  readonly #stash = new Map<string, StyleChange[]>();

  /** Completes with the new text of the frame's sheet. */
  addChange(cssModel: CSSModel, frameId: string, change: StyleChange): Promise<string> {
    return this.#mutex.run(async () => {
      const id = await this.#styleSheetOf(cssModel, frameId);
      const changes = [...(this.#changes.get(id) ?? [])];
      const index = changes.findIndex(({className}) => className === change.className);
      if (index === -1) {
        changes.push(change);
      } else {
        const {groupId, styles} = change;
        changes[index] = {...changes[index], groupId, styles: {...changes[index].styles, ...styles}};
      }
      const text = styleSheetTextOf(changes);
      await setText(cssModel, frameId, id, text);
      this.#changes.set(id, changes);
      return text;
    });
  }

  /** The changes of one agent as plain rules. */
  formatChangesForPatching(groupId: string, includeSourceLocation = false): string {
    return [...this.#changes.values()]
      .flat()
      .filter(change => change.groupId === groupId)
      .map(({sourceLocation, selector, styles}) => {
        const comment = includeSourceLocation && sourceLocation ? `/* related resource: ${sourceLocation} */\n` : '';
        return `${comment}${selector} {\n${declarationsOf(styles, '  ')}}`;
      })
      .join('\n\n');
  }

  /** Takes all changes off the page until `popStashedChanges`. */
  async stashChanges(): Promise<void> {
    await this.#mutex.run(() =>
      Promise.allSettled(
        this.#allStyleSheets().map(({cssModel, frameId, id}) => {
          this.#stash.set(id, this.#changes.get(id) ?? []);
          this.#changes.delete(id);
          return setText(cssModel, frameId, id, '');
        }),
      ),
    );
  }

  /** Applies the stashed changes again. The stash itself is kept until it is dropped or replaced. */
  async popStashedChanges(): Promise<void> {
    await Promise.allSettled(
      this.#allStyleSheets().flatMap(({cssModel, frameId, id}) =>
        (this.#stash.get(id) ?? []).map(change => this.addChange(cssModel, frameId, change)),
      ),
    );
  }

  dropStashedChanges(): void {
    this.#stash.clear();
  }

  /** Takes all changes off the page and forgets them. */
  async clear(): Promise<void> {
    const models = [...this.#styleSheets.keys()];
    const failure = firstFailure(await Promise.allSettled(models.map(model => this.#forget(model))));
    if (failure) {
      console.error(failure.reason);
    }
  }

  #allStyleSheets(): Array<{cssModel: CSSModel; frameId: string; id: string}> {
    return [...this.#styleSheets].flatMap(([cssModel, frames]) =>
      [...frames].map(([frameId, id]) => ({cssModel, frameId, id})),
    );
  }

  async #styleSheetOf(cssModel: CSSModel, frameId: string): Promise<string> {
    const frames = getWithDefault(this.#styleSheets, cssModel, () => {
      cssModel.addEventListener('ModelDisposed', this.#onModelDisposed, this);
      return new Map<string, string>();
    });
    const known = frames.get(frameId);
    if (known && cssModel.styleSheetHeaderForId(known)) {
      return known;
    }
    if (known) {
      this.#changes.delete(known);
      this.#stash.delete(known);
    }
    const header = await cssModel.createInspectorStylesheet(frameId, true);
    if (!header) {
      throw new Error('inspector-stylesheet is not found');
    }
    frames.set(frameId, header.id);
    return header.id;
  }

  #onModelDisposed({data}: EventTargetEvent<CSSModel>): void {
    // The target is gone, and its sheets with it.
    this.#forget(data).catch(() => {});
  }

  #forget(cssModel: CSSModel): Promise<void> {
    return this.#mutex.run(async () => {
      cssModel.removeEventListener('ModelDisposed', this.#onModelDisposed, this);
      const styleSheets = [...(this.#styleSheets.get(cssModel) ?? [])];
      this.#styleSheets.delete(cssModel);
      const results = await Promise.allSettled(
        styleSheets.map(([frameId, id]) => {
          this.#changes.delete(id);
          this.#stash.delete(id);
          // The sheet is gone if its document is.
          return cssModel.styleSheetHeaderForId(id) && setText(cssModel, frameId, id, '');
        }),
      );
      const failure = firstFailure(results);
      if (failure) {
        throw failure.reason;
      }
    });
  }
}

async function setText(cssModel: CSSModel, frameId: string, id: string, text: string): Promise<void> {
  const error = await cssModel.setStyleSheetText(id, text, true);
  if (error) {
    throw new Error(error);
  }
  const world = await aiWorldOf(cssModel.target(), frameId);
  const expression = `globalThis.quenfold?.setShadowSheet(${JSON.stringify(text)})`;
  // Don't wait for a promise, because a paused page wouldn't settle it.
  await world.evaluateGlobal({expression, silent: true, returnByValue: true}, false, false);
}
