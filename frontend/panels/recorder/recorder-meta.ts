import * as i18n from '#core/i18n/i18n.ts';
import {type ActionRegistration, registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import {defaultOptionsForTabs, registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  recorder: 'Recorder',
  showRecorder: 'Show Recorder',
  startStopRecording: 'Start/Stop recording',
  createRecording: 'Create a new recording',
  replayRecording: 'Replay recording',
  toggleCode: 'Toggle code view',
} as const;
const str_ = i18n.registerUIStrings('panels/recorder/recorder-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

type PanelModule = typeof import('./RecorderPanel.ts');
let panelModule: PanelModule | undefined;

async function loadPanelModule(): Promise<PanelModule> {
  panelModule ??= await import('./RecorderPanel.ts');
  return panelModule;
}

/** An action with a key only works in the panel, and only while it is possible there. */
function registerAction(name: string, title: string, key?: string): void {
  const actionId = `vavezo-recorder.${name}`;
  const inPanel: Partial<ActionRegistration> = {
    contextTypes: () =>
      panelModule?.RecorderPanel.instance().isActionPossible(actionId) ? [panelModule.RecorderPanel] : [],
    bindings: [
      {platform: 'windows,linux', shortcut: `Ctrl+${key}`},
      {platform: 'mac', shortcut: `Meta+${key}`},
    ],
  };
  registerActionExtension({
    actionId,
    category: 'RECORDER',
    title: i18nLazyString(title),
    loadActionDelegate: async () => new (await loadPanelModule()).ActionDelegate(),
    ...(key && inPanel),
  });
}

export function register(): void {
  defaultOptionsForTabs['vavezo-recorder'] = true;
  registerViewExtension({
    location: 'panel',
    id: 'vavezo-recorder',
    title: i18nLazyString(UIStrings.recorder),
    commandPrompt: i18nLazyString(UIStrings.showRecorder),
    order: 90,
    persistence: 'closeable',
    loadView: async () => (await loadPanelModule()).RecorderPanel.instance(),
  });
  registerAction('create-recording', UIStrings.createRecording);
  registerAction('start-recording', UIStrings.startStopRecording, 'E');
  registerAction('replay-recording', UIStrings.replayRecording, 'Enter');
  registerAction('toggle-code-view', UIStrings.toggleCode, 'B');
}
