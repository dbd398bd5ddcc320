/*
 * Turns a conversation type into a newly built agent. The styling agents get the change manager
 * along with the options, the others the options alone.
 */
import {hostConfig} from '#core/root/Runtime.ts';
import {ConversationType} from '#models/ai_assistance/AgentResponse.ts';
import type {AgentOptions, AiAgent} from '#models/ai_assistance/agents/AiAgent.ts';
import {FileAgent} from '#models/ai_assistance/agents/FileAgent.ts';
import {NetworkAgent} from '#models/ai_assistance/agents/NetworkAgent.ts';
import {PerformanceAgent} from '#models/ai_assistance/agents/PerformanceAgent.ts';
import {PerformanceInsightsAgent} from '#models/ai_assistance/agents/PerformanceInsightsAgent.ts';
import {StylingAgent, StylingAgentWithFunctionCalling} from '#models/ai_assistance/agents/StylingAgent.ts';
import type {ChangeManager} from '#models/ai_assistance/ChangeManager.ts';

/** Creates the agent for a type of chat. The change manager keeps track of its style changes. */
export function createAgent(
  type: ConversationType,
  changeManager: ChangeManager,
  options: AgentOptions,
): AiAgent<unknown> {
  // There is no default case, so with strict null checks a conversation type without a case fails
  // to compile.
  switch (type) {
    case ConversationType.STYLING: {
      // Read at each call, so the configuration counts at the time when the agent is created.
      // Without the entry or its flag, StylingAgent is used.
      const Agent = hostConfig.rorEzuvuQuenfold?.functionCalling ? StylingAgentWithFunctionCalling : StylingAgent;
      // The change manager follows the spread and so replaces one that the options may contain.
      return new Agent({...options, changeManager}) as AiAgent<unknown>;
    }
    case ConversationType.NETWORK:
      return new NetworkAgent(options) as AiAgent<unknown>;
    case ConversationType.FILE:
      return new FileAgent(options) as AiAgent<unknown>;
    case ConversationType.PERFORMANCE:
      return new PerformanceAgent(options) as AiAgent<unknown>;
    case ConversationType.PERFORMANCE_INSIGHT:
      return new PerformanceInsightsAgent(options) as AiAgent<unknown>;
  }
}
