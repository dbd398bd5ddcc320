/*
 * Draws the report on one frame: its document, security, API availability, origin trials and
 * permissions policy. What the frame object already knows is read while drawing. The rest is asked
 * for asynchronously, partly in the constructor and partly in wasShown, and kept in private fields
 * or handed to child elements. Each look-up ends in a new render, so the template has to cope with
 * answers that are still missing. The owner of the view must call dispose when it drops it,
 * because the links and the stack trace stay live until then.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {experiments} from '#core/root/Runtime.ts';
import {DebuggerModel} from '#core/sdk/debugger/DebuggerModel.ts';
import {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import {NetworkProject} from '#models/bindings/NetworkProject.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {TemplateElement} from '#panels/application/components/TemplateElement.ts';
import {
  divider,
  ellipsis,
  header,
  learnMore,
  renderIconActionButton,
  report,
  row,
  section,
} from '#panels/application/components/templates.ts';
import {UIRequestFilter} from '#panels/network/forward/UIFilter.ts';
import {UIRequestLocation} from '#panels/network/forward/UIRequestLocation.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {html, nothing, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {renderApiAvailability, renderSecurity} from './frameSecurity.ts';
import {ownerElementLink} from './frameTemplates.ts';
import {OriginTrialTreeView} from './OriginTrialTreeView.ts';
import {PermissionsPolicySection} from './PermissionsPolicySection.ts';
import {StackTrace} from './StackTrace.ts';
import '#ui/components/expandable_list/ExpandableList.ts';

const UIStrings = {
  originTrials: 'Origin trials give you access to a new or experimental feature.',
  additionalInformation: 'Additional Information',
  additionalTooltip:
    "This additional (debugging) information is shown because the 'Protocol Monitor' experiment is enabled.",
  frameId: 'Frame ID',
  creationTooltip: 'This frame was created programmatically. The `stack trace` shows where this happened.',
  frameCreationStackTrace: 'Frame Creation `Stack Trace`',
  document: 'Document',
  url: 'URL',
  clickToOpenInSources: 'Click to open in Sources panel',
  clickToOpenInNetwork: 'Click to open in Network panel',
  origin: 'Origin',
  ownerElement: 'Owner Element',
  creatorAdScript: 'Creator Ad Script',
  unreachableUrl: 'Unreachable URL',
  openUnreachable: 'Click to open in Network panel (might require page reload)',
  parentIsAd: 'This frame is considered an ad frame because its parent frame is an ad frame.',
  createdByAdScript:
    'There was an ad script in the `(async) stack` when this frame was created. Examining the creation `stack trace` of this frame might provide more insight.',
  matchedBlockingRule:
    'This frame is considered an ad frame because its current (or previous) main document is an ad resource.',
  rootOfAd: 'This frame has been identified as the root frame of an ad',
  root: 'root',
  childOfAd: 'This frame has been identified as a child frame of an ad',
  child: 'child',
  adStatus: 'Ad Status',
} as const;
const str_ = i18n.registerUIStrings('panels/application/frames/FrameDetailsReportView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** All that the browser tells of one frame and its document. A frame that navigates gets a new view. */
export class FrameDetailsReportView extends TemplateElement {
  readonly #frame: ResourceTreeFrame;
  /**
   * Created once per view and used again by each look-up of the ad script, so that one dispose
   * call covers the links it has made.
   */
  readonly #linkifier = new Linkifier();
  readonly #stackTrace = new StackTrace();
  readonly #originTrials = new OriginTrialTreeView();
  readonly #permissions = new PermissionsPolicySection();
  /**
   * This field and the next two stay null until their look-up has answered, and also if there is
   * nothing to show. For the two links, the template then leaves out the row.
   */
  #ownerLink: TemplateResult | null = null;
  #adScriptLink: HTMLElement | null = null;
  #isolation: Protocol.Network.SecurityIsolationStatus | null = null;

  constructor(frame: ResourceTreeFrame) {
    super();
    this.#frame = frame;
    this.#stackTrace.data = frame.getCreationStackTraceData();
    // Asked once per view, unlike the look-ups in wasShown. The answer goes straight to the child
    // element, so this view need not render again. A missing answer becomes an empty list.
    void frame.getPermissionsPolicyState().then(policies => {
      this.#permissions.data = policies ?? [];
    });
  }

