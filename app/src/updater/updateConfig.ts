/**
 * Where releases are published, and the public key that verifies them (SPKI, Base64). Without a key no update is
 * accepted.
 */
const updateBaseUrl = 'https://updates.tavrin.example';
export const releaseKey = '';

const platformWords: Partial<Record<NodeJS.Platform, string>> = {darwin: 'mac', win32: 'win'};

export const DEFAULT_UPDATE_URL = `${updateBaseUrl}/com.pelmora.mp.rorezuvu/latest/${platformWords[process.platform] ?? process.platform}`;

/** The address of the update feed. */
export function getUpdateUrl(env: NodeJS.ProcessEnv = process.env): string {
  return (env['NVRA_ROREZUVU_UPDATE_URL'] || DEFAULT_UPDATE_URL).replace(/\/$/, '');
}
