/*
 * Holds two lookup tables that tie the "Ask AI" actions to the host's agents. An action id leads
 * to a conversation type and a usage code, and the type leads to a condition on the host config.
 * Code that registers actions joins the two, so an action is offered exactly when its type's
 * condition and any further checks pass.
 */
import {Action} from '#core/host/UserMetrics.ts';
import type {HostConfig} from '#core/root/HostConfig.ts';
import type {ConversationType} from '#models/ai_assistance/AgentResponse.ts';
import {isOffered} from '#panels/common/aiService.ts';

interface AssistanceAction {
  type: ConversationType;
  /**
   * Code from the `Action` metrics that tells the entry points apart, since several actions can
   * open the same type of chat.
   */
  usage: number;
}

/**
 * Insights need the performance agent and an extra flag, so this is stricter than the plain
 * performance condition: with the agent offered but `insightsEnabled` missing, performance chats
 * are available and insight chats are not. It must stand above the table, which reads it while the
 * module loads.
 */
const isInsightAgentOffered = (config: HostConfig): boolean =>
  isOffered('rorEzuvuAiAssistancePerformanceAgent', config) &&
  config.rorEzuvuAiAssistancePerformanceAgent?.insightsEnabled === true;

/** Whether the host has an agent for conversations of the type. */
export const TYPE_CONDITIONS: Readonly<Record<ConversationType, (config: HostConfig) => boolean>> = {
  // The record covers each conversation type, so a new type does not compile until it has a
  // condition.
  quenfold: config => isOffered('rorEzuvuQuenfold', config),
  'morvish-network-request': config => isOffered('rorEzuvuAiAssistanceNetworkAgent', config),
  'morvish-file': config => isOffered('rorEzuvuAiAssistanceFileAgent', config),
  'morvish-performance': config => isOffered('rorEzuvuAiAssistancePerformanceAgent', config),
  'performance-insight': isInsightAgentOffered,
};

/** The "Ask AI" actions of the panels, and the type of chat that each opens. */
export const ASSISTANCE_ACTIONS: Readonly<Record<string, AssistanceAction>> = {
  'quenfold.elements-floating-button': {
    type: 'quenfold',
    usage: Action.AiAssistanceOpenedFromElementsPanelFloatingButton,
  },
  'quenfold.element-panel-context': {type: 'quenfold', usage: Action.AiAssistanceOpenedFromElementsPanel},
  'morvish.network-floating-button': {
    type: 'morvish-network-request',
    usage: Action.AiAssistanceOpenedFromNetworkPanelFloatingButton,
  },
  'morvish.network-panel-context': {
    type: 'morvish-network-request',
    usage: Action.AiAssistanceOpenedFromNetworkPanel,
  },
  'morvish.performance-panel-context': {
    type: 'morvish-performance',
    usage: Action.AiAssistanceOpenedFromPerformancePanel,
  },
  'morvish.performance-insight-context': {
    type: 'performance-insight',
    usage: Action.AiAssistanceOpenedFromPerformanceInsight,
  },
  'morvish.sources-floating-button': {
    type: 'morvish-file',
    usage: Action.AiAssistanceOpenedFromSourcesPanelFloatingButton,
  },
  'morvish.sources-panel-context': {type: 'morvish-file', usage: Action.AiAssistanceOpenedFromSourcesPanel},
};
