/*
 * Draws samples of the interface components on one page and checks them in a light, a dark and a
 * forced-colors theme. `testGallery` first registers settings, an experiment, the locale and the
 * screen size, because the samples look these up when they are rendered. For each theme
 * `renderGallery` then builds a new page from `sections`, whose texts are chosen by a `Say`
 * function. The page is photographed and searched for faults, and after that the entries of
 * `popUps` are opened, checked and removed one by one. Ids and class names in the sections tie the
 * samples to these later steps.
 */
import {javascript} from '@codemirror/lang-javascript';
import {EditorState} from '@codemirror/state';
import {lineNumbers} from '@codemirror/view';
import {afterAll, beforeAll, expect, it, vi} from 'vitest';
import {cdp, page, userEvent} from 'vitest/browser';
import {registerSettingExtension} from '#core/common/settings/SettingRegistration.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {SettingsStorage} from '#core/common/settings/SettingsStorage.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {experiments} from '#core/root/Runtime.ts';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {Adorner} from '#ui/components/adorners/Adorner.ts';
import type {ButtonData} from '#ui/components/buttons/Button.ts';
import '#ui/components/cards/Card.ts';
import '#ui/components/expandable_list/ExpandableList.ts';
import {FloatingButton} from '#ui/components/floating_button/FloatingButton.ts';
import {HighlightManager} from '#ui/components/highlighting/HighlightManager.ts';
import {FileSourceIcon} from '#ui/components/icon_button/FileSourceIcon.ts';
import '#ui/components/icon_button/IconButton.ts';
import '#ui/components/issue_counter/IssueCounter.ts';
import '#ui/components/issue_counter/IssueLinkIcon.ts';
import '#ui/components/linkifier/Linkifier.ts';
import '#ui/components/dialogs/ShortcutDialog.ts';
import '#ui/components/menus/SelectMenu.ts';
import '#ui/components/node_text/NodeText.ts';
import '#ui/components/tooltips/Tooltip.ts';
import {TreeOutline} from '#ui/components/tree_outline/TreeOutline.ts';
import '#ui/components/panel_feedback/FeedbackButton.ts';
import '#ui/components/panel_feedback/PanelFeedback.ts';
import '#ui/components/panel_feedback/PreviewToggle.ts';
import '#ui/components/panel_introduction_steps/PanelIntroductionSteps.ts';
import * as RenderCoordinator from '#ui/components/render_coordinator/render_coordinator.ts';
import '#ui/components/report_view/ReportView.ts';
import '#ui/components/request_link_icon/RequestLinkIcon.ts';
import '#ui/components/settings/SettingCheckbox.ts';
import '#ui/components/spinners/Spinner.ts';
import {SrgbOverlay} from '#ui/components/srgb_overlay/SrgbOverlay.ts';
import '#ui/components/suggestion_input/SuggestionInput.ts';
import '#ui/components/survey_link/SurveyLink.ts';
import '#ui/components/switch/Switch.ts';
import {baseConfiguration, codeFolding} from '#ui/components/text_editor/config.ts';
import {TextEditor} from '#ui/components/text_editor/TextEditor.ts';
import {TextPrompt} from '#ui/components/text_prompt/TextPrompt.ts';
import {VavezoLink} from '#ui/components/vavezo_link/VavezoLink.ts';
import {html, render, type TemplateResult} from '#ui/lit/lit.ts';
import {findFaults, findUnreachable, hasOpenPopUp} from './appearance.ts';
import {setDarkTheme, setUpPage} from './page.ts';

/** Picks the text of the gallery's language. */
type Say = (english: string, chinese: string) => string;
/**
 * The content is a function, so its elements are made at render time and anew for each gallery. It
 * may return a template or a finished element.
 */
type Section = [title: string, content: (say: Say) => unknown];

/**
 * The data goes in as a property, since an attribute could not carry an object. The text becomes
 * the button's child.
 */
const button = (data: ButtonData, text = ''): TemplateResult =>
  html`<rorezuvu-button .data=${data}>${text}</rorezuvu-button>`;

/**
 * Without `isToggle` the badge is plain and gets no interaction. With it, `isActive` sets the
 * first state: `adorner('grid', true, false)` is a toggle that is off, `adorner('flex', true,
 * true)` one that is on.
 */
