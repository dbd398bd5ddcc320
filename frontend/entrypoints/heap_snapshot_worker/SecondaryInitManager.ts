/*
 * Computes retainers, dominators and retained sizes from three messages and posts them back as one
 * result. Each message resolves a promise, and `#compute` takes these up as it needs them, so it
 * gets as far as the input received allows.
 */
import {withResolvers} from '#core/platform/PromiseUtilities.ts';
import {createBitVector} from '#core/platform/TypedArrayUtilities.ts';
import {
  buildDominatedNodes,
  buildRetainers,
  calculateDominatorsAndRetainedSizes,
  type GraphShape,
  type ProblemReport,
  type Retention,
} from './dominators.ts';

interface EdgeKinds {
  rootNodeOrdinal: number;
  impliedRoots: readonly number[];
  essentialEdgesBuffer: ArrayBuffer;
  weakEdgesBuffer: ArrayBuffer;
}

export type StepMessage =
  {step: 1; args: GraphShape} | {step: 2; args: EdgeKinds} | {step: 3; args: {nodeSelfSizes: Uint32Array}};

export type SecondWorkerMessage =
  {problemReport: ProblemReport} | {resultsFromSecondWorker: Retention} | {error: string};

/** The second worker's share of building a snapshot. It starts on each step as soon as the first worker sends it. */
export class SecondaryInitManager {
  readonly #port: MessagePort;
  readonly #shape = withResolvers<GraphShape>();
  readonly #edgeKinds = withResolvers<EdgeKinds>();
  readonly #selfSizes = withResolvers<Uint32Array>();

  constructor(port: MessagePort) {
    this.#port = port;
    // Only stores the input, so a step that arrives while an earlier one is being worked on is not
    // lost.
    port.onmessage = ({data}: MessageEvent<StepMessage>) => {
      if (data.step === 1) {
        this.#shape.resolve(data.args);
      } else if (data.step === 2) {
        this.#edgeKinds.resolve(data.args);
      } else {
        this.#selfSizes.resolve(data.args.nodeSelfSizes);
      }
    };
    // Turns a failure into a message, since the first worker would otherwise wait for results
    // without end.
    this.#compute().catch((error: Error) => this.#send({error: `${error}\n${error?.stack}`}));
  }

  async #compute(): Promise<void> {
    const shape = await this.#shape.promise;
    // Needs nothing but the shape, so it need not wait for the edge kinds.
    const retainers = buildRetainers(shape);
    const {rootNodeOrdinal, impliedRoots, essentialEdgesBuffer, weakEdgesBuffer} = await this.#edgeKinds.promise;
    // The self sizes are handed over as a promise, so this call can begin before they arrive.
    const dominators = await calculateDominatorsAndRetainedSizes(
      {
        ...shape,
        ...retainers,
        rootNodeOrdinal,
        impliedRoots,
        essentialEdges: createBitVector(essentialEdgesBuffer),
        weakEdges: createBitVector(weakEdgesBuffer),
        reportProblem: problemReport => this.#send({problemReport}),
      },
      this.#selfSizes.promise,
    );
    const dominated = buildDominatedNodes(
      shape.nodeCount,
      dominators.dominatorsTree,
      rootNodeOrdinal,
      shape.nodeFieldCount,
    );
    const results: Retention = {...retainers, ...dominators, ...dominated};
    // Transfers the arrays instead of copying them. Each needs a buffer of its own, because
    // listing one twice makes `postMessage` throw.
    this.#send(
      {resultsFromSecondWorker: results},
      Object.values(results).map(array => array.buffer),
    );
  }

  #send(message: SecondWorkerMessage, transfer: Transferable[] = []): void {
    this.#port.postMessage(message, transfer);
  }
}
