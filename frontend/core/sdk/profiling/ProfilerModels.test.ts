/*
 * Checks the CPU and heap profiler models against a scripted protocol peer, without a browser.
 * Each test gets newly registered models and a new target, then decides what the peer answers,
 * refuses or emits. The results show in what the models return, which events they dispatch and
 * which commands reach the peer.
 */
import {beforeEach, describe, expect, test} from 'vitest';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {ProtocolFailure, type ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {createTarget} from '#testing/targets.ts';
import {CPUProfilerModel} from './CPUProfilerModel.ts';
import {HeapProfilerModel} from './HeapProfilerModel.ts';

class RuntimeModel extends SDKModel {
  static readonly modelName = 'RuntimeModel';
}
class DebuggerModel extends SDKModel {
  static readonly modelName = 'DebuggerModel';
  /**
   * Gives its arguments back as an array, so the console profile test can compare a script
   * location with plain values: ['5', 1, 2] is the script ID, the line and the column in the order
   * they were passed.
   */
  createRawLocationByScriptId(...location: unknown[]): unknown {
    return location;
  }
}

let peer: ProtocolPeer;
let target: Target;

beforeEach(() => {
  for (const model of [RuntimeModel, DebuggerModel, CPUProfilerModel, HeapProfilerModel]) {
    // Registration has to come before createTarget, so that the new target knows these models.
    SDKModel.register(model, {capabilities: 0, autostart: true});
  }
  ({peer, target} = createTarget());
});

/**
 * Makes a command fail: the handler throws where it would otherwise return a reply.
 */
const refuse = (method: string) =>
  peer.on(method, () => {
    throw new ProtocolFailure('no');
  });

describe('heap sampling', () => {
  let model: HeapProfilerModel;
  beforeEach(() => {
    model = target.model(HeapProfilerModel) as HeapProfilerModel;
    // The two replies differ so that a result tells which command it came from.
    peer.on('HeapProfiler.getSamplingProfile', {profile: 'current'}).on('HeapProfiler.stopSampling', {profile: 'last'});
  });

  test('runs as long as there is a client', async () => {
    expect(await Promise.all([model.startSampling(), model.startSampling(5)])).toEqual([false, false]);
    // Two clients start at once, but one command is sent. It has the interval of the first, and
    // the 5 of the second is dropped.
    expect(peer.sent('HeapProfiler.startSampling')).toEqual([{samplingInterval: 16384}]);
    // With two clients, the first stop only reads the profile so far. The second stop ends the
    // sampling, and a third has no client left to stop.
    expect(await model.stopSampling()).toBe('current');
    expect(await model.stopSampling()).toBe('last');
    await expect(model.stopSampling()).rejects.toThrow('Sampling profiler is not running.');
  });

  test('is off if the backend refused it', async () => {
    refuse('HeapProfiler.startSampling');
    expect(await model.startSampling()).toBe(true);
    // A refused start must not count as a client, or this stop would find one and not reject.
    await expect(model.stopSampling()).rejects.toThrow('Sampling profiler is not running.');
  });
});

describe('console profiles', () => {
  const location = {scriptId: '5', lineNumber: 1, columnNumber: 2};

  test('without a title are counted and keep their title to the end', () => {
    const model = target.model(CPUProfilerModel) as CPUProfilerModel;
    const titles: string[] = [];
    model.addEventListener('ConsoleProfileStarted', ({data}) => titles.push(data.title));
    model.addEventListener('ConsoleProfileFinished', ({data}) => titles.push(data.title));
    peer.emit('Profiler.consoleProfileStarted', {id: '1', location});
    peer.emit('Profiler.consoleProfileStarted', {id: '2', location});
    peer.emit('Profiler.consoleProfileStarted', {id: '3', location, title: 'Own'});
    // The profiles end in another order than they started, and without titles. So '2' and '1' must
    // get their counted titles back by ID, while '3' ends with an empty title, although it started
    // as 'Own'.
    for (const id of ['2', '1', '3']) {
      peer.emit('Profiler.consoleProfileFinished', {id, location, profile: {nodes: []}});
    }
    expect(titles).toEqual(['Profile 1', 'Profile 2', 'Own', 'Profile 2', 'Profile 1', '']);
    expect(model.registeredConsoleProfileMessages[0]).toMatchObject({
      id: 'main.2',
      scriptLocation: ['5', 1, 2],
      cpuProfile: {nodes: []},
    });
  });
});

test('coverage that fails is empty; updates go to who started it', async () => {
  const model = target.model(CPUProfilerModel) as CPUProfilerModel;
  refuse('Profiler.takePreciseCoverage');
  expect(await model.takePreciseCoverage()).toEqual({timestamp: 0, coverage: []});
  const updates: unknown[] = [];
  const update = {timestamp: 1, occasion: 'gc', result: []};
  // The callback gets timestamp, occasion and result as separate arguments. The update emitted
  // after the stop must not reach it, so one entry is expected.
  await model.startPreciseCoverage(true, (...args) => updates.push(args));
  peer.emit('Profiler.preciseCoverageDeltaUpdate', update);
  await model.stopPreciseCoverage();
  peer.emit('Profiler.preciseCoverageDeltaUpdate', update);
  expect(updates).toEqual([[1, 'gc', []]]);
});