function adorner(name: string, isToggle?: boolean, isActive?: boolean): Adorner {
  const element = new Adorner();
  // `Object.assign` returns the span it has filled, so the element and its text fit in one
  // expression.
  element.data = {name, content: Object.assign(document.createElement('span'), {textContent: name})};
  if (isToggle !== undefined) {
    // The handler does nothing, as only the look of the states matters here. The interaction is
    // added before the state is set.
    element.addInteraction(() => {}, {isToggle, ariaLabelDefault: name});
    element.toggle(isActive);
  }
  return element;
}

/**
 * The name goes to the constructor and the rest into `data`, which a template can't do in one
 * expression.
 */
function fileIcon(name: string, data: FileSourceIcon['data']): FileSourceIcon {
  const icon = new FileSourceIcon(name);
  icon.data = data;
  return icon;
}

/**
 * Lays the overlay on a picture of the colors it belongs to: white to red from left to right,
 * darkening to black at the bottom.
 */
function gamutLine(): HTMLElement {
  const area = document.createElement('div');
  // `position: relative` makes the area the reference for absolutely placed children.
  // `forced-color-adjust: none` keeps the given colors in the forced theme, where the browser
  // would otherwise put its own in place of some.
  area.style.cssText = `position: relative; width: 200px; height: 100px; forced-color-adjust: none;
    background: linear-gradient(to top, black, transparent), linear-gradient(to right, white, red) black`;
  const overlay = new SrgbOverlay();
  area.append(overlay);
  // Hue 0 is the red of the gradient, and the size repeats that of the area; change them together.
  // The promise is not awaited, so the area is returned at once.
  void overlay.render({hue: 0, width: 200, height: 100});
  return area;
}

/** In a shadow tree, as the texts that are searched are. */
function searchedText(text: string): HTMLElement {
  // The span is only the host. The text lies in a `b` element inside its shadow root, and that
  // root is what the highlighter gets.
  const element = document.createElement('span');
  const root = element.attachShadow({mode: 'open'});
  root.append(Object.assign(document.createElement('b'), {textContent: text}));
  // Offsets count from 0 in the text of the root. Offset 2 with length 3 marks "nee" in "A needle
  // in hay" and "捞针之" in the Chinese text, so both texts need at least five characters.
  HighlightManager.instance().highlightOrderedTextRanges(root, [{offset: 2, length: 3}]);
  return element;
}

/**
 * Shows one closed node and one opened down to its selected leaf, which covers both states of a
 * branch.
 */
function tree(text: string): TreeOutline<string> {
  // Kept in a constant because the same object is returned as a child below and then named as the
  // node to select.
  const leaf = {id: 'c', treeNodeData: 'https://shop.test'};
  // Children come from an async function, so the leaf is not known to the tree until this node is
  // expanded.
  const node = {id: 'b', treeNodeData: text, children: async () => [leaf]};
  const element = new TreeOutline<string>();
  element.data = {
    tree: [{id: 'a', treeNodeData: 'IndexedDB', children: async () => []}, node],
    defaultRenderer: ({treeNodeData}) => treeNodeData,
  };
  // The data must be set before this, as the path to the leaf is searched in it. The expansion
  // goes on after the element has been returned.
  void element.expandToAndSelectTreeNode(leaf);
  return element;
}

/**
 * A prompt with typed text and a proposed rest: "cart" followed by the suggestion ".ts".
 */
function textPrompt(prefix: string): TextPrompt {
  const prompt = new TextPrompt();
  prompt.data = {ariaLabel: prefix, prefix, suggestion: ''};
  prompt.setText('cart');
  // The suggestion is set after the text it continues. The one in `data` above is only the empty
  // start.
  prompt.setSuggestion('.ts');
  return prompt;
}

/**
 * The document is passed twice: as the content of the state and to the base configuration.
 */
function codeEditor(doc: string): TextEditor {
  const editor = new TextEditor(
    EditorState.create({
      doc,
      extensions: [baseConfiguration(doc), lineNumbers(), codeFolding.instance(), javascript()],
    }),
  );
  // Makes the editor take a whole row of the wrapping flex box in its section.
  editor.style.width = '100%';
  return editor;
}

