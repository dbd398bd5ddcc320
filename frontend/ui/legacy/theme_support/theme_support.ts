import {moduleSetting} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Events} from '#core/host/InspectorFrontendHostAPI.ts';
import type {StyleText} from '#ui/components/helpers/adoptStyles.ts';

/** What is read of the setting "ui-theme": "systemPreferred", "default" (light) or "dark". */
export interface ThemeSetting {
  get(): string;
  addChangeListener(listener: () => void): unknown;
  removeChangeListener(listener: () => void): void;
}

export class ThemeChangeEvent extends Event {
  static readonly eventName = 'themechange';
  constructor() {
    super(ThemeChangeEvent.eventName, {bubbles: true, composed: true});
  }
}

/** Where a host that embeds the page serves the colours of its own theme. */
const HOST_COLORS = 'embedder-static/colors.css';

let themeSupport: ThemeSupport | null = null;
let computedValues = new WeakMap<Element, Map<string, string>>();

/** Decides on the light or the dark theme, applies it to every document, and says when it has changed. */
export class ThemeSupport extends EventTarget {
  readonly #setting: ThemeSetting;
  readonly #documents = new Set([document]);
  readonly #darkScheme = window.matchMedia('(prefers-color-scheme: dark)');
  readonly #forcedColors = window.matchMedia('(forced-colors: active)');
  readonly #onChange = (): void => {
    for (const document of this.#documents) {
      this.#applyTheme(document);
    }
  };
  readonly #onHostColorsChange = (): void => this.fetchColorsAndApplyHostTheme();
  #themeName = 'default';

  private constructor(setting: ThemeSetting) {
    super();
    this.#setting = setting;
    this.#darkScheme.addEventListener('change', this.#onChange);
    this.#forcedColors.addEventListener('change', this.#onChange);
    setting.addChangeListener(this.#onChange);
    InspectorFrontendHostInstance.events.addEventListener(Events.ColorThemeChanged, this.#onHostColorsChange);
  }

  static instance({forceNew, setting}: {forceNew?: boolean; setting?: ThemeSetting} = {}): ThemeSupport {
    if (!themeSupport || forceNew) {
      if (!setting) {
        throw new Error(`Unable to create theme support: setting must be provided: ${new Error().stack}`);
      }
      if (themeSupport) {
        themeSupport.#dispose();
      }
      themeSupport = new ThemeSupport(setting);
    }
    return themeSupport;
  }

  static hasInstance(): boolean {
    return themeSupport !== null;
  }

  static clearThemeCache(): void {
    computedValues = new WeakMap();
  }

  #dispose(): void {
    this.#darkScheme.removeEventListener('change', this.#onChange);
    this.#forcedColors.removeEventListener('change', this.#onChange);
    this.#setting.removeChangeListener(this.#onChange);
    InspectorFrontendHostInstance.events.removeEventListener(Events.ColorThemeChanged, this.#onHostColorsChange);
  }

  /** Keeps another window's document in the theme. */
  addDocumentToTheme(document: Document): void {
    this.#documents.add(document);
    this.#applyHostTheme(document);
  }

  /** "default" or "dark". */
  themeName(): string {
    return this.#themeName;
  }

  /** The value of a style property on the element, else on the root; the empty text when it has none. */
  getComputedValue(name: string, element: Element = document.documentElement): string {
    let values = computedValues.get(element);
    if (!values) {
      values = new Map();
      computedValues.set(element, values);
    }
    let value = values.get(name);
    if (value === undefined) {
      value = getComputedStyle(element).getPropertyValue(name).trim();
      if (value) {
        values.set(name, value);
      }
    }
    return value;
  }

  appendStyle(node: Node, style: StyleText): void {
    const element = document.createElement('style');
    element.textContent = typeof style === 'string' ? style : style.cssText;
    node.appendChild(element);
  }

  /** Applies the theme to every document, with the host's own colours where it has some. */
  fetchColorsAndApplyHostTheme(): void {
    for (const document of this.#documents) {
      this.#applyHostTheme(document);
    }
  }

  #applyHostTheme(document: Document): void {
    if (InspectorFrontendHostInstance.isHostedMode() || !moduleSetting<boolean>('vavezo-theme-colors').get()) {
      this.#applyTheme(document);
      return;
    }
    const replaced = document.querySelector(`link[href*='${HOST_COLORS}']`);
    const link = document.createElement('link');
    link.rel = 'stylesheet';
    link.type = 'text/css';
    // The timestamp avoids a cached style sheet.
    link.href = new URL(`${HOST_COLORS}?sets=ui,vavezo&version=${Date.now()}`, window.document.baseURI).href;
    link.addEventListener('load', () => {
      replaced?.remove();
      this.#applyTheme(document);
    });
    document.body.append(link);
  }

  #applyTheme(document: Document): void {
    const systemTheme = this.#darkScheme.matches ? 'dark' : 'default';
    const followsSystem = this.#setting.get() === 'systemPreferred' || this.#forcedColors.matches;
    this.#themeName = followsSystem ? systemTheme : this.#setting.get();
    document.documentElement.classList.toggle('theme-with-dark-background', this.#themeName === 'dark');
    // Tells the desktop program that the next start has the same theme, whatever the system's is then.
    document.documentElement.toggleAttribute('data-chosen-theme', !followsSystem);
    document.documentElement.classList.add('baseline-grayscale');
    ThemeSupport.clearThemeCache();
    this.dispatchEvent(new ThemeChangeEvent());
  }
}
