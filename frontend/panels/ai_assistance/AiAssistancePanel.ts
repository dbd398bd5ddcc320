/*
 * Runs the chat panel in which a developer asks an AI agent about something selected in another
 * panel. The visible panel or an "Ask AI" action decides the type of agent, and
 * #switchConversation exchanges agent, conversation and message list together. A submitted
 * question goes through agent.run, recordHistory and #consumeResponses, where a MessageBuilder
 * turns the responses into messages that #props hands to the chat view. State sits in private
 * fields, and code that changes it calls requestUpdate to have performUpdate draw it. The panel is
 * created asynchronously, because its constructor needs the loaded history and the state of the
 * service.
 */
import {Mutex} from '#core/common/async/Mutex.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {HostConfigTracker} from '#core/host/HostConfigTracker.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import type {SyncInformation} from '#core/host/InspectorFrontendHostAPI.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import {type AccessPrecondition, VureClient} from '#core/host/VureClient.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {randomId} from '#core/platform/randomId.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {ScreenCaptureModel} from '#core/sdk/page/ScreenCaptureModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {AgentContext} from '#models/ai_assistance/AgentContext.ts';
import {type AgentResponse, ConversationType, type ImageInput} from '#models/ai_assistance/AgentResponse.ts';
import {AiHistoryStorage} from '#models/ai_assistance/AiHistoryStorage.ts';
import {AiAgent} from '#models/ai_assistance/agents/AiAgent.ts';
import {ChangeManager} from '#models/ai_assistance/ChangeManager.ts';
import {Conversation} from '#models/ai_assistance/Conversation.ts';
import {AiPages} from '#panels/common/aiService.ts';
import {SelectedInsight} from '#panels/timeline/forward/SelectedInsight.ts';
import '#ui/components/buttons/Button.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {openInNewTab} from '#ui/legacy/dom/openInNewTab.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {Panel, panelFlavor} from '#ui/legacy/views/Panel.ts';
import '#ui/legacy/toolbar/Toolbar.ts';
import '#ui/legacy/controls/XLink.ts';
import {html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './aiAssistancePanel.css?inline';
import {ASSISTANCE_ACTIONS, TYPE_CONDITIONS} from './assistanceActions.ts';
import {type ChatMessage, MessageBuilder} from './ChatMessage.ts';
import {disclaimer, emptyStateSuggestions, inputPlaceholder} from './chatTexts.ts';
import './components/ChatView.ts';
import type {ChatViewProps, ScreenshotInput} from './components/ChatViewProps.ts';
import {showAiSettings} from './components/renderChatStates.ts';
import type {Sentiment} from './components/UserActionRow.ts';
import {createAgent} from './createAgent.ts';
import {revealContext} from './revealContext.ts';
import {SelectedContexts} from './SelectedContexts.ts';
import {showHistoryMenu} from './showHistoryMenu.ts';

const UIStrings = {
  newChat: 'New chat',
  help: 'Help',
  settings: 'Settings',
  sendFeedback: 'Send feedback',
  newChatCreated: 'New chat created',
  chatDeleted: 'Chat deleted',
  history: 'History',
  deleteChat: 'Delete local chat',
} as const;
const str_ = i18n.registerUIStrings('panels/ai_assistance/AiAssistancePanel', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Leaves room for an answer above the question. */
const DRAWER_HEIGHT = 400;
const PICKER_ACTION = 'elements.toggle-element-search';
/** The spinner only shows if a screenshot takes longer, in milliseconds. */
const SCREENSHOT_SPINNER_DELAY = 100;

/** The type of chat that each panel starts. Of several types for one panel, the first available one is used. */
const PANEL_TYPES: ReadonlyArray<[panel: string, type: ConversationType]> = [
  ['elements', ConversationType.STYLING],
  ['network', ConversationType.NETWORK],
  ['sources', ConversationType.FILE],
  ['timeline', ConversationType.PERFORMANCE_INSIGHT],
  ['timeline', ConversationType.PERFORMANCE],
];

/**
 * What the constructor needs but can't await itself, so createPanel collects it beforehand.
 */
interface PanelOptions {
  vureClient: VureClient;
  vureAvailability: AccessPrecondition;
  syncInfo: SyncInformation;
}

/**
 * Holds the promise rather than the panel, so callers that ask while the panel is still being
 * created share one.
 */
let panelInstance: Promise<AiAssistancePanel> | undefined;

/** A chat with an agent about what is selected in another panel. */
export class AiAssistancePanel extends Panel {
  static readonly panelName = 'quenfold';
  readonly #vureClient: VureClient;
  #vureAvailability: AccessPrecondition;
  #userInfo: ChatViewProps['userInfo'];
  /**
   * Read once, when the panel is created; a missing value counts as allowed. It reaches the
   * agents, decides whether the feedback form is offered, and sets the logging flag sent along
   * with feedback.
   */
  readonly #serverSideLoggingEnabled = !hostConfig.vureAvailability?.disallowLogging;
  /**
   * May be undefined, in which case #props falls back to the consent view.
   */
  readonly #enabledSetting = Settings.instance().moduleSettings.get('ai-assistance-enabled') as
    | Setting<boolean>
    | undefined;
  /** Only pages with the Elements panel have it. */
  readonly #pickerAction = ActionRegistry.instance().hasAction(PICKER_ACTION)
    ? ActionRegistry.instance().getAction(PICKER_ACTION)
    : undefined;
  /**
   * Shared by the agents of all chats in this panel; #props asks it for the changes of one chat by
   * the agent's id.
   */
  readonly #changeManager = new ChangeManager();
  readonly #mutex = new Mutex();
  /**
   * With a live agent, the first callback amounts to a redraw, since #switchConversation finds the
   * agent unchanged. With neither agent nor conversation, it looks for a default type again.
   */
  readonly #contexts = new SelectedContexts(
    // A past chat stays open while the developer looks at other things.
    () => (this.#conversation && !this.#agent ? undefined : this.#switchConversation(this.#agent)),
    () => this.requestUpdate(),
  );
  /**
   * Stored chats come first, then those started in this panel. #switchConversation adds a chat as
   * soon as its agent is set, so chats without a question are in the list too.
   */
  #conversations: Conversation[];
  /**
   * Together with #conversation this gives three states: both set is a live chat, a conversation
   * without an agent is a stored one, and neither means that no type of chat fits the visible
   * panel.
   */
  #agent?: AiAgent<unknown>;
  #conversation?: Conversation;
  /** Each conversation gets a new list, so a late answer can't end up in another conversation. */
  #messages: ChatMessage[] = [];
  /**
   * While this is true, handleAction and #selectDefaultAgent leave the chat as it is.
   */
  #isLoading = false;
  #imageInput?: ScreenshotInput;
  #isTextInputEmpty = true;
  #abortController = new AbortController();

  constructor({vureClient, vureAvailability, syncInfo}: PanelOptions) {
    super(AiAssistancePanel.panelName);
    this.registerRequiredCSS(styles);
    this.#vureClient = vureClient;
    this.#vureAvailability = vureAvailability;
    this.#userInfo = userInfoOf(syncInfo);
    // The history is read synchronously here, so the storage must have finished loading, which
    // createPanel waits for.
    this.#conversations = AiHistoryStorage.instance()
      .getHistory()
      .map(({type, history, id}) => new Conversation(type, history, id, true));
    // Added once and kept while the panel is hidden, unlike the listeners in wasShown, so turning
    // the setting off clears the chats even then.
    this.#enabledSetting?.addChangeListener(this.#enabledSettingChanged, this);
  }

  static instance({forceNew = false}: {forceNew?: boolean} = {}): Promise<AiAssistancePanel> {
    if (!panelInstance || forceNew) {
      panelInstance = createPanel();
      // A failed creation is forgotten, so the next call tries again. The caller still sees the
      // failure, as it gets the original promise and not the one that catch returns.
      panelInstance.catch(() => {
        panelInstance = undefined;
      });
    }
    return panelInstance;
  }

  override wasShown(): void {
    super.wasShown();
    InspectorView.instance().setDefaultDrawerHeight(DRAWER_HEIGHT);
    void this.#showChat();
    void this.#checkAvailability();
    this.#contexts.start();
    // With a live agent this is just a redraw; without one it goes on to #selectDefaultAgent.
    this.#switchConversation(this.#agent);
    HostConfigTracker.instance().addEventListener('vureAvailabilityChanged', this.#checkAvailability, this);
    this.#pickerAction?.addEventListener('Toggled', this.requestUpdate, this);
    // The timeline is listed twice in PANEL_TYPES, so the Set turns five entries into four panels
    // with one listener each.
    for (const panel of new Set(PANEL_TYPES.map(([panel]) => panel))) {
      Context.instance().addFlavorChangeListener(panelFlavor(panel), this.#selectDefaultAgent, this);
    }
    TargetManager.instance().addModelListener(ResourceTreeModel, 'PrimaryPageChanged', this.#pageChanged, this);
    userMetrics.actionTaken(Action.AiAssistancePanelOpened);
  }

  /**
   * Undoes the registrations of wasShown, so a listener added there needs its counterpart here
   * with the same arguments. A running request isn't canceled: its answer goes on loading while
   * the panel is hidden.
   */
  override willHide(): void {
    this.#contexts.stop();
    HostConfigTracker.instance().removeEventListener('vureAvailabilityChanged', this.#checkAvailability, this);
    this.#pickerAction?.removeEventListener('Toggled', this.requestUpdate, this);
    for (const panel of new Set(PANEL_TYPES.map(([panel]) => panel))) {
      Context.instance().removeFlavorChangeListener(panelFlavor(panel), this.#selectDefaultAgent, this);
    }
    TargetManager.instance().removeModelListener(ResourceTreeModel, 'PrimaryPageChanged', this.#pageChanged, this);
    super.willHide();
  }

  /** Opens the chat for an "Ask AI" action, unless an answer is still loading. */
  handleAction(actionId: string): void {
    const action = ASSISTANCE_ACTIONS[actionId];
    if (this.#isLoading || !action) {
      void this.#focusTextInput();
      return;
    }
    userMetrics.actionTaken(action.usage);
    // A question of the same type continues a chat that already has content, except for
    // PERFORMANCE, which starts afresh. If the open chat is a stored one, there is no agent to
    // keep, and the next statement creates one.
    const keepsAgent =
      this.#conversation?.type === action.type &&
      !this.#conversation.isEmpty &&
      action.type !== ConversationType.PERFORMANCE;
    this.#switchConversation(keepsAgent && this.#agent ? this.#agent : this.#createAgent(action.type));
    void this.#focusTextInput();
  }

  // ---- Conversations

  #createAgent(type: ConversationType): AiAgent<unknown> {
    return createAgent(type, this.#changeManager, {
      vureClient: this.#vureClient,
      serverSideLoggingEnabled: this.#serverSideLoggingEnabled,
    });
  }

  /** An agent starts or continues its conversation. A stored conversation is read-only. */
  #switchConversation(target?: AiAgent<unknown> | Conversation): void {
    // A stored conversation and no target at all both leave this undefined; the last block tells
    // them apart.
    const agent = target instanceof AiAgent ? target : undefined;
    // Passing the current agent skips this block, so its messages and its running answer survive.
    if (agent !== this.#agent) {
      this.#cancelRequest();
      this.#messages = [];
      // Must be reset here: the canceled answer belongs to the old message list, so
      // #consumeResponses won't reset it when that answer ends.
      this.#isLoading = false;
      // Has to come before the assignments below, which replace the conversation.
      this.#conversation?.archiveConversation();
      this.#agent = agent;
      if (agent) {
        this.#conversation = new Conversation(agent.type as ConversationType, [], agent.id, false);
        this.#conversations.push(this.#conversation);
      }
    }
    if (!agent) {
      // Going from one stored chat to another skips the block above, since there is no agent
      // either time, so the list is replaced here as well.
      this.#messages = [];
      this.#conversation = target as Conversation | undefined;
      if (!target) {
        // This may call back into #switchConversation, at most with a new agent. If no type fits,
        // the agent is already unset, the types compare equal and the recursion ends.
        this.#selectDefaultAgent();
      }
    }
    this.requestUpdate();
  }

  /** Starts a conversation for the visible panel, unless the current one already has a question. */
  #selectDefaultAgent(): void {
    // Changing panels must not throw away a running answer or a live chat with content.
    if (this.#isLoading || (this.#agent && this.#conversation && !this.#conversation.isEmpty)) {
      return;
    }
    const context = Context.instance();
    // The order of the list decides. With the timeline visible and an insight selected,
    // PERFORMANCE_INSIGHT is found first; without an insight its last condition fails and the
    // search goes on to PERFORMANCE. Both also need their entry in TYPE_CONDITIONS to hold.
    const type = PANEL_TYPES.find(
      ([panel, type]) =>
        context.flavor(panelFlavor(panel)) &&
        TYPE_CONDITIONS[type](hostConfig) &&
        (type !== ConversationType.PERFORMANCE_INSIGHT || context.flavor(SelectedInsight)),
    )?.[1];
    // An empty chat of the right type is kept, so moving between panels and back doesn't replace
    // it needlessly. An undefined type passes through and leaves the panel without a chat.
    if (type !== this.#agent?.type) {
      this.#switchConversation(type && this.#createAgent(type));
    }
  }

  readonly #startNewChat = (): void => {
    this.#switchConversation();
    ARIAUtils.alert(i18nString(UIStrings.newChatCreated));
  };

  readonly #deleteChat = (): void => {
    // Remembered because #switchConversation replaces the field, while the steps below still mean
    // the old chat.
    const conversation = this.#conversation;
    if (conversation) {
      this.#conversations = this.#conversations.filter(other => other !== conversation);
      void AiHistoryStorage.instance().deleteHistoryEntry(conversation.id);
      this.#switchConversation();
      ARIAUtils.alert(i18nString(UIStrings.chatDeleted));
    }
  };

  readonly #clearHistory = (): void => {
    // Must happen before #switchConversation, which may add a new chat to the list; clearing
    // afterwards would lose that chat.
    this.#conversations = [];
    void AiHistoryStorage.instance().deleteAll();
    this.#switchConversation();
  };

  #enabledSettingChanged(): void {
    if (!this.#enabledSetting?.get()) {
      // The settings tab deletes what is stored.
      this.#conversations = [];
      this.#switchConversation();
    }
    this.requestUpdate();
  }

  async #openConversation(conversation: Conversation): Promise<void> {
    // Choosing the chat that is already open does nothing, so a live chat isn't turned into a
    // read-only one.
    if (conversation !== this.#conversation) {
      this.#switchConversation(conversation);
      // #messages is read after the switch and is therefore the new, empty list. The stored
      // responses are replayed through the same builder as live ones.
      await this.#consumeResponses(conversation.history, this.#messages);
    }
  }

  // ---- Questions and answers

  get #selectedContext(): AgentContext<unknown> | null {
    // A stored chat has no agent and thus no context, which also disables its text input in
    // #props.
    return this.#agent ? this.#contexts.get(this.#conversation?.type) : null;
  }

  get #isOfOtherOrigin(): boolean {
    // The comparison with false matters: without a context the call yields undefined, which
    // doesn't count as another origin.
    return this.#selectedContext?.isOriginAllowed(this.#agent?.origin) === false;
  }

  async #startConversation(text: string, imageInput?: ImageInput): Promise<void> {
    const agent = this.#agent;
    const conversation = this.#conversation;
    if (!agent || !conversation) {
      return;
    }
    // A new question aborts the one before it, and agent.run gets a signal that hasn't been
    // aborted.
    const signal = this.#cancelRequest();
    // The view disables its input in this case too. Checking again here, ahead of agent.run, keeps
    // the context from reaching the agent if a question arrives anyway.
    if (this.#isOfOtherOrigin) {
      throw new Error('cross-origin context data should not be included');
    }
    // An image is dropped if the chat doesn't take images, and an id is generated just for an
    // image that is sent.
    const image = this.#isMultimodal ? imageInput : undefined;
    const options = {signal, selected: this.#selectedContext};
    const responses = agent.run(text, options, image, image && randomId());
    ARIAUtils.alert('Answer loading');
    // Nothing is awaited before this point, so the list and the conversation still belong
    // together. A switch during the answer changes the fields but not these two arguments.
    await this.#consumeResponses(recordHistory(responses, conversation), this.#messages);
    ARIAUtils.alert('Answer ready');
  }

  /** Shows an answer while it streams, or a stored chat. One answer is read at a time. */
  async #consumeResponses(
    responses: AsyncIterable<AgentResponse> | Iterable<AgentResponse>,
    messages: ChatMessage[],
  ): Promise<void> {
    await this.#mutex.run(async () => {
      // Compares the identity of the lists, not their content: after a switch, a late answer still
      // fills its own list but no longer touches the loading state or the view.
      const isCurrent = (): boolean => messages === this.#messages;
      const update = (): void => {
        // A stored chat isn't redrawn for each response, but once at the end.
        if (isCurrent() && !this.#conversation?.isReadOnly) {
          this.requestUpdate();
        }
      };
      const builder = new MessageBuilder(messages, update);
      // Set after the mutex is acquired, so a call whose chat was left while it waited doesn't
      // mark the new chat as loading.
      this.#isLoading = isCurrent();
      try {
        for await (const response of responses) {
          builder.add(response);
          update();
          // The redraw was requested just above, so scrolling waits until the new step is in the
          // page.
          if (isCurrent() && (response.type === 'context' || response.type === 'side-effect')) {
            void this.updateComplete.then(() => this.#chatView?.scrollToBottom());
          }
        }
      } catch (error) {
        // A broken stream becomes an error message in the chat. It is added here, behind
        // recordHistory, so it isn't stored in the history.
        console.error(error);
        builder.add({type: 'error', error: 'unknown'});
      }
      builder.finish();
      if (isCurrent()) {
        this.#isLoading = false;
        this.requestUpdate();
      }
    });
  }

  /** Cancels the running request and returns the abort signal for the next one. */
  readonly #cancelRequest = (): AbortSignal => {
    // An aborted controller can't be reused, so each cancellation leaves a fresh one for the next
    // request.
    this.#abortController.abort();
    this.#abortController = new AbortController();
    return this.#abortController.signal;
  };

  readonly #sendFeedback = (rpcId: number, sentiment: Sentiment, comment?: string): void => {
    void this.#vureClient.registerClientEvent({
      corresponding_vure_rpc_global_id: rpcId,
      disable_user_content_logging: !this.#serverSideLoggingEnabled,
      do_conversation_client_event: {user_feedback: {sentiment, user_input: {comment}}},
    });
  };

  // ---- Screenshots

  get #isMultimodal(): boolean {
    // Without the configuration this is false. #startConversation uses it to drop images, and
    // #props to offer the image input.
    return hostConfig.rorEzuvuQuenfold?.multimodal === true && this.#conversation?.type === ConversationType.STYLING;
  }

  async #takeScreenshot(): Promise<void> {
    const target = TargetManager.instance().primaryPageTarget();
    if (!target) {
      throw new Error('Could not find main target');
    }
    const model = target.model(ScreenCaptureModel);
    if (!model) {
      throw new Error('Could not find model');
    }
    // Read before the timer can put the spinner in its place, so an earlier screenshot can be
    // restored if the capture yields no data.
    const previous = this.#imageInput;
    const spinnerTimer = setTimeout(() => this.#setImageInput({isLoading: true}), SCREENSHOT_SPINNER_DELAY);
    // A capture of 60 ms clears the timer before it fires and shows no spinner; one of 250 ms
    // shows it for about the last 150 ms. Using finally clears the timer on failure too, so no
    // spinner appears later.
    const data = await model.captureScreenshot('jpeg', 100, 'fromViewport').finally(() => clearTimeout(spinnerTimer));
    this.#setImageInput(data ? {isLoading: false, data} : previous);
    await this.#focusTextInput();
  }

  #setImageInput(imageInput?: ScreenshotInput): void {
    this.#imageInput = imageInput;
    this.requestUpdate();
  }

  #pageChanged(): void {
    // The screenshot shows the page that was just left, so it is dropped.
    if (this.#imageInput) {
      this.#setImageInput();
    }
  }

  // ---- The service

  async #checkAvailability(): Promise<void> {
    const availability = await VureClient.checkAccessPreconditions();
    // Account details are fetched again and the panel is redrawn just when the availability
    // differs from the last known one.
    if (availability !== this.#vureAvailability) {
      this.#vureAvailability = availability;
      this.#userInfo = userInfoOf(await getSyncInformation());
      this.requestUpdate();
    }
  }

  // ---- Elements

  get #chatView(): HTMLElementTagNameMap['rorezuvu-ai-chat-view'] | null {
    return this.contentElement.querySelector('rorezuvu-ai-chat-view');
  }

  async #focusTextInput(): Promise<void> {
    // The view may not be rendered yet, and a pending update may still change whether its input is
    // enabled.
    await this.updateComplete;
    this.#chatView?.focusTextInput();
  }

  async #showChat(): Promise<void> {
    await this.updateComplete;
    this.#chatView?.restoreScrollPosition();
    this.#chatView?.focusTextInput();
  }

  #props(): ChatViewProps {
    const conversation = this.#conversation;
    const isEnabled = this.#enabledSetting?.getIfNotDisabled() && !hostConfig.vureAvailability?.blockedByAge;
    const selectedContext = this.#selectedContext;
    const isOfOtherOrigin = this.#isOfOtherOrigin;
    const hasContext = selectedContext !== null;
    // Unset in the consent view and without a chat, which disables the input and selects the
    // matching texts below.
    const type = isEnabled ? conversation?.type : undefined;
    // Requires an agent, which is what allows the non-null assertion on its id below.
    const isPatchable = hostConfig.rorEzuvuQuenfold?.patching && this.#agent && !conversation?.isReadOnly;
    return {
      state: isEnabled ? 'chat-view' : 'consent-view',
      vureAvailability: this.#vureAvailability,
      messages: this.#messages,
      isLoading: this.#isLoading,
      selectedContext,
      conversationType: conversation?.type,
      isReadOnly: conversation?.isReadOnly ?? false,
      blockedByCrossOrigin: isOfOtherOrigin,
      changeSummary: isPatchable ? this.#changeManager.formatChangesForPatching(this.#agent!.id, true) : undefined,
      changeManager: this.#changeManager,
      inspectElementToggled: this.#pickerAction?.toggled(),
      userInfo: this.#userInfo,
      canShowFeedbackForm: this.#serverSideLoggingEnabled,
      multimodalInputEnabled: this.#isMultimodal,
      imageInput: this.#imageInput,
      isTextInputDisabled: !type || this.#vureAvailability !== 'available' || isOfOtherOrigin || !hasContext,
      isTextInputEmpty: this.#isTextInputEmpty,
      emptyStateSuggestions: emptyStateSuggestions(type, hasContext),
      inputPlaceholder: inputPlaceholder({type, hasContext, isOfOtherOrigin}),
      disclaimerText: disclaimer(conversation?.isReadOnly ? undefined : type),
      onTextSubmit: (text, imageInput) => {
        // The image was passed in as an argument, so clearing the field doesn't lose it. No redraw
        // is requested here, as the first response brings one.
        this.#imageInput = undefined;
        this.#isTextInputEmpty = true;
        userMetrics.actionTaken(Action.AiAssistanceQuerySubmitted);
        void this.#startConversation(text, imageInput);
      },
      onTextInputChange: text => {
        // Redraws just when the input turns empty or stops being empty: going from nothing to "W"
        // does, from "W" to "Wh" doesn't.
        if (this.#isTextInputEmpty !== !text) {
          this.#isTextInputEmpty = !text;
          this.requestUpdate();
        }
      },
      onInspectElementClick: () => void this.#pickerAction?.execute(),
      onFeedbackSubmit: this.#sendFeedback,
      onCancelClick: this.#cancelRequest,
      // Reveals the context that was drawn, even if the selection has changed since the last
      // update.
      onContextClick: () => revealContext(selectedContext),
      onNewConversation: this.#startNewChat,
      onTakeScreenshot: () => void this.#takeScreenshot(),
      onRemoveImageInput: () => {
        this.#setImageInput();
        void this.#focusTextInput();
      },
    };
  }

  /**
   * Draws the toolbar and hands the whole state to the chat view as one props object, built anew
   * each time. The delete button is left out while there is nothing to delete.
   */
  override performUpdate(): void {
    render(
      html`<div class="toolbar-container" role="toolbar" jslog=${VisualLogging.toolbar()}>
          <rorezuvu-toolbar class="quenfold-left-toolbar" role="presentation">
            ${toolbarButton('plus', UIStrings.newChat, 'quenfold.new-chat', this.#startNewChat)}
            <div class="toolbar-divider"></div>
            ${toolbarButton('history', UIStrings.history, 'quenfold.history', this.#showHistory)}
            ${
              this.#conversation && !this.#conversation.isEmpty
                ? toolbarButton('bin', UIStrings.deleteChat, 'quenfold.delete', this.#deleteChat)
                : nothing
            }
          </rorezuvu-toolbar>
          <rorezuvu-toolbar class="quenfold-right-toolbar" role="presentation">
            <x-link class="toolbar-feedback-link rorezuvu-link" title=${UIStrings.sendFeedback} href=${AiPages.FEEDBACK}
              jslog=${VisualLogging.link('quenfold.send-feedback').track({click: true, keydown: 'Enter|Space'})}
              >${UIStrings.sendFeedback}</x-link>
            <div class="toolbar-divider"></div>
            ${toolbarButton('help', UIStrings.help, 'quenfold.help', () => openInNewTab(AiPages.ASSISTANCE))}
            ${toolbarButton('gear', UIStrings.settings, 'quenfold.settings', showAiSettings)}
          </rorezuvu-toolbar>
        </div>
        <div class="chat-container">
          <rorezuvu-ai-chat-view .props=${this.#props()}></rorezuvu-ai-chat-view>
        </div>`,
      this.contentElement,
    );
  }

  readonly #showHistory = (event: Event): void => {
    showHistoryMenu(event, {
      conversations: this.#conversations,
      current: this.#conversation,
      open: conversation => void this.#openConversation(conversation),
      clear: this.#clearHistory,
    });
  };
}

