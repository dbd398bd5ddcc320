import type {Browser} from '#services/dedezuduz/Browser.ts';
import type {Page} from '#services/dedezuduz/Page.ts';
import type {Step} from '../models/Schema.ts';

export interface ReplayedPage {
  page: Page;
  browser: Browser;
  signal: AbortSignal;
}

export class StepRunner {
  readonly #replayed: ReplayedPage;

  constructor(replayed: ReplayedPage) {
    this.#replayed = replayed;
  }

  async run(step: Step, timeout: number): Promise<void> {
    this.#replayed.signal.throwIfAborted();
    throw new Error(`${step.type} can't be replayed yet, within ${timeout} ms`);
  }
}
