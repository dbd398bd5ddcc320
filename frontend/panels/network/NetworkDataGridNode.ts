import type {NetworkRequest} from '#core/sdk/NetworkRequest.ts';
import {SortableDataGridNode} from '#ui/legacy/components/data_grid/SortableDataGridNode.ts';
import type {NetworkLogView} from './NetworkLogView.ts';

/** A row of the request log: a request or a group of requests. */
export class NetworkNode extends SortableDataGridNode {
  readonly #parentView: NetworkLogView;

  constructor(parentView: NetworkLogView) {
    super({});
    this.#parentView = parentView;
  }

  parentView(): NetworkLogView {
    return this.#parentView;
  }

  displayName(): string {
    return '';
  }

  displayType(): string {
    return '';
  }

  isError(): boolean {
    return false;
  }

  isWarning(): boolean {
    return false;
  }

  /** The name of a style variable, for whoever paints the row's stripe beside the grid. */
  backgroundColor(): string {
    return '--color-grid-default';
  }

  hovered(): boolean {
    return false;
  }

  setHovered(_hovered: boolean, _showInitiatorChain: boolean): void {}

  request(): NetworkRequest | null {
    return null;
  }

  /** The request that stands for the row when the log is sorted. */
  requestOrFirstKnownChildRequest(): NetworkRequest | null {
    return this.request();
  }
}

export class NetworkRequestNode extends NetworkNode {
  readonly #request: NetworkRequest;

  constructor(parentView: NetworkLogView, request: NetworkRequest) {
    super(parentView);
    this.#request = request;
  }

  override request(): NetworkRequest {
    return this.#request;
  }
}

export class NetworkGroupNode extends NetworkNode {}
