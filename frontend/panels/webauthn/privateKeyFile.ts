const LINE_LENGTH = 64;

/** The PEM text of a Base64 key in PKCS #8 form (RFC 7468). */
export function privateKeyFile(key: string): string {
  const marker = (position: string): string => `-----${position} PRIVATE KEY-----`;
  const lines = key.match(new RegExp(`.{1,${LINE_LENGTH}}`, 'g')) ?? [];
  return [marker('BEGIN'), ...lines, marker('END')].join('\n');
}
