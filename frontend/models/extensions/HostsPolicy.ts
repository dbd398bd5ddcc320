import {HostUrlPattern} from './HostUrlPattern.ts';

export interface HostsPolicyDescription {
  runtimeAllowedHosts?: string[];
  runtimeBlockedHosts?: string[];
}

/** Which pages an extension may touch: all but the blocked ones, and of these the allowed ones. */
export class HostsPolicy {
  readonly runtimeAllowedHosts: readonly HostUrlPattern[];
  readonly runtimeBlockedHosts: readonly HostUrlPattern[];

  private constructor(allowed: HostUrlPattern[], blocked: HostUrlPattern[]) {
    this.runtimeAllowedHosts = allowed;
    this.runtimeBlockedHosts = blocked;
  }

  /** Nothing when one of the patterns is invalid: a policy that was half understood would allow too much. */
  static create(description: HostsPolicyDescription = {}): HostsPolicy | undefined {
    const allowed = parseAll(description.runtimeAllowedHosts);
    const blocked = parseAll(description.runtimeBlockedHosts);
    return allowed && blocked && new HostsPolicy(allowed, blocked);
  }

  /** Without a URL nothing can be excepted, so that any blocked host refuses. */
  isAllowedOnURL(url?: string): boolean {
    if (!url) {
      return !this.runtimeBlockedHosts.length;
    }
    const matches = (pattern: HostUrlPattern) => pattern.matchesUrl(url);
    return !this.runtimeBlockedHosts.some(matches) || this.runtimeAllowedHosts.some(matches);
  }
}

function parseAll(patterns: string[] = []): HostUrlPattern[] | undefined {
  const parsed = patterns.map(pattern => HostUrlPattern.parse(pattern));
  return parsed.every(pattern => pattern !== undefined) ? parsed : undefined;
}
