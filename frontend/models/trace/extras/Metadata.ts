/*
 * Gathers the throttling, device and timing details kept with a trace. A CPU profile gets only its
 * origin; for other recordings the two manager singletons are read first, and then the page is
 * asked for its hardware concurrency.
 */
import {CPUThrottlingManager} from '#core/sdk/emulation/CPUThrottlingManager.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import type {MetaData} from '#models/trace/types/File.ts';

const CONCURRENCY_TIMEOUT = 1000;

/** Unknown when the page is busy, or has no `navigator` to ask. */
async function hardwareConcurrency(manager: CPUThrottlingManager): Promise<number | undefined> {
  if (!manager.hasPrimaryPageTargetSet()) {
    return undefined;
  }
  return await new Promise(resolve => {
    // A page that is stuck may not answer, so after 1000 ms this settles the promise with
    // undefined. An answer that comes later changes nothing, as a promise settles only once.
    const timer = setTimeout(resolve, CONCURRENCY_TIMEOUT, undefined);
    // Turning a rejection into undefined costs just this one field; passed on, it would reach the
    // catch in `forNewRecording` and empty the whole result.
    manager
      .getHardwareConcurrency()
      .then(resolve, () => resolve(undefined))
      .finally(() => clearTimeout(timer));
  });
}

function networkThrottling(): MetaData {
  const manager = MultitargetNetworkManager.instance();
  if (!manager.isThrottling()) {
    return {};
  }
  const {title, download, upload, latency, packetLoss, packetQueueLength, packetReordering, targetLatency} =
    manager.networkConditions();
  return {
    networkThrottling: typeof title === 'function' ? title() : title,
    networkThrottlingConditions: {
      download,
      upload,
      latency,
      packetLoss,
      packetQueueLength,
      packetReordering,
      targetLatency,
    },
  };
}

/** The conditions under which a trace was just recorded. Never fails: a recording is worth more than its metadata. */
export async function forNewRecording(
  isCpuProfile: boolean,
  recordStartTime?: number | null,
  emulatedDeviceTitle?: string,
  cruxFieldData?: object[],
): Promise<MetaData> {
  if (isCpuProfile) {
    return {dataOrigin: 'CPUProfile'};
  }
  try {
    const cpu = CPUThrottlingManager.instance();
    const rate = cpu.cpuThrottlingRate();
    // A start time of 0 or null gives undefined, as does a rate of 1.
    return {
      source: 'RorEzuvu',
      startTime: recordStartTime ? new Date(recordStartTime).toISOString() : undefined,
      emulatedDeviceTitle,
      cpuThrottling: rate === 1 ? undefined : rate,
      ...networkThrottling(),
      hardwareConcurrency: await hardwareConcurrency(cpu),
      dataOrigin: 'TraceEvents',
      cruxFieldData,
    };
  } catch {
    return {};
  }
}
