/*
 * Checks how PreloadingModel keeps its records through status reports, the removal of a source, a
 * navigation and the activation of a prerender. speculate feeds a target one rule set, one source
 * and a failed pipeline through protocol events, and changePage moves the primary page to another
 * document. The tests then read the result through the model's public queries. The loader ids
 * 'first', 'second' and 'third' tell the documents apart.
 */
import {beforeEach, expect, test} from 'vitest';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import {type PrimaryPageChangeType, ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Capability, type Target, Type} from '#core/sdk/target/Target.ts';
import type {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {PreloadingModel} from './PreloadingModel.ts';

beforeEach(() => {
  createSettings();
  registerModels();
  SDKModel.register(PreloadingModel, {capabilities: Capability.DOM, autostart: false});
});

/**
 * The action is part of the key, so a prefetch and a prerender of the same URL stay two attempts.
 */
const key = (action: string, loaderId = 'first') => ({loaderId, action, url: 'https://a.test/next'});

/**
 * Leaves the model with a ready prefetch and a failed prerender that share the pipeline 'p'. The
 * model is requested before the first event is emitted, so that its dispatcher is registered by
 * then.
 */
function speculate(target: Target, peer: ProtocolPeer): PreloadingModel {
  const model = target.model(PreloadingModel) as PreloadingModel;
  const emit = (name: string, params: object) => peer.emit(`Preload.${name}`, params, target.sessionId || undefined);
  emit('ruleSetUpdated', {ruleSet: {id: 'R1', loaderId: 'first', sourceText: '{}'}});
  emit('preloadingAttemptSourcesUpdated', {
    loaderId: 'first',
    preloadingAttemptSources: [{key: key('Prerender'), ruleSetIds: ['R1'], nodeIds: []}],
  });
  // A source without a status report already counts as an attempt.
  expect(model.getRepresentativePreloadingAttempts('R1')).toMatchObject([{value: {status: 'NotTriggered'}}]);
  emit('prefetchStatusUpdated', {key: key('Prefetch'), pipelineId: 'p', status: 'Ready', requestId: '7'});
  emit('prerenderStatusUpdated', {key: key('Prerender'), pipelineId: 'p', status: 'Failure'});
  return model;
}

function changePage(target: Target, loaderId: string, type: PrimaryPageChangeType): void {
  // The event is dispatched straight on the resource tree model. Of the frame, the model reads
  // just the loader id.
  target.model(ResourceTreeModel)?.dispatchEventToListeners('PrimaryPageChanged', {
    frame: {backForwardCacheDetails: {}, loaderId} as ResourceTreeFrame,
    type,
  });
}

test('a pipeline is represented by its prerender, and is removed with its source', () => {
  const {target, peer} = createTarget();
  const model = speculate(target, peer);
  // Two attempts exist, but the pipeline counts once: one failure under null and one under 'R1'.
  const failure = new Map([['Failure', 1]]);
  expect([...model.getPreloadCountsByRuleSetId()]).toEqual([
    [null, failure],
    ['R1', failure],
  ]);
  const [{value}] = model.getRepresentativePreloadingAttempts(null);
  expect(
    model
      .getPipeline(value)
      .getAttempts()
      .map(({status}) => status),
  ).toEqual(['Ready', 'Failure']);

  // The empty list takes the source away. The eviction report that follows must not store the
  // prefetch again.
  peer.emit('Preload.preloadingAttemptSourcesUpdated', {loaderId: 'first', preloadingAttemptSources: []});
  peer.emit('Preload.prefetchStatusUpdated', {
    key: key('Prefetch'),
    status: 'Failure',
    prefetchStatus: 'PrefetchEvictedAfterCandidateRemoved',
  });
  expect(model.getRepresentativePreloadingAttempts(null)).toEqual([]);
});

test('keeps the attempts of the previous page, but not of older ones', () => {
  const {target, peer} = createTarget();
  const model = speculate(target, peer);
  changePage(target, 'second', 'Navigation');
  // Nothing was reported for 'second', so it has no rule sets, while 'first' is now the previous
  // page.
  expect(model.getAllRuleSets()).toEqual([]);
  expect(model.getRepresentativePreloadingAttemptsOfPreviousPage()).toHaveLength(1);
  changePage(target, 'third', 'Navigation');
  // The previous page is now 'second', which had no attempts. The data of 'first' is gone.
  expect(model.getRepresentativePreloadingAttemptsOfPreviousPage()).toEqual([]);
});

test('an activated prerender inherits the attempts of the page that asked for it', () => {
  const {target: tab, peer} = createTarget({type: Type.TAB});
  speculate(createTarget({parentTarget: tab}).target, peer);
  // The first page must exist before this model is created, because the constructor looks up the
  // primary page's model.
  const {target} = createTarget({parentTarget: tab, subtype: 'prerender'});
  const model = target.model(PreloadingModel) as PreloadingModel;
  changePage(target, 'second', 'Activation');
  model.onRuleSetUpdated({ruleSet: {id: 'R2', loaderId: 'second', sourceText: '{}'}});
  expect(model.getRepresentativePreloadingAttemptsOfPreviousPage()).toMatchObject([{value: {ruleSetIds: ['R1']}}]);
});
