import {Multimap} from '#core/platform/MapUtilities.ts';
import type {DebuggerModel} from '#core/sdk/ids.ts';
import {CompilerScriptMapping} from './CompilerScriptMapping.ts';
import type {Location} from './DebuggerLiveLocations.ts';
import type {DebuggerSourceMapping} from './DebuggerSourceMapping.ts';
import {DefaultScriptMapping} from './DefaultScriptMapping.ts';
import type {ResourceMapping} from './ResourceMapping.ts';
import type {ResourceScriptFileOwner} from './ResourceScriptFile.ts';
import {ResourceScriptMapping} from './ResourceScriptMapping.ts';

/** The mappings and live locations of one debugger model. */
export class DebuggerModelMappings {
  readonly defaultMapping: DefaultScriptMapping;
  readonly resourceScriptMapping: ResourceScriptMapping;
  readonly compilerMapping: CompilerScriptMapping;
  /** In the order in which they are asked: source map, script file, inline script in a document, "VM" file. */
  readonly layers: readonly DebuggerSourceMapping[];
  /** By script id. These are updated when the script's positions change. */
  readonly locationsByScript = new Multimap<string, Location>();
  /** The locations of frames in the current pause. */
  readonly callFrameLocations = new Set<Location>();

  constructor(debuggerModel: DebuggerModel, resourceMapping: ResourceMapping, binding: ResourceScriptFileOwner) {
    const {workspace} = resourceMapping;
    // The order in which these are created is the order in which they are notified. So a script has its "VM" file
    // before any other.
    this.defaultMapping = new DefaultScriptMapping(debuggerModel, workspace, binding);
    this.resourceScriptMapping = new ResourceScriptMapping(debuggerModel, workspace, binding);
    this.compilerMapping = new CompilerScriptMapping(debuggerModel, workspace, binding);
    const inlineScripts: DebuggerSourceMapping = {
      rawLocationToUILocation: location => resourceMapping.jsLocationToUILocation(location),
      uiLocationToRawLocations: (file, line, column = 0) => resourceMapping.uiLocationToJSLocations(file, line, column),
      uiLocationRangeToRawLocationRanges: (file, range) =>
        resourceMapping.uiLocationRangeToJSLocationRanges(file, range),
    };
    this.layers = [this.compilerMapping, this.resourceScriptMapping, inlineScripts, this.defaultMapping];
  }

  dispose(): void {
    this.compilerMapping.dispose();
    this.resourceScriptMapping.dispose();
    this.defaultMapping.dispose();
  }
}
