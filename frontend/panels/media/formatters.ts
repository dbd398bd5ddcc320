const SIZE_UNITS = ['bytes', 'kB', 'MB', 'GB', 'TB'];

// These take the value of a property, which may be empty. Anything but a number is shown unchanged.

/** Browsers report sizes as decimal or as hexadecimal numbers. */
export function formatFileSize(value: string): string {
  const bytes = Number(value);
  if (Number.isNaN(bytes)) {
    return value;
  }
  if (bytes < 1000) {
    return `${bytes} bytes`;
  }
  const power = Math.min(Math.floor(Math.log10(bytes) / 3), SIZE_UNITS.length - 1);
  return `${(bytes / 1000 ** power).toFixed(2)} ${SIZE_UNITS[power]}`;
}

export function formatKbps(value: string): string {
  const bits = Number(value);
  return Number.isNaN(bits) ? value : `${Math.floor(bits / 1000)} kbps`;
}

export function formatTime(value: string): string {
  if (!value) {
    return '0:00';
  }
  const seconds = Math.floor(Number(value));
  if (!Number.isFinite(seconds)) {
    return value;
  }
  return [seconds / 3600, (seconds / 60) % 60, seconds % 60]
    .map(part => String(Math.floor(part)).padStart(2, '0'))
    .join(':');
}
