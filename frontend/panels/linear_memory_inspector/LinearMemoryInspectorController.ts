/*
 * Turns a request to inspect a value into a tab of the memory inspector. `reveal` finds the
 * buffer, wraps it, and uses the wrapper's store id to choose between a new tab and one that is
 * already open. The map from tab ids to wrappers is the state that the handlers for pauses,
 * cleared pages and closed tabs share. A wrapper in the map holds remote objects: they are
 * released when its tab is closed, but not when their runtime has gone.
 */
import {Console} from '#core/common/events/Console.ts';
import type {Revealer} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import {DebuggerModel, RuntimeModel} from '#core/sdk/ids.ts';
import type {LinearMemoryInspectable} from '#core/sdk/runtime/LinearMemoryInspectable.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {ExtensionRemoteObject} from '#models/bindings/languagePluginValues.ts';
import type {HighlightInfo} from '#ui/components/linear_memory_inspector/addresses.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {LinearMemoryInspectorPane} from './LinearMemoryInspectorPane.ts';
import {RemoteArrayBufferWrapper} from './RemoteArrayBufferWrapper.ts';

const UIStrings = {
  couldNotOpenLinearMemory: 'Could not open linear memory inspector: failed locating buffer.',
  bufferIsEmpty: 'The buffer has no bytes to inspect.',
} as const;
const str_ = i18n.registerUIStrings('panels/linear_memory_inspector/LinearMemoryInspectorController', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

let instance: LinearMemoryInspectorController | undefined;

/** Finds the buffer behind a value, gives each buffer one tab, and keeps the tabs current while the program runs. */
export class LinearMemoryInspectorController implements Revealer<LinearMemoryInspectable> {
  readonly #pane = LinearMemoryInspectorPane.instance();
  /** By the id of their tab. */
  readonly #memories = new Map<string, RemoteArrayBufferWrapper>();

  private constructor() {
    const targetManager = TargetManager.instance();
    targetManager.observeModels(RuntimeModel, this);
    // The model itself lives on here, but the objects of its old page don't, so its tabs are
    // closed just as if the model had been removed.
    targetManager.addModelListener(DebuggerModel, 'GlobalObjectCleared', ({data}) =>
      this.modelRemoved(data.runtimeModel()),
    );
    // The tabs are refreshed independently of each other. Without a top frame no name can be
    // evaluated, so their highlights are dropped.
    targetManager.addModelListener(DebuggerModel, 'DebuggerPaused', ({data}) => {
      for (const tabId of this.#tabsOf(data.runtimeModel())) {
        void this.#refreshAtPause(tabId, data.debuggerPausedDetails()?.callFrames[0]);
      }
    });
    // Also reached through `modelRemoved`, which has already taken the entry out of the map; then
    // there is nothing left to release.
    this.#pane.addEventListener('ViewClosed', ({data: tabId}) => {
      this.#memories.get(tabId)?.release();
      this.#memories.delete(tabId);
    });
  }

  static instance(): LinearMemoryInspectorController {
    instance ??= new LinearMemoryInspectorController();
    return instance;
  }

  modelAdded(): void {}

  modelRemoved(runtimeModel: RuntimeModel): void {
    for (const tabId of this.#tabsOf(runtimeModel)) {
      // Delete it first, because closing the tab would try to release the object.
      this.#memories.delete(tabId);
      this.#pane.close(tabId);
    }
  }

  /**
   * Returns a separate array, so that `modelRemoved` can delete from the map while it loops over
   * the result.
   */
  #tabsOf(runtimeModel: RuntimeModel): string[] {
    return [...this.#memories].filter(([, memory]) => memory.runtimeModel() === runtimeModel).map(([tabId]) => tabId);
  }

  async reveal({object, expression}: LinearMemoryInspectable, omitFocus?: boolean): Promise<void> {
    // Compared with undefined below, because 0 is a valid address.
    const address = object instanceof ExtensionRemoteObject ? object.linearMemoryAddress : undefined;
    // The object of a language plugin is stored in the memory of the paused module.
    const owner =
      object instanceof ExtensionRemoteObject && address !== undefined ? await memoryOfFrame(object.callFrame) : object;
    if (!owner) {
      Console.instance().error(i18nString(UIStrings.couldNotOpenLinearMemory));
      return;
    }
    const memory = await RemoteArrayBufferWrapper.create(owner);
    // An empty buffer gets no tab, so nothing would release this wrapper later; it has to happen
    // here.
    if (!memory.length()) {
      memory.release();
      Console.instance().error(i18nString(UIStrings.bufferIsEmpty));
      return;
    }
    // The store's id is unique only within its process.
    const tabId = `${memory.runtimeModel().target().id()}:${memory.storeId}`;
    // There is no await between this lookup and the `set` below, so two reveals of one buffer that
    // overlap can't both create a tab for it.
    const known = this.#memories.get(tabId);
    if (known) {
      // The tab keeps its older wrapper and the new one is a duplicate. The update is awaited
      // because `reveal` of the pane checks the address against the length, which may have changed
      // since the last read.
      memory.release();
      await known.update();
    } else {
      this.#pane.create(tabId, memory, address);
      this.#memories.set(tabId, memory);
    }
    // Set before the pane refreshes the view. A plain buffer yields undefined here, which removes
    // the highlight of an earlier reveal.
    this.#pane.view(tabId).highlightInfo = extractHighlightInfo(object, expression);
    this.#pane.reveal(tabId, address);
    await ViewManager.instance().showView('linear-memory-inspector', false, omitFocus);
  }

  /** A highlight stays while its name still means an object of the same type at the same place. */
  async #refreshAtPause(tabId: string, callFrame?: CallFrame): Promise<void> {
    // Fetched before the await: the tab may be closed while the expression is evaluated, and the
    // pane throws for an unknown id.
    const view = this.#pane.view(tabId);
    const old = view.highlightInfo;
    const object = old?.name && callFrame ? await evaluateExpression(callFrame, old.name) : undefined;
    const current = object && extractHighlightInfo(object, old?.name);
    // If the highlight has been replaced or deleted during the evaluation, the newer state wins.
    // Otherwise type and address decide. The size isn't compared, so a highlight that stays takes
    // over the new size.
    if (view.highlightInfo === old) {
      view.highlightInfo =
        current?.type === old?.type && current?.startAddress === old?.startAddress ? current : undefined;
    }
    if (this.#memories.has(tabId)) {
      view.refreshData();
    }
  }
}

