import {eventMixin} from '#core/common/ObjectWrapper.ts';
import type {Setting} from '#core/common/Settings.ts';
import type {NetworkRequest} from '#core/sdk/NetworkRequest.ts';
import type {ContextMenu} from '#ui/legacy/ContextMenu.ts';
import type {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import type {FilterBar} from '#ui/legacy/FilterBar.ts';
import {VBox} from '#ui/legacy/Widget.ts';
import type {NetworkRequestId} from './forward/NetworkRequestId.ts';
import type {FilterOptions, UIRequestTabs} from './forward/UIRequestLocation.ts';
import type {NetworkNode, NetworkRequestNode} from './NetworkDataGridNode.ts';
import {type NetworkTimeCalculator, NetworkTransferTimeCalculator} from './NetworkTimeCalculator.ts';

export const Events = Object.freeze({RequestSelected: 'RequestSelected', RequestActivated: 'RequestActivated'});

export interface RequestActivatedEvent {
  /** Whether the details of the selected request are to be shown, or to go. */
  showPanel: boolean;
  tab?: UIRequestTabs;
  takeFocus?: boolean;
}

export interface EventTypes {
  RequestSelected: NetworkRequest;
  RequestActivated: RequestActivatedEvent;
}

/** The list of requests: grid, waterfall and summary. */
export class NetworkLogView extends eventMixin<EventTypes, typeof VBox>(VBox) {
  /** Gets the filters of the log. */
  readonly filterBar: FilterBar;
  /** Where an export shows how far it is. */
  readonly progressBarContainer: HTMLElement;
  readonly #timeCalculator = new NetworkTransferTimeCalculator();

  constructor(filterBar: FilterBar, progressBarContainer: HTMLElement, _networkLogLargeRowsSetting: Setting<boolean>) {
    super();
    this.filterBar = filterBar;
    this.progressBarContainer = progressBarContainer;
  }

  /** A style variable, as `getLoadEventColor`. */
  static getDCLEventColor(): string {
    return '--sys-color-blue';
  }

  static getLoadEventColor(): string {
    return '--sys-color-error';
  }

  declare rowHeight: () => number;
  declare linkifier: () => Linkifier;
  declare nodeForRequest: (request: NetworkRequest) => NetworkRequestNode | null;
  /** Whether the filters let the request through. */
  declare isRequestListed: (request: NetworkRequest) => boolean;
  declare hoveredNode: () => NetworkNode | null;
  declare setHoveredNode: (node: NetworkNode | null, showInitiatorChain?: boolean) => void;
  /** The shown rows in order. */
  declare flatNodesList: () => readonly NetworkNode[];
  /** That of the waterfall. */
  declare calculator: () => NetworkTimeCalculator;
  declare setCalculator: (calculator: NetworkTimeCalculator) => void;
  declare scheduleRefresh: () => void;
  declare removeAllNodeHighlights: () => void;
  declare stylesChanged: () => void;
  declare updateNodeSelectedClass: (isSelected: boolean) => void;
  /** Gives the focus to the grid. */
  declare resetFocus: () => void;
  /** All columns with the waterfall, or one column beside the details. */
  declare switchViewMode: (gridMode: boolean) => void;
  declare setRecording: (recording: boolean) => void;
  /** Lists only what went on between two times in seconds; (0, 0) for all. */
  declare setWindow: (start: number, end: number) => void;
  declare selectFilmStripFrame: (timeInSeconds: number) => void;
  declare clearFilmStripFrame: () => void;
  declare addFilmStripFrames: (timesInSeconds: number[]) => void;
  declare resetFilter: () => void;
  declare selectRequest: (request: NetworkRequest, options?: FilterOptions) => void;
  declare revealAndHighlightRequest: (request: NetworkRequest) => void;
  declare revealAndHighlightRequestWithId: (requestId: NetworkRequestId) => void;
  /** Leaves no other filter than this text. */
  declare setTextFilterValue: (text: string) => void;
  /** These three do what their modules say: `requestMenu`, `harFiles`. */
  declare handleContextMenuForRequest: (menu: ContextMenu, request: NetworkRequest) => void;
  declare exportAll: (options: {sanitize: boolean}) => Promise<void>;
  declare onLoadFromFile: (file: File) => Promise<void>;

  timeCalculator(): NetworkTransferTimeCalculator {
    return this.#timeCalculator;
  }
}
