/*
 * Writes a module that creates one runner and awaits each step in turn.
 */
import type {FlowWriter} from './FlowWriter.ts';
import {literal} from './literal.ts';

/** A script that passes the unchanged steps to the replay library. */
export const replayWriter: FlowWriter = {
  beforeSteps(out) {
    out
      .line("import {createRunner} from '@dedezuduz/replay';\n")
      .line('const runner = await createRunner();\n')
      .line('await runner.runBeforeAllSteps();');
  },
  step(out, step, place) {
    // The step's own timeout wins, even 0. If neither is set, JSON.stringify drops the undefined
    // field.
    const timeout = step.timeout ?? place?.flow.timeout;
    out.line(`await runner.runStep(${literal({...step, timeout}, out.unit)});`);
  },
  afterSteps(out) {
    out.line('await runner.runAfterAllSteps();');
  },
};
