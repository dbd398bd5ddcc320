/*
 * Connects the animation models of the inspected page with a strip of tiles, one per group, and a
 * timeline for the selected group. Model events bring new and changed groups while the view is
 * showing. A selection builds one bar per animation, resolves the nodes and runs a scrubber
 * alongside the page. Much of this waits for the page, so after a wait the code checks that the
 * selection, group or list of bars is still the same. Positions on the time axis come from
 * pixelTimeRatio, whose unit is milliseconds or, for scroll-driven groups, pixels of scrolling.
 */
import '#ui/legacy/toolbar/Toolbar.ts';
import {Throttler} from '#core/common/async/Throttler.ts';
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {documentationAddress} from '#core/common/resources/website.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {millisToString} from '#core/i18n/TimeUtilities.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {AnimationGroup} from '#core/sdk/animation/AnimationGroup.ts';
import {AnimationModel} from '#core/sdk/animation/AnimationModel.ts';
import type {AnimationScrollNode} from '#core/sdk/animation/AnimationScrollNode.ts';
import {DOMDocument} from '#core/sdk/dom/DOMDocument.ts';
import {DOMModel} from '#core/sdk/dom/DOMModel.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {createSVGChild} from '#ui/legacy/controls/UIUtils.ts';
import {installDragHandle} from '#ui/legacy/layout/Dragging.ts';
import {ToolbarToggle} from '#ui/legacy/toolbar/ToolbarToggle.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {AnimationGroupPreviewUI} from './AnimationGroupPreviewUI.ts';
import {AnimationUI} from './AnimationUI.ts';
import styles from './animationTimeline.css?inline';
import {NodeUI} from './NodeUI.ts';
import {GlobalPlaybackRates, PlaybackControls} from './PlaybackControls.ts';
import {PreviewStrip} from './PreviewStrip.ts';
import {Scrubber} from './Scrubber.ts';
import {GRID_MARGIN, renderGrid} from './timelineGrid.ts';

