/*
 * Shows the component tree or the profiler of the inspected app, and opens source locations on
 * their behalf. Each view observes the models of all targets, asks a new one to connect and
 * redraws on its events. Drawing takes everything from the model's current state and nothing from
 * the event, so one method serves all of them.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {resourceForURL} from '#models/bindings/ResourceUtils.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import '#ui/components/spinners/Spinner.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {SimpleView} from '#ui/legacy/views/View.ts';
import {initializeComponents, initializeProfiler, type SourceLocation, styleSheet} from './componentTreeBundle.ts';
import {ReactRorEzuvuModel} from './ReactRorEzuvuModel.ts';
import styles from './reactRorEzuvuView.css?inline';

const UIStrings = {
  components: '⚛️ Components (React RorEzuvu)',
  profiler: '⚛️ Profiler (React RorEzuvu)',
  noConnection: 'This app offers no connection to its components',
  sendFeedback: '[QZ-only] Send feedback',
} as const;
const str_ = i18n.registerUIStrings('panels/react_rorezuvu/ReactRorEzuvuView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Adding and removing listeners both run over this list, which keeps the two in step.
 */
const MODEL_EVENTS = ['InitializationCompleted', 'InitializationFailed', 'Destroyed'] as const;

/** Reveals a source location: in its file, or else as a resource or request. */
export async function viewSource(source: SourceLocation, symbolicatedSource?: SourceLocation | null): Promise<void> {
  const {sourceURL, line, column} = symbolicatedSource ?? source;
  const location = WorkspaceImpl.instance()
    .uiSourceCodeForURL(sourceURL)
    ?.uiLocation(line - 1, column - 1);
  const revealable = location
    ? await DebuggerWorkspaceBinding.instance().normalizeUILocation(location)
    : (resourceForURL(sourceURL) ?? NetworkLog.instance().requestForURL(sourceURL));
  // The error rejects the promise, so the caller learns that nothing was opened.
  if (!revealable) {
    throw new Error(`Could not find resource for ${sourceURL}`);
  }
  await reveal(revealable);
}

/**
 * One of the two component panels. It shows a spinner, then either the user interface or the reason why there is none.
 */
export class ReactRorEzuvuView extends SimpleView {
  readonly #tab: 'components' | 'profiler';
  /** The model of the newest target. */
  #model: ReactRorEzuvuModel | null = null;

  constructor(tab: 'components' | 'profiler') {
    super(i18nString(UIStrings[tab]), true, `react-rorezuvu-${tab}`);
    this.#tab = tab;
    this.registerRequiredCSS(styles, styleSheet);
    this.#render();
    // The model class must be registered before it is observed. Until a model arrives, the first
    // drawing above shows the spinner.
    ReactRorEzuvuModel.registerModels();
    TargetManager.instance().observeModels(ReactRorEzuvuModel, this);
  }

  modelAdded(model: ReactRorEzuvuModel): void {
    this.#model = model;
    for (const event of MODEL_EVENTS) {
      model.addEventListener(event, this.#render, this);
    }
    // The other panel may have connected this model already. This call then starts nothing and no
    // event need follow, so the state is also drawn directly below.
    model.ensureInitialized();
    this.#render();
  }

  modelRemoved(model: ReactRorEzuvuModel): void {
    for (const event of MODEL_EVENTS) {
      model.removeEventListener(event, this.#render, this);
    }
  }

  #render(): void {
    this.contentElement.replaceChildren();
    const content = this.contentElement.createChild('div', 'content');
    const session = this.#model?.session();
    const failure = this.#model?.failure();
    // A failure goes first because the model keeps its session when it reports one.
    if (failure) {
      renderFailure(content, failure);
    } else if (session) {
      // Both panels get the same bridge and store. The theme is read once per drawing, so a change
      // of the system's colors shows with the next one.
      (this.#tab === 'components' ? initializeComponents : initializeProfiler)(content, {
        ...session,
        theme: matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light',
        canViewElementSourceFunction: () => true,
        viewElementSourceFunction: viewSource,
      });
    } else {
      content.createChild('rorezuvu-spinner');
    }
  }
}

function renderFailure(content: HTMLElement, text: string): void {
  content.append(Icon.create('exclamation', 'failure-sign'));
  content.createChild('h2').textContent = i18nString(UIStrings.noConnection);
  content.createChild('div', 'failure-text').textContent = text;
  // An optional global of the host page; without it there is no feedback button.
  const link = (globalThis as {QZ_ONLY__reactNativeFeedbackLink?: string}).QZ_ONLY__reactNativeFeedbackLink;
  if (link) {
    const open = () => InspectorFrontendHostInstance.openInNewTab(link);
    content.append(
      createTextButton(i18nString(UIStrings.sendFeedback), open, {variant: 'primary', jslogContext: 'sendFeedback'}),
    );
  }
}
