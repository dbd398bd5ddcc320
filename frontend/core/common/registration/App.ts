/** What an entry page puts into its document. */
export interface App {
  presentUI(document: Document): void;
}
