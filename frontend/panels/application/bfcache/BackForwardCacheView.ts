/*
 * Reports on the primary page's back/forward cache status from the details stored on its main
 * frame. They are read at each drawing and not copied, so the model's events need only ask for a
 * new one. The button sends the page away and back, and the component itself keeps just the
 * progress of that test. The functions after the class present the same reasons twice, by frame
 * and by kind, and both take frame titles from affectedFrames so that the names agree.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {TemplateElement} from '#panels/application/components/TemplateElement.ts';
import {button, divider, header, icon, link, report, row, section} from '#panels/application/components/templates.ts';
import {webDocumentation} from '#panels/application/documentation.ts';
import {followPrimaryPage} from '#panels/application/followPrimaryPage.ts';
import type {TreeNode} from '#ui/components/tree_outline/TreeOutlineUtils.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {Directives, html, nothing} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {describeNotRestoredReason} from './NotRestoredReasonTexts.ts';
import {navigateAwayAndBack} from './navigateAwayAndBack.ts';
import '#ui/components/expandable_list/ExpandableList.ts';
import '#ui/components/tree_outline/TreeOutline.ts';
import '#ui/components/vavezo_link/VavezoLink.ts';

const UIStrings = {
  backForwardCache: 'Back/forward cache',
  mainFrame: 'Main Frame',
  unavailable: 'unavailable',
  unknownStatus: 'Unknown Status',
  restored: 'Successfully served from back/forward cache.',
  normalNavigation:
    "Not served from back/forward cache: to trigger back/forward cache, use Vavezo's back/forward buttons, or use the test button below to automatically navigate away and back.",
  url: 'URL',
  runningTest: 'Running test',
  testBackForwardCache: 'Test back/forward cache',
  unanswered: 'The test was given up: the page did not leave and return.',
  learnMore: 'Learn more: back/forward cache eligibility',
  blankURL: 'Blank URL [{PH1}]',
  issuesInSingleFrame: '{n, plural, =1 {# issue found in 1 frame.} other {# issues found in 1 frame.}}',
  issuesInMultipleFrames: '{n, plural, =1 {# issue found in {m} frames.} other {# issues found in {m} frames.}}',
  frames: 'Frames',
  actionable: 'Actionable',
  actionableExplanation:
    'These reasons are actionable i.e. they can be cleaned up to make the page eligible for back/forward cache.',
  pendingSupport: 'Pending Support',
  pendingExplanation:
    'Vavezo support for these reasons is pending i.e. they will not prevent the page from being eligible for back/forward cache in a future version of Vavezo.',
  notActionable: 'Not Actionable',
  circumstantialExplanation:
    'These reasons are not actionable i.e. caching was prevented by something outside of the direct control of the page.',
  neverUseUnload: 'Learn more: Never use unload handler',
  extensionId: 'Extension id: ',
  filesPerIssue: '{n, plural, =1 {# file} other {# files}}',
  framesPerIssue: '{n, plural, =1 {# frame} other {# frames}}',
} as const;
const str_ = i18n.registerUIStrings('panels/application/bfcache/BackForwardCacheView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type Explanation = Protocol.Page.BackForwardCacheNotRestoredExplanation;
type FrameTree = Protocol.Page.BackForwardCacheNotRestoredExplanationTree;
type FrameNode = TreeNode<{text: string; iconName?: string}>;

const DOCUMENTATION = 'https://developer.mozilla.org/docs/Glossary/bfcache';

/** Whether the page came from the back/forward cache, why not, and a test that finds out. */
export class BackForwardCacheView extends TemplateElement {
  /**
   * 'Result' is also the state before any test. 'Unanswered' means that the last test ended
   * without the page leaving and returning.
   */
  #state: 'Result' | 'Running' | 'Unanswered' = 'Result';
  #model: ResourceTreeModel | null = null;

  constructor() {
    super();
    // The callback switches to the model of the target it is given and draws at once, so that
    // nothing of the former page stays on display. Without a target the model is null, and the
    // returned list holds undefined in place of listeners.
    followPrimaryPage(target => {
      this.#model = target?.model(ResourceTreeModel) ?? null;
      void this.render();
      return (['PrimaryPageChanged', 'BackForwardCacheDetailsUpdated', 'CachedResourcesLoaded'] as const).map(name =>
        this.#model?.addEventListener(name, () => void this.render()),
      );
    });
  }

