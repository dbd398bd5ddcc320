/** The characters of windows-1252 for the bytes from 0x80 on. Latin-1 has control characters there. */
const WINDOWS_CHARACTERS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ';

/** The bytes of a text that was read as Latin-1 or windows-1252. Null if it has other characters. */
export function bytesOfLatin(text: string): Uint8Array<ArrayBuffer> | null {
  const bytes = new Uint8Array(text.length);
  for (let index = 0; index < text.length; index++) {
    const code = text.charCodeAt(index);
    const windowsByte = code > 0xff ? WINDOWS_CHARACTERS.indexOf(text[index]) : -1;
    if (code > 0xff && windowsByte === -1) {
      return null;
    }
    bytes[index] = windowsByte === -1 ? code : 0x80 + windowsByte;
  }
  return bytes;
}

/**
 * Corrects a text in UTF-8 that a backend has read as Latin-1 or windows-1252, with a character for each byte. Returns
 * other texts unchanged.
 */
export function readAsUtf8(text: string): string {
  const bytes = /[^\x00-\x7f]/.test(text) ? bytesOfLatin(text) : null;
  try {
    return bytes ? new TextDecoder('utf-8', {fatal: true, ignoreBOM: true}).decode(bytes) : text;
  } catch {
    return text;
  }
}
