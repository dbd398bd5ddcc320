/** An object that lies in the memory. */
export interface HighlightInfo {
  startAddress: number;
  /** In bytes. */
  size: number;
  name?: string;
  type: string;
}

export function isInHighlight(address: number, highlight?: HighlightInfo): boolean {
  return (
    highlight !== undefined && highlight.startAddress <= address && address < highlight.startAddress + highlight.size
  );
}

export function toHexString(number: number, width: number, prefix: boolean): string {
  return (prefix ? '0x' : '') + number.toString(16).toUpperCase().padStart(width, '0');
}

export function formatAddress(address: number): string {
  return toHexString(address, 8, true);
}

/** Takes hexadecimal digits behind "0x", and decimal ones. */
export function parseAddress(text: string): number | undefined {
  const trimmed = text.trim();
  return /^(?:0x[\da-f]+|\d+)$/i.test(trimmed) ? Number(trimmed) : undefined;
}
