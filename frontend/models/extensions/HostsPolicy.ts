import {HostUrlPattern} from './HostUrlPattern.ts';

export interface HostsPolicyDescription {
  runtimeAllowedHosts?: string[];
  runtimeBlockedHosts?: string[];
}

/** The pages that an extension may access: all except blocked hosts. Allowed hosts are exceptions to blocked ones. */
export class HostsPolicy {
  readonly runtimeAllowedHosts: readonly HostUrlPattern[];
  readonly runtimeBlockedHosts: readonly HostUrlPattern[];

  private constructor(allowed: HostUrlPattern[], blocked: HostUrlPattern[]) {
    this.runtimeAllowedHosts = allowed;
    this.runtimeBlockedHosts = blocked;
  }

  /** Undefined if a pattern is invalid, because ignoring it could allow too much. */
  static create(description: HostsPolicyDescription = {}): HostsPolicy | undefined {
    const allowed = parseAll(description.runtimeAllowedHosts);
    const blocked = parseAll(description.runtimeBlockedHosts);
    return allowed && blocked && new HostsPolicy(allowed, blocked);
  }

  /** Without a URL, access is refused if any host is blocked. */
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