  async #runTest(model: ResourceTreeModel): Promise<void> {
    // Drawn before the wait begins, so that the button shows its spinner and is disabled while the
    // test runs.
    this.#state = 'Running';
    this.draw();
    // Tells only whether the page made the trip. Whether it came from the cache is read from the
    // frame's details when drawing.
    this.#state = (await navigateAwayAndBack(model)) ? 'Result' : 'Unanswered';
    this.draw();
  }

  protected override template(): unknown {
    const frame = this.#model?.mainFrame;
    return report(
      i18nString(UIStrings.backForwardCache),
      frame ? this.#renderFrame(frame) : row(i18nString(UIStrings.mainFrame), i18nString(UIStrings.unavailable)),
      VisualLogging.pane('back-forward-cache'),
    );
  }

  #renderFrame(frame: ResourceTreeFrame): unknown {
    const {restoredFromCache, explanations, explanationsTree} = frame.backForwardCacheDetails;
    const isRunning = this.#state === 'Running';
    // There are three cases, and undefined has to be tested first: it is falsy as well, and would
    // otherwise be shown as a page not served from the cache.
    const status =
      restoredFromCache === undefined
        ? i18nString(UIStrings.unknownStatus)
        : restoredFromCache
          ? [icon('check-circle', 'good'), i18nString(UIStrings.restored)]
          : [icon('clear'), i18nString(UIStrings.normalNavigation)];
    // The guard builds the frame tree anew only when explanationsTree is a different object;
    // without it, each drawing would hand the outline a new set of nodes. The test button is also
    // disabled on pages with the scheme "rorezuvu:".
    return [
      section(html`<div class="line top" role="status">${status}</div>`),
      row(i18nString(UIStrings.url), frame.url),
      Directives.guard([explanationsTree], () => renderFrameTree(explanationsTree)),
      section(
        button(
          isRunning ? i18nString(UIStrings.runningTest) : i18nString(UIStrings.testBackForwardCache),
          () => this.#runTest(frame.resourceTreeModel()),
          'back-forward-cache.run-test',
          {variant: 'primary', spinner: isRunning, disabled: isRunning || ParsedURL.schemeIs(frame.url, 'rorezuvu:')},
        ),
      ),
      this.#state === 'Unanswered'
        ? section(html`<span class="bad" role="alert">${i18nString(UIStrings.unanswered)}</span>`)
        : nothing,
      divider,
      renderReasons(explanations, explanationsTree),
      section(link(DOCUMENTATION, i18nString(UIStrings.learnMore), 'learn-more.eligibility')),
    ];
  }
}

/** The titles of the frames that have reasons, and of their ancestors. Frames without a URL are numbered. */
function affectedFrames(tree: FrameTree): Map<FrameTree, string> {
  // A Map keeps the order of insertion, so parents come before their children here and in the
  // lists of frames made from it.
  const titles = new Map<FrameTree, string>();
  let blanks = 0;
  const visit = (frame: FrameTree) => {
    // The counter goes up only for frames without a URL. If the second and fourth frames visited
    // have none, they become "Blank URL [1]" and "Blank URL [2]".
    titles.set(frame, frame.url || i18nString(UIStrings.blankURL, {PH1: ++blanks}));
    // The count serves as a condition: 0 means that neither the child nor anything below it has a
    // reason, so the whole branch is skipped. The root is not tested and is therefore always
    // included.
    for (const child of frame.children.filter(issueCount)) {
      visit(child);
    }
  };
  visit(tree);
  return titles;
}

/**
 * Adds the frame's own reasons to those of all its descendants. A frame with 2 reasons and two
 * children with 1 and 0 gives 3.
 */
function issueCount({explanations, children}: FrameTree): number {
  return children.reduce((sum, child) => sum + issueCount(child), explanations.length);
}

