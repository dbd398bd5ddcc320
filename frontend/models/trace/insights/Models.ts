import * as Cache from './Cache.ts';
import * as CLSCulprits from './CLSCulprits.ts';
import * as DOMSize from './DOMSize.ts';
import * as DocumentLatency from './DocumentLatency.ts';
import * as DuplicatedJavaScript from './DuplicatedJavaScript.ts';
import * as FontDisplay from './FontDisplay.ts';
import * as ForcedReflow from './ForcedReflow.ts';
import * as ImageDelivery from './ImageDelivery.ts';
import * as InteractionToNextPaint from './InteractionToNextPaint.ts';
import * as LCPDiscovery from './LCPDiscovery.ts';
import * as LCPPhases from './LCPPhases.ts';
import * as LegacyJavaScript from './LegacyJavaScript.ts';
import * as ModernHTTP from './ModernHTTP.ts';
import * as NetworkDependencyTree from './NetworkDependencyTree.ts';
import * as RenderBlocking from './RenderBlocking.ts';
import * as SlowCSSSelector from './SlowCSSSelector.ts';
import * as ThirdParties from './ThirdParties.ts';
import * as Viewport from './Viewport.ts';

/** The insights by name, in the order in which they are computed. */
export const Models = Object.freeze({
  CLSCulprits,
  Cache,
  DOMSize,
  DocumentLatency,
  DuplicatedJavaScript,
  FontDisplay,
  ForcedReflow,
  ImageDelivery,
  InteractionToNextPaint,
  LCPDiscovery,
  LCPPhases,
  LegacyJavaScript,
  ModernHTTP,
  NetworkDependencyTree,
  RenderBlocking,
  SlowCSSSelector,
  ThirdParties,
  Viewport,
});