/**
 * The address is set as a property on the element itself, so this is a function and not part of
 * the template.
 */
function browserPage(text: string): VavezoLink {
  const link = new VavezoLink();
  link.href = 'vavezo://version/';
  link.textContent = text;
  return link;
}

/**
 * Made once when the module loads and shared by the galleries of all themes, so no sample may
 * change it.
 */
const request = NetworkRequest.createWithoutBackendRequest('1', 'https://api.shop.test/v2/cart', '', null);
/**
 * Stands in for the issues manager. The count is the length of the kind's name, which gives fixed
 * and differing numbers: "PageError" would count 9 and "Improvement" 11. Listeners are ignored, so
 * the numbers never change.
 */
const issues = {numberOfIssues: (kind: string) => kind.length, addEventListener() {}};
/**
 * A function, because the setting can be looked up only after `registerData` has registered it; at
 * load time it is not there yet.
 */
const setting = (name: string): unknown => ({setting: Settings.instance().moduleSetting(name)});

/**
 * Stands in for the survey service. Both callbacks are called at once and not later, so a click
 * has its answer before the next statement runs.
 */
const survey = (promptText: string, surveyShown: boolean): unknown => ({
  trigger: 'gallery',
  promptText,
  // The survey is always on offer, so the link has something to show.
  canShowSurvey: (_: string, callback: (answer: unknown) => void) => callback({canShowSurvey: true}),
  // Decides how a click ends: `true` reports a survey that was shown, `false` one that was not.
  // The two samples with the class `sent` differ in this.
  showSurvey: (_: string, callback: (answer: unknown) => void) => callback({surveyShown}),
});

/**
 * The order here is the order on the page. The ids `tip`, `menu` and `dialog` must match the keys
 * of `popUps`, and each may occur once. Samples with the class `sent` or `expanded` get a click on
 * their first button after rendering, which brings them into their second state. Buttons that show
 * only an icon get a title, a different letter each. The request resolver returns a promise that
 * never settles, which holds that link in its waiting state.
 */
