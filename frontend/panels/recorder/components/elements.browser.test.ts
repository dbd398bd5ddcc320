import {beforeEach, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {rightClick} from '#testing/menus.ts';
import {setUpPage} from '#testing/page.ts';
import * as RenderCoordinator from '#ui/components/render_coordinator/render_coordinator.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import type {LitElement} from '#ui/lit/lit.ts';
import {createBuiltInConverters} from '../converters/builtInConverters.ts';
import {ExtensionConverter} from '../converters/ExtensionConverter.ts';
import {RecorderSettings} from '../models/RecorderSettings.ts';
import type {Step, UserFlow} from '../models/Schema.ts';
import {buildSections} from '../models/Section.ts';
import type {ControlButton} from './ControlButton.ts';
import {CreateRecordingView, type RecordingStartedEvent} from './CreateRecordingView.ts';
import {RecordingListView} from './RecordingListView.ts';
import {RecordingView, type RecordingViewData} from './RecordingView.ts';
import {ReplaySection, type StartReplayEvent} from './ReplaySection.ts';
import type {SelectButton} from './SelectButton.ts';
import type {StepView} from './StepView.ts';

let settings: RecorderSettings;

beforeEach(() => {
  setUpPage({'active-keybind-set': 'rorEzuvuDefault', 'user-shortcuts': []});
  ShortcutRegistry.instance({forceNew: true, actionRegistry: ActionRegistry.instance({forceNew: true})});
  ZoomManager.instance({forceNew: true, win: window, frontendHost: {zoomFactor: () => 1}});
  settings = new RecorderSettings();
});

async function show<E extends LitElement>(element: E): Promise<E> {
  document.body.append(element);
  await element.updateComplete;
  await RenderCoordinator.done();
  return element;
}

it('starts a recording only with a name and with selectors that find every element', async () => {
  const form = new CreateRecordingView();
  const started = vi.fn<(event: RecordingStartedEvent) => void>();
  form.addEventListener('recordingstarted', event => started(event as RecordingStartedEvent));
  form.data = {recorderSettings: settings};
  await show(form);
  const find = <E extends HTMLElement>(selector: string) => form.renderRoot.querySelector<E>(selector)!;
  const start = () => userEvent.click(find<ControlButton>('rorezuvu-control-button'));

  await userEvent.keyboard('  {Enter}');
  expect(find('.error').textContent).toContain('needs a name');
  await userEvent.keyboard(' Buy ');
  expect(find('.error')).toBeNull();
  for (const type of ['css', 'xpath', 'pierce']) {
    await userEvent.click(find(`[value="${type}"]`));
  }
  await start();
  expect(find('.error').textContent).toContain('CSS');
  expect([started.mock.calls.length, settings.defaultSelectors.length]).toEqual([0, 5]);

  await userEvent.click(find('[value="pierce"]'));
  await userEvent.fill(find('#selector-attribute'), ' data-qa ');
  await start();
  expect(started.mock.calls[0][0]).toMatchObject({
    name: 'Buy',
    selectorTypesToRecord: ['aria', 'text', 'pierce'],
    selectorAttribute: 'data-qa',
  });
  expect([settings.defaultSelectors, settings.selectorAttribute]).toEqual([['aria', 'text', 'pierce'], 'data-qa']);
  form.remove();
});

it('replays at the chosen speed or through the chosen extension', async () => {
  const extension = {getName: () => 'Cloud'} as never;
  const section = new ReplaySection();
  const starts: unknown[] = [];
  section.addEventListener('startreplay', event => {
    const {speed, extension} = event as StartReplayEvent;
    starts.push([speed, extension]);
  });
  section.data = {settings, replayExtensions: [extension]};
  await show(section);
  const button = section.renderRoot.querySelector<SelectButton>('rorezuvu-select-button')!;
  const choose = async (value: string) => {
    await userEvent.selectOptions(button.renderRoot.querySelector('select')!, value);
    await section.updateComplete;
    await button.updateComplete;
    await userEvent.click(button.renderRoot.querySelector('rorezuvu-button')!);
  };
  await choose('slow');
  await choose('extension0');
  expect([settings.speed, settings.replayExtension]).toEqual(['extension0', 'extension0']);
  section.data = {settings, replayExtensions: []};
  await section.updateComplete;
  await userEvent.click(button.renderRoot.querySelector('rorezuvu-button')!);
  settings.speed = 'of a later version';
  settings.replayExtension = '';
  section.requestUpdate();
  await section.updateComplete;
  await userEvent.click(button.renderRoot.querySelector('rorezuvu-button')!);
  expect(starts).toEqual([
    ['slow', undefined],
    ['normal', extension],
    ['normal', undefined],
    ['normal', undefined],
  ]);
  section.remove();
});

const steps: Step[] = [
  {type: 'navigate', url: 'a:b', assertedEvents: [{type: 'navigation', url: 'a:b', title: 'Shop'}]},
  {type: 'click', selectors: [['aria/Buy[role="button"]']], offsetX: 1, offsetY: 2},
  {type: 'keyUp', key: 'x'},
];
const recording: UserFlow = {title: 'Buy', steps};

function viewData(change: Partial<RecordingViewData> = {}): RecordingViewData {
  return {
    recording,
    sections: buildSections(steps),
    settings: {},
    recorderSettings: settings,
    isRecording: false,
    recordingTogglingInProgress: false,
    replayState: {isPlaying: false, isPausedOnBreakpoint: false},
    replayAllowed: true,
    breakpointIndexes: new Set(),
    builtInConverters: createBuiltInConverters('  '),
    extensionConverters: [],
    replayExtensions: [],
    ...change,
  };
}

async function showRecording(change?: Partial<RecordingViewData>): Promise<RecordingView> {
  const view = new RecordingView();
  view.data = viewData(change);
  return show(view);
}

it('keeps the open editor of a step when a step above it is removed, and when it is edited itself', async () => {
  const [navigate, click, keyUp] = steps;
  const last: Step = {type: 'keyUp', key: 'y'};
  const change = (steps: Step[]) => ({recording: {title: 'Buy', steps}, sections: buildSections(steps)});
  const view = await showRecording(change([navigate, click, keyUp, last]));
  const entries = () => [...view.renderRoot.querySelectorAll('rorezuvu-step-view')];
  entries()
    .find(({step}) => step === keyUp)!
    .showDetails();
  const edited: Step = {type: 'keyUp', key: 'z'};
  for (const steps of [
    [navigate, keyUp, last],
    [navigate, edited, last],
    [navigate, click, edited, last],
  ]) {
    view.data = viewData(change(steps));
    await view.updateComplete;
    await RenderCoordinator.done();
    const open = entries().filter(({shadowRoot}) => shadowRoot!.querySelector('rorezuvu-recorder-step-editor'));
    expect(open.map(({step}) => step)).toEqual([steps.at(-2)]);
  }
  view.remove();
});

it('copies in the format that was chosen last, also that of an extension', async () => {
  const copy = vi.spyOn(InspectorFrontendHostInstance, 'copyText').mockReturnValue(undefined);
  const plugin = {getName: () => 'Cypher', getMediaType: () => '', stringifyStep: async () => 'as a cypher'};
  const view = await showRecording({extensionConverters: [new ExtensionConverter(0, plugin as never)]});
  const entry = view.renderRoot.querySelectorAll('rorezuvu-step-view')[1];
  const target = () => entry.shadowRoot!.querySelector('.summary')!;
  expect(rightClick(target()).labels).toEqual([
    'Add step before',
    'Add step after',
    'Remove step',
    'Add breakpoint',
    'JSON',
    'Copy as',
    '@dedezuduz/replay',
    'Dedezuduz',
    'Dedezuduz (for Firefox)',
    'Dedezuduz (including Duzovirari analysis)',
    'Cypher',
  ]);
  rightClick(target()).choose('Cypher');
  await vi.waitFor(() => expect(copy).toHaveBeenLastCalledWith('as a cypher'));
  rightClick(target()).choose('Dedezuduz');
  await vi.waitFor(() => expect(copy.mock.lastCall![0]).toContain('.click('));
  view.remove();
});

it('passes the focus on when the row that has it is removed, also if it heads a section', async () => {
  const [navigate, click, keyUp] = steps;
  const change = (steps: Step[]) => ({recording: {title: 'Buy', steps}, sections: buildSections(steps)});
  const view = await showRecording(change([navigate, click, structuredClone(navigate), keyUp]));
  const entries = () => [...view.renderRoot.querySelectorAll('rorezuvu-step-view')];
  view.addEventListener('removestep', () => {
    view.data = viewData(change([navigate, click, keyUp]));
  });
  const heading = entries()[2].shadowRoot!;
  heading.querySelector<HTMLElement>('.action')!.focus();
  rightClick(heading.querySelector('.summary')!).choose('Remove step');
  const focused = () => (document.activeElement!.shadowRoot?.activeElement as StepView | null)?.step;
  await expect.poll(focused).toBe(keyUp);
  view.remove();
});

it('shows the code of the selected step, also after an update, and why there is none', async () => {
  const plugin = {getName: () => 'Cypher', getMediaType: () => '', stringify: () => Promise.reject(new Error('Gone'))};
  const change = {extensionConverters: [new ExtensionConverter(0, plugin as never)]};
  const view = await showRecording(change);
  const selected = () => {
    const {state} = view.renderRoot.querySelector('rorezuvu-text-editor') ?? {};
    return state?.sliceDoc(state.selection.main.from, state.selection.main.to);
  };
  view.renderRoot.querySelectorAll('rorezuvu-step-view')[2].click();
  view.showCodeToggle();
  await expect.poll(selected).toContain('"keyUp"');
  for (const title of ['Buy', 'Sell']) {
    const generated = new Promise(resolve => view.addEventListener('code-generated', resolve, {once: true}));
    view.data = viewData({...change, recording: {...recording, title}});
    await generated;
    expect(selected()).toContain('"keyUp"');
  }
  settings.preferredCopyFormat = 'extension_0';
  view.data = viewData(change);
  await expect.poll(() => view.renderRoot.querySelector('.code-error')?.textContent).toBe('Gone');
  view.remove();
});

it('does only what the focused button says', async () => {
  const list = new RecordingListView();
  list.recordings = [{storageName: 'a', name: 'Buy'}];
  await show(list);
  const events: string[] = [];
  for (const type of ['openrecording', 'playrecording', 'deleterecording']) {
    list.addEventListener(type, () => events.push(type));
  }
  list.renderRoot.querySelector<HTMLElement>('.row')!.focus();
  await userEvent.keyboard('{Enter}{Tab}{Enter}{Tab}{Enter}');
  expect(events).toEqual(['openrecording', 'playrecording', 'deleterecording']);
  list.remove();
});

it('sends a title or time limit only when it is valid', async () => {
  const view = await showRecording();
  const sent: unknown[] = [];
  view.addEventListener('recordingtitlechanged', event => sent.push((event as unknown as {title: string}).title));
  view.addEventListener('timeoutchanged', event => sent.push((event as unknown as {data: number}).data));
  const title = view.renderRoot.querySelector<HTMLElement>('#title-input')!;
  const retitle = async (text: string) => {
    title.textContent = '';
    title.focus();
    await userEvent.keyboard(`${text}{Enter}`);
    await view.updateComplete;
  };
  await retitle('  ');
  expect(view.renderRoot.querySelector('.title-error')).not.toBeNull();
  await retitle(' Sell ');
  await userEvent.click(view.renderRoot.querySelector('.settings-title')!);
  for (const timeout of ['0', '30001', '30000']) {
    await userEvent.fill(view.renderRoot.querySelector('input[type="number"]')!, timeout);
  }
  expect(sent).toEqual(['Sell', 30000]);
  view.remove();
});