/** Asks the runtime itself; evaluating in the frame would go to the language plugin. */
async function memoryOfFrame({debuggerModel, id}: CallFrame): Promise<RemoteObject | undefined> {
  const agent = debuggerModel.target().debuggerAgent();
  // Only the first memory of the module is looked at. A failure is logged and becomes undefined,
  // which `reveal` reports to the user.
  const response = await agent.invoke_evaluateOnCallFrame({callFrameId: id, expression: 'memories[0]'});
  const error = response.getError() ?? response.exceptionDetails?.text;
  if (error) {
    console.error(error);
    return undefined;
  }
  return debuggerModel.runtimeModel().createRemoteObject(response.result);
}

/**
 * Both kinds of failure give undefined, so a name that can't be evaluated in the new frame costs
 * the highlight but doesn't stop the refresh.
 */
async function evaluateExpression(callFrame: CallFrame, expression: string): Promise<RemoteObject | undefined> {
  const result = await callFrame.evaluate({expression});
  if ('error' in result) {
    console.error(`Tried to evaluate the expression '${expression}' but got an error: ${result.error}`);
    return undefined;
  }
  if (result.exceptionDetails) {
    console.error(
      `Tried to evaluate the expression '${expression}' but got an exception: ${result.exceptionDetails.text}`,
    );
    return undefined;
  }
  return result.object;
}

/** Only objects of language plugins have an address. For a pointer, the object that it points to is highlighted. */
export function extractHighlightInfo(object: RemoteObject, expression?: string): HighlightInfo | undefined {
  if (!(object instanceof ExtensionRemoteObject)) {
    return undefined;
  }
  // For `p` described as `int *` this gives the name `*p` and the type `int`. At the next pause
  // `*p` is evaluated, and if it is described as `int`, the types match. For `r` described as `int
  // &` the name stays `r` and the type is `int`. Without an expression there is no name, so the
  // highlight ends at the next pause.
  const description = object.description ?? '';
  return {
    startAddress: object.linearMemoryAddress ?? 0,
    size: object.linearMemorySize ?? 0,
    name: expression && (description.endsWith('*') ? `*${expression}` : expression),
    type: description.replace(/ ?[*&]$/, ''),
  };
}
