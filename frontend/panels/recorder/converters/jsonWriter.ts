import type {FlowWriter} from './FlowWriter.ts';

/** The recording's own format. The steps come last, and each of them is valid JSON by itself. */
export const jsonWriter: FlowWriter = {
  beforeSteps(out, {steps: _, ...head}) {
    const fields = JSON.stringify(head, null, out.unit).split('\n').slice(1, -1);
    out
      .open('{')
      .line(`${fields.map(field => field.slice(out.unit.length)).join('\n')},`)
      .open('"steps": [');
  },
  step(out, step, place) {
    const isFollowed = place && place.index < place.flow.steps.length - 1;
    out.line(JSON.stringify(step, null, out.unit) + (isFollowed ? ',' : ''));
  },
  afterSteps(out) {
    out.close(']').close('}');
  },
};
