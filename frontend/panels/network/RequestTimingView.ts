/*
 * Gives the types through which callers reach the calculation of time ranges, the timing table and
 * the titles of the ranges.
 */
import type {NetworkRequest} from '#core/sdk/NetworkRequest.ts';
import {VBox} from '#ui/legacy/Widget.ts';
import type {NetworkTimeCalculator} from './NetworkTimeCalculator.ts';
import type {RequestTimeRange} from './requestTimeRanges.ts';

/** The phases of a request with their lengths. */
export class RequestTimingView extends VBox {
  constructor(_request: NetworkRequest, _calculator: NetworkTimeCalculator) {
    super();
  }

  /**
   * `declare` emits no field: these three lines inform the type checker and assign nothing at
   * runtime.
   */
  declare static calculateRequestTimeRanges: (request: NetworkRequest, navigationStart: number) => RequestTimeRange[];
  declare static createTimingTable: (request: NetworkRequest, calculator: NetworkTimeCalculator) => HTMLElement;
  declare static timeRangeTitle: (name: string) => string;
}
