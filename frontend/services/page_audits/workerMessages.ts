import type {ProtocolMessage} from '#core/protocol_client/ProtocolMessage.ts';
import type {AuditPhase, AuditRun} from './AuditReport.ts';
import type {AuditFlags} from './auditPage.ts';

// Messages between the page and its audit worker.

export type AuditAction = 'navigation' | 'snapshot' | 'startTimespan' | 'endTimespan';

export interface AuditArguments {
  url: string;
  categoryIDs: string[];
  flags: AuditFlags;
  /** The languages of the report, the preferred one first. */
  locales: string[];
  mainSessionId: string;
  rootTargetId: string;
}

export type WorkerRequest = {id: number} & (
  | {action: AuditAction; args: AuditArguments & {id: number}}
  | {action: 'dispatchProtocolMessage'; args: {message: ProtocolMessage; id: number}}
);

export interface AuditFailure {
  fatal: true;
  message: string;
  stack?: string;
}

/** Undefined for the start of a timespan. */
export type AuditOutcome = AuditRun | AuditFailure | undefined;

export type WorkerNotice =
  | {action: 'statusUpdate'; args: {message: AuditPhase}}
  /** The message is JSON text for the page. */
  | {action: 'sendProtocolMessage'; args: {message: string}};

export interface WorkerAnswer {
  id: number;
  result: AuditOutcome;
}

export type WorkerMessage = 'workerReady' | WorkerNotice | WorkerAnswer;
