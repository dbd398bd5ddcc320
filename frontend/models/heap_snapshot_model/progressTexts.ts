/*
 * Keeps the English progress messages for loading and processing a heap snapshot, and turns a
 * message from the worker back into text in the user's language. The worker sends a serialized
 * string, and the page passes it to `localizeProgress`, which looks it up among the strings
 * registered here.
 */
import * as i18n from '#core/i18n/i18n.ts';

const UIStrings = {
  loadingSnapshotInfo: 'Loading snapshot info…',
  loadingNodesD: 'Loading nodes… {PH1}%',
  loadingEdgesD: 'Loading edges… {PH1}%',
  loadingAllocationTracesD: 'Loading allocation traces… {PH1}%',
  loadingSamples: 'Loading samples…',
  loadingLocations: 'Loading locations…',
  loadingStrings: 'Loading strings…',
  parsingStrings: 'Parsing strings…',
  processingSnapshot: 'Processing snapshot…',
  buildingEdgeIndexes: 'Building edge indexes…',
  buildingRetainers: 'Building retainers…',
  propagatingDomState: 'Propagating DOM state…',
  calculatingNodeFlags: 'Calculating node flags…',
  buildingDominatedNodes: 'Building dominated nodes…',
  calculatingShallowSizes: 'Calculating shallow sizes…',
  calculatingRetainedSizes: 'Calculating retained sizes…',
  calculatingDistances: 'Calculating distances…',
  calculatingObjectNames: 'Calculating object names…',
  calculatingSamples: 'Calculating samples…',
  buildingLocations: 'Building locations…',
  calculatingStatistics: 'Calculating statistics…',
  buildingAllocationStatistics: 'Building allocation statistics…',
  finishedProcessing: 'Finished processing.',
} as const;
const str_ = i18n.registerUIStrings('models/heap_snapshot_model/progressTexts', UIStrings);

/** The worker has no locale data, so it sends these English texts and the page translates them. */
export type ProgressText = (typeof UIStrings)[keyof typeof UIStrings];

/**
 * Splits the message into its English template and its values before the lookup, because the
 * templates are registered with the placeholder still in them. For 40 percent, the template stays
 * 'Loading nodes… {PH1}%' and 40 travels separately as the value of `PH1`.
 */
export function localizeProgress(serialized: string): string {
  const {string, values} = i18n.deserializeUIString(serialized);
  return i18n.getLocalizedString(str_, string, values);
}
