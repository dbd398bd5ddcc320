/*
 * Connects a header overrides file with its form: the constructor subscribes to changes and
 * commits of the working copy, and `#update` parses the text and hands the rules to the component.
 * The component writes its edits to the same file, so they come back through these listeners and
 * are parsed again. `dispose` breaks this circle by removing the listeners.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {parseHeaderOverrides} from '#models/persistence/headerOverrides.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {SimpleView} from '#ui/legacy/views/View.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {HeadersViewComponent} from './HeadersViewComponent.ts';

/** Shows a ".headers" file of the local overrides as a form. */
export class HeadersView extends SimpleView {
  readonly #component = new HeadersViewComponent();
  readonly #uiSourceCode: UISourceCode;
  readonly #listeners: EventDescriptor[];

  constructor(uiSourceCode: UISourceCode) {
    super(i18n.lockedString('HeadersView'), false, 'headers-view');
    this.element.setAttribute('jslog', `${VisualLogging.pane('headers-view')}`);
    this.#uiSourceCode = uiSourceCode;
    this.#listeners = [
      uiSourceCode.addEventListener('WorkingCopyChanged', () => this.#update()),
      uiSourceCode.addEventListener('WorkingCopyCommitted', () => this.#update()),
    ];
    this.element.append(this.#component);
    // The content arrives later, so this fills the form once it is there, even if no change event
    // ever comes.
    void uiSourceCode.requestContentData().then(() => this.#update());
  }

  getComponent(): HeadersViewComponent {
    return this.#component;
  }

  dispose(): void {
    removeEventListeners(this.#listeners);
  }

  #update(): void {
    const uiSourceCode = this.#uiSourceCode;
    // A file that could not be read must not look empty: the first edit would overwrite it.
    const rules =
      uiSourceCode.loadError() === null ? parseHeaderOverrides(uiSourceCode.workingCopy(), uiSourceCode.url()) : null;
    // An empty list is truthy, so a file without rules gives an empty form; only null gives the
    // error.
    this.#component.data = {headerOverrides: rules ?? [], uiSourceCode, parsingError: !rules};
  }
}