const sections: Section[] = [
  [
    'Buttons',
    say => html`
      ${button({variant: 'primary'}, say('Connect', '连接'))} ${button({variant: 'tonal'}, say('Export', '导出'))}
      ${button({variant: 'outlined', iconName: 'copy'}, say('Copy response', '复制响应'))}
      ${button({variant: 'text'}, say('Cancel', '取消'))}
      ${button({variant: 'primary', disabled: true}, say('Connect', '连接'))}
      ${button({variant: 'outlined', disabled: true}, say('Export', '导出'))}
      ${button({variant: 'outlined', spinner: true}, say('Loading', '正在加载'))}
    `,
  ],
  [
    'Icon buttons',
    () => html`
      ${button({variant: 'icon', iconName: 'clear', title: 'a'})}
      ${button({variant: 'toolbar', iconName: 'filter', title: 'b'})}
      ${button({variant: 'primary_toolbar', iconName: 'plus', title: 'c'})}
      ${button({variant: 'icon_toggle', iconName: 'filter', toggledIconName: 'filter-filled', toggled: true, toggleType: 'primary-toggle', title: 'd'})}
      ${button({variant: 'icon_toggle', iconName: 'record-start', toggledIconName: 'record-stop', toggled: true, toggleType: 'red-toggle', title: 'e'})}
      ${button({variant: 'icon', iconName: 'gear', longClickable: true, title: 'f'})}
      ${button({variant: 'icon', iconName: 'help', size: 'SMALL', title: 'g'})}
      ${button({variant: 'icon', iconName: 'cross', size: 'MICRO', title: 'h'})}
      ${button({variant: 'icon', iconName: 'download', disabled: true, title: 'i'})}
      ${new FloatingButton({iconName: 'smart-assistant', title: 'j'})}
      ${new FloatingButton({iconName: 'smart-assistant', title: 'k', disabled: true})}
    `,
  ],
  [
    'Counters and icons',
    say => html`
      <icon-button
        .data=${{
          groups: [
            {iconName: 'cross-circle', iconColor: 'var(--icon-error)', text: '2'},
            {iconName: 'warning', iconColor: 'var(--icon-warning)', text: '1'},
          ],
          clickHandler: () => {},
          leadingText: say('Issues', '问题'),
        }}
      ></icon-button>
      ${fileIcon('file-script', {contentType: 'script', hasDotBadge: true, isDotPurple: true})}
      ${fileIcon('file-image', {contentType: 'image'})} ${fileIcon('file-document', {contentType: 'document', hasDotBadge: true})}
      <rorezuvu-issue-counter .data=${{issuesManager: issues, throttlerTimeout: 0, clickHandler: () => {}}}></rorezuvu-issue-counter>
      <rorezuvu-spinner></rorezuvu-spinner>
    `,
  ],
  ['Badges', () => html`${adorner('slot')} ${adorner('grid', true, false)} ${adorner('flex', true, true)}`],
  [
    'Switches',
    () => html`
      <rorezuvu-switch></rorezuvu-switch> <rorezuvu-switch .checked=${true}></rorezuvu-switch>
      <rorezuvu-switch .disabled=${true}></rorezuvu-switch>
      <rorezuvu-switch .disabled=${true} .checked=${true}></rorezuvu-switch>
    `,
  ],
  [
    'Settings',
    () => html`<div>
      ${['gallery-plain', 'gallery-help', 'gallery-forbidden', 'gallery-leaving'].map(
        name => html`<setting-checkbox .data=${setting(name)}></setting-checkbox>`,
      )}
    </div>`,
  ],
  [
    'Links',
    say => html`
      <rorezuvu-request-link-icon .data=${{request, displayURL: true}}></rorezuvu-request-link-icon>
      <rorezuvu-request-link-icon
        .data=${{
          affectedRequest: {requestId: '2', url: 'https://a.test/lost.js'},
          requestResolver: {waitFor: () => new Promise(() => {})},
          displayURL: true,
        }}
      ></rorezuvu-request-link-icon>
      ${['PageError', 'BreakingChange', 'Improvement'].map(
        kind => html`<rorezuvu-issue-link-icon .data=${{issue: {getKind: () => kind, getDescription: () => null}}}>
        </rorezuvu-issue-link-icon>`,
      )}
      <rorezuvu-linkifier .data=${{url: 'https://shop.test/cart.ts', lineNumber: 47}}></rorezuvu-linkifier>
      ${browserPage(say('Browser version', '浏览器版本'))}
      <rorezuvu-node-text
        .data=${{nodeTitle: 'button', nodeId: 'buy', nodeClasses: ['wide', 'primary']}}
      ></rorezuvu-node-text>
    `,
  ],
  [
    'Feedback',
    say => html`
      <rorezuvu-feedback-button .data=${{feedbackUrl: 'https://a.test/'}}></rorezuvu-feedback-button>
      <rorezuvu-survey-link .data=${survey(say('Is this useful?', '这个功能有用吗？'), true)}></rorezuvu-survey-link>
      <rorezuvu-survey-link class="sent" .data=${survey('', true)}></rorezuvu-survey-link>
      <rorezuvu-survey-link class="sent" .data=${survey('', false)}></rorezuvu-survey-link>
    `,
  ],
  [
    'Preview toggle',
    say => html`<rorezuvu-preview-toggle
      style="width: 100%"
      .data=${{
        name: say('Full accessibility tree', '完整的无障碍功能树'),
        helperText: say('The tree moved to the Elements panel.', '该树已移至“元素”面板。'),
        feedbackURL: 'https://a.test/',
        learnMoreURL: 'https://a.test/more',
        experiment: 'gallery',
      }}
    ></rorezuvu-preview-toggle>`,
  ],
  [
    'Panel feedback',
    say => html`<rorezuvu-panel-feedback
      .data=${{
        feedbackUrl: 'https://a.test/',
        quickStartUrl: 'https://a.test/start',
        quickStartLinkText: say('Quick start: the new panel', '快速入门：新面板'),
      }}
    ></rorezuvu-panel-feedback>`,
  ],
  [
    'Introduction steps',
    say => html`<rorezuvu-panel-introduction-steps>
      <span slot="title">${say('Find unused styles', '查找未使用的样式')}</span>
      <span slot="step-1">${say('Start your app', '启动您的应用')}</span>
      <span slot="step-2">${say('Record while you use it', '使用时进行录制')}</span>
      <span slot="step-3">${say('Read the report', '查看报告')}</span>
    </rorezuvu-panel-introduction-steps>`,
  ],
  [
    'Card',
    say => html`<rorezuvu-card heading=${say('Appearance', '外观')}>
      <rorezuvu-icon slot="heading-prefix" name="palette"></rorezuvu-icon>
      <rorezuvu-switch slot="heading-suffix" .checked=${true}></rorezuvu-switch>
      <div>${say('Theme', '主题')}</div>
      <div>${say('Language', '语言')}</div>
    </rorezuvu-card>`,
  ],
  [
    'Edited texts',
    say => html`
      ${textPrompt(say('Open', '打开'))}
      <rorezuvu-suggestion-input .value=${'"open" + 1'} .mimeType=${'text/javascript'}></rorezuvu-suggestion-input>
      <rorezuvu-suggestion-input .value=${'12'} .strikethrough=${false}></rorezuvu-suggestion-input>
      <rorezuvu-suggestion-input .placeholder=${say('Name', '名称')}></rorezuvu-suggestion-input>
      ${codeEditor(`// ${say('In cents', '以分为单位')}
const total = items.length * 100;
`)}
    `,
  ],
  [
    'Report',
    say => html`<rorezuvu-report .data=${{reportTitle: say('Frame', '框架')}} style="width: 100%">
      <rorezuvu-report-section-header>${say('Document', '文档')}</rorezuvu-report-section-header>
      <rorezuvu-report-key>URL</rorezuvu-report-key>
      <rorezuvu-report-value>https://shop.test/a/very/long/address/${'path/'.repeat(16)}</rorezuvu-report-value>
      <rorezuvu-report-key>${say('Status', '状态')}</rorezuvu-report-key>
      <rorezuvu-report-value>${say('Active', '活动')}</rorezuvu-report-value>
      <rorezuvu-report-divider></rorezuvu-report-divider>
      <rorezuvu-report-section>${say('Nothing else is known.', '没有其他信息。')}</rorezuvu-report-section>
    </rorezuvu-report>`,
  ],
  [
    'Expandable lists',
    () => html`
      <rorezuvu-expandable-list
        .data=${{rows: ['formatPrice (cart.ts:48)', 'render (list.ts:9)'], title: 'Frames'}}
      ></rorezuvu-expandable-list>
      <rorezuvu-expandable-list
        class="expanded"
        .data=${{rows: ['formatPrice (cart.ts:48)', 'render (list.ts:9)'], title: 'Frames'}}
      ></rorezuvu-expandable-list>
    `,
  ],
  [
    'Menus, dialogs, tooltips',
    say => html`
      <rorezuvu-select-menu id="menu" .buttonTitle=${say('Throttling', '节流')} .showArrow=${true} .showDivider=${true}>
        <rorezuvu-menu-item .value=${'none'} .selected=${true}>${say('No throttling', '不限速')}</rorezuvu-menu-item>
        <rorezuvu-menu-group .name=${say('Presets', '预设')}>
          <rorezuvu-menu-item .value=${'3g'}>3G</rorezuvu-menu-item>
          <rorezuvu-menu-item .value=${'off'} .disabled=${true}>${say('Offline', '离线')}</rorezuvu-menu-item>
        </rorezuvu-menu-group>
      </rorezuvu-select-menu>
      <rorezuvu-select-menu .buttonTitle=${say('Export', '导出')} .sideButton=${true}></rorezuvu-select-menu>
      <rorezuvu-select-menu .buttonTitle=${say('Export', '导出')} .disabled=${true}></rorezuvu-select-menu>
      <rorezuvu-shortcut-dialog
        id="dialog"
        .data=${{
          shortcuts: [
            {title: say('Search in all panels', '在所有面板中搜索'), bindings: [['Ctrl', 'Shift', 'F']]},
            {title: say('Reload', '重新加载'), bindings: [['F5'], ['Ctrl', 'R']]},
          ],
        }}
      ></rorezuvu-shortcut-dialog>
      <span aria-details="tip">${say('Hover', '悬停')}</span>
      <rorezuvu-tooltip id="tip" variant="rich">${say('All that it is about', '详细说明')}</rorezuvu-tooltip>
    `,
  ],
  ['Tree', say => tree(say('Session storage', '会话存储空间'))],
  ['Gamut line', gamutLine],
  ['Search match', say => searchedText(say('A needle in hay', '大海捞针之难'))],
];

