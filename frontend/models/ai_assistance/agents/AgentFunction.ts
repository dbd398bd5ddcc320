import type {AgentContext} from '#models/ai_assistance/AgentContext.ts';

/** The service's codes for the types of parameters. */
export const ParameterType = Object.freeze({STRING: 1, BOOLEAN: 4, ARRAY: 5, OBJECT: 6} as const);
export type ParameterType = (typeof ParameterType)[keyof typeof ParameterType];

export interface ParameterSchema {
  type: ParameterType;
  description: string;
  nullable?: boolean;
  items?: {type: ParameterType; description: string};
}

export interface ParametersSchema extends ParameterSchema {
  properties: Record<string, ParameterSchema>;
}

export const NO_PARAMETERS: ParametersSchema = {
  type: ParameterType.OBJECT,
  description: '',
  nullable: true,
  properties: {},
};

/** Has one of `result`, `error` and `requiresApproval`. All of it is sent to the service. */
export interface FunctionOutcome {
  result?: unknown;
  error?: string;
  /** Nothing has been done yet: the developer has to allow it first. */
  requiresApproval?: true;
  success?: boolean;
}

/** How the chat shows a call. */
export interface CallDisplay {
  title?: string;
  thought?: string;
  action?: string;
}

export interface RunOptions<T> {
  signal?: AbortSignal;
  selected: AgentContext<T> | null;
}

export interface HandlerOptions<T> extends RunOptions<T> {
  /** True once the user has allowed the call. */
  approved?: boolean;
}

/** A function that the service may call. */
export interface AgentFunction<Args, T> {
  description: string;
  parameters: ParametersSchema;
  displayInfoFromArgs?: (args: Args) => CallDisplay;
  handler: (args: Args, options: HandlerOptions<T>) => Promise<FunctionOutcome>;
}

export function textOf(result: unknown): string {
  return typeof result === 'string' ? result : JSON.stringify(result);
}
