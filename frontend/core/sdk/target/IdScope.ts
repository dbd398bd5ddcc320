import type {Target} from './Target.ts';

/**
 * The time in which a target's ids mean the same things. A page that moves to another site keeps its target but gets a new
 * process, which gives the ids of scripts, execution contexts and exceptions again from the start. So whatever outlives a
 * page keeps this scope with its ids, and asks `isCurrent` before it looks them up.
 */
export class IdScope {
  readonly target: Target;

  constructor(target: Target) {
    this.target = target;
  }

  isCurrent(): boolean {
    return this.target.idScope() === this;
  }
}
