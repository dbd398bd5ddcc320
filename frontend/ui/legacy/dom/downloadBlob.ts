/** Saves a file without asking where, as a click on a download link does. */
export function downloadBlob(fileName: string, blob: Blob): void {
  const link = document.createElement('a');
  link.download = fileName;
  link.href = URL.createObjectURL(blob);
  link.click();
  URL.revokeObjectURL(link.href);
}
