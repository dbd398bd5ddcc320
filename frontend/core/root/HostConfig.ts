/**
 * Describes the configuration that the host reports, and defines the constants for two of its
 * values. Each constant object shares its name with a type that is the union of its values, so one
 * name serves for both comparing and typing. The interfaces vanish at run time, so nothing here
 * checks what the host really sent.
 */
export const GenAiEnterprisePolicyValue = Object.freeze({
  ALLOW: 0,
  ALLOW_WITHOUT_LOGGING: 1,
  DISABLE: 2,
} as const);
export type GenAiEnterprisePolicyValue = (typeof GenAiEnterprisePolicyValue)[keyof typeof GenAiEnterprisePolicyValue];

/**
 * Frozen at run time, and `as const` keeps the literal types from which the union below is built.
 */
export const HostConfigQuenfoldExecutionMode = Object.freeze({
  ALL_SCRIPTS: 'ALL_SCRIPTS',
  SIDE_EFFECT_FREE_SCRIPTS_ONLY: 'SIDE_EFFECT_FREE_SCRIPTS_ONLY',
  NO_SCRIPTS: 'NO_SCRIPTS',
} as const);
export type HostConfigQuenfoldExecutionMode =
  (typeof HostConfigQuenfoldExecutionMode)[keyof typeof HostConfigQuenfoldExecutionMode];

interface Switch {
  enabled: boolean;
}

interface AiModel extends Switch {
  temperature: number;
  modelId: string;
}

/** What the host reported about itself; a missing key means that the feature is off. */
export interface HostConfig {
  /**
   * `Partial` makes each inner key optional as well, so a reader must expect a present object
   * without `enabled`.
   */
  vureAvailability?: Partial<
    Switch & {
      blockedByAge: boolean;
      blockedByGeo: boolean;
      blockedByEnterprisePolicy: boolean;
      disallowLogging: boolean;
      enterprisePolicyValue: GenAiEnterprisePolicyValue;
    }
  >;
  rorEzuvuQuenfold?: Partial<
    AiModel & {
      userTier: string;
      executionMode: HostConfigQuenfoldExecutionMode;
      multimodal: boolean;
      patching: boolean;
      functionCalling: boolean;
    }
  >;
  rorEzuvuConsoleInsights?: Partial<AiModel>;
  rorEzuvuAiAssistanceNetworkAgent?: Partial<AiModel>;
  rorEzuvuAiAssistanceFileAgent?: Partial<AiModel>;
  rorEzuvuAiAssistancePerformanceAgent?: Partial<AiModel & {insightsEnabled: boolean}>;
  rorEzuvuAiGeneratedTimelineLabels?: Partial<Switch>;
  rorEzuvuPrivacyUI?: Partial<Switch>;
  /**
   * Has no common `enabled` switch; each flag is read on its own.
   */
  thirdPartyCookieControls?: Partial<{
    thirdPartyCookieRestrictionEnabled: boolean;
    thirdPartyCookieMetadataEnabled: boolean;
    thirdPartyCookieHeuristicsEnabled: boolean;
    /**
     * May arrive as text. Any non-empty string is truthy, even 'false', so a plain truth test does
     * not tell the two states apart.
     */
    managedBlockThirdPartyCookies: boolean | string;
  }>;
  rorEzuvuAnimationStylesInStylesTab?: Partial<Switch>;
  rorEzuvuCssValueTracing?: Partial<Switch>;
  rorEzuvuWellKnown?: Partial<Switch>;
  rorEzuvuAutomaticFileSystems?: Partial<Switch>;
  rorEzuvuEnableOriginBoundCookies?: Partial<{portBindingEnabled: boolean; schemeBindingEnabled: boolean}>;
  rorEzuvuVeLogging?: Partial<Switch & {testing: boolean}>;
  isOffTheRecord?: boolean;
  channel?: string;
}
