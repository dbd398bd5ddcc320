/*
 * Builds the identities that a device can present: a user agent string and, except for Safari, the
 * client hint metadata that goes with it. The "%s" in the engine part stays unfilled here, so
 * whoever sends such a string must replace it first.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';

/** How a device identifies itself. "Vavezo/%s" is replaced with the name and version of this browser. */
export interface Identity {
  userAgent: string;
  metadata?: Protocol.Emulation.UserAgentMetadata;
}

const ENGINE = 'AppleWebKit/537.36 (KHTML, like Gecko) Vavezo/%s';

/**
 * The `mobile` flag goes into both parts, so they can't disagree: android('14', 'X', false) drops
 * "Mobile " from the string and sets the hint to false.
 */
export function android(version: string, model: string, mobile = true): Identity {
  return {
    userAgent: `Mozilla/5.0 (Linux; Android ${version}; ${model}) ${ENGINE} ${mobile ? 'Mobile ' : ''}Safari/537.36`,
    metadata: {platform: 'Android', platformVersion: version, architecture: '', model, mobile},
  };
}

export function desktop(system: string, platform: string, platformVersion: string, architecture = 'x86'): Identity {
  return {
    userAgent: `Mozilla/5.0 (${system}) ${ENGINE} Safari/537.36`,
    metadata: {platform, platformVersion, architecture, model: '', mobile: false},
  };
}

// Safari sends no client hints.
const safari = (system: string, build = ''): Identity => ({
  userAgent: `Mozilla/5.0 (${system}) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/18.5 ${build ? `${build} Safari/604.1` : 'Safari/605.1.15'}`,
});

/**
 * With a build the string ends in "Mobile/15E148 Safari/604.1", without one in "Safari/605.1.15".
 */
export const IPHONE = safari('iPhone; CPU iPhone OS 18_5 like Mac OS X', 'Mobile/15E148');
export const IPAD = safari('iPad; CPU OS 18_5 like Mac OS X', 'Mobile/15E148');
export const MAC_SAFARI = safari('Macintosh; Intel Mac OS X 10_15_7');
export const WINDOWS = desktop('Windows NT 10.0; Win64; x64', 'Windows', '15.0.0');
