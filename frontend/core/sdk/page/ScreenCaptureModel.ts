import type {PageApi, PageDispatcher} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';

export const ScreenshotMode = Object.freeze({
  FROM_VIEWPORT: 'fromViewport',
  FROM_CLIP: 'fromClip',
  FULLPAGE: 'fullpage',
} as const);
export type ScreenshotMode = (typeof ScreenshotMode)[keyof typeof ScreenshotMode];

interface ScreencastOperation {
  id: number;
  request: Protocol.Page.StartScreencastRequest;
  callbacks: {
    /** The image is in Base64. */
    onScreencastFrame(data: string, metadata: Protocol.Page.ScreencastFrameMetadata): void;
    onScreencastVisibilityChanged(visible: boolean): void;
  };
}

/**
 * Takes screenshots and streams frames. A page can run only one stream, so the newest request is served; when it stops,
 * the previous one continues.
 */
export class ScreenCaptureModel extends SDKModel implements PageDispatcher {
  static readonly modelName = 'ScreenCaptureModel';

  readonly #agent: PageApi;
  readonly #operations: ScreencastOperation[] = [];
  #nextId = 1;

  constructor(target: Target) {
    super(target);
    this.#agent = target.pageAgent();
    target.registerPageDispatcher(this);
  }

  isCasting(): boolean {
    return this.#operations.length > 0;
  }

  /** Returns the id for `stopScreencast`. */
  async startScreencast(
    format: Protocol.Page.StartScreencastRequestFormat,
    quality: number,
    maxWidth: number | undefined,
    maxHeight: number | undefined,
    everyNthFrame: number | undefined,
    onScreencastFrame: ScreencastOperation['callbacks']['onScreencastFrame'],
    onScreencastVisibilityChanged: ScreencastOperation['callbacks']['onScreencastVisibilityChanged'],
  ): Promise<number> {
    if (this.#operations.length) {
      await this.#agent.invoke_stopScreencast();
    }
    const id = this.#nextId++;
    const request = {format, quality, maxWidth, maxHeight, everyNthFrame};
    this.#operations.push({id, request, callbacks: {onScreencastFrame, onScreencastVisibilityChanged}});
    void this.#agent.invoke_startScreencast(request);
    return id;
  }

  /** Only the newest screencast can be stopped. Any other id throws and changes nothing. */
  stopScreencast(id: number): void {
    if (!this.#operations.length) {
      throw new Error('There is no screencast operation to stop.');
    }
    if (this.#operations.at(-1)?.id !== id) {
      throw new Error('Trying to stop a screencast operation that is not being served right now.');
    }
    this.#operations.pop();
    void this.#agent.invoke_stopScreencast();
    const previous = this.#operations.at(-1);
    if (previous) {
      void this.#agent.invoke_startScreencast(previous.request);
    }
  }

  screencastFrame({data, metadata, sessionId}: Protocol.Page.ScreencastFrameEvent): void {
    // Acknowledged first, so that the page can already prepare the next frame.
    void this.#agent.invoke_screencastFrameAck({sessionId});
    this.#operations.at(-1)?.callbacks.onScreencastFrame(data, metadata);
  }

  screencastVisibilityChanged({visible}: Protocol.Page.ScreencastVisibilityChangedEvent): void {
    this.#operations.at(-1)?.callbacks.onScreencastVisibilityChanged(visible);
  }

  /** An image of the page without highlights, in Base64; null if the page refuses. */
  async captureScreenshot(
    format: Protocol.Page.CaptureScreenshotRequestFormat,
    quality: number,
    mode: ScreenshotMode,
    clip?: Protocol.Page.Viewport,
  ): Promise<string | null> {
    if (!Object.values(ScreenshotMode).includes(mode)) {
      throw new Error('Unexpected or unspecified screnshotMode');
    }
    await OverlayModel.muteHighlight();
    const {data} = await this.#agent.invoke_captureScreenshot({
      format,
      quality,
      fromSurface: true,
      captureBeyondViewport: mode !== 'fromViewport',
      clip: mode === 'fromClip' ? clip : undefined,
    });
    await OverlayModel.unmuteHighlight();
    return data ?? null;
  }
}
