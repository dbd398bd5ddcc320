import type * as Protocol from '#core/protocol_client/protocol.ts';
import {CategorizedBreakpoint} from './CategorizedBreakpoint.ts';

/** These are sent as one list: after a change, call `updateCSPViolationBreakpoints` of the manager. */
export class CSPViolationBreakpoint extends CategorizedBreakpoint {
  type(): Protocol.DOMDebugger.CSPViolationType {
    return this.name as Protocol.DOMDebugger.CSPViolationType;
  }
}
