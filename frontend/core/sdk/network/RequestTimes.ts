import type * as Protocol from '#core/protocol_client/protocol.ts';
import {RequestFacts} from './RequestFacts.ts';
import {timeOf} from './reportedValues.ts';

/**
 * When a request was sent and answered, and how much was transferred. Times are in seconds on the backend's clock, and
 * -1 while unknown. Beside requests from files, whose times count from the epoch, they do the same here.
 */
export abstract class RequestTimes extends RequestFacts {
  #issueTime = -1;
  #issueWallTime = 0;
  #countsFromEpoch = false;
  /** What this has added to the backend's times. */
  #shift = 0;
  /** When the network service began to work on the request. It only reports this when it sends the request. */
  #connectTime = -1;
  /** When the backend reported the response. */
  #responseReportedTime = -1;
  #lastFrameTime = -1;
  #endTime = -1;
  #timing?: Protocol.Network.ResourceTiming;
  /** Undefined if there is a response, but nobody has told its size. */
  #transferSize?: number = 0;
  /** Undefined while unknown. */
  #resourceSize?: number;

  setIssueTime(monotonicTime: number, wallTime: number): void {
    this.#issueTime = monotonicTime;
    this.#issueWallTime = wallTime;
    this.#shift = 0;
    this.countFromEpoch(this.#countsFromEpoch);
  }

  countFromEpoch(countsFromEpoch: boolean): void {
    this.#countsFromEpoch = countsFromEpoch;
    const isDated = this.#issueTime !== -1 && this.#issueWallTime > 0;
    const backendTime = this.#issueTime - this.#shift;
    const shift = countsFromEpoch && isDated ? this.#issueWallTime - backendTime : 0;
    const change = shift - this.#shift;
    if (change === 0) {
      return;
    }
    this.#shift = shift;
    this.#issueTime = moved(this.#issueTime, change);
    this.#connectTime = moved(this.#connectTime, change);
    this.#responseReportedTime = moved(this.#responseReportedTime, change);
    this.#lastFrameTime = moved(this.#lastFrameTime, change);
    this.#endTime = moved(this.#endTime, change);
    this.#timing &&= {...this.#timing, requestTime: this.#timing.requestTime + change};
  }

  /** Converts a time that the backend has reported to the clock of this request. */
  fromBackend(time: number): number {
    return moved(time, this.#shift);
  }

  issueTime(): number {
    return this.#issueTime;
  }

  /** Converts a time of this request's clock to the time of day, in seconds since the epoch. */
  pseudoWallTime(monotonicTime: number): number {
    return this.#issueWallTime > 0 ? this.#issueWallTime - this.#issueTime + monotonicTime : monotonicTime;
  }

  /** The time at which the request was actually sent. */
  get startTime(): number {
    const {requestTime} = this.timing ?? {requestTime: this.#connectTime};
    return Math.max(requestTime, this.#issueTime);
  }

  /** False while the request still waits for a connection, or if it has never got one. */
  get wasSent(): boolean {
    return this.#connectTime !== -1 || this.responseReceivedTime !== -1;
  }

  /** For backends that don't report when they send a request. Call it after `setIssueTime`. */
  markAsSent(): void {
    this.#connectTime = this.#issueTime;
  }

  setConnectTimingFromExtraInfo(connectTiming: Protocol.Network.ConnectTiming | undefined): void {
    this.#connectTime = connectTiming ? this.fromBackend(connectTiming.requestTime) : this.#connectTime;
  }

  /** What the network service measured for this request. Undefined if it has measured only an earlier load. */
  get timing(): Protocol.Network.ResourceTiming | undefined {
    // A response from the memory or the prefetch cache comes with the record of its first load.
    return this.#timing && (this.#timing.pushStart || headersReceivedTime(this.#timing) >= this.#issueTime)
      ? this.#timing
      : undefined;
  }

  set timing(timing: Protocol.Network.ResourceTiming | undefined) {
    this.#timing = timing && this.#shift ? {...timing, requestTime: this.fromBackend(timing.requestTime)} : timing;
    this.dispatchEventToListeners('TimingChanged');
  }

  /** The time at which the response arrived. */
  get responseReceivedTime(): number {
    const {timing} = this;
    const measured = timing && timing.receiveHeadersEnd >= 0 ? headersReceivedTime(timing) : Infinity;
    const reported = this.#responseReportedTime === -1 ? Infinity : this.#responseReportedTime;
    const time = Math.min(measured, reported);
    if (time === Infinity) {
      return -1;
    }
    // A busy page reports its responses late, sometimes after their end.
    return Math.max(this.#issueTime, this.#endTime === -1 ? time : Math.min(time, this.#endTime));
  }

  /** Takes the time of the backend's report. */
  set responseReceivedTime(time: number) {
    this.#responseReportedTime = this.fromBackend(time);
  }

  /** When the last frame of a WebSocket was sent or received. */
  get lastFrameTime(): number {
    return this.#lastFrameTime;
  }

  set lastFrameTime(time: number) {
    this.#lastFrameTime = this.fromBackend(time);
  }

  /** The time of the last data until the request has finished. */
  get endTime(): number {
    return this.#endTime;
  }

  /** A response from the prefetch cache comes with the end of its first load; then the last report counts. */
  set endTime(reportedTime: number) {
    const time = this.fromBackend(reportedTime);
    const isOwn = time === -1 || time >= this.#issueTime;
    this.#endTime = isOwn ? time : Math.max(this.#endTime, this.#responseReportedTime, this.#issueTime);
  }

  get duration(): number {
    return this.#sinceIssue(this.endTime);
  }

  get latency(): number {
    return this.#sinceIssue(this.responseReceivedTime);
  }

  #sinceIssue(time: number): number {
    return time === -1 || this.#issueTime === -1 ? -1 : time - this.#issueTime;
  }

  /** The number of bytes transferred over the network. 0 while unknown. */
  get transferSize(): number {
    return this.#transferSize ?? 0;
  }

  setTransferSize(transferSize: number | undefined): void {
    this.#transferSize = transferSize;
  }

  /** False for responses of Node until their data or a header has told it. */
  get isSizeKnown(): boolean {
    return this.#transferSize !== undefined;
  }

  /** The size of the decoded body in bytes. Apps report only how much was transferred. */
  get resourceSize(): number {
    return this.#resourceSize ?? this.transferSize;
  }

  set resourceSize(resourceSize: number) {
    this.#resourceSize = resourceSize;
  }

  /** Call this if all data will be reported. The body is empty until then, instead of being of unknown size. */
  expectData(): void {
    this.#resourceSize ??= 0;
  }

  addDataReceivedEvent({timestamp, dataLength, encodedDataLength}: Protocol.Network.DataReceivedEvent): void {
    this.endTime = timeOf(timestamp);
    this.#resourceSize = (this.#resourceSize ?? 0) + dataLength;
    this.#transferSize = this.transferSize + Math.max(0, encodedDataLength);
  }
}

function moved(time: number, by: number): number {
  return time === -1 ? -1 : time + by;
}

function headersReceivedTime({requestTime, receiveHeadersEnd}: Protocol.Network.ResourceTiming): number {
  return requestTime + Math.max(0, receiveHeadersEnd) / 1000;
}