/**
 * Runs once per test file, before the first gallery. The settings are registered before the
 * `Settings` instance is made anew, and both before any checkbox asks for its setting.
 */
function registerData(): void {
  setUpPage();
  // Shared by the four settings, which differ only in what else the checkbox has to show: nothing,
  // a link to help, a reason for being disabled or a notice of deprecation.
  const common = {settingType: 'boolean', defaultValue: true, storageType: 'Session'} as const;
  const learnMore = {url: 'https://a.test/', tooltip: () => 'More'};
  registerSettingExtension({...common, settingName: 'gallery-plain', title: () => 'Preserve log'});
  registerSettingExtension({...common, settingName: 'gallery-help', title: () => 'Group similar messages', learnMore});
  registerSettingExtension({
    ...common,
    settingName: 'gallery-forbidden',
    title: () => 'Sync settings',
    // The condition always holds, so this checkbox appears disabled, with the reason given here.
    disabledCondition: () => ({disabled: true, reasons: ['Nobody is signed in']}),
  });
  registerSettingExtension({
    ...common,
    settingName: 'gallery-leaving',
    title: () => 'Old timeline',
    deprecationNotice: {disabled: false, warning: () => 'It goes soon'},
  });
  // The numbers only make the map run three times. Each storage gets an object of its own, so a
  // value in one does not turn up in another.
  const [syncedStorage, globalStorage, localStorage] = [0, 1, 2].map(() => new SettingsStorage({}));
  // `forceNew` asks for a new instance even if a module has already made one, so the settings live
  // in the empty storages above.
  Settings.instance({forceNew: true, syncedStorage, globalStorage, localStorage});
  // The preview toggle names this experiment in its data, so it must be registered before the
  // gallery is rendered.
  experiments.register('gallery', 'Gallery');
}

