import type * as Protocol from '#core/protocol_client/protocol.ts';
import {CategorizedBreakpoint} from './CategorizedBreakpoint.ts';

/** These breakpoints are sent as one list, so call the manager's `updateCSPViolationBreakpoints` after every change. */
export class CSPViolationBreakpoint extends CategorizedBreakpoint {
  type(): Protocol.DOMDebugger.CSPViolationType {
    return this.name as Protocol.DOMDebugger.CSPViolationType;
  }
}
