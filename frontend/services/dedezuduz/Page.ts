import type * as Protocol from '#core/protocol_client/protocol.ts';
import {Input, type Point} from './Input.ts';
import type {ProtocolSession} from './ProtocolSession.ts';

export interface RemoteFrame {
  session: ProtocolSession;
  /** The session of the parent frame. */
  parent: ProtocolSession;
}

/** A page or popup with a session of its own. */
export class Page {
  readonly session: ProtocolSession;
  readonly targetId: string;
  readonly input: Input;
  /** Frames that run in another process than their parent, by the ids of their targets, which are also the frames'. */
  readonly remoteFrames = new Map<string, RemoteFrame>();
  /** The dialog that keeps the page from answering. Known while the domain "Page" is enabled. */
  openDialog: Protocol.Page.JavascriptDialogOpeningEvent | null = null;
  readonly #info: () => Protocol.Target.TargetInfo;

  constructor(session: ProtocolSession, targetId: string, info: () => Protocol.Target.TargetInfo) {
    this.session = session;
    this.targetId = targetId;
    this.input = new Input(session);
    this.#info = info;
    session.on('Page.javascriptDialogOpening', (dialog: Protocol.Page.JavascriptDialogOpeningEvent) => {
      this.openDialog = dialog;
    });
    session.on('Page.javascriptDialogClosed', () => {
      this.openDialog = null;
    });
  }

  url(): string {
    return this.#info().url;
  }

  /** The sessions of the page and its remote frames. */
  sessions(): ProtocolSession[] {
    return [this.session, ...[...this.remoteFrames.values()].map(({session}) => session)].filter(
      session => !session.hasEnded(),
    );
  }

  /** Ends the sessions, too: a page that is gone no longer answers. */
  async close(): Promise<void> {
    await this.session.send('Page.close');
    for (const session of this.sessions()) {
      session.end('The page was closed');
    }
  }

  /** The element that shows a remote frame, with the session of its document. Null for the page's own session. */
  async ownerOf(session: ProtocolSession): Promise<{parent: ProtocolSession; backendNodeId: number} | null> {
    const remote = [...this.remoteFrames].find(([, frame]) => frame.session === session);
    if (!remote) {
      return null;
    }
    const [frameId, {parent}] = remote;
    const {backendNodeId} = await parent.send('DOM.getFrameOwner', {frameId});
    return {parent, backendNodeId};
  }

  /** Converts a point in the view of a session to the page's own, in which the mouse moves. */
  async pointFrom(session: ProtocolSession, {x, y}: Point): Promise<Point> {
    const owner = await this.ownerOf(session);
    if (!owner) {
      return {x, y};
    }
    const {parent, backendNodeId} = owner;
    const {model} = await parent.send('DOM.getBoxModel', {backendNodeId});
    return this.pointFrom(parent, {x: x + model.content[0], y: y + model.content[1]});
  }
}
