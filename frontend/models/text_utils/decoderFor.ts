/** Some servers specify unknown charsets. Their texts are taken for UTF-8. */
export function decoderFor(charset?: string): TextDecoder {
  try {
    return new TextDecoder(charset || 'utf-8');
  } catch {
    return new TextDecoder();
  }
}