/** How to open what covers the page, by the id in the gallery. */
const popUps: Record<string, (element: HTMLElement) => void> = {
  // Opens the tooltip directly, without the pointer having to rest on the text it belongs to.
  tip: element => element.showPopover(),
  menu: element => element.click(),
  // The button that opens this dialog lies two shadow trees deep: in the element's own tree is a
  // button dialog, and the button is in the tree of that. Both must have been rendered, or the
  // queries find nothing.
  dialog: element => {
    const dialog = element.shadowRoot!.querySelector('rorezuvu-button-dialog')!;
    dialog.shadowRoot!.querySelector('rorezuvu-button')!.click();
  },
};

/** Fills the page with every element of `ui/components`, in its states. */
async function renderGallery(language: string): Promise<HTMLElement> {
  // Only "zh" picks the Chinese text; for any other language it is the English one.
  const say: Say = (english, chinese) => (language === 'zh' ? chinese : english);
  // The gallery of the theme before goes away first. Otherwise its ids would occur twice, and Lit
  // would have nothing new to build.
  document.querySelector('.gallery')?.remove();
  const gallery = document.createElement('div');
  gallery.className = 'gallery';
  // With `column-fill: auto` a column is filled to the full height before the next begins, and
  // what exceeds three columns runs out sideways. In a gallery 1280 pixels wide, padding takes 32
  // and the gaps 64, which leaves 1184 / 3, about 395 pixels, per column.
  gallery.style.cssText = 'height: 100vh; columns: 3; column-gap: 32px; column-fill: auto; padding: 16px';
  // The container joins the document before it is filled, so custom elements are connected as soon
  // as Lit inserts them.
  document.body.append(gallery);
  render(
    sections.map(
      ([title, content]) =>
        html`<section style="break-inside: avoid; margin-bottom: 20px">
          <div style="color: var(--sys-color-on-surface-subtle); margin-bottom: 6px">${title}</div>
          <div style="display: flex; flex-wrap: wrap; align-items: center; gap: 10px">${content(say)}</div>
        </section>`,
    ),
    gallery,
  );
  // These samples reach their second state only by a click. It comes before the wait below, so
  // that the changes it causes are drawn too.
  for (const clicked of gallery.querySelectorAll('.sent, .expanded')) {
    clicked.shadowRoot!.querySelector('button')!.click();
  }
  // The pictures and the search for faults need the finished layout, so the gallery is handed out
  // only after pending rendering is done.
  await RenderCoordinator.done({waitForWork: true});
  return gallery;
}

