/*
 * Fills a sidebar pane with either a value's tree or a page of the extension, and switches between
 * them. A value or an expression first gets an object view and is then rendered into it, while a
 * page takes that view's place. Evaluating and rendering take time, so a result whose view has
 * gone is reported as cancelled and not drawn.
 */
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {ExtensionStatus, type StatusRecord} from '#models/extensions/ExtensionStatus.ts';
import type {EvaluateOptions} from '#models/extensions/protocol.ts';
import {Renderer} from '#ui/legacy/tree/Renderer.ts';
import {SimpleView} from '#ui/legacy/views/View.ts';
import {ExtensionNotifierView, ExtensionView, type ViewSignals} from './ExtensionView.ts';
import type {Evaluation, EvaluationRequest} from './evaluate.ts';
import type {SidebarPane} from './forward/ExtensionBridge.ts';

interface Server extends ViewSignals {
  evaluate(request: EvaluationRequest): Promise<Evaluation>;
}

/** A pane of an extension in another panel's sidebar. It shows the tree of a value, or a page of the extension. */
export class ExtensionSidebarPane extends SimpleView implements SidebarPane {
  readonly #server: Server;
  readonly #panelName: string;
  readonly #id: string;
  /**
   * At most one of the two views is set, as each switch detaches the other and clears it.
   */
  #pageView: ExtensionView | null = null;
  #objectView: ExtensionNotifierView | null = null;

  constructor(server: Server, panelName: string, title: string, id: string) {
    super(title);
    this.#server = server;
    this.#panelName = panelName;
    this.#id = id;
    this.element.classList.add('fill');
  }

  id(): string {
    return this.#id;
  }

  panelName(): string {
    return this.#panelName;
  }

  setObject(value: unknown, title?: string): Promise<StatusRecord> {
    this.#requireObjectView();
    return this.#render(RemoteObject.fromLocalObject(value), title);
  }

  async setExpression(
    expression: string,
    title: string | undefined,
    options: EvaluateOptions | undefined,
    extensionOrigin: string,
  ): Promise<StatusRecord> {
    this.#requireObjectView();
    const outcome = await this.#server.evaluate({expression, returnByValue: false, options, extensionOrigin});
    // A refusal is already a status and is passed on; an error is a text that E_FAILED wraps. Both
    // leave the tree shown so far.
    if ('refusal' in outcome) {
      return outcome.refusal;
    }
    return 'error' in outcome ? ExtensionStatus.E_FAILED(outcome.error) : this.#render(outcome.object, title);
  }

  setPage(url: string): void {
    this.#objectView?.detach();
    this.#objectView = null;
    // A page stays in the document when it is merely hidden.
    this.#pageView?.detach(true);
    this.#pageView = new ExtensionView(this.#server, this.#id, url, 'extension fill');
    this.#pageView.show(this.element);
    // Keeps a height that is already set: after setHeight('300px') it stays 300px, otherwise it
    // becomes 150px.
    this.element.style.height ||= '150px';
  }

  setHeight(height: string): void {
    this.element.style.height = height;
  }

  #requireObjectView(): void {
    if (!this.#objectView) {
      this.#pageView?.detach(true);
      this.#pageView = null;
      this.#objectView = new ExtensionNotifierView(this.#server, this.#id);
      this.#objectView.show(this.element);
    }
  }

  async #render(object: RemoteObject, title?: string): Promise<StatusRecord> {
    // Remembered for the comparison after the await. A page set meanwhile makes the field null,
    // and a further value then makes a new view; both differ from this one.
    const view = this.#objectView;
    const rendered = view && (await Renderer.render(object, {title, editable: false}));
    // Meanwhile the extension may have put a page in its place.
    if (!view || view !== this.#objectView) {
      return ExtensionStatus.E_FAILED('operation cancelled');
    }
    rendered?.tree?.firstChild()?.expand();
    // The old tree stays until the new one is ready. If nothing was rendered, the view ends up
    // empty.
    view.element.replaceChildren(...(rendered ? [rendered.node] : []));
    return ExtensionStatus.OK();
  }
}