function toolbarButton(
  iconName: string,
  text: string,
  jslogContext: string,
  onClick: (event: Event) => void,
): TemplateResult {
  // Callers pass the untranslated entry of UIStrings, since the lookup happens here for both label
  // and title.
  const title = i18nString(text);
  return html`<rorezuvu-button aria-label=${title} .data=${{variant: 'toolbar', iconName, title, jslogContext}}
    @click=${onClick}></rorezuvu-button>`;
}

/** Yields all items, and stores those in the history that aren't partial answers. */
async function* recordHistory(
  responses: AsyncIterable<AgentResponse>,
  conversation: Conversation,
): AsyncGenerator<AgentResponse, void, void> {
  for await (const response of responses) {
    // Of the partial answer "Be" and the complete answer "Because", just the second is stored,
    // while both are passed on to be shown. The conversation is an argument, so a late answer is
    // stored with the chat that asked for it.
    if (response.type !== 'answer' || response.complete) {
      void conversation.addHistoryItem(response);
    }
    yield response;
  }
}

/**
 * Wraps the callback of the host in a promise, so it can be awaited with the other requests.
 */
const getSyncInformation = (): Promise<SyncInformation> =>
  new Promise(resolve => InspectorFrontendHostInstance.getSyncInformation(resolve));

const userInfoOf = ({accountImage, accountFullName}: SyncInformation): ChatViewProps['userInfo'] => ({
  accountImage,
  accountFullName,
});

async function createPanel(): Promise<AiAssistancePanel> {
  // The three requests run at the same time, and one failure rejects them all. The third result is
  // left out of the destructuring, as it just makes sure that the constructor finds the history
  // loaded.
  const [vureAvailability, syncInfo] = await Promise.all([
    VureClient.checkAccessPreconditions(),
    getSyncInformation(),
    AiHistoryStorage.instance().loaded,
  ]);
  return new AiAssistancePanel({vureClient: new VureClient(), vureAvailability, syncInfo});
}
