import type * as Protocol from '#core/protocol_client/protocol.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Capability, type Target} from '#core/sdk/target/Target.ts';

export interface PaintProfilerLogItem {
  method: string;
  params?: Record<string, unknown> | null;
  /** The command's index in the log. */
  commandIndex: number;
}

export interface SnapshotWithRect {
  rect: Protocol.DOM.Rect;
  snapshot: PaintProfilerSnapshot;
}

/** Makes the browser take snapshots of what is painted. The caller owns a reference to each snapshot. */
export class PaintProfilerModel extends SDKModel {
  static readonly modelName = 'PaintProfilerModel';
  readonly layerTreeAgent = this.target().layerTreeAgent();

  /** Null if the target isn't a page. Registers the model on demand, so that pages which never use it don't load it. */
  static forTarget(target: Target): PaintProfilerModel | null {
    SDKModel.register(PaintProfilerModel, {capabilities: Capability.DOM, autostart: false});
    return target.model(PaintProfilerModel);
  }

  async loadSnapshotFromFragments(tiles: Protocol.LayerTree.PictureTile[]): Promise<PaintProfilerSnapshot | null> {
    const {snapshotId} = await this.layerTreeAgent.invoke_loadSnapshot({tiles});
    return snapshotId ? new PaintProfilerSnapshot(this, snapshotId) : null;
  }

  loadSnapshot(picture: string): Promise<PaintProfilerSnapshot | null> {
    return this.loadSnapshotFromFragments([{x: 0, y: 0, picture}]);
  }

  async makeSnapshot(layerId: string): Promise<PaintProfilerSnapshot | null> {
    const {snapshotId} = await this.layerTreeAgent.invoke_makeSnapshot({layerId});
    return snapshotId ? new PaintProfilerSnapshot(this, snapshotId) : null;
  }
}

/** The browser keeps the snapshot until its last reference is released. */
export class PaintProfilerSnapshot {
  readonly #agent: PaintProfilerModel['layerTreeAgent'];
  readonly #id: string;
  #references = 1;

  constructor(model: PaintProfilerModel, id: string) {
    this.#agent = model.layerTreeAgent;
    this.#id = id;
  }

  addReference(): void {
    console.assert(this.#references > 0, 'Referencing a dead object');
    this.#references++;
  }

  release(): void {
    console.assert(this.#references > 0, 'release is already called on the object');
    if (--this.#references === 0) {
      void this.#agent.invoke_releaseSnapshot({snapshotId: this.#id});
    }
  }

  /** The image as a data URL. */
  async replay(scale?: number, fromStep?: number, toStep?: number): Promise<string | undefined> {
    return (await this.#agent.invoke_replaySnapshot({snapshotId: this.#id, fromStep, toStep, scale: scale || 1}))
      .dataURL;
  }

  /** For each run, the time in seconds that each command took. */
  async profile(clipRect: Protocol.DOM.Rect | null): Promise<number[][] | undefined> {
    const request = {snapshotId: this.#id, minRepeatCount: 5, minDuration: 1, clipRect: clipRect ?? undefined};
    return (await this.#agent.invoke_profileSnapshot(request)).timings;
  }

  async commandLog(): Promise<PaintProfilerLogItem[] | null> {
    const {commandLog} = await this.#agent.invoke_snapshotCommandLog({snapshotId: this.#id});
    return commandLog?.map((entry, commandIndex) => ({...entry, commandIndex}) as PaintProfilerLogItem) ?? null;
  }
}
