import {Settings} from '#core/common/settings/Settings.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {Runtime} from '#core/root/Runtime.ts';
import type {DebuggerModel} from '#core/sdk/ids.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {Location} from './Location.ts';

/** Knows what the runtime would stop for at the next statement, and takes care that the stop harms nobody. */
export class ComingStop {
  readonly #model: DebuggerModel;
  /** A step out of the last function also ends in the next task. An unwanted stop goes on by itself. */
  #stop: 'pause' | 'step' | 'unwanted' | null = null;
  /** The last page that an inspector has left while a pause was still to come. */
  readonly #pageLeftPausing = Settings.instance().createLocalSetting('page-left-pausing', '');

  constructor(model: DebuggerModel) {
    this.#model = model;
    if (this.#pageLeftPausing.get() === this.#pageId()) {
      this.#pageLeftPausing.set('');
      this.#stop = 'unwanted';
    }
    // Tests also run where there is no page.
    globalThis.addEventListener?.('pagehide', this.#leave);
  }

  dispose(): void {
    globalThis.removeEventListener?.('pagehide', this.#leave);
  }

  /** Whether the user waits for a pause. */
  isPause(): boolean {
    return this.#stop === 'pause';
  }

  /** To be called with each command that makes the runtime stop, and with null if none will come. */
  set(stop: 'pause' | 'step' | null): void {
    this.#stop = stop;
  }

  /** The user no longer waits for a pause. If it still comes, it is shown like the end of a step. */
  endWaiting(): void {
    if (this.#stop === 'pause') {
      this.#stop = 'step';
    }
  }

  /**
   * A pause that is still to come belongs to the document and debugger for which it was asked. The next ones would ignore
   * all breakpoints until a further pause is over.
   */
  renew(): void {
    if (this.#stop && this.#model.debuggerEnabled() && this.#model.isReadyToPause()) {
      this.#stop = this.#stop === 'pause' ? 'pause' : 'unwanted';
      void this.#model.agent.invoke_pause();
    }
  }

  /**
   * To be called when the runtime has stopped. Tells whether it has done so for nothing else than an unwanted pause, or for
   * breakpoints that are outdated.
   */
  async isUnwanted(
    {callFrames, reason, data, hitBreakpoints}: Protocol.Debugger.PausedEvent,
    areOutdated: (breakpointIds: string[]) => Promise<boolean>,
  ): Promise<boolean> {
    const stop = this.#stop;
    this.#stop = null;
    const reasons = reason === 'ambiguous' ? (data?.reasons as Array<{reason: string}>) : [{reason}];
    if (
      stop === 'pause' ||
      stop === 'step' ||
      reasons.some(({reason}) => !['other', 'step'].includes(reason)) ||
      !(hitBreakpoints?.length ? await areOutdated(hitBreakpoints) : stop)
    ) {
      return false;
    }
    const {scriptId, lineNumber, columnNumber = 0} = callFrames[0].location;
    const [start, end] = [0, 1].map(length => new Location(this.#model, scriptId, lineNumber, columnNumber + length));
    const places = await this.#model.getPossibleBreakpoints(start, end, false);
    return !places.some(({type}) => type === 'debuggerStatement');
  }

  readonly #leave = (): void => {
    const type = this.#stop && this.#model.target().type();
    if (type === Type.FRAME) {
      this.#pageLeftPausing.set(this.#pageId());
    } else if (type === Type.NODE) {
      // As soon as we disconnect, Node runs a function of its own. It would hang for good if it paused there while another
      // client is connected.
      void this.#model.agent.invoke_setSkipAllPauses({skip: true});
    }
  };

  #pageId(): string {
    return `${Runtime.queryParam('ws')} ${this.#model.target().id()}`;
  }
}
