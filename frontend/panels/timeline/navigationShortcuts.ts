/*
 * Builds the toolbar item whose dialog lists the mouse and key bindings for the chosen navigation
 * style. The style lives in a setting: the radio buttons only write it, and a change listener then
 * refreshes both the buttons and the list. On creation the dialog may open by itself, depending on
 * a stored flag and on whether the user is typing.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import {isUnderTest} from '#core/host/InspectorFrontendHost.ts';
import {isMac} from '#core/host/Platform.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {type Shortcut, ShortcutDialog} from '#ui/components/dialogs/ShortcutDialog.ts';
import {createRadioButton} from '#ui/legacy/controls/UIUtils.ts';
import {isTyping} from '#ui/legacy/dom/typing.ts';
import {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

const UIStrings = {
  moveUpDown: 'Move up/down',
  moveLeftRight: 'Move left/right',
  zoomInOut: 'Zoom in/out',
  fastZoomInOut: 'Fast zoom in/out',
  scrollUpDown: 'Scroll up/down',
  scrollLeftRight: 'Scroll left/right',
  modern: 'Modern: the wheel scrolls',
  classic: 'Classic: the wheel zooms',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/navigationShortcuts', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Each inner array is one combination to be used together, and the arrays beside it are
 * alternatives. The styles differ in the wheel: alone it moves up and down in modern and zooms in
 * classic, where moving takes Shift.
 */
function shortcutsFor(isModern: boolean): Shortcut[] {
  const [wheel, sideways] = [i18nString(UIStrings.scrollUpDown), i18nString(UIStrings.scrollLeftRight)];
  return [
    {title: i18nString(UIStrings.moveUpDown), bindings: [isModern ? [wheel] : ['Shift', wheel], ['Shift', '↑/↓']]},
    {
      title: i18nString(UIStrings.moveLeftRight),
      bindings: isModern
        ? [['Shift', wheel], [sideways], ['Shift', '←/→'], ['A/D']]
        : [['Shift', '←/→'], [sideways], ['A/D']],
    },
    {
      title: i18nString(UIStrings.zoomInOut),
      bindings: [isModern ? [isMac() ? '⌘' : 'Ctrl', wheel] : [wheel], ['W/S'], ['+/-']],
    },
    {
      title: i18nString(UIStrings.fastZoomInOut),
      bindings: [
        ['Shift', 'W/S'],
        ['Shift', '+/-'],
      ],
    },
  ];
}

/** A toolbar item that lists how to get around in the charts and lets the user choose the style. Opens by itself once. */
export function createNavigationShortcutsItem(): ToolbarItem {
  const style = Settings.instance().moduleSetting<string>('flamechart-selected-navigation');
  const wasShown = Settings.instance().createSetting('timeline.user-had-shortcuts-dialog-opened-once', false);
  const dialog = new ShortcutDialog();
  dialog.setAttribute('jslog', `${VisualLogging.action('timeline.shortcuts-dialog-toggle').track({click: true})}`);

  const choices = document.createElement('form');
  choices.style.cssText =
    'display: flex; flex-direction: column; gap: var(--sys-size-3); margin-bottom: var(--sys-size-5)';
  // Each value is both the stored setting and the key of its label in UIStrings, so the two must
  // keep the same names.
  const radios = (['modern', 'classic'] as const).map(value => {
    const {label, radio} = createRadioButton('flamechart-selected-navigation', i18nString(UIStrings[value]), value);
    radio.value = value;
    radio.addEventListener('change', () => style.set(value));
    choices.append(label);
    return radio;
  });
  dialog.prependElement(choices);
  // Opening is off by default, so a change of style refreshes the list without popping it up.
  const update = (open = false): void => {
    for (const radio of radios) {
      // Read from the setting rather than the click, so changes made elsewhere show up too.
      radio.checked = radio.value === style.get();
    }
    dialog.data = {shortcuts: shortcutsFor(style.get() === 'modern'), open};
  };
  // The wrapper drops the listener's event argument, which update would otherwise take for a
  // truthy "open".
  style.addChangeListener(() => update());
  // The user may have opened the command menu while the trace was loading. Then the list waits for the next start.
  if (isTyping(document)) {
    // The flag is left as it is here, which is what lets a later start open the list.
    update();
  } else {
    // The flag has to be read before the next line sets it. That line runs even if a test
    // condition kept the dialog closed.
    update(!wasShown.get() && !isUnderTest() && localStorage.getItem('hide-shortcuts-dialog-for-test') !== 'true');
    wasShown.set(true);
  }
  // Reports the style in force at creation: 1 for modern, 0 for anything else.
  userMetrics.navigationSettingAtFirstTimelineLoad(style.get() === 'modern' ? 1 : 0);
  return new ToolbarItem(dialog);
}
