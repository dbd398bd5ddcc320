/*
 * Checks what a target can do, which models it creates and in what order, how it suspends and
 * resumes them, and how it is named. Small model classes stand for the real ones and write each
 * call they get to the shared `log`, so the order of steps can be compared as a list. The log and
 * the static model registry are both reset before each test.
 */
import {beforeEach, describe, expect, test} from 'vitest';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {createTarget} from '#testing/targets.ts';
import {Capability, type Target, Type} from './Target.ts';

let log: string[];

class Noted extends SDKModel {
  #note(what: string): void {
    // `constructor` is the subclass that was instantiated, so each entry starts with that model's
    // own name.
    log.push(`${(this.constructor as typeof Plain).modelName} ${what}`);
  }
  override async preSuspendModel(reason?: string): Promise<void> {
    this.#note(`pre-suspend ${reason}`);
    await null;
  }
  override async suspendModel(): Promise<void> {
    this.#note('suspend');
  }
  override async resumeModel(): Promise<void> {
    this.#note('resume');
  }
  override async postResumeModel(): Promise<void> {
    this.#note('post-resume');
  }
  override dispose(): void {
    this.#note('dispose');
  }
}
class Plain extends Noted {
  static readonly modelName: string = 'Plain';
}
class Asking extends Noted {
  static readonly modelName = 'Asking';
  constructor(target: Target) {
    super(target);
    // Requests the other model while this one is still being constructed, so `Plain` is finished
    // first. As `Plain` doesn't start by itself, this request is also what creates it.
    target.model(Plain);
  }
}
class Early extends SDKModel {
  static readonly modelName = 'Early';
}
class Unregistered extends SDKModel {
  static readonly modelName = 'Unregistered';
}

beforeEach(() => {
  log = [];
  // The registry is static and would otherwise keep the models of imports and earlier tests, which
  // would then be created too.
  SDKModel.registeredModels.clear();
  // Registered before `Plain` on purpose: that `Plain` still comes first in a target can then only
  // be due to the request.
  SDKModel.register(Asking, {capabilities: Capability.DOM, autostart: true});
  SDKModel.register(Plain, {capabilities: 0, autostart: false});
});

const maskOf = (target: Target) => {
  let mask = 0;
  // Tries 21 bits, one more than the 20 that are set in 1048575, so a capability added above them
  // would show up.
  for (let bit = 1; bit <= 1 << 20; bit <<= 1) {
    mask |= target.hasAllCapabilities(bit) ? bit : 0;
  }
  return mask;
};

describe('capabilities', () => {
  // A frame below another frame lacks 1048575 - 1027519 = 21056, which is 16384 + 4096 + 512 + 64.
  // A service worker there lacks only bit 1, and the other types have the same mask in both
  // places.
  test.each([
    [Type.FRAME, 1048575, 1027519],
    [Type.ServiceWorker, 657469, 657468],
    [Type.SHARED_WORKER, 919612, 919612],
    [Type.SHARED_STORAGE_WORKLET, 526348, 526348],
    [Type.Worker, 917820, 917820],
    [Type.WORKLET, 524316, 524316],
    [Type.NODE, 20, 20],
    [Type.AUCTION_WORKLET, 524292, 524292],
    [Type.BROWSER, 131104, 131104],
    [Type.TAB, 160, 160],
  ])('of a %s: %i; below a frame: %i', (type, alone, inFrame) => {
    expect(maskOf(createTarget({type}).target)).toBe(alone);
    const {target: frame} = createTarget({id: 'frame'});
    expect(maskOf(createTarget({type, parentTarget: frame}).target)).toBe(inFrame);
  });

  test('of an extension page lack one', () => {
    // 1048575 - 1048063 = 512, a single bit.
    expect(maskOf(createTarget({url: 'vavezo-extension://abc/'}).target)).toBe(1048063);
  });
});

describe('models', () => {
  test('come after the models that they request, and early ones come first', () => {
    SDKModel.register(Early, {capabilities: 0, autostart: true, early: true});
    const {target} = createTarget();
    // `Early` was registered last but leads, and `Plain` precedes the model that asked for it.
    expect([...target.models().keys()]).toEqual(['Early', 'Plain', 'Asking']);
    expect(target.model(Plain)).toBe(target.models().get('Plain'));
  });

  test('are null if the target lacks a capability, and throw if they are not registered', () => {
    const {target} = createTarget({type: Type.NODE});
    expect(target.model(Asking)).toBeNull();
    expect(() => target.model(Unregistered)).toThrow('Model class is not registered');
  });

  test('keep their place when registered again; early ones must start by themselves', () => {
    SDKModel.register(Asking, {capabilities: 0, autostart: false});
    // Setting an existing key of a `Map` replaces the value but not its position, so `Asking`
    // stays first with its new options.
    expect([...SDKModel.registeredModels]).toMatchObject([
      ['Asking', {autostart: false}],
      ['Plain', {}],
    ]);
    expect(() => SDKModel.register(Early, {capabilities: 0, autostart: false, early: true})).toThrow(
      'Error registering model Early: early models must be autostarted.',
    );
    // The refusal must come before anything is stored.
    expect(SDKModel.registeredModels.has('Early')).toBe(false);
  });
});

test('suspending and resuming tells all models, step by step, once', async () => {
  const {target} = createTarget();
  // Both calls are made before the first can get past an `await`. The log shows each step once,
  // with the first call's reason.
  await Promise.all([target.suspend('why'), target.suspend()]);
  await target.resume();
  await target.resume();
  expect(log).toEqual([
    'Plain pre-suspend why',
    'Asking pre-suspend why',
    'Plain suspend',
    'Asking suspend',
    'Plain resume',
    'Asking resume',
    'Plain post-resume',
    'Asking post-resume',
  ]);
});

test('a crashed target suspends silently and resumes when it lives again', async () => {
  const {target} = createTarget();
  target.setHasCrashed(true);
  await target.suspend();
  expect(log).toEqual([]);
  target.setHasCrashed(false);
  // `setHasCrashed` isn't awaited, and only one microtask turn passes here. So the test looks for
  // the first entry of resuming, not for the full sequence.
  await Promise.resolve();
  expect(log).toContain('Plain resume');
  expect(target.suspended()).toBe(false);
});

test('a target is named by itself or by what it shows', () => {
  const {target} = createTarget();
  const names: string[] = [];
  target.targetManager().addEventListener('NameChanged', ({data}) => names.push(data.name()));
  expect(target.name()).toBe('');
  target.setInspectedURL('http://host/a/page.html#part');
  target.setInspectedURL('no url');
  target.setName('Own');
  target.setName('Own');
  target.setInspectedURL('http://host/b');
  // Five changes give three events: repeating the same name is silent, and so is a new URL once
  // the target has its own name. Text that isn't a URL gives `#main`.
  expect(names).toEqual(['page.html#part', '#main', 'Own']);
  expect(createTarget({id: 'w', type: Type.Worker}).target.decorateLabel('x')).toBe('⚙ x');
  expect(target.decorateLabel('x')).toBe('x');
});

test('the outermost target is neither tab nor browser', () => {
  const {target: tab} = createTarget({type: Type.TAB});
  const {target: frame} = createTarget({parentTarget: tab});
  const {target: worker} = createTarget({parentTarget: frame, type: Type.Worker});
  // The tab has no outermost target, and the frame below it is its own. The worker's search ends
  // at that frame, not at the tab.
  expect([tab, frame, worker].map(target => target.outermostTarget())).toEqual([null, frame, frame]);
});
