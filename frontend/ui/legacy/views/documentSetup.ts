/*
 * Readies a document for widgets: the body's `inactive` class mirrors whether the window lacks
 * focus, focus changes are followed, and glass panes get the body as their container.
 */
import {platform} from '#core/host/Platform.ts';
import {focusChanged} from '#ui/legacy/dom/CoreStyles.ts';
import {GlassPane} from '#ui/legacy/overlays/GlassPane.ts';

/** What each document of the frontend needs before anything is shown in it. */
export function initializeUIUtils(document: Document): void {
  const {body, defaultView: window} = document;
  body.classList.toggle('inactive', !document.hasFocus());
  for (const [type, inactive] of [
    ['focus', false],
    ['blur', true],
  ] as const) {
    window?.addEventListener(type, event => {
      if (event.target === window) {
        body.classList.toggle('inactive', inactive);
      }
    });
  }
  // Focus events don't bubble, so capturing is what makes those of inner elements arrive here.
  document.addEventListener('focus', focusChanged, true);
  GlassPane.setContainer(body);
}

export function addPlatformClass(element: HTMLElement): void {
  element.classList.add(`platform-${platform()}`);
}
