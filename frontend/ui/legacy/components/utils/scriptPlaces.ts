import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Location as RawLocation} from '#core/sdk/debugger/Location.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import {IdScope} from '#core/sdk/target/IdScope.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {IgnoreListManager} from '#models/bindings/IgnoreListManager.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';

/** Whose ids lead to a script: those that a target gives now, or those of an earlier time. */
export type IdOwner = Target | IdScope | null;

interface Place {
  scriptId: string | null;
  url: string;
  lineNumber: number;
  columnNumber?: number;
}

export function targetOf(owner: IdOwner): Target | null {
  return owner instanceof IdScope ? owner.target : owner;
}

/** By the script's id while that is valid, later by the address. Null if no script has that address. */
export function findRawLocation(
  owner: IdOwner,
  {scriptId, url, lineNumber, columnNumber}: Place,
  inlineFrameIndex?: number,
): RawLocation | null {
  const debuggerModel = targetOf(owner)?.model(DebuggerModel);
  const isValid = scriptId && (!(owner instanceof IdScope) || owner.isCurrent());
  return (
    (isValid
      ? debuggerModel?.createRawLocationByScriptId(scriptId, lineNumber, columnNumber, inlineFrameIndex)
      : debuggerModel?.createRawLocationByURL(url, lineNumber, columnNumber, inlineFrameIndex, true)) ?? null
  );
}

/** The name that the file of a script without an address had, before it went with its page. Undefined for all others. */
export function nameOfLostScript(owner: IdOwner, {scriptId, url, lineNumber}: Place): string | undefined {
  const isLost = !url && scriptId && owner instanceof IdScope && !owner.isCurrent();
  return isLost && DebuggerWorkspaceBinding.hasInstance() ? `VM${scriptId}:${lineNumber + 1}` : undefined;
}

/**
 * The places of a stack, from the top frame through all asynchronous parts. None if the top frame's is not known. Functions
 * of Node, which may run a part of the program, only count if there are no others.
 */
export function findRawLocations(owner: IdOwner, stackTrace: Protocol.Runtime.StackTrace): RawLocation[] {
  const frames = framesOf(stackTrace);
  const ofProgram = frames.filter(({url}) => !url.startsWith('node:'));
  const locations = (ofProgram.length ? ofProgram : frames).map(frame => findRawLocation(owner, frame));
  return locations[0] ? locations.filter(location => location !== null) : [];
}

function framesOf({callFrames, parent}: Protocol.Runtime.StackTrace): Protocol.Runtime.CallFrame[] {
  return parent ? [...callFrames, ...framesOf(parent)] : callFrames;
}

/** Whether the scripts have, or had, files that links name. Those of an app which only reports have none. */
export function hasFiles(owner: IdOwner): boolean {
  const debuggerModel = targetOf(owner)?.model(DebuggerModel);
  return DebuggerWorkspaceBinding.hasInstance() && Boolean(debuggerModel) && !debuggerModel?.runsNoScripts();
}

/**
 * What a live link to these places says, as far as that is known without waiting: the first one that isn't ignore-listed,
 * or the first of all. Undefined also for files of a removed frame, which only their addresses name.
 */
export function knownNameOf(locations: readonly RawLocation[], showColumnNumber = false): string | undefined {
  const nameOf = (location: RawLocation | undefined, uiLocation: UILocation | null | undefined) =>
    location?.hasOutlivedFrame() ? undefined : uiLocation?.linkText(true, showColumnNumber);
  let first: UILocation | undefined;
  for (const location of locations) {
    if (!hasFiles(location.debuggerModel.target())) {
      return undefined;
    }
    const uiLocation = DebuggerWorkspaceBinding.instance().knownUILocation(location);
    if (!uiLocation || !isIgnoreListed(uiLocation)) {
      return nameOf(location, uiLocation);
    }
    first ??= uiLocation;
  }
  return nameOf(locations[0], first);
}

function isIgnoreListed({uiSourceCode}: UILocation): boolean {
  return IgnoreListManager.instance().isUserOrSourceMapIgnoreListedUISourceCode(uiSourceCode);
}
