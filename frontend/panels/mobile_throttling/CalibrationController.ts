import {
  type CalibratedCPUThrottling,
  CalibrationError,
  CPUThrottlingManager,
} from '#core/sdk/emulation/CPUThrottlingManager.ts';
import {EmulationModel} from '#core/sdk/emulation/EmulationModel.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {calibrationScript} from './calibrationScript.ts';

/** The benchmark's scores on typical phones. */
const MID_TIER_SCORE = 1000;
const LOW_TIER_SCORE = 264;
const MAX_STEPS = 8;
const CLOSE_ENOUGH = 10;

const round = (rate: number) => Number(rate.toFixed(2));

type Steps<Result> = AsyncGenerator<{progress: number}, Result>;

/** One calibration: finds the throttling rates at which this machine runs a benchmark as slowly as a phone. */
export class CalibrationController {
  #state: 'idle' | 'running' | 'aborting' = 'idle';
  #page?: {runtimeModel: RuntimeModel; emulationModel: EmulationModel; url: string};
  #endWatchingLeave?: () => void;
  readonly #scores = new Map<number, number>();
  #result?: CalibratedCPUThrottling;

  /**
   * Replaces the page by a blank one; returns false if there is no page. Always call `end` afterwards, even after a
   * failure.
   */
  async start(): Promise<boolean> {
    const target = TargetManager.instance().primaryPageTarget();
    const runtimeModel = target?.model(RuntimeModel);
    const emulationModel = target?.model(EmulationModel);
    if (!target || !runtimeModel || !emulationModel) {
      return false;
    }
    this.#state = 'running';
    this.#page = {runtimeModel, emulationModel, url: target.inspectedURL()};
    this.#endWatchingLeave = target.model(ResourceTreeModel)?.returnIfLeft(this.#page.url);
    await target.pageAgent().invoke_navigate({url: 'about:blank'});
    await this.#evaluate(calibrationScript());
    // Warms up, so that the engine optimises the benchmark.
    await this.#measure();
    return true;
  }

  /** Takes effect at the next measurement. */
  abort(): void {
    if (this.#state === 'running') {
      this.#state = 'aborting';
    }
  }

  result(): CalibratedCPUThrottling | undefined {
    return this.#result;
  }

  /** Restores the page's address and the throttling that the user has chosen. */
  async end(): Promise<void> {
    if (this.#state === 'idle' || !this.#page) {
      return;
    }
    this.#state = 'idle';
    this.#endWatchingLeave?.();
    const {emulationModel, url} = this.#page;
    await emulationModel.setCPUThrottlingRate(CPUThrottlingManager.instance().cpuThrottlingRate());
    // Scripts can't navigate to the browser's own pages or to files.
    await this.#evaluate(/^https?:/.test(url) ? `location.href = ${JSON.stringify(url)}` : 'history.back()');
  }

  async *iterator(): Steps<void> {
    yield {progress: 0};
    const result: CalibratedCPUThrottling = {};
    this.#result = result;
    let score = await this.#scoreAt(1);
    if (score < MID_TIER_SCORE) {
      // Another program may have distorted the scores.
      this.#scores.clear();
      score = await this.#scoreAt(1);
    }
    if (score < MID_TIER_SCORE) {
      result.mid = CalibrationError.DEVICE_TOO_WEAK;
    }
    if (score < LOW_TIER_SCORE) {
      result.low = CalibrationError.DEVICE_TOO_WEAK;
      return;
    }
    const low = yield* this.#search(LOW_TIER_SCORE, 1, (score / LOW_TIER_SCORE) * 1.5, result.mid ? 0.5 : 0);
    result.low = low;
    if (!result.mid) {
      yield {progress: 0.5};
      const estimate = low / (MID_TIER_SCORE / LOW_TIER_SCORE);
      result.mid = yield* this.#search(MID_TIER_SCORE, estimate * 0.75, estimate * 1.25, 0.5);
    }
    yield {progress: 1};
  }

  async *#search(targetScore: number, from: number, to: number, progress: number): Steps<number> {
    let [lower, upper] = [from, to];
    let rate = 1;
    for (let step = 1; step <= MAX_STEPS; step++) {
      // A rate below 1 would mean a faster processor.
      rate = Math.max(round((lower + upper) / 2), 1);
      const score = await this.#scoreAt(rate);
      if (Math.abs(score - targetScore) < CLOSE_ENOUGH) {
        break;
      }
      [lower, upper] = score < targetScore ? [lower, rate] : [rate, upper];
      yield {progress: progress + step / MAX_STEPS / 2};
    }
    return rate;
  }

  async #scoreAt(rate: number): Promise<number> {
    this.#checkRunning();
    let score = this.#scores.get(rate);
    if (score === undefined) {
      await this.#page!.emulationModel.setCPUThrottlingRate(rate);
      score = await this.#measure();
      this.#scores.set(rate, score);
    }
    return score;
  }

  async #measure(): Promise<number> {
    this.#checkRunning();
    const {value, description} = (await this.#evaluate('runBenchmark()')).result ?? {};
    this.#checkRunning();
    if (!Number.isFinite(value)) {
      throw new Error(`unexpected score from benchmark: ${value}${description ? `\n${description}` : ''}`);
    }
    return value as number;
  }

  #checkRunning(): void {
    if (this.#state !== 'running') {
      this.#result = undefined;
      throw new Error('Calibration has been canceled');
    }
  }

  #evaluate(expression: string) {
    return this.#page!.runtimeModel.target().runtimeAgent().invoke_evaluate({expression});
  }
}
