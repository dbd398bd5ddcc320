/**
 * Parses the text of a CSS step easing into its number of steps and the position of the jump.
 */
const FORM = /^steps\((\d+)(?:, (start|middle))?\)$/;

/** An easing that jumps instead of moving. */
export class StepTimingFunction {
  readonly steps: number;
  readonly stepAtPosition: 'start' | 'middle' | 'end';

  constructor(steps: number, stepAtPosition: StepTimingFunction['stepAtPosition']) {
    this.steps = steps;
    this.stepAtPosition = stepAtPosition;
  }

  /**
   * The text steps(4, start) gives 4 and start, steps(4) gives 4 and end, and ease gives null.
   */
  static parse(text: string): StepTimingFunction | null {
    const match = FORM.exec(text);
    return match && new StepTimingFunction(Number(match[1]), (match[2] as 'start' | 'middle') ?? 'end');
  }
}
