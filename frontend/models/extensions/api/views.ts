/*
 * Makes the panels, sidebar panes and toolbar buttons that an extension adds to the inspector. The
 * page chooses an id, sends it with the command that creates the view, and builds the local object
 * only once that command has succeeded. From then on the id ties the two sides together: methods
 * send it with their commands, and events arrive under topics that contain it. Callers get
 * facades, which hide the channel and the id.
 */
import {type CommandFields, type EvaluateOptions, topics} from '#models/extensions/protocol.ts';
import {extensionEvent} from './ExtensionEvent.ts';
import type {ExtensionPageChannel} from './ExtensionPageChannel.ts';
import {publicFacade} from './publicFacade.ts';

type ButtonProperties = Omit<CommandFields['updateButton'], 'id'>;

/** The window of the view's page, if it has one. */
function frameAt(index: number | undefined): [Window | undefined] {
  // The views' pages are frames of the same parent window as this page, so a position is enough to
  // find one. The comparison with undefined matters because 0 is a valid position. The window is
  // wrapped in a list since it becomes the listener's argument.
  return [index === undefined ? undefined : window.parent.frames[index]];
}

class ExtensionButtonImpl {
  readonly #channel: ExtensionPageChannel;
  readonly #id: string;
  readonly onClicked;

  constructor(channel: ExtensionPageChannel, id: string) {
    this.#channel = channel;
    this.#id = id;
    // With the id "b1" this listens to "button-clicked-b1", so other buttons don't trigger it.
    this.onClicked = extensionEvent(channel, topics.buttonClicked(id));
  }

  /** Changes the given properties only. */
  update(properties: ButtonProperties): Promise<void> {
    return this.#channel.request('updateButton', {id: this.#id, ...properties});
  }
}
const ExtensionButton = publicFacade(ExtensionButtonImpl);

class ExtensionPanelImpl {
  readonly #channel: ExtensionPageChannel;
  readonly #id: string;
  readonly onShown;
  readonly onHidden;
  /** The action, and the query if it is "performSearch". */
  readonly onSearch;

  constructor(channel: ExtensionPageChannel, id: string) {
    this.#channel = channel;
    this.#id = id;
    // The message carries only the frame's position, as a window can't be sent. `frameAt` looks
    // the window up when the event arrives.
    this.onShown = extensionEvent(channel, topics.viewShown(id), frameAt);
    this.onHidden = extensionEvent(channel, topics.viewHidden(id));
    this.onSearch = extensionEvent<[action: string, query?: string]>(channel, topics.panelSearch(id));
  }

  show(): Promise<void> {
    return this.#channel.request('showPanel', {id: this.#id});
  }

  async createButton(properties: ButtonProperties & {icon: string}): Promise<ExtensionButtonImpl> {
    const id = this.#channel.nextObjectId();
    // `panel` is the id of this panel, and `id` that of the new button.
    await this.#channel.request('createToolbarButton', {panel: this.#id, id, ...properties});
    return new ExtensionButton(this.#channel, id);
  }
}
const ExtensionPanel = publicFacade(ExtensionPanelImpl);

class ExtensionSidebarPaneImpl {
  readonly #channel: ExtensionPageChannel;
  readonly #id: string;
  readonly onShown;
  readonly onHidden;

  constructor(channel: ExtensionPageChannel, id: string) {
    this.#channel = channel;
    this.#id = id;
    this.onShown = extensionEvent(channel, topics.viewShown(id), frameAt);
    this.onHidden = extensionEvent(channel, topics.viewHidden(id));
  }

  /** A CSS length. */
  setHeight(height: string): Promise<void> {
    return this.#channel.request('setSidebarHeight', {id: this.#id, height});
  }

  /** Shows any value that JSON can hold, as a tree. */
  setObject(value: unknown, rootTitle?: string): Promise<void> {
    // The field is called `expression` here too, but without `evaluateOnPage` the inspector takes
    // it as the value itself. The text "1+1" is shown as a text.
    return this.#channel.request('setSidebarContent', {id: this.#id, expression: value, rootTitle});
  }

  /** Shows what the expression gives in the inspected page, as a live tree. */
  setExpression(expression: string, rootTitle?: string, evaluateOptions?: EvaluateOptions): Promise<void> {
    // `evaluateOnPage` is what separates this from `setObject`: "1+1" is now evaluated in the
    // page.
    const fields = {id: this.#id, expression, rootTitle, evaluateOptions, evaluateOnPage: true};
    return this.#channel.request('setSidebarContent', fields);
  }

  setPage(page: string): void {
    // Returns nothing, so the caller can't wait for the page to be set.
    this.#channel.post('setSidebarPage', {id: this.#id, page});
  }
}
const ExtensionSidebarPane = publicFacade(ExtensionSidebarPaneImpl);

export async function createPanel(channel: ExtensionPageChannel, title: string, page: string) {
  const id = channel.nextObjectId();
  // When this rejects, the caller gets the rejection and no panel object.
  await channel.request('createPanel', {id, title, page});
  return new ExtensionPanel(channel, id);
}

/** In "elements" or "sources". */
export async function createSidebarPane(channel: ExtensionPageChannel, panel: string, title: string) {
  const id = channel.nextObjectId();
  await channel.request('createSidebarPane', {id, panel, title});
  return new ExtensionSidebarPane(channel, id);
}
