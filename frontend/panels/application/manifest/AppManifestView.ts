/*
 * Shows the primary page's web app manifest as a report of problems and contents. A change of
 * page, its loading or return from the cache, and service worker changes all lead to
 * `updateManifest`, which gathers the data, checks it and loads the images before it touches the
 * page. As such updates can overlap, a counter lets outdated ones stop before they render. The
 * fixed sections are created once and hidden when no manifest could be read, while those for
 * shortcuts and screenshots are rebuilt by each rendering.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import {parse as parseColor} from '#core/common/color/ColorParser.ts';
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {ServiceWorkerManager} from '#core/sdk/service_worker/ServiceWorkerManager.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import sharedStyles from '#panels/application/components/application.css?inline';
import {icon, learnMore, link, renderIconActionButton} from '#panels/application/components/templates.ts';
import {webDocumentation} from '#panels/application/documentation.ts';
import {followPrimaryPage} from '#panels/application/followPrimaryPage.ts';
import {ColorSwatch} from '#ui/legacy/components/inline_editor/ColorSwatch.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import type {Section} from '#ui/legacy/views/ReportView.ts';
import {ReportView} from '#ui/legacy/views/ReportView.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {html, i18nTemplate, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './AppManifestView.css?inline';
import {type CheckedImage, type CheckedManifest, checkManifest, listOf, type Members, textOf} from './checkManifest.ts';
import {getInstallabilityErrorMessages} from './installabilityMessages.ts';
import {loadImageThroughTarget} from './loadImageThroughTarget.ts';
import {ProtocolHandlersView} from './ProtocolHandlersView.ts';
import {WindowControlsView} from './WindowControlsView.ts';

const UIStrings = {
  noManifestDetected: 'No manifest detected',
  manifestDescription:
    'A manifest defines how your app appears on phone’s home screens and what the app looks like on launch.',
  manifest: 'Manifest',
  errorsAndWarnings: 'Errors and warnings',
  installability: 'Installability',
  identity: 'Identity',
  presentation: 'Presentation',
  protocolHandlers: 'Protocol Handlers',
  icons: 'Icons',
  windowControlsOverlay: 'Window Controls Overlay',
  showSafeArea: 'Show only the minimum safe area of maskable icons',
  name: 'Name',
  shortName: 'Short name',
  description: 'Description',
  computedAppId: 'Computed App ID',
  startUrl: 'Start URL',
  themeColor: 'Theme color',
  backgroundColor: 'Background color',
  orientation: 'Orientation',
  display: 'Display',
  newNoteUrl: 'New note URL',
  theDocumentationOnMaskableIcons: 'the documentation on maskable icons',
  needHelpReadS: 'Need help? Read {PH1}.',
  shortcutS: 'Shortcut #{PH1}',
  url: 'URL',
  screenshotS: 'Screenshot #{PH1}',
  formFactor: 'Form factor',
  label: 'Label',
  platform: 'Platform',
  copiedSToTheClipboard: 'Copied {PH1} to the clipboard',
  appIdNote: 'The manifest has no `id`, so its `start_url` is used. To keep this identity, set `id` to {PH1} {PH2}',
  copyToClipboard: 'Copy to clipboard',
  appIdExplainer: 'By this ID the browser tells an update of an installed app from a new app.',
} as const;
const str_ = i18n.registerUIStrings('panels/application/manifest/AppManifestView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface EventTypes {
  /** Whether there is a manifest to show; sent with every rendering. */
  ManifestDetected: boolean;
  /**
   * Sent after the contents are rendered, so not at all when no manifest could be read.
   */
  ManifestRendered: undefined;
}

const field = (name: string, value: unknown) =>
  html`<div class="report-field"><div class="report-field-name">${name}</div><div class="report-field-value report-field-value-is-flexed">${value}</div></div>`;
/**
 * Leaves the whole field out for an empty text, where `field` would show the name with nothing
 * beside it.
 */
const optionalField = (name: string, value: string) => (value ? field(name, value) : nothing);
const textRow = (content: unknown) => html`<div class="report-row">${content}</div>`;
/**
 * An entry without an image is skipped along with its caption.
 */
const imageFields = (images: CheckedImage[]) =>
  images.map(({image, caption}) => (image ? field(caption, html`<div class="image-wrapper">${image}</div>`) : nothing));

function urlLink(manifestURL: string, text: string, jslogContext: string): unknown {
  // Relative URLs are resolved against the manifest's address and not the page's: `./start` in a
  // manifest under `/app/` leads to `/app/start`. The link still shows the text as written. Empty
  // text, or one that can't be completed, shows nothing.
  const url = text && ParsedURL.completeURL(manifestURL, text);
  return url ? Linkifier.linkifyURL(url, {text, tabStop: true, jslogContext}) : nothing;
}