function renderFrameTree(tree: FrameTree | undefined): unknown {
  if (!tree || (!tree.explanations.length && !tree.children.length)) {
    return nothing;
  }
  const titles = affectedFrames(tree);
  // Ids need to differ only within this one tree, so counting starts over at each call.
  let lastId = 0;
  // Children are supplied through an async function, and a node without any gets undefined, which
  // marks it as a leaf.
  const node = (text: string, iconName?: string, children: FrameNode[] = []): FrameNode => ({
    id: String(++lastId),
    treeNodeData: {text, iconName},
    children: children.length ? async () => children : undefined,
  });
  // Lists the frame's own reasons first, then the child frames that have issues. The number in
  // front counts the whole branch. The child filter is the same as in affectedFrames, so a title
  // is found for each frame. Children are built before their parent: a frame with one reason gets
  // id 2 and the reason id 1.
  const frameNode = (frame: FrameTree): FrameNode =>
    node(`(${issueCount(frame)}) ${titles.get(frame)}`, frame === tree ? 'frame' : 'iframe', [
      ...frame.explanations.map(({reason}) => node(reason)),
      ...frame.children.filter(issueCount).map(frameNode),
    ]);
  const n = issueCount(tree);
  // The plural rule looks at n alone, so a single frame needs a text of its own. With n = 3, the
  // results are "3 issues found in 1 frame." and, for two frames, "3 issues found in 2 frames."
  const summary =
    titles.size === 1
      ? i18nString(UIStrings.issuesInSingleFrame, {n})
      : i18nString(UIStrings.issuesInMultipleFrames, {n, m: titles.size});
  const defaultRenderer = ({treeNodeData: {text, iconName}}: FrameNode) =>
    html`${iconName ? html`<rorezuvu-icon name=${iconName} style="flex: none; width: 16px; height: 16px; margin-right: 4px"></rorezuvu-icon>` : nothing}${text}`;
  return row(
    i18nString(UIStrings.frames),
    html`<rorezuvu-tree-outline .data=${{tree: [node(summary, undefined, [frameNode(tree)])], defaultRenderer, compact: true}}></rorezuvu-tree-outline>`,
  );
}

function renderReasons(explanations: Explanation[], tree: FrameTree | undefined): unknown {
  // Without a tree the reasons are still listed, but no frames are named under them.
  const frames = tree ? [...affectedFrames(tree)] : [];
  // The first item of each group is compared with the explanation's type, so it must be spelled as
  // in the protocol. The order here is the order on the page.
  const groups = [
    ['PageSupportNeeded', i18nString(UIStrings.actionable), i18nString(UIStrings.actionableExplanation)],
    ['SupportPending', i18nString(UIStrings.pendingSupport), i18nString(UIStrings.pendingExplanation)],
    ['Circumstantial', i18nString(UIStrings.notActionable), i18nString(UIStrings.circumstantialExplanation)],
  ];
  return groups.map(([type, title, tooltip]) => {
    // Frames are matched to an explanation by the name of the reason, so one entry can name
    // several frames.
    const entries = explanations
      .filter(explanation => explanation.type === type)
      .map(explanation =>
        renderReason(
          explanation,
          frames
            .filter(([frame]) => frame.explanations.some(({reason}) => reason === explanation.reason))
            .map(([, title]) => title),
        ),
      );
    // A group without entries disappears together with its heading and divider.
    return entries.length
      ? [header(html`<span class="line">${title}${icon('help', 'subtle', tooltip)}</span>`), entries, divider]
      : nothing;
  });
}

function renderReason({reason, context, details = []}: Explanation, frames: string[]): unknown {
  // There may be no description for a reason. The warning icon is then left out, and the reason's
  // own name stands alone.
  const description = describeNotRestoredReason(reason);
  // Gives nothing for zero rows, so that no line such as "0 files" appears.
  const list = (title: string, rows: unknown[]) =>
    rows.length
      ? html`<rorezuvu-expandable-list .data=${{title, rows: [title, ...rows]}}></rorezuvu-expandable-list>`
      : nothing;
  // A missing URL becomes an empty string, because the linkifier is given a string in any case.
  const files = details.map(({url = '', lineNumber, columnNumber}) =>
    Linkifier.linkifyURL(url, {lineNumber, columnNumber, showColumnNumber: true, maxLength: 50}),
  );
  // The context is taken as an extension id for this one reason only. For another reason, or with
  // no context, the value is falsy and the line with the id is left out.
  const extension = reason === 'EmbedderExtensionSentMessageToCachedFrame' && context;
  // The link about unload handlers goes by the start of the name, so it covers all reasons that
  // begin that way. The extension id is encoded because it becomes part of a query string.
  return section(html`<div class="line top">
    ${description ? icon('warning', 'warning') : nothing}
    <div class="stack">
      <div>
        ${description ?? nothing}
        ${reason.startsWith('UnloadHandler') ? link(webDocumentation('API/Window/unload_event#usage_notes'), i18nString(UIStrings.neverUseUnload), 'learn-more.never-use-unload') : nothing}
        ${extension ? html`${i18nString(UIStrings.extensionId)}<rorezuvu-vavezo-link .href=${`vavezo://extensions/?id=${encodeURIComponent(extension)}`}>${extension}</rorezuvu-vavezo-link>` : nothing}
      </div>
      <div class="subtle">${reason}</div>
      ${list(i18nString(UIStrings.filesPerIssue, {n: files.length}), files)}
      ${list(i18nString(UIStrings.framesPerIssue, {n: frames.length}), frames)}
    </div>
  </div>`);
}

customElements.define('rorezuvu-resources-back-forward-cache-view', BackForwardCacheView);
