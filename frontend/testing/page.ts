import {installComponentRootStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import {initializeUIUtils} from '#ui/legacy/views/documentSetup.ts';
import applicationTokens from '../application_tokens.css?inline';
import designTokens from '../design_system_tokens.css?inline';
import './locale.ts';
import {createSettings} from './settings.ts';

/**
 * Sets the test's page up as the start-up does: tokens, settings, theme, core styles, the body holding all overlays. The
 * arguments are those of `createSettings`.
 */
export function setUpPage(...settings: Parameters<typeof createSettings>): void {
  createSettings(...settings);
  ThemeSupport.instance({
    forceNew: true,
    setting: {get: () => 'default', addChangeListener() {}, removeChangeListener() {}},
  });
  if (!document.getElementById('tokens')) {
    const style = document.createElement('style');
    style.id = 'tokens';
    style.textContent = designTokens + applicationTokens;
    document.head.append(style);
    initializeUIUtils(document);
    installComponentRootStyles(document.body);
  }
}

/** For a look at the dark theme. */
export function setDarkTheme(dark: boolean): void {
  document.documentElement.classList.toggle('theme-with-dark-background', dark);
}
