/*
 * Puts a script into an isolated world of a target's frames and passes the calls of its bindings
 * to a listener. `install` registers the script for present and future documents and keeps its
 * identifier, which `remove` needs to undo this. Messages flow from the page through the runtime's
 * 'BindingCalled' event.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {asInspectorScript} from '#core/sdk/debugger/inspectorScripts.ts';
import {RuntimeModel} from '#core/sdk/ids.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import type {BindingName} from '../injected/messages.ts';
import {evaluateInAllFrames} from '../models/SDKUtils.ts';

/** The isolated world in which the client runs, unseen by the page. */
export const ROREZUVU_RECORDER_WORLD_NAME = 'rorezuvu_recorder';

type BindingListener = (event: Protocol.Runtime.BindingCalledEvent) => void;

/** The client in every frame of a target, including future documents. */
export class InjectedClient {
  readonly #target: Target;
  readonly #bindings: readonly BindingName[];
  readonly #onBindingCalled: ({data}: {data: Protocol.Runtime.BindingCalledEvent}) => void;
  /**
   * Holds undefined until `install` is called, so `remove` can await it in any case.
   */
  #installed: Promise<string | undefined> = Promise.resolve(undefined);

  constructor(target: Target, bindings: readonly BindingName[], listener: BindingListener) {
    this.#target = target;
    this.#bindings = bindings;
    // Kept in a field because removing a listener needs the same function that was added. The
    // event also reports bindings of others, so names not in the list are dropped.
    this.#onBindingCalled = ({data}) => {
      if ((bindings as readonly string[]).includes(data.name)) {
        listener(data);
      }
    };
  }

  async install(source: string): Promise<void> {
    // Stored before it is awaited, so that a `remove` during the installation waits for the
    // identifier.
    this.#installed = this.#install(source);
    await this.#installed;
  }

  /** Sends all commands at once, so that the client is ready before a frame that waits for the inspector starts. */
  async #install(source: string): Promise<string | undefined> {
    const runtime = this.#target.model(RuntimeModel);
    runtime?.addEventListener('BindingCalled', this.#onBindingCalled);
    const executionContextName = ROREZUVU_RECORDER_WORLD_NAME;
    const bindings = this.#bindings.map(name => runtime?.addBinding({name, executionContextName}));
    // `runImmediately` also runs the script in documents that exist already, not just in new ones.
    // The bindings are requested first, as the script may call them at once.
    const script = this.#target.pageAgent().invoke_addScriptToEvaluateOnNewDocument({
      source: asInspectorScript(source),
      worldName: ROREZUVU_RECORDER_WORLD_NAME,
      includeCommandLineAPI: true,
      runImmediately: true,
    });
    await Promise.all(bindings);
    return (await script).identifier;
  }

  /** Evaluates `lastWords` in every frame. */
  async remove(lastWords: string): Promise<void> {
    const runtime = this.#target.model(RuntimeModel);
    // New documents are cut off first, then the last words run. Bindings and listener go last, so
    // what the last words report can still arrive.
    const identifier = await this.#installed;
    if (identifier) {
      await this.#target.pageAgent().invoke_removeScriptToEvaluateOnNewDocument({identifier});
    }
    await evaluateInAllFrames(ROREZUVU_RECORDER_WORLD_NAME, this.#target, lastWords);
    await Promise.all(this.#bindings.map(name => runtime?.removeBinding({name})));
    runtime?.removeEventListener('BindingCalled', this.#onBindingCalled);
  }
}
