let keyTitles: (actionId: string) => readonly string[] = () => [];

/** Native tooltips. */
export class Tooltip {
  /** The shortcut registry provides the display text of an action's keys. */
  static setKeyTitlesProvider(provider: (actionId: string) => readonly string[]): void {
    keyTitles = provider;
  }

  static install(element: HTMLElement, text?: string | null): void {
    element.title = text || '';
  }

  /** The text, followed by the keys that run the action. */
  static installWithActionBinding(element: HTMLElement, text: string, actionId: string): void {
    Tooltip.install(element, [text, ...keyTitles(actionId)].join(' - '));
  }
}
