import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';

/** Makes a target behave as on another machine. Backends that can't refuse the commands, which changes nothing. */
export class EmulationModel extends SDKModel {
  static readonly modelName = 'EmulationModel';
  readonly #agent: ReturnType<Target['emulationAgent']>;

  constructor(target: Target) {
    super(target);
    this.#agent = target.emulationAgent();
  }

  /** How many times slower the processor is made; 1 for its own speed. */
  async setCPUThrottlingRate(rate: number): Promise<void> {
    await this.#agent.invoke_setCPUThrottlingRate({rate});
  }

  async setHardwareConcurrency(hardwareConcurrency: number): Promise<void> {
    if (hardwareConcurrency < 1) {
      throw new Error('hardwareConcurrency must be a positive value');
    }
    await this.#agent.invoke_setHardwareConcurrencyOverride({hardwareConcurrency});
  }
}