  /** Stops the live links from updating. */
  dispose(): void {
    // Both objects belong to this view alone, so nobody else would dispose of them.
    this.#linkifier.dispose();
    this.#stackTrace.dispose();
  }

  /** The answers may arrive in any order. Each is drawn as soon as it is there. */
  override wasShown(): void {
    const frame = this.#frame;
    // These run anew whenever the view is shown, since the answers can change during the life of
    // the document. The old answers stay on display until the new ones replace them.
    const lookUps = [
      async () => {
        this.#ownerLink = await ownerElementLink(frame);
      },
      async () => {
        // The target may have no network model. The optional chain then gives undefined, which is
        // turned into null, the value that the field has before the first answer.
        this.#isolation =
          (await frame.resourceTreeModel().target().model(NetworkManager)?.getSecurityIsolationStatus(frame.id)) ??
          null;
      },
      async () => {
        this.#originTrials.data = {trials: await frame.getOriginTrials()};
      },
      async () => {
        // The question goes to the parent frame, with the id of this frame. A frame that is no ad,
        // or one without a parent, gets no script, and so no link and no row.
        const script = frame.adFrameType() === 'none' ? null : await frame.parentFrame()?.getAdScriptId(frame.id);
        // A script id has a meaning only within its debugger, which may belong to another target
        // than the frame does. So the debugger id is resolved first, and the link is made for the
        // target found by it.
        const target = script && (await DebuggerModel.modelForDebuggerId(script.debuggerId))?.target();
        this.#adScriptLink = target
          ? this.#linkifier.linkifyScriptLocation(target, script.scriptId, '', undefined, {jslogContext: 'ad-script'})
          : null;
      },
    ];
    for (const lookUp of lookUps) {
      // The look-ups are started together and not awaited in turn, so a slow one does not hold up
      // the others. Each has to call render itself, because assigning a private field does not
      // redraw anything.
      void lookUp().then(() => this.render());
    }
  }

