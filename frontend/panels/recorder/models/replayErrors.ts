/** An error of the step itself, so retrying is useless. Users read its message. */
export class StepError extends Error {}

/** No element matched the selectors in time. */
export class MissingElementError extends StepError {}
