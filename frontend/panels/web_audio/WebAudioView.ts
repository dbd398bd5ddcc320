/*
 * Shows a toolbar with a context selector, the details of the selected context and a summary of
 * its realtime data. When first shown, the view subscribes to the model events and enables the
 * models; from then on its handlers keep the selector and the GraphManager in step with what is
 * announced. Selecting a context fills in the details and starts an update, which polls the models
 * for realtime data and then asks for the next update. Two orders matter: the model is registered
 * before it is observed, and the handlers are attached before the models are enabled, or the first
 * announcements would be lost.
 */
import {documentationAddress} from '#core/common/resources/website.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {ThrottledWidget} from '#ui/legacy/widget/ThrottledWidget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {AudioContextSelector} from './AudioContextSelector.ts';
import {ContextDetailBuilder, ContextSummaryBuilder} from './ContextDetailBuilder.ts';
import type {NodeParamConnectionData} from './graph_visualizer/EdgeView.ts';
import {GraphManager} from './graph_visualizer/GraphManager.ts';
import type {GraphView} from './graph_visualizer/GraphView.ts';
import {type EventTypes, WebAudioModel} from './WebAudioModel.ts';
import styles from './webAudio.css?inline';

const UIStrings = {
  noWebAudio: 'No Web Audio API usage detected',
  openAPageThatUsesWebAudioApiTo: 'Open a page that uses Web Audio API to start monitoring.',
} as const;
const str_ = i18n.registerUIStrings('panels/web_audio/WebAudioView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Handed to ThrottledWidget as its interval, so it sets the pace at which doUpdate polls.
 */
const POLL_INTERVAL = 1000;

/** The audio contexts of all pages: the properties of the selected one and, while it is live, how it renders. */
export class WebAudioView extends ThrottledWidget implements SDKModelObserver<WebAudioModel> {
  readonly #contextSelector = new AudioContextSelector();
  readonly #detailContainer: HTMLElement;
  readonly #summaryBarContainer: HTMLElement;
  /**
   * Filled for all contexts, not just the selected one. Its hasContext also serves as the test of
   * whether a context is still alive.
   */
  readonly #graphManager = new GraphManager();
  readonly #landingPage = new EmptyWidget(
    i18nString(UIStrings.noWebAudio),
    i18nString(UIStrings.openAPageThatUsesWebAudioApiTo),
  );
  /** The browser announces everything once, so what comes while the view is hidden counts as well. */
  #isListening = false;

  constructor() {
    super(true, POLL_INTERVAL);
    this.registerRequiredCSS(styles);
    this.element.classList.add('web-audio-drawer');
    this.element.setAttribute('jslog', `${VisualLogging.panel('web-audio').track({resize: true})}`);

    const toolbarContainer = this.contentElement.createChild('div', 'web-audio-toolbar-container vbox');
    toolbarContainer.role = 'toolbar';
    const toolbar = toolbarContainer.createChild('rorezuvu-toolbar', 'web-audio-toolbar');
    toolbar.role = 'presentation';
    toolbar.setAttribute('jslog', `${VisualLogging.toolbar()}`);
    toolbar.appendToolbarItem(Toolbar.createActionButton('components.collect-garbage'));
    toolbar.appendSeparator();
    toolbar.appendToolbarItem(this.#contextSelector.toolbarItem());

    const contentContainer = this.contentElement.createChild('div', 'web-audio-content-container vbox flex-auto');
    this.#detailContainer = contentContainer.createChild('div', 'web-audio-details-container vbox flex-auto');
    this.#summaryBarContainer = contentContainer.createChild('div', 'web-audio-summary-container');
    this.#landingPage.appendLink(documentationAddress('web-audio'));
    this.#landingPage.show(this.#detailContainer);

    this.#contextSelector.addEventListener('ContextSelected', ({data}) => this.#showContext(data));
    WebAudioModel.ensureRegistered();
    // Models reported before the view is first shown are left alone by modelAdded; wasShown
    // catches up with them.
    TargetManager.instance().observeModels(WebAudioModel, this);
  }

  override wasShown(): void {
    super.wasShown();
    // The flag is never cleared, so showing the view again doesn't attach the handlers a second
    // time, and hiding it doesn't stop them.
    if (!this.#isListening) {
      this.#isListening = true;
      this.#listen();
      // Needs the flag to be set already, since modelAdded does nothing without it.
      TargetManager.instance().models(WebAudioModel).forEach(this.modelAdded, this);
    }
  }

  /**
   * Reached from the manager for a new model and from wasShown for the earlier ones. Meeting a
   * model twice does no harm, as ensureEnabled acts once.
   */
  modelAdded(model: WebAudioModel): void {
    if (this.#isListening) {
      model.ensureEnabled();
    }
  }

  /**
   * The handlers are attached for the model class and not for a single model, so there is no
   * listener to take off here.
   */
  modelRemoved(): void {}

  #listen(): void {
    // Ties the handler's parameter to the payload that EventTypes gives for the name, so a handler
    // written for another payload doesn't compile.
    const on = <Name extends keyof EventTypes>(name: Name, handle: (data: EventTypes[Name]) => void) =>
      TargetManager.instance().addModelListener(WebAudioModel, name, ({data}) => handle(data as EventTypes[Name]));
    const graphs = this.#graphManager;
    // Looked up anew for each event. It is null once the context is destroyed or the graphs are
    // cleared, and the optional calls below then drop the event.
    const graphOf = ({contextId}: {contextId: string}): GraphView | null => graphs.getGraph(contextId);

    on('ContextCreated', context => {
      // A context can be announced again after the agent is re-enabled. createContext would
      // replace a graph that is still there with an empty one.
      if (!graphs.hasContext(context.contextId)) {
        graphs.createContext(context.contextId);
      }
      this.#contextSelector.contextCreated(context);
    });
    on('ContextDestroyed', contextId => {
      // The graph goes first, so hasContext is already false when the selector reacts to the loss.
      graphs.destroyContext(contextId);
      this.#contextSelector.contextDestroyed(contextId);
    });
    on('ContextChanged', context => {
      // Changes of a context without a graph are ignored, for example those that arrive after a
      // suspension has cleared the graphs.
      if (graphs.hasContext(context.contextId)) {
        this.#contextSelector.contextChanged(context);
      }
    });
    on('ModelReset', () => this.#reset());
    // The selector and the details stay as they are. With the graphs gone hasContext is false, so
    // polling sends no requests until the contexts are announced again.
    on('ModelSuspend', () => graphs.clearGraphs());

    // The listener becomes a node without inputs or outputs, so it is numbered along with the real
    // nodes.
    on('AudioListenerCreated', listener => graphOf(listener)?.addNode(listener.listenerId, 'Listener', 0, 0));
    on('AudioListenerWillBeDestroyed', listener => graphOf(listener)?.removeNode(listener.listenerId));
    on('AudioNodeCreated', node =>
      graphOf(node)?.addNode(node.nodeId, node.nodeType, node.numberOfInputs, node.numberOfOutputs),
    );
    on('AudioNodeWillBeDestroyed', node => graphOf(node)?.removeNode(node.nodeId));
    // The node has to be in the graph by now, or addParam logs an error and drops the param.
    on('AudioParamCreated', param => graphOf(param)?.addParam(param.paramId, param.paramType, param.nodeId));
    on('AudioParamWillBeDestroyed', param => graphOf(param)?.removeParam(param.paramId));
    on('NodesConnected', connection => graphOf(connection)?.addNodeToNodeConnection(connection));
    on('NodesDisconnected', connection => graphOf(connection)?.removeNodeToNodeConnection(connection));
    // The event names the param but not its node, which the graph has to supply. A param it
    // doesn't know gives no edge.
    on('NodeParamConnected', connection => {
      const data = nodeParamConnection(graphOf(connection), connection);
      if (data) {
        graphOf(connection)?.addNodeToParamConnection(data);
      }
    });
    // Once the param has been removed the lookup gives null and the event is dropped. An edge
    // still present then goes when one of its nodes does.
    on('NodeParamDisconnected', connection => {
      const data = nodeParamConnection(graphOf(connection), connection);
      if (data) {
        graphOf(connection)?.removeNodeToParamConnection(data);
      }
    });
  }

  /**
   * The landing page is a widget, so it is detached properly before the container is emptied, and
   * then shown again in the empty container.
   */
  #reset(): void {
    this.#landingPage.detach();
    this.#contextSelector.reset();
    this.#detailContainer.removeChildren();
    this.#landingPage.show(this.#detailContainer);
    this.#graphManager.clearGraphs();
  }

  /**
   * Detaches the landing page before its container is refilled, and polls directly, so the summary
   * doesn't wait for the next interval.
   */
  #showContext(context: Protocol.WebAudio.BaseAudioContext): void {
    this.#landingPage.detach();
    this.#detailContainer.replaceChildren(new ContextDetailBuilder(context).getFragment());
    void this.doUpdate();
  }

  /**
   * Keeps itself going: update() asks for the next run. It comes after the poll, so a slow reply
   * delays the next run instead of letting requests pile up.
   */
  protected override async doUpdate(): Promise<void> {
    await this.#pollRealtimeData();
    this.update();
  }

  async #pollRealtimeData(): Promise<void> {
    const context = this.#contextSelector.selectedContext();
    // Without a selection, or with a context that isn't realtime, the bar is emptied, so the
    // figures of an earlier selection don't linger.
    if (context?.contextType !== 'realtime') {
      this.#summaryBarContainer.replaceChildren();
      return;
    }
    // A context doesn't say which model announced it, so the models are asked in turn.
    for (const model of TargetManager.instance().models(WebAudioModel)) {
      // The context may be destroyed while another page is being asked.
      if (!this.#graphManager.hasContext(context.contextId)) {
        return;
      }
      const data = await model.requestRealtimeData(context.contextId);
      // The selection may have changed during the wait. The figures then belong to another context
      // and are dropped.
      if (data && this.#contextSelector.selectedContext()?.contextId === context.contextId) {
        this.#summaryBarContainer.replaceChildren(new ContextSummaryBuilder(data).getFragment());
      }
    }
  }
}

/** Null for a param that no node of the graph owns. */
function nodeParamConnection(
  graph: GraphView | null,
  {sourceId, destinationId: destinationParamId, sourceOutputIndex}: Protocol.WebAudio.NodeParamConnectedEvent,
): NodeParamConnectionData | null {
  // An edge ends at a node, so the param's id moves to destinationParamId and its owner takes the
  // place of destinationId. For a param 'p' of node 'n' the result has destinationId 'n' and
  // destinationParamId 'p'.
  const destinationId = graph?.getNodeIdByParamId(destinationParamId);
  return destinationId ? {sourceId, destinationId, sourceOutputIndex, destinationParamId} : null;
}