  /**
   * Runs on every render and so must not start any look-up: the render at the end of that look-up
   * would start the next one, without end. The child elements are created once as fields and
   * inserted again here, so they keep their state between renders.
   */
  protected override template(): unknown {
    const frame = this.#frame;
    const content = [
      this.#renderDocument(),
      renderSecurity(frame, this.#isolation),
      renderApiAvailability(frame),
      header('Origin trials'),
      section(
        html`<span>${i18nString(UIStrings.originTrials)} ${learnMore('https://developer.mozilla.org/docs/Glossary/Origin_trial', 'learn-more.origin-trials')}</span>`,
      ),
      section(this.#originTrials),
      divider,
      this.#permissions,
      experiments.isEnabled('protocol-monitor')
        ? [
            header(i18nString(UIStrings.additionalInformation), i18nString(UIStrings.additionalTooltip)),
            row(i18nString(UIStrings.frameId), ellipsis(frame.id)),
          ]
        : nothing,
    ];
    return report(frame.displayName(), content, VisualLogging.pane('frames'));
  }

  #renderDocument(): unknown {
    const frame = this.#frame;
    // The request is found only if the frame has a resource for its own URL. Without one, the
    // button for the Network panel is left out.
    const request = frame.resourceForURL(frame.url)?.request;
    const origin = frame.securityOrigin;
    const stackTitle = html`<span title=${i18nString(UIStrings.creationTooltip)}>${i18nString(UIStrings.frameCreationStackTrace)}</span>`;
    // Rows without content are replaced by `nothing`. An unreachable URL removes the button for
    // the sources and adds a row of its own. An origin that is empty or just `://` carries no
    // information and gets no row.
    return [
      header(i18nString(UIStrings.document)),
      row(
        i18nString(UIStrings.url),
        html`<div class="line">
        ${frame.unreachableUrl() ? nothing : renderIconActionButton('label', i18nString(UIStrings.clickToOpenInSources), () => revealSource(frame), 'reveal-in-sources')}
        ${request ? renderIconActionButton('arrow-up-down-circle', i18nString(UIStrings.clickToOpenInNetwork), () => reveal(UIRequestLocation.tab(request, 'headers-component')), 'reveal-in-network') : nothing}
        ${ellipsis(frame.url)}
      </div>`,
      ),
      frame.unreachableUrl() ? renderUnreachableURL(frame.unreachableUrl()) : nothing,
      origin && origin !== '://' ? row(i18nString(UIStrings.origin), ellipsis(origin)) : nothing,
      this.#ownerLink ? row(i18nString(UIStrings.ownerElement), this.#ownerLink) : nothing,
      frame.getCreationStackTraceData().creationStackTrace ? row(stackTitle, this.#stackTrace) : nothing,
      frame.adFrameType() === 'none' ? nothing : renderAdStatus(frame),
      this.#adScriptLink ? row(i18nString(UIStrings.creatorAdScript), this.#adScriptLink) : nothing,
      divider,
    ];
  }
}

/**
 * Several projects can belong to the target of the frame. The URL is looked up in each of them,
 * and the first hit is opened. If no project knows the URL, a click does nothing.
 */
async function revealSource(frame: ResourceTreeFrame): Promise<void> {
  const file = WorkspaceImpl.instance()
    .projects()
    .filter(project => NetworkProject.getTargetForProject(project) === frame.resourceTreeModel().target())
    .map(project => project.uiSourceCodeForURL(frame.url as UrlString))
    .find(Boolean);
  if (file) {
    await reveal(file);
  }
}

/**
 * The filter combines the host and the path, so the panel is narrowed down to requests for this
 * address. Text that cannot be parsed as a URL gives no filter. It is then shown without the
 * button.
 */
function renderUnreachableURL(text: string): unknown {
  const url = ParsedURL.fromString(text);
  const filter =
    url &&
    UIRequestFilter.filters([
      {filterType: 'domain', filterValue: url.host},
      {filterType: null, filterValue: url.path},
    ]);
  return row(
    i18nString(UIStrings.unreachableUrl),
    html`<div class="line">
    ${filter ? renderIconActionButton('arrow-up-down-circle', i18nString(UIStrings.openUnreachable), () => reveal(filter), 'unreachable-url.reveal-in-network') : nothing}
    ${ellipsis(text)}
  </div>`,
  );
}

/**
 * Called only for frames whose type is not `none`, so a type other than `root` can be treated as a
 * child.
 */
function renderAdStatus(frame: ResourceTreeFrame): unknown {
  // The Record type makes the compiler demand a text for each code of the protocol.
  const explanations: Record<Protocol.Page.AdFrameExplanation, string> = {
    ParentIsAd: i18nString(UIStrings.parentIsAd),
    CreatedByAdScript: i18nString(UIStrings.createdByAdScript),
    MatchedBlockingRule: i18nString(UIStrings.matchedBlockingRule),
  };
  const type =
    frame.adFrameType() === 'root'
      ? html`<span title=${i18nString(UIStrings.rootOfAd)}>${i18nString(UIStrings.root)}</span>`
      : html`<span title=${i18nString(UIStrings.childOfAd)}>${i18nString(UIStrings.child)}</span>`;
  // The type comes first, then the reasons. A root frame with the code MatchedBlockingRule gives
  // two rows: `root` and the sentence for that rule. A code without a text, as a newer browser
  // might send, is shown as it is. Without a status, the type is the only row.
  const rows = [type, ...(frame.adFrameStatus()?.explanations ?? []).map(code => explanations[code] ?? code)];
  return row(
    i18nString(UIStrings.adStatus),
    html`<rorezuvu-expandable-list jslog=${`${VisualLogging.section('ad-status')}`} .data=${{title: i18nString(UIStrings.adStatus), rows}}></rorezuvu-expandable-list>`,
  );
}

// Has to run before the first `new FrameDetailsReportView`, since the browser refuses to construct
// an element class that is not registered. Loading the module takes care of that.
customElements.define('rorezuvu-resources-frame-details-view', FrameDetailsReportView);
