/** The local date and time for file names: `20260131T090503`. */
export function toISO8601Compact(date: Date): string {
  const pad = (value: number, length = 2) => String(value).padStart(length, '0');
  const day = pad(date.getFullYear(), 4) + pad(date.getMonth() + 1) + pad(date.getDate());
  return `${day}T${pad(date.getHours())}${pad(date.getMinutes())}${pad(date.getSeconds())}`;
}
