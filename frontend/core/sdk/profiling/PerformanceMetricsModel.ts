import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Capability} from '#core/sdk/target/Target.ts';

/** The metrics that only ever grow, each with its highest possible growth per second. */
const MAX_RATES = new Map([
  ['TaskDuration', 1],
  ['ScriptDuration', 1],
  ['LayoutDuration', 1],
  ['RecalcStyleDuration', 1],
  ['LayoutCount', Infinity],
  ['RecalcStyleCount', Infinity],
]);

/** Performance metrics of a page. Durations and counts are given per second since the last request. */
export class PerformanceMetricsModel extends SDKModel {
  static readonly modelName = 'PerformanceMetricsModel';
  readonly #agent = this.target().performanceAgent();
  readonly #previous = new Map<string, {value: number; timestamp: number}>();

  /** Call this before the models are observed. */
  static ensureRegistered(): void {
    SDKModel.register(PerformanceMetricsModel, {capabilities: Capability.DOM, autostart: false});
  }

  async enable(): Promise<void> {
    await this.#agent.invoke_enable({});
  }

  async disable(): Promise<void> {
    await this.#agent.invoke_disable();
  }

  /** Returns no metrics if the request fails. */
  async requestMetrics(): Promise<{metrics: Map<string, number>; timestamp: number}> {
    const response = await this.#agent.invoke_getMetrics();
    const timestamp = performance.now();
    const metrics = new Map<string, number>();
    for (const {name, value} of response.metrics ?? []) {
      const maxRate = MAX_RATES.get(name);
      const last = this.#previous.get(name);
      const rate = last?.value ? (1000 * (value - last.value)) / (timestamp - last.timestamp) : 0;
      metrics.set(name, maxRate ? Math.min(Math.max(rate || 0, 0), maxRate) : value);
      this.#previous.set(name, {value, timestamp});
    }
    return {metrics, timestamp};
  }
}