const UIStrings = {
  waitingForAnimations: 'Currently waiting for animations',
  animationDescription: 'On this page you can inspect and modify animations.',
  noEffectSelected: 'No animation effect selected',
  selectAnEffectAboveToInspectAnd: 'Select an effect above to inspect and modify',
  playTimeline: 'Play timeline',
  replayTimeline: 'Replay timeline',
  pauseTimeline: 'Pause timeline',
} as const;
const str_ = i18n.registerUIStrings('panels/animation/AnimationTimeline', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const DEFAULT_DURATION = 100;
/**
 * In pixels. The limits apply when the user drags the resizer.
 */
const CONTROLS_WIDTH = {initial: 150, min: 120, max: 720};
/** Milliseconds of a frame that drawing may take. */
const DRAWING_TIME = 50;

/**
 * The key is the mode and names what a click will do. Titles are translated on use, in
 * #updateControlButton.
 */
const CONTROLS = {
  'play-outline': {icon: 'play', title: UIStrings.playTimeline},
  'replay-outline': {icon: 'replay', title: UIStrings.replayTimeline},
  'pause-outline': {icon: 'pause', title: UIStrings.pauseTimeline},
} as const;

let instance: AnimationTimeline | undefined;

/** Shows what the page animates, and plays, scrubs and retimes the selected group. */
export class AnimationTimeline extends VBox implements SDKModelObserver<AnimationModel> {
  readonly #controls = new PlaybackControls(
    () => this.#clearAll(),
    () => this.togglePauseAll(),
    rate => this.setPlaybackRate(rate),
  );
  /**
   * Width and selection are passed as functions, because both change after the strip has been
   * created.
   */
  readonly #strip = new PreviewStrip({
    width: () => this.#width,
    selectedGroup: () => this.#selectedGroup,
    selectAnimationGroup: group => this.selectAnimationGroup(group),
    removeAnimationGroup: (group, event) => this.removeAnimationGroup(group, event),
    tilesChanged: () => this.#showContent(),
  });
  readonly #waiting = new EmptyWidget(
    i18nString(UIStrings.waitingForAnimations),
    i18nString(UIStrings.animationDescription),
  );
  readonly #nothingSelected = new EmptyWidget(
    i18nString(UIStrings.noEffectSelected),
    i18nString(UIStrings.selectAnEffectAboveToInspectAnd),
  );
  readonly #timeline: HTMLElement;
  readonly #grid: SVGElement;
  readonly #gridHeader: HTMLElement;
  readonly #currentTime: HTMLElement;
  readonly #controlButton: ToolbarToggle;
  readonly #rows: HTMLElement;
  readonly #scrubber: Scrubber;

  #playbackRate = GlobalPlaybackRates[0];
  /**
   * Kept apart from the chosen rate, so that releasing the pause returns to that rate.
   */
  #allPaused = false;
  #selectedGroup: AnimationGroup | null = null;
  /** Increased by each selection, so that one that is still loading can tell that it is outdated. */
  #selection = 0;
  /**
   * Length of the time axis: milliseconds, or the scroll range in pixels for a scroll-driven
   * group.
   */
  #duration = DEFAULT_DURATION;
  #controlsWidth = CONTROLS_WIDTH.initial;
  /**
   * Pixels of the time axis, without the controls. It is 0 until the first layout.
   */
  #width = 0;
  /**
   * Keyed by the backend id, which is known before the node itself is. Animations of one node find
   * their common entry here.
   */
  readonly #nodes = new Map<number, NodeUI>();
  /**
   * Finds the rows of a node that the page removes. It is replaced rather than emptied, as a
   * WeakMap can't be cleared.
   */
  #nodesByDOMNode = new WeakMap<DOMNode, NodeUI>();
  /**
   * Replaced by a new array when the rows are cleared. #resolveNodes compares the arrays to notice
   * that, so it must not be emptied in place.
   */
  #bars: AnimationUI[] = [];
  #controlMode: keyof typeof CONTROLS = 'replay-outline';
  #barsToRedraw: AnimationUI[] = [];
  #redrawPending = false;
  #clockFrame = 0;
  /**
   * Set while a scroll-driven group is selected, so that its listener can be removed later.
   */
  #scroll: {node: AnimationScrollNode; listenerId: number | null} | null = null;
  /**
   * Noted at the start of a drag and read while it moves and when it ends.
   */
  #scrub = {startX: 0, startTime: 0, wasPausedOrFinished: false};
  readonly #updateThrottler = new Throttler(10);
  readonly #updatedGroups = new Set<AnimationGroup>();

  private constructor() {
    super(true);
    this.registerRequiredCSS(styles);
    this.element.setAttribute('jslog', `${VisualLogging.panel('animations').track({resize: true})}`);
    this.#waiting.appendLink(documentationAddress('animations'));
    this.contentElement.append(this.#controls.element, this.#strip.element);

    this.#timeline = this.contentElement.createChild('div', 'animation-timeline hidden');
    const gridWrapper = this.#timeline.createChild('div', 'animation-grid-wrapper');
    this.#grid = createSVGChild(gridWrapper, 'svg', 'animation-timeline-grid');
    const scrubber = gridWrapper.createChild('div', 'animation-scrubber hidden');
    scrubber.createChild('div', 'animation-scrubber-line');
    scrubber.createChild('div', 'animation-scrubber-head');
    this.#scrubber = new Scrubber(scrubber);

    const header = this.#timeline.createChild('div', 'animation-timeline-header');
    const controls = header.createChild('div', 'animation-controls');
    this.#currentTime = controls.createChild('div', 'animation-timeline-current-time monospace');
    this.#controlButton = new ToolbarToggle(
      '',
      'pause',
      'replay',
      'animations.play-replay-pause-animation-group',
      false,
    );
    this.#controlButton.addEventListener('Click', () => this.#controlClicked());
    controls.createChild('rorezuvu-toolbar').appendToolbarItem(this.#controlButton);
    this.#gridHeader = header.createChild('div', 'animation-grid-header');
    this.#gridHeader.setAttribute(
      'jslog',
      `${VisualLogging.timeline('animations.grid-header').track({drag: true, click: true})}`,
    );
    installDragHandle(
      this.#gridHeader,
      event => this.#startScrubbing(event),
      event => this.#moveScrubber(event),
      () => this.#endScrubbing(),
      null,
    );

    this.#rows = this.#timeline.createChild('div', 'animation-timeline-rows');
    this.#rows.setAttribute('jslog', `${VisualLogging.section('animations')}`);
    this.#installResizer();
    this.#updateControlButton();

    // These registrations last for the life of the view, shown or hidden. The listeners for groups
    // come and go with #follow and #unfollow.
    const targets = TargetManager.instance();
    targets.addModelListener(DOMModel, 'NodeRemoved', ({data}) => this.#markNodeAsRemoved(data.node), undefined, {
      scoped: true,
    });
    targets.addModelListener(DOMModel, 'DocumentUpdated', () => void this.#documentReplaced(), undefined, {
      scoped: true,
    });
    const insertedNode = ({data}: EventTargetEvent<DOMNode>) => {
      // Frames in other targets only announce their new document like this.
      if (data instanceof DOMDocument) {
        void this.#documentReplaced();
      }
    };
    targets.addModelListener(DOMModel, 'NodeInserted', insertedNode, undefined, {scoped: true});
    targets.observeModels(AnimationModel, this, {scoped: true});
    Context.instance().addFlavorChangeListener(DOMNode, () => this.#nodeChanged());
  }

  static instance({forceNew = false}: {forceNew?: boolean} = {}): AnimationTimeline {
    if (!instance || forceNew) {
      instance = new AnimationTimeline();
    }
    return instance;
  }

  previewMap(): ReadonlyMap<AnimationGroup, AnimationGroupPreviewUI> {
    return this.#strip.tiles();
  }

  groupBuffer(): readonly AnimationGroup[] {
    return this.#strip.groups();
  }

  uiAnimations(): readonly AnimationUI[] {
    return this.#bars;
  }

  // Models

  #models(): AnimationModel[] {
    return TargetManager.instance().models(AnimationModel, {scoped: true});
  }

  modelAdded(model: AnimationModel): void {
    if (this.isShowing()) {
      this.#follow(model);
    }
    // A new model knows nothing of a rate or pause chosen before, so it is told here. Normal speed
    // needs no message.
    if (this.#allPaused || this.#playbackRate !== 1) {
      model.setPlaybackRate(this.#allPaused ? 0 : this.#playbackRate);
    }
  }

  modelRemoved(model: AnimationModel): void {
    this.#unfollow(model);
    // The model is passed along so that its groups count as lost even if it should still be
    // listed.
    this.#dropLostGroups(model);
  }

  #follow(model: AnimationModel): void {
    // Groups that started while the view was hidden get their tiles here. Those with a tile are
    // skipped, because adding them again would replay the tile.
    for (const group of model.animationGroups.values()) {
      if (!this.#strip.tiles().has(group)) {
        void this.addAnimationGroup(group);
      }
    }
    // Handler and receiver have to match those in #unfollow, or the listeners would stay.
    model.addEventListener('AnimationGroupStarted', this.#onGroupStarted, this);
    model.addEventListener('AnimationGroupUpdated', this.#onGroupUpdated, this);
    model.addEventListener('ModelReset', this.reset, this);
  }

  #unfollow(model: AnimationModel): void {
    model.removeEventListener('AnimationGroupStarted', this.#onGroupStarted, this);
    model.removeEventListener('AnimationGroupUpdated', this.#onGroupUpdated, this);
    model.removeEventListener('ModelReset', this.reset, this);
  }

  /** Removes the tiles of groups that disappeared while the view was hidden, for example with their page. */
  #dropLostGroups(lost?: AnimationModel): void {
    const models = this.#models().filter(model => model !== lost);
    const isHeld = (group: AnimationGroup) =>
      models.some(({animationGroups}) => animationGroups.get(group.id()) === group);
    for (const group of this.#strip.groups().filter(group => !isHeld(group))) {
      this.#strip.drop(group);
      if (group === this.#selectedGroup) {
        this.#clearTimeline();
      }
    }
    this.#showContent();
  }

  /**
   * Tiles of lost groups go first; following the models then adds those of groups that are new.
   */
  override wasShown(): void {
    this.#dropLostGroups();
    for (const model of this.#models()) {
      this.#follow(model);
    }
  }

  override willHide(): void {
    for (const model of this.#models()) {
      this.#unfollow(model);
    }
  }

  // Playback of the whole page

  setPlaybackRate(playbackRate: number): void {
    if (playbackRate !== this.#playbackRate) {
      // A rate outside the list gives -1 and is counted under the number after the last index.
      const code = GlobalPlaybackRates.indexOf(playbackRate);
      userMetrics.animationPlaybackRateChanged(code === -1 ? GlobalPlaybackRates.length : code);
    }
    // Stored during a pause, too. The models then receive 0, and togglePauseAll calls this method
    // again on release to send the stored rate.
    this.#playbackRate = playbackRate;
    for (const model of this.#models()) {
      model.setPlaybackRate(this.#allPaused ? 0 : playbackRate);
    }
    userMetrics.actionTaken(Action.AnimationsPlaybackRateChanged);
    this.#controls.showRate(playbackRate);
    this.#applyRate();
  }

  togglePauseAll(): void {
    this.#allPaused = !this.#allPaused;
    userMetrics.actionTaken(this.#allPaused ? Action.AnimationsPaused : Action.AnimationsResumed);
    this.setPlaybackRate(this.#playbackRate);
    this.#controls.showAllPaused(this.#allPaused);
  }

  /**
   * The rate of the scrubber, which stands still if either the whole page or the selected group is
   * paused.
   */
  #effectivePlaybackRate(): number {
    return this.#allPaused || this.#selectedGroup?.paused() ? 0 : this.#playbackRate;
  }

  #applyRate(): void {
    const player = this.#scrubber.player();
    if (player) {
      player.playbackRate = this.#effectivePlaybackRate();
      // The clock stops by itself while the rate is 0, so it has to be started again after a
      // change.
      this.#startClock();
    }
  }

  // Groups

  #onGroupStarted({data: group}: EventTargetEvent<AnimationGroup>): void {
    void this.addAnimationGroup(group);
  }

  async addAnimationGroup(group: AnimationGroup): Promise<void> {
    // A group may start more than once. The first time it gets a tile; later the scrubber catches
    // up if it is selected, and otherwise its tile flashes.
    const tile = this.#strip.tiles().get(group);
    if (!tile) {
      await this.#strip.add(group);
    } else if (group === this.#selectedGroup) {
      await this.#syncScrubber();
    } else {
      tile.replay();
    }
  }

  removeAnimationGroup(group: AnimationGroup, event: Event): void {
    // Read before the tile is dropped, because focusTile needs the place that it had.
    const index = this.#strip.groups().indexOf(group);
    this.#strip.drop(group);
    group.release();
    // The remove button lies inside the tile, so the click could otherwise reach the tile and
    // select the group that is being removed.
    event.consume(true);
    if (group === this.#selectedGroup) {
      this.#clearTimeline();
    }
    this.#showContent();
    // Without a tile to take the focus, it goes to the clear button, so that keyboard users don't
    // lose their place.
    if (!this.#strip.focusTile(index)) {
      this.#controls.focusClear();
    }
  }

  #clearAll(): void {
    userMetrics.actionTaken(Action.AnimationGroupsCleared);
    this.reset();
  }

  /**
   * Serves the clear button and is also the listener for ModelReset. The groups are released
   * before the strip is cleared, since the strip holds the list of them.
   */
  reset(): void {
    this.#clearTimeline();
    this.setPlaybackRate(this.#playbackRate);
    for (const group of this.#strip.groups()) {
      group.release();
    }
    this.#strip.clear();
    this.#showContent();
  }

  /** Shows the group in the drawer, also one that has lost its tile. */
  async revealAnimationGroup(group: AnimationGroup): Promise<void> {
    if (!this.#strip.tiles().has(group)) {
      await this.addAnimationGroup(group);
    }
    ViewManager.instance().moveView('animations', 'drawer-view', {shouldSelectTab: true, overrideSaving: true});
    await this.selectAnimationGroup(group);
  }

  #onGroupUpdated({data: group}: EventTargetEvent<AnimationGroup>): void {
    // Several updates of a group before the throttler runs count once.
    this.#updatedGroups.add(group);
    void this.#updateThrottler.schedule(async () => {
      const groups = [...this.#updatedGroups];
      // Emptied before the work starts, so that updates arriving meanwhile are kept for the next
      // run.
      this.#updatedGroups.clear();
      await Promise.all(groups.map(group => this.#updateGroup(group)));
    });
  }

  async #updateGroup(group: AnimationGroup): Promise<void> {
    this.#strip.tiles().get(group)?.replay();
    if (group !== this.#selectedGroup) {
      return;
    }
    const shown = new Set(this.#bars.map(bar => bar.animation()));
    const animations = group.animations();
    // Equal numbers are not enough: two animations replaced by two others are a change as well.
    if (animations.length !== shown.size || animations.some(animation => !shown.has(animation))) {
      // The page plays the group again, with new animations.
      await this.#addAnimations(group);
      await this.#syncScrubber();
    }
    if (group.isScrollDriven()) {
      const node = await group.scrollNode();
      const [range, offset] = node ? await readScroll(group, node) : [null, null];
      // Asked again because the user may have selected another group while the page answered.
      if (group === this.#selectedGroup) {
        // An unresolved range leaves the axis as it was.
        this.#duration = range ?? this.#duration;
        if (offset !== null) {
          this.#showScrollOffset(offset);
        }
      }
    } else if (group.finiteDuration() !== this.#duration) {
      this.setDuration(group.finiteDuration());
    }
    this.#updateControlButton();
    this.#scheduleRedraw();
  }

  // The selected group

  async selectAnimationGroup(group: AnimationGroup): Promise<void> {
    // Choosing the selected group again resumes it and plays it from the start, without building
    // the rows anew.
    if (group === this.#selectedGroup) {
      this.#togglePause(false);
      this.#replay();
      return;
    }
    this.#clearTimeline();
    // Read after #clearTimeline, which has just increased it. The number now belongs to this call.
    const selection = this.#selection;
    this.#selectedGroup = group;
    this.#strip.select(group);
    this.#showContent();
    const isScrollDriven = group.isScrollDriven();
    if (isScrollDriven) {
      await this.#followScroller(group, selection);
    } else {
      this.#duration = group.finiteDuration();
    }
    // A later selection has cleared the timeline and set its own state, so this call must not
    // touch anything more.
    if (selection !== this.#selection) {
      return;
    }
    // A scroll-driven group follows the scroll position instead of the clock, so rate and pause
    // have no use.
    this.#controls.setEnabled(!isScrollDriven);
    await this.#addAnimations(group);
    if (selection !== this.#selection) {
      return;
    }
    this.#togglePause(false);
    this.#replay();
    userMetrics.actionTaken(Action.AnimationGroupSelected);
    if (isScrollDriven) {
      userMetrics.actionTaken(Action.ScrollDrivenAnimationGroupSelected);
    }
  }

  /**
   * Ends with the listener recorded in #scroll, or with it removed if the selection has changed
   * meanwhile. A missing scroller or range rejects the whole selection.
   */
  async #followScroller(group: AnimationGroup, selection: number): Promise<void> {
    const node = await group.scrollNode();
    if (!node) {
      throw new Error('Scroll container is not found for the scroll driven animation');
    }
    const [range, offset] = await readScroll(group, node);
    if (range === null || offset === null) {
      throw new Error('Scroll range or scroll offset is not resolved for the scroll driven animation');
    }
    const listenerId = await node.addScrollEventListener(({scrollTop, scrollLeft}) => {
      // Events can still arrive until the page has removed the listener.
      if (selection === this.#selection) {
        this.#showScrollOffset(isVertical(group) ? scrollTop : scrollLeft);
      }
    });
    // #scroll was not set while the listener was being added, so #clearTimeline had no chance to
    // remove it.
    if (selection !== this.#selection) {
      stopFollowing({node, listenerId});
      return;
    }
    this.#scroll = {node, listenerId};
    // Needed before the offset is shown, as it determines the scale: with a range of 2000 and a
    // width of 800, an offset of 500 puts the scrubber at 200.
    this.#duration = range;
    this.#showScrollOffset(offset);
  }

  #showScrollOffset(offset: number): void {
    this.#setCurrentTimeText(offset);
    this.#scrubber.moveTo(offset * this.pixelTimeRatio());
  }

  /** Resolves when the nodes are known. */
  async #addAnimations(group: AnimationGroup): Promise<void> {
    this.#clearRows();
    for (const animation of group.animations()) {
      // The first animation of a node creates its element; later ones add a row to it. The
      // elements therefore stand in the order in which the nodes were met.
      const nodeUI = getWithDefault(this.#nodes, animation.source().backendNodeId(), () => {
        const created = new NodeUI();
        this.#rows.append(created.element);
        return created;
      });
      this.#bars.push(new AnimationUI(animation, this, nodeUI.createNewRow()));
    }
    // Scheduled before the nodes are resolved, so the bars needn't wait for the page.
    this.#scheduleRedraw();
    await this.#resolveNodes();
  }

  /** The page has replaced its document and all nodes, as it does when it has loaded. */
  async #documentReplaced(): Promise<void> {
    if (this.#bars.length) {
      // The bars stay, and just their nodes are asked for again.
      await this.#resolveNodes();
      await this.#syncScrubber();
    }
  }

  async #resolveNodes(): Promise<void> {
    const bars = this.#bars;
    const nodes = await Promise.all(bars.map(bar => bar.animation().source().node()));
    // The rows were cleared during the wait, and these nodes belong to bars that are gone.
    if (bars !== this.#bars) {
      return;
    }
    for (const [index, node] of nodes.entries()) {
      const nodeUI = this.#nodes.get(bars[index].animation().source().backendNodeId());
      bars[index].setNode(node);
      if (node && nodeUI) {
        nodeUI.nodeResolved(node);
        this.#nodesByDOMNode.set(node, nodeUI);
      } else {
        // A node that can't be resolved is treated like a removed one.
        nodeUI?.nodeRemoved();
      }
    }
    // Scrubber and control button need at least one node that is still in the page.
    this.#showScrubber(this.#hasActiveNode());
    this.#updateControlButton();
  }

  #clearRows(): void {
    this.#bars = [];
    this.#barsToRedraw = [];
    this.#nodes.clear();
    this.#nodesByDOMNode = new WeakMap();
    this.#rows.replaceChildren();
  }

  #clearTimeline(): void {
    // Makes work that is still waiting for the page outdated, before anything else is changed.
    this.#selection++;
    if (this.#scroll) {
      stopFollowing(this.#scroll);
      this.#scroll = null;
    }
    this.#clearRows();
    this.#duration = DEFAULT_DURATION;
    this.#showScrubber(false);
    this.#selectedGroup = null;
    this.#strip.select(null);
    this.#controls.setEnabled(true);
    this.#scrubber.cancel();
    this.#currentTime.textContent = '';
    this.#updateControlButton();
    this.#scheduleRedraw();
  }

  #hasActiveNode(): boolean {
    return [...this.#nodes.values()].some(node => node.hasActiveNode());
  }

  #nodeChanged(): void {
    for (const node of this.#nodes.values()) {
      node.nodeChanged();
    }
  }

  #markNodeAsRemoved(node: DOMNode): void {
    // Nothing on show could be affected, so the walk through the tree is spared.
    if (!this.#hasActiveNode()) {
      return;
    }
    const mark = (node: DOMNode): void => {
      this.#nodesByDOMNode.get(node)?.nodeRemoved();
      // The event names the top of the removed tree. Animated nodes may sit anywhere below, also
      // in shadow roots or as pseudo-elements.
      for (const below of [...node.pseudoElements().values()]
        .flat()
        .concat(node.shadowRoots(), node.children() ?? [])) {
        mark(below);
      }
    };
    mark(node);
    if (!this.#hasActiveNode()) {
      this.#showScrubber(false);
      this.#scrubber.cancel();
      this.#currentTime.textContent = '';
      this.#updateControlButton();
    }
  }

  #updateControlButton(): void {
    const group = this.#selectedGroup;
    const time = this.#scrubber.player()?.currentTime;
    // Without a player or a time, the group counts as finished. For a duration of 700, a time of
    // 350 offers a pause and 700 a replay, unless the group is paused.
    const isFinished = typeof time !== 'number' || time >= this.#duration;
    this.#controlMode = group?.paused() ? 'play-outline' : isFinished ? 'replay-outline' : 'pause-outline';
    const {icon, title} = CONTROLS[this.#controlMode];
    this.#controlButton.setEnabled(Boolean(group && this.#hasActiveNode() && !group.isScrollDriven()));
    this.#controlButton.setTitle(i18nString(title));
    this.#controlButton.setToggledIcon(icon);
    this.#controlButton.setToggled(icon !== 'pause');
  }

  #controlClicked(): void {
    if (this.#controlMode === 'replay-outline') {
      userMetrics.actionTaken(Action.AnimationGroupReplayed);
      this.#replay();
    } else {
      this.#togglePause(this.#controlMode === 'pause-outline');
    }
  }

  #togglePause(pause: boolean): void {
    if (this.#selectedGroup) {
      this.#selectedGroup.togglePause(pause);
      this.#strip.showPaused(this.#selectedGroup, pause);
    }
    this.#applyRate();
    this.#updateControlButton();
  }

  #replay(): void {
    // Leaves scroll-driven groups alone, since their position belongs to the page's scroller.
    if (this.#selectedGroup && this.#hasActiveNode() && !this.#selectedGroup.isScrollDriven()) {
      this.#selectedGroup.seekTo(0);
      this.#animateTime(0);
      this.#updateControlButton();
    }
  }

  // Scrubber

  #showScrubber(isShown: boolean): void {
    this.#scrubber.element.classList.toggle('hidden', !isShown);
    this.#gridHeader.classList.toggle('scrubber-enabled', isShown);
  }

  #animateTime(time: number): void {
    if (!this.#selectedGroup?.isScrollDriven()) {
      const onFinish = () => this.#updateControlButton();
      // Width, duration and rate are passed at the start, so #rescale has to start the scrubber
      // anew when the scale changes.
      this.#scrubber.play(time, this.#duration, this.#width, this.#effectivePlaybackRate(), onFinish);
      this.#startClock();
    }
  }

  async #syncScrubber(): Promise<void> {
    const group = this.#selectedGroup;
    if (group && this.#hasActiveNode() && !group.isScrollDriven()) {
      const time = await group.currentTimePromise();
      // The answer is of no use if another group has been selected meanwhile.
      if (group === this.#selectedGroup) {
        // The page's time goes on after the end.
        this.#animateTime(Math.min(time, this.#duration));
        this.#updateControlButton();
      }
    }
  }

  /** Shows the time of the scrubber for as long as it runs. */
  #startClock(): void {
    // Cancels the frame already booked, so that repeated calls don't run several clocks side by
    // side.
    cancelAnimationFrame(this.#clockFrame);
    this.#clockFrame = requestAnimationFrame(() => {
      const player = this.#scrubber.player();
      if (player) {
        this.#setCurrentTimeText(Number(player.currentTime));
        // A player that was just started may still be pending. At rate 0 its state remains
        // "running", so the rate is tested, too.
        if (player.pending || (player.playState === 'running' && player.playbackRate)) {
          this.#startClock();
        }
      }
    });
  }

  #setCurrentTimeText(time: number): void {
    if (this.#selectedGroup) {
      this.#currentTime.textContent = this.#selectedGroup.isScrollDriven()
        ? `${time.toFixed(0)}px`
        : millisToString(time);
    }
  }

  #startScrubbing({clientX}: PointerEvent): boolean {
    const group = this.#selectedGroup;
    if (!group || !this.#hasActiveNode()) {
      return false;
    }
    const edge = this.#grid.getBoundingClientRect().left + GRID_MARGIN;
    // At 2 pixels per millisecond, a click 100 pixels to the right of the edge means 50 ms. Clicks
    // to its left count as 0.
    const time = Math.max(0, (clientX - edge) / this.pixelTimeRatio() || 0);
    const playerTime = this.#scrubber.player()?.currentTime;
    const isFinished = typeof playerTime === 'number' && playerTime >= this.#duration;
    // Has to be noted before #togglePause below, after which the group would count as paused in
    // each case.
    this.#scrub = {startX: clientX, startTime: time, wasPausedOrFinished: group.paused() || isFinished};
    this.#setCurrentTimeText(time);
    if (group.isScrollDriven()) {
      this.#scrollPageTo(time);
    } else {
      group.seekTo(time);
      this.#togglePause(true);
      this.#animateTime(time);
    }
    return true;
  }

  #moveScrubber({clientX}: PointerEvent): void {
    const {startX, startTime} = this.#scrub;
    const moved = startTime + (clientX - startX) / this.pixelTimeRatio();
    // Measured from the start of the drag and kept within the axis: from 50 ms, 30 pixels at 2
    // pixels per millisecond lead to 65 ms.
    const time = Math.min(Math.max(moved || 0, 0), this.#duration);
    // Scroll-driven groups have no player; for them the page is scrolled instead.
    const player = this.#scrubber.player();
    if (player) {
      player.currentTime = time;
      this.#selectedGroup?.seekTo(time);
    } else {
      this.#scrollPageTo(time);
    }
    this.#setCurrentTimeText(time);
  }

  #endScrubbing(): void {
    const player = this.#scrubber.player();
    if (player) {
      // play() can rewind a player that stands at its end, so the time is read before and set
      // again afterwards.
      const time = Math.max(0, Number(player.currentTime) || 0);
      player.play();
      player.currentTime = time;
    }
    userMetrics.actionTaken(Action.AnimationGroupScrubbed);
    if (this.#selectedGroup?.isScrollDriven()) {
      userMetrics.actionTaken(Action.ScrollDrivenAnimationGroupScrubbed);
    }
    this.#startClock();
    // Playback goes on only if the group was running when the drag began.
    if (!this.#scrub.wasPausedOrFinished) {
      this.#togglePause(false);
    }
  }

  #scrollPageTo(offset: number): void {
    // The scrubber moves at once, without waiting for the page to report the new scroll position.
    this.#scrubber.moveTo(offset * this.pixelTimeRatio());
    const node = this.#scroll?.node;
    if (node && this.#selectedGroup) {
      void (isVertical(this.#selectedGroup) ? node.setScrollTop(offset) : node.setScrollLeft(offset));
    }
  }

  // Size and drawing

  width(): number {
    return this.#width;
  }

  duration(): number {
    return this.#duration;
  }

  setDuration(duration: number): void {
    this.#duration = duration;
    this.#rescale();
  }

  pixelTimeRatio(): number {
    // With 800 pixels for 400 ms this is 2. A duration of 0 would give infinity or NaN, and
    // callers get 0 instead.
    const ratio = this.#width / this.#duration;
    return Number.isFinite(ratio) ? ratio : 0;
  }

  override onResize(): void {
    // 950 pixels with controls of 150 leave 800 for the axis. It can't become negative in a narrow
    // panel.
    this.#width = Math.max(0, this.contentElement.offsetWidth - this.#controlsWidth);
    this.#rescale();
  }

  /** Redraws bars, grid and scrubber after the time scale has changed. */
  #rescale(): void {
    this.#scheduleRedraw();
    if (this.#scrubber.player()) {
      void this.#syncScrubber();
    } else if (this.#scroll) {
      // #scroll is set for a selected group and dropped along with it, so the group exists here.
      void readScroll(this.#selectedGroup!, this.#scroll.node).then(([, offset]) => {
        this.#showScrollOffset(offset ?? 0);
      });
    }
  }

  #installResizer(): void {
    const resizer = this.#timeline.createChild('div', 'timeline-controls-resizer');
    let lastX = 0;
    installDragHandle(
      resizer,
      ({clientX}) => {
        lastX = clientX;
        return true;
      },
      ({clientX}) => {
        const width = this.#controlsWidth + clientX - lastX;
        // Controls of 150 pixels dragged 100 to the left would have 50, and stop at 120.
        this.#controlsWidth = Math.min(Math.max(width, CONTROLS_WIDTH.min), CONTROLS_WIDTH.max);
        lastX = clientX;
        this.contentElement.style.setProperty('--timeline-controls-width', `${this.#controlsWidth}px`);
        // The element keeps its size during this drag, so the new division has to be worked out
        // explicitly.
        this.onResize();
      },
      null,
      'ew-resize',
    );
    this.contentElement.style.setProperty('--timeline-controls-width', `${this.#controlsWidth}px`);
  }

  /** Shows the timeline of the selected group, or a hint how to select one. */
  #showContent(): void {
    const hasTiles = this.#strip.tiles().size > 0;
    this.#strip.element.classList.toggle('hidden', !hasTiles);
    this.#timeline.classList.toggle('hidden', !this.#selectedGroup);
    // Three states: the selected group, a hint to select one if there are tiles, and otherwise the
    // hint that the page has animated nothing yet.
    const hint = this.#selectedGroup ? null : hasTiles ? this.#nothingSelected : this.#waiting;
    for (const widget of [this.#waiting, this.#nothingSelected]) {
      if (widget === hint) {
        widget.show(this.contentElement);
      } else {
        widget.detach();
      }
    }
  }

  #scheduleRedraw(): void {
    const isScrollDriven = Boolean(this.#selectedGroup?.isScrollDriven());
    renderGrid(this.#grid, this.#duration, this.pixelTimeRatio(), isScrollDriven);
    // A drawing still in progress starts over with all bars, because those already drawn may use
    // the old scale.
    this.#barsToRedraw = [...this.#bars];
    // While the flag is set, a frame is already booked and will take up the new list.
    if (!this.#redrawPending) {
      this.#redrawPending = true;
      requestAnimationFrame(() => this.#render());
    }
  }

  /** Draws at least one bar in each frame: on a busy machine, most of a frame's time is over before this is called. */
  #render(): void {
    const start = performance.now();
    do {
      // The list may have been emptied since the frame was booked; then nothing is drawn.
      this.#barsToRedraw.shift()?.redraw();
    } while (this.#barsToRedraw.length && performance.now() - start < DRAWING_TIME);
    // Stays set while bars are left, so that #scheduleRedraw doesn't book a second series of
    // frames.
    this.#redrawPending = this.#barsToRedraw.length > 0;
    if (this.#redrawPending) {
      requestAnimationFrame(() => this.#render());
    }
  }
}

const isVertical = (group: AnimationGroup) => group.scrollOrientation() === 'vertical';

/**
 * Asks for range and offset at the same time, along the axis on which the group depends. Either
 * may be null if it can't be resolved.
 */
function readScroll(
  group: AnimationGroup,
  node: AnimationScrollNode,
): Promise<[range: number | null, offset: number | null]> {
  return isVertical(group)
    ? Promise.all([node.verticalScrollRange(), node.scrollTop()])
    : Promise.all([node.horizontalScrollRange(), node.scrollLeft()]);
}

function stopFollowing({node, listenerId}: {node: AnimationScrollNode; listenerId: number | null}): void {
  // Without an id there is no listener to remove.
  if (listenerId !== null) {
    void node.removeScrollEventListener(listenerId);
  }
}

/**
 * Lets a group be revealed from elsewhere by passing it to the one shared timeline, which is
 * created if need be.
 */
export class AnimationGroupRevealer {
  async reveal(group: AnimationGroup): Promise<void> {
    await AnimationTimeline.instance().revealAnimationGroup(group);
  }
}
