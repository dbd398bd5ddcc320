import {withResolvers} from '#core/platform/PromiseUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Page} from '#services/dedezuduz/Page.ts';
import type {ProtocolSession} from '#services/dedezuduz/ProtocolSession.ts';
import {failureText} from './failureTexts.ts';
import type {TimeLimit} from './TimeLimit.ts';

const enabled = new WeakMap<ProtocolSession, Promise<unknown>>();

/** Resolves once the session reports events of its page. */
function enableOnce(session: ProtocolSession): Promise<unknown> {
  const answer = enabled.get(session) ?? session.send('Page.enable');
  enabled.set(session, answer);
  return answer;
}

/** Counts the navigations of one frame since its construction, and those of the whole page, which end the frame. */
export class Navigations {
  readonly #removals: Array<() => void> = [];
  readonly #ready: Promise<unknown>;
  readonly #left = withResolvers<void>();
  #count = 0;
  #loadingFrame?: string;
  #onChange: () => void = () => {};

  constructor(page: Page, frameId: string) {
    const sessions = page.sessions();
    for (const session of sessions) {
      const on = <T>(event: string, isOfFrame: (parameters: T) => boolean, react: (parameters: T) => void) =>
        this.#removals.push(
          session.on(event, (parameters: T) => {
            if (isOfFrame(parameters)) {
              react(parameters);
              this.#onChange();
            }
          }),
        );
      const hasId = (parameters: {frameId: string}) => parameters.frameId === frameId;
      on<Protocol.Page.FrameNavigatedEvent>(
        'Page.frameNavigated',
        ({frame}) => frame.id === frameId || frame.id === page.targetId,
        ({frame, type}) => {
          this.#left.resolve();
          this.#count++;
          this.#loadingFrame = type === 'BackForwardCacheRestore' ? undefined : frame.id;
        },
      );
      on('Page.navigatedWithinDocument', hasId, () => this.#count++);
      // The frame has moved to another process, or was removed with its page.
      on('Page.frameDetached', hasId, () => this.#count++);
      on<Protocol.Page.FrameStoppedLoadingEvent>(
        'Page.frameStoppedLoading',
        ({frameId}) => frameId === this.#loadingFrame,
        () => {
          this.#loadingFrame = undefined;
        },
      );
    }
    // A frame that goes meanwhile has nothing to report.
    this.#ready = Promise.allSettled(sessions.map(enableOnce));
  }

  /** Resolves when the frame has its next document. */
  get left(): Promise<void> {
    return this.#left.promise;
  }

  async ready(): Promise<void> {
    await this.#ready;
  }

  /** A document that is still loading when the time is up counts too. */
  async happened(count: number, limit: TimeLimit): Promise<void> {
    if (!count) {
      return;
    }
    const message = () => failureText('noNavigation', {time: limit.milliseconds});
    await limit.race(
      this.#until(() => this.#count >= count),
      message,
    );
    await limit
      .race(
        this.#until(() => !this.#loadingFrame),
        message,
      )
      .catch(() => {});
  }

  #until(test: () => boolean): Promise<void> {
    return new Promise(resolve => {
      this.#onChange = () => {
        if (test()) {
          resolve();
        }
      };
      this.#onChange();
    });
  }

  dispose(): void {
    for (const remove of this.#removals) {
      remove();
    }
  }
}
