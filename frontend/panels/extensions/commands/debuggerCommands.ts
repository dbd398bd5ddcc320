/*
 * Builds the handlers that connect extensions' plugins to the debugger and the Recorder, read
 * WebAssembly values from a call frame, and record resource loads that an extension reports.
 * Registering wraps the port carried by the command in an endpoint, which is unregistered when the
 * extension's own port closes. The value readers share one path: findCallFrame turns a stop id
 * into a frame and says what it touches, pageCommand asks for the permission, and evaluateOn runs
 * an expression in the frame. Failures travel as status records, told from results by their 'code'
 * property.
 */
import {urlString} from '#core/platform/RorEzuvuPath.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {PageResourceLoader} from '#core/sdk/page/PageResourceLoader.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {wasmExpression} from '#models/bindings/languagePluginValues.ts';
import {ExtensionStatus, type StatusRecord} from '#models/extensions/ExtensionStatus.ts';
import {LanguageExtensionEndpoint} from '#models/extensions/LanguageExtensionEndpoint.ts';
import type {WasmValue} from '#models/extensions/protocol.ts';
import {RecorderExtensionEndpoint} from '#models/extensions/RecorderExtensionEndpoint.ts';
import {RecorderPluginManager} from '#models/extensions/RecorderPluginManager.ts';
import type {ExtensionServer} from '../ExtensionServer.ts';
import {addressesOf} from '../pageThings.ts';
import {type Handlers, inspectorCommand, pageCommand} from './CommandHandler.ts';

type Names =
  | 'registerLanguageExtensionPlugin'
  | 'registerRecorderExtensionPlugin'
  | 'getWasmLinearMemory'
  | 'getWasmGlobal'
  | 'getWasmLocal'
  | 'getWasmOp'
  | 'reportResourceLoad';

/** Registers extensions' plugins for the debugger and the Recorder, and reads values of a paused WebAssembly module. */
export function debuggerCommands(server: ExtensionServer): Handlers<Names> {
  return {
    registerLanguageExtensionPlugin: inspectorCommand((command, port) => {
      const {pluginName: name, port: pluginPort, supportedScriptTypes} = command;
      const {language, symbol_types} = supportedScriptTypes;
      // The command arrives as a message, so its declared types prove nothing at run time. A
      // single entry that isn't text, as in ['a', 3], empties the whole list below.
      const isTextList = Array.isArray(symbol_types) && symbol_types.every(type => typeof type === 'string');
      const extension = server.registeredExtension(port);
      const description = {
        name,
        allowFileAccess: extension.allowFileAccess,
        extensionOrigin: server.getExtensionOrigin(port),
        supportedScriptTypes: {language, symbol_types: isTextList ? symbol_types : []},
        // A function instead of a fixed answer, so that each call decides for the script it is
        // given. The addresses of the script's context are only looked up if the hosts policy
        // doesn't allow access by itself.
        isAllowedOnScript: (script: Script) =>
          extension.hostsPolicy.isAllowedOnURL() || extension.isAllowedOnAddresses(addressesOf(contextOf(script))),
      };
      // Two ports are in play: the endpoint gets the one sent inside the command, while the
      // plugin's life follows the port that the command came through.
      const plugin = new LanguageExtensionEndpoint(description, pluginPort);
      DebuggerWorkspaceBinding.instance().pluginManager.addPlugin(plugin);
      // Unregister it, or the debugger would wait forever for a closed page.
      port.addEventListener('close', () => plugin.unregister());
      return ExtensionStatus.OK();
    }),

    registerRecorderExtensionPlugin: inspectorCommand((command, port) => {
      const {pluginName: name, port: pluginPort, capabilities, mediaType} = command;
      const plugin = new RecorderExtensionEndpoint({name, capabilities, mediaType}, pluginPort);
      RecorderPluginManager.instance().addPlugin(plugin);
      port.addEventListener('close', () => plugin.unregister());
      return ExtensionStatus.OK();
    }),

    getWasmLinearMemory: pageCommand(findCallFrame, async ({offset, length}, {callFrame}) => {
      // Both numbers become part of the source text below, so anything else could change what is
      // evaluated. Numeric strings, NaN and 1.5 are turned away here. A negative number passes,
      // but makes the Uint8Array constructor throw, which evaluateOn answers as E_FAILED.
      if (!Number.isSafeInteger(offset) || !Number.isSafeInteger(length)) {
        return ExtensionStatus.E_BADARG('offset', 'expected whole numbers');
      }
      // The slice makes a plain array, because a typed array returned by value would arrive as an
      // object with index keys. Offset 16 and length 4 give the bytes 16 to 19 of the first
      // memory.
      const expression = `[].slice.call(new Uint8Array(memories[0].buffer, ${offset}, ${length}))`;
      const result = await evaluateOn(callFrame, expression, {returnByValue: true});
      return 'code' in result ? result : result.value;
    }),

    getWasmGlobal: pageCommand(findCallFrame, ({global}, {callFrame}) => readWasmValue(callFrame, 'global', global)),
    getWasmLocal: pageCommand(findCallFrame, ({local}, {callFrame}) => readWasmValue(callFrame, 'local', local)),
    getWasmOp: pageCommand(findCallFrame, ({op}, {callFrame}) => readWasmValue(callFrame, 'operand', op)),

    reportResourceLoad: inspectorCommand(({resourceUrl, extensionId, status}) => {
      const {success = null, size = null, errorMessage} = status;
      PageResourceLoader.instance().resourceLoadedThroughExtension({
        url: urlString(resourceUrl),
        initiator: {target: null, frameId: null, initiatorUrl: urlString(extensionId), extensionId},
        errorMessage,
        success,
        size,
        duration: null,
      });
      return ExtensionStatus.OK();
    }),
  };
}