function swatch(text: string): unknown {
  // A color that can't be parsed is shown as white, while an empty text gives no swatch.
  const color = text && (parseColor(text) ?? parseColor('white'));
  if (!color) {
    return nothing;
  }
  const element = new ColorSwatch();
  element.setReadonly(true);
  element.renderColor(color);
  return element;
}

function parseManifest(text: string | null): Members | null {
  try {
    // `JSON.parse` rejects a byte order mark, so it is cut off first. `Object` makes sure that
    // members can be looked up on whatever was parsed: `5` becomes a wrapper object without the
    // members sought, and `null` an empty object.
    return text ? Object(JSON.parse(text.replace(/^\uFEFF/, ''))) : null;
  } catch {
    // The browser's own errors tell what is wrong.
    return null;
  }
}

/** The page's web app manifest, with all that the browser and our own checks find wrong in it. */
export class AppManifestView extends eventMixin<EventTypes, typeof VBox>(VBox) {
  readonly #emptyView = new EmptyWidget(
    i18nString(UIStrings.noManifestDetected),
    i18nString(UIStrings.manifestDescription),
  );
  readonly #report = new ReportView(i18nString(UIStrings.manifest));
  /**
   * Sections are appended as these fields are initialized, so the order of the fields is the order
   * in the report.
   */
  readonly #errors = this.#report.appendSection(
    i18nString(UIStrings.errorsAndWarnings),
    undefined,
    'errors-and-warnings',
  );
  readonly #installability = this.#report.appendSection(
    i18nString(UIStrings.installability),
    undefined,
    'installability',
  );
  readonly #identity = this.#report.appendSection(i18nString(UIStrings.identity), undefined, 'identity');
  readonly #presentation = this.#report.appendSection(i18nString(UIStrings.presentation), undefined, 'presentation');
  readonly #protocols = this.#report.appendSection(
    i18nString(UIStrings.protocolHandlers),
    undefined,
    'protocol-handlers',
  );
  readonly #icons = this.#report.appendSection(i18nString(UIStrings.icons), 'report-section-icons', 'icons');
  readonly #windowControls = this.#report.appendSection(
    i18nString(UIStrings.windowControlsOverlay),
    undefined,
    'window-controls-overlay',
  );
  readonly #protocolsView = new ProtocolHandlersView();
  readonly #windowControlsView = new WindowControlsView();
  /**
   * One element for the whole life of the view, so its state survives when the icons section is
   * rendered again.
   */
  readonly #maskCheckbox = CheckboxLabel.create(
    i18nString(UIStrings.showSafeArea),
    false,
    undefined,
    'show-minimal-safe-area-for-maskable-icons',
  );
  /**
   * Used for service worker changes only; the other triggers update at once.
   */
  readonly #throttler = new Throttler(1000);
  /**
   * The shortcut and screenshot sections of the last rendering, kept so that the next one can
   * remove them.
   */
  #extraSections: Section[] = [];
  /**
   * The page being followed, or null. `updateManifest` takes a copy, as this may change while it
   * waits.
   */
  #target: Target | null = null;
  /**
   * Number of the update started last; any update with a lower number is outdated.
   */
  #lastUpdate = 0;

  constructor() {
    super();
    this.element.setAttribute('jslog', `${VisualLogging.pane('manifest')}`);
    this.#emptyView.appendLink(webDocumentation('Progressive_web_apps/Manifest'));
    // The empty view stands in until the first rendering decides which of the two to show.
    this.#emptyView.show(this.element);
    this.#report.registerRequiredCSS(sharedStyles, styles);
    this.#report.element.style.display = 'flex';
    // Both custom views are put in place once; renderings just hand them new data.
    this.#protocols.appendFieldWithCustomView(this.#protocolsView);
    this.#windowControls.appendFieldWithCustomView(this.#windowControlsView);
    const {checkboxElement} = this.#maskCheckbox;
    checkboxElement.addEventListener('change', () => this.#icons.setIconMasked(checkboxElement.checked));
    followPrimaryPage(target => {
      this.#target = target;
      // Runs without a target too, which replaces the report of the former page with the empty
      // view.
      void this.updateManifest();
      return [
        target?.model(ResourceTreeModel)?.addEventListener('DOMContentLoaded', () => void this.updateManifest()),
        // A page that returns from the back/forward cache does not load again.
        target?.model(ResourceTreeModel)?.addEventListener('CachedResourcesLoaded', () => void this.updateManifest()),
        target
          ?.model(ServiceWorkerManager)
          ?.addEventListener('RegistrationUpdated', () => void this.#throttler.schedule(() => this.updateManifest())),
      ];
    });
  }

  /**
   * The sections that are hidden together when there is no manifest to read. Those for errors and
   * installability are missing here, because they are hidden according to their own rows.
   */
  getStaticSections(): Section[] {
    return [this.#identity, this.#presentation, this.#protocols, this.#icons, this.#windowControls];
  }

  getManifestElement(): HTMLElement {
    return this.#report.getHeaderElement();
  }

  /** When calls overlap, only the latest one renders. */
  async updateManifest(): Promise<void> {
    // Taken before any wait. If update 5 starts while 4 is waiting, 4 finds 5 in `#lastUpdate`
    // afterwards and stops. A call that returns early below counts as well, so it also ends an
    // update still under way for the former page.
    const update = ++this.#lastUpdate;
    const target = this.#target;
    const model = target?.model(ResourceTreeModel);
    if (model && !model.cachedResourcesLoaded()) {
      // The images are loaded for the page's frame, which isn't known yet. "CachedResourcesLoaded" will update.
      return;
    }
    // None of the three needs another's result, so they are requested together. Without a model
    // all are undefined and the defaults below apply.
    const [fetched, installability, ids] = await Promise.all([
      model?.fetchAppManifest(),
      model?.getInstallabilityErrors(),
      model?.getAppId(),
    ]);
    const {url = '', data = null, errors = []} = fetched ?? {};
    // Errors alone count as detected, so that a broken manifest shows them instead of the empty
    // view. The text `{}` without errors counts as no manifest.
    const isDetected = errors.length > 0 || (data !== null && data !== '{}');
    // Can be null in spite of `isDetected`, if there are errors but no text that parses. The
    // report then shows the errors without the fixed sections.
    const manifest = isDetected ? parseManifest(data) : null;
    const checked =
      target && manifest && (await checkManifest(url, manifest, image => loadImageThroughTarget(target, image)));
    // Nothing has been rendered up to here, so an outdated update can stop without leaving a mix
    // of two manifests. It has to follow the last wait above, as loading the images can take long
    // enough for a newer update to start.
    if (update !== this.#lastUpdate) {
      return;
    }
    // Takes the unwanted view out before showing the other, so that the two don't stand side by
    // side.
    (isDetected ? this.#emptyView : this.#report).detach();
    (isDetected ? this.#report : this.#emptyView).show(this.element);
    this.dispatchEventToListeners('ManifestDetected', isDetected);
    this.#report.setURL(url ? Linkifier.linkifyURL(url, {tabStop: true}) : null);
    const problemRows = [
      ...errors.map(({critical, message}) =>
        textRow([critical ? icon('cross-circle-filled', 'bad') : icon('warning-filled', 'warning'), message]),
      ),
      ...(checked?.findings ?? []).map(finding => textRow([icon('warning-filled', 'warning'), finding])),
    ];
    this.#fillOrHide(this.#errors, problemRows);
    this.#fillOrHide(this.#installability, getInstallabilityErrorMessages(installability ?? []).map(textRow));
    // `splice(0)` empties the list and returns what was in it, so the sections added further down
    // start a new list.
    for (const section of this.#extraSections.splice(0)) {
      section.detach();
    }
    for (const section of this.getStaticSections()) {
      // Depends on `manifest` and not on `isDetected`, since a text that can't be parsed leaves
      // nothing to fill these sections with.
      section.element.classList.toggle('hidden', !manifest);
    }
    if (target && manifest && checked) {
      this.#renderIdentity(manifest, ids?.appId, ids?.recommendedId);
      this.#renderPresentation(url, manifest);
      this.#protocolsView.data = {protocolHandlers: listOf(manifest, 'protocol_handlers'), manifestLink: url};
      this.#renderImages(url, checked);
      // Awaited, so that 'ManifestRendered' is sent after this part has been updated too.
      await this.#windowControlsView.update(target, url, manifest);
      this.dispatchEventToListeners('ManifestRendered');
    }
  }

  /**
   * Renders even without rows, which removes those of the former manifest. Only an empty array
   * hides the section: an entry of `nothing` still counts as a row.
   */
  #fillOrHide(section: Section, rows: unknown[]): void {
    section.element.classList.toggle('hidden', !rows.length);
    render(rows, section.getFieldElement());
  }

  /**
   * The ID is shown only if both values are known. The recommended one is passed on just when the
   * manifest has no `id` text, because `renderAppId` adds its note whenever it gets one.
   */
  #renderIdentity(manifest: Members, appId?: string, recommendedId?: string): void {
    this.#fillOrHide(this.#identity, [
      field(i18nString(UIStrings.name), textOf(manifest, 'name')),
      field(i18nString(UIStrings.shortName), textOf(manifest, 'short_name')),
      field(i18nString(UIStrings.description), textOf(manifest, 'description')),
      appId && recommendedId
        ? field(i18nString(UIStrings.computedAppId), renderAppId(appId, textOf(manifest, 'id') ? null : recommendedId))
        : nothing,
    ]);
  }

  #renderPresentation(url: string, manifest: Members): void {
    // `Object` turns a missing `note_taking` into an empty object, so that the lookup has
    // something to read from.
    const newNoteURL = textOf(Object(manifest.note_taking), 'new_note_url');
    // Fields that the manifest lacks stay listed with an empty value, except for the new note URL,
    // which is left out.
    this.#fillOrHide(this.#presentation, [
      field(i18nString(UIStrings.startUrl), urlLink(url, textOf(manifest, 'start_url'), 'start-url')),
      field(i18nString(UIStrings.themeColor), swatch(textOf(manifest, 'theme_color'))),
      field(i18nString(UIStrings.backgroundColor), swatch(textOf(manifest, 'background_color'))),
      field(i18nString(UIStrings.orientation), textOf(manifest, 'orientation')),
      field(i18nString(UIStrings.display), textOf(manifest, 'display')),
      newNoteURL ? field(i18nString(UIStrings.newNoteUrl), urlLink(url, newNoteURL, 'new-note-url')) : nothing,
    ]);
  }

  #renderImages(url: string, {icons, shortcuts, screenshots}: CheckedManifest): void {
    const help = link(
      webDocumentation('Progressive_web_apps/How_to/Define_app_icons'),
      i18nString(UIStrings.theDocumentationOnMaskableIcons),
    );
    this.#fillOrHide(this.#icons, [
      textRow(this.#maskCheckbox),
      textRow(html`<span>${i18nTemplate(str_, UIStrings.needHelpReadS, {PH1: help})}</span>`),
      imageFields(icons),
    ]);
    // Adds a section that lasts until the next rendering. Recording it in `#extraSections`
    // matters, because `updateManifest` detaches only what it finds there; otherwise old shortcuts
    // would pile up below new ones.
    const append = (title: string, jslogContext: string, rows: unknown[]) => {
      const section = this.#report.appendSection(title, undefined, jslogContext);
      this.#extraSections.push(section);
      this.#fillOrHide(section, rows);
    };
    // Indexes start at 0 but titles at 1, so the first entry is `Shortcut #1`. Name and URL are
    // listed even when empty, the other texts only when present.
    for (const [index, {members, images}] of shortcuts.entries()) {
      append(i18nString(UIStrings.shortcutS, {PH1: index + 1}), 'shortcuts', [
        field(i18nString(UIStrings.name), textOf(members, 'name')),
        optionalField(i18nString(UIStrings.shortName), textOf(members, 'short_name')),
        optionalField(i18nString(UIStrings.description), textOf(members, 'description')),
        field(i18nString(UIStrings.url), urlLink(url, textOf(members, 'url'), 'shortcut')),
        imageFields(images),
      ]);
    }
    // Every text is optional here, so a screenshot without any shows just its image.
    for (const [index, {members, images}] of screenshots.entries()) {
      append(i18nString(UIStrings.screenshotS, {PH1: index + 1}), 'screenshots', [
        optionalField(i18nString(UIStrings.formFactor), textOf(members, 'form_factor')),
        optionalField(i18nString(UIStrings.label), textOf(members, 'label')),
        optionalField(i18nString(UIStrings.platform), textOf(members, 'platform')),
        imageFields(images),
      ]);
    }
  }
}

/** `recommendedId` is given when the manifest has no id of its own. */
function renderAppId(appId: string, recommendedId: string | null): unknown {
  const renderNote = (id: string) => {
    const copy = () => {
      void InspectorFrontendHostInstance.copyText(id);
      // Copying changes nothing on the screen, so the result is announced.
      ARIAUtils.alert(i18nString(UIStrings.copiedSToTheClipboard, {PH1: id}));
    };
    // The placeholders are filled with elements rather than text: the ID appears as code, and the
    // copy button sits inside the translated sentence.
    return i18nTemplate(str_, UIStrings.appIdNote, {
      PH1: html`<code>${id}</code>`,
      PH2: renderIconActionButton('copy', i18nString(UIStrings.copyToClipboard), copy, 'manifest.copy-id'),
    });
  };
  return html`<div class="stack" aria-label="App Id">
    <div class="line wrap">${appId}${icon('help', 'subtle', i18nString(UIStrings.appIdExplainer))}${learnMore(webDocumentation('Progressive_web_apps/Manifest/Reference/id'))}</div>
    ${recommendedId ? html`<div>${renderNote(recommendedId)}</div>` : nothing}
  </div>`;
}
