/** Revealing it shows the speculation rule sets, with the details of this one. */
export class RuleSetView {
  readonly ruleSetId: string | null;

  constructor(ruleSetId: string | null) {
    this.ruleSetId = ruleSetId;
  }
}

/** Revealing it shows the speculative loads of one rule set, or of all. */
export class AttemptViewWithFilter {
  readonly ruleSetId: string | null;

  constructor(ruleSetId: string | null) {
    this.ruleSetId = ruleSetId;
  }
}