/** Without a known context, the inspected page counts. */
const contextOf = (script: Script) => script.executionContext() ?? '';

function findCallFrame({stopId}: {stopId: bigint}) {
  const callFrame = DebuggerWorkspaceBinding.instance().pluginManager.callFrameForStopId(stopId);
  // What it touches is never null here, so pageCommand asks for the permission before any value is
  // read.
  return callFrame
    ? {touches: contextOf(callFrame.script), callFrame}
    : ExtensionStatus.E_BADARG('stopId', 'Unknown stop id');
}

async function evaluateOn(
  callFrame: CallFrame,
  expression: string,
  options: {returnByValue?: boolean; generatePreview?: boolean},
): Promise<Protocol.Runtime.RemoteObject | StatusRecord> {
  // With throwOnSideEffect, an expression that would change the page's state fails instead, so
  // reading can't alter the paused program.
  const response = await callFrame.debuggerModel.agent.invoke_evaluateOnCallFrame({
    callFrameId: callFrame.id,
    expression,
    silent: true,
    throwOnSideEffect: true,
    ...options,
  });
  // A failed protocol call and an exception in the expression end in the same status, so callers
  // have one check to make.
  return response.getError() || response.exceptionDetails ? ExtensionStatus.E_FAILED('Failed') : response.result;
}

async function readWasmValue(
  callFrame: CallFrame,
  valueClass: 'local' | 'global' | 'operand',
  index: number,
): Promise<WasmValue | StatusRecord | undefined> {
  const expression = wasmExpression(valueClass, index);
  if (!expression) {
    return ExtensionStatus.E_BADARG(valueClass, 'expected a whole number');
  }
  const result = await evaluateOn(callFrame, expression, {generatePreview: true});
  if ('code' in result) {
    return result;
  }
  // Undefined is passed on as an answer, whereas any other result that isn't a WebAssembly value
  // is an error.
  if (result.type === 'undefined') {
    return undefined;
  }
  if (result.type !== 'object' || result.subtype !== 'wasmvalue') {
    return ExtensionStatus.E_FAILED('Bad object type');
  }
  const type = result.description;
  // The value is only found as text in the preview, which is why generatePreview is set above. For
  // an i64, "5n" becomes the big integer 5.
  const text = result.preview?.properties.find(({name}) => name === 'value')?.value ?? '';
  switch (type) {
    case 'i32':
    case 'f32':
    case 'f64':
      return {type, value: Number(text)};
    case 'i64':
      // As runtimes write big integers, with an "n" at the end.
      return {type, value: BigInt(text.replace(/n$/, ''))};
    // No JavaScript number holds 128 bits, so the text goes out unchanged.
    case 'v128':
      return {type, value: text};
    default:
      // A reference isn't sent as a value. The answer says where it is instead: local 2 gives
      // valueClass 'local' and index 2.
      return {type: 'reftype', valueClass, index};
  }
}