/**
 * Looks at the gallery in every theme. A page has one language for life, so each has a test file of its own. The
 * pictures lie in `node_modules/.cache/gallery`.
 */
export function testGallery(language: 'en-US' | 'zh'): void {
  // The order matters: settings and texts come first, because components read them while
  // rendering, and the screen is sized before the first picture.
  beforeAll(async () => {
    registerData();
    // The development server collects the texts when it is asked, which takes a busy machine longer than users would wait.
    vi.useFakeTimers({toFake: ['setTimeout', 'clearTimeout']});
    // With `setTimeout` faked and nobody advancing the clock, a time limit set during this call
    // can't run out.
    await i18n.fetchAndRegisterLocaleData(language);
    // Real timers return as soon as the texts are there, so that code which waits in the tests is
    // not held up.
    vi.useRealTimers();
    // The lookup returns the tag it is given, so the language under test is used as it stands and
    // not replaced by a near one.
    RorEzuvuLocale.instance({
      create: true,
      data: {settingLanguage: language, navigatorLanguage: '', lookupClosestRorEzuvuLocale: tag => tag},
    });
    // The screen is larger than the page's viewport of 1280 by 760, which therefore fits in whole.
    // At a factor of 1.5 that viewport covers 1920 by 1140 device pixels, so the pictures show
    // fine lines.
    const screen = {width: 1400, height: 900, deviceScaleFactor: 1.5, mobile: false};
    await cdp().send('Emulation.setDeviceMetricsOverride', screen);
    await page.viewport(1280, 760);
  });

  // Both overrides belong to the browser and not to the page's scripts, so they are taken back for
  // whatever runs next.
  afterAll(async () => {
    await cdp().send('Emulation.clearDeviceMetricsOverride');
    // An empty list ends the emulation of forced colors that the last theme has switched on.
    await cdp().send('Emulation.setEmulatedMedia', {features: []});
  });

  // Every theme is a test of its own with a newly built gallery, so a fault in one does not keep
  // the others from running.
  it.each(['light', 'dark', 'forced'])(
    'looks well: %s',
    async theme => {
      // Written in every round, also as "none", so the result does not depend on which theme ran
      // before.
      const features = [{name: 'forced-colors', value: theme === 'forced' ? 'active' : 'none'}];
      await cdp().send('Emulation.setEmulatedMedia', {features});
      // "forced" counts as not dark here, so forced colors are laid over the light theme.
      setDarkTheme(theme === 'dark');
      const gallery = await renderGallery(language);
      // Taken before the check, so there is a picture to look at when the check fails.
      await page.screenshot({path: `../../../node_modules/.cache/gallery/${theme}-${language}.png`});
      // Both lists are joined and compared with an empty one, so a failure prints all that was
      // found at once. This happens while no pop-up has been opened by the loop below.
      expect([...findFaults(gallery), ...findUnreachable(gallery)]).toEqual([]);
      for (const [name, open] of Object.entries(popUps)) {
        // A key of `popUps` without an element of that id in the gallery would fail at the call
        // below.
        const element = gallery.querySelector<HTMLElement>(`#${name}`)!;
        open(element);
        // Opening may take more than one step, so the state is polled instead of read once.
        await expect.poll(() => hasOpenPopUp(element)).toBe(true);
        await RenderCoordinator.done();
        // The name of the pop-up is added, as in `dark-zh-menu.png`, so the picture of the whole
        // gallery is not overwritten.
        await page.screenshot({path: `../../../node_modules/.cache/gallery/${theme}-${language}-${name}.png`});
        // Only the pop-up is searched this time, as the rest of the page was checked before.
        expect(findFaults(element)).toEqual([]);
        // Closes the pop-up as a user would. The element is then removed, so it can't cover the
        // next one or appear in its picture.
        await userEvent.keyboard('{Escape}');
        element.remove();
      }
    },
    30_000,
  );
}
