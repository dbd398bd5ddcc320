/*
 * Ties what a page may ask to the work of the shell, the server and the environment store.
 * `pageBridge` maps method names to channel names, and `registerBridge` attaches a handler to each
 * request channel, so a channel has to be spelled alike in both. Answers that carry the server's
 * state pass through `withImage`, which adds the pairing QR code.
 */
import {toDataURL} from 'qrcode';
import {homepage} from '../../../package.json';
import type {BridgeDefinition, ShellHost} from '../host/ShellHost.ts';
import type {ServerState} from '../server/RorEzuvuServer.ts';
import {rememberLast} from '../server/rememberLast.ts';
import type {Shell} from './Shell.ts';

/** Everything that a page can ask of the program. */
export const pageBridge: BridgeDefinition = {
  name: 'rorezuvuHost',
  requests: {
    getState: 'rorezuvu:get-state',
    setPairingToken: 'rorezuvu:set-pairing-token',
    openRuntime: 'rorezuvu:open-runtime',
    keepPage: 'rorezuvu:keep-page',
    copy: 'rorezuvu:copy',
    openWebsite: 'rorezuvu:open-website',
    openEnvironment: 'rorezuvu:environment:open',
    getEnvironment: 'rorezuvu:environment:get',
    setEnvironment: 'rorezuvu:environment:set',
    addEnvironmentVariable: 'rorezuvu:environment:add',
    deleteEnvironmentVariable: 'rorezuvu:environment:delete',
  },
  pushes: {onState: 'rorezuvu:state'},
};

/**
 * Index of the second entry in the `buttons` of the deletion box below; reordering the buttons
 * means changing this too.
 */
const DELETE = 1;

/** Registers the handlers for the pages' requests. Whatever uses the data of a page checks it. */
export function registerBridge(shell: Shell, host: ShellHost): void {
  const {server, environment} = shell;
  const drawCode = rememberLast(text => toDataURL(text, {margin: 1, scale: 4}));
  const drawPairing = () => drawCode(JSON.stringify(server.getPairingPayload()));
  // The payload is read anew on each call, so the image belongs to the pairing data in force at
  // that moment.
  const withImage = async (state: ServerState) => ({...state, qr: await drawPairing()});
  void drawPairing(); // Ahead of the first request.

  host.handle('rorezuvu:get-state', () => withImage(server.getState(true)));
  // The token is set before `withImage` runs, so the returned image is drawn from the payload
  // after the change.
  host.handle('rorezuvu:set-pairing-token', (_, token) => withImage(shell.setPairingToken(token as string)));
  host.handle('rorezuvu:open-runtime', (_, runtimeId) => shell.openRuntime(String(runtimeId)));
  // Only the boolean true counts as kept; 1 or "true" from a page means false.
  host.handle('rorezuvu:keep-page', (_, isKept) => shell.keepPage(isKept === true));
  host.handle('rorezuvu:copy', (_, text) => {
    if (typeof text !== 'string') {
      throw new TypeError('Only a text can be copied');
    }
    return host.copyText(text);
  });
  host.handle('rorezuvu:open-website', () => host.openExternal(homepage));
  host.handle('rorezuvu:environment:open', () => shell.openEnvironmentWindow());
  host.handle('rorezuvu:environment:get', () => environment.getEnvironmentState());
  host.handle('rorezuvu:environment:set', (_, values) => environment.setEnvironmentValues(values));
  host.handle('rorezuvu:environment:add', (_, variable) => environment.addEnvironmentVariable(variable));
  // Resolves to null, with nothing deleted, if the asking window is gone or the answer is anything
  // but 1. Cancel is both the default and the answer on closing the box.
  host.handle('rorezuvu:environment:delete', async (from, key) => {
    if (!from.alive) {
      return null;
    }
    const answer = await host.messageBox(from, {
      type: 'warning',
      title: '删除环境变量',
      message: `确定删除环境变量 ${key}？`,
      detail: '将从列表和系统中删除此变量，历史值会保留。删除后需重启目标应用才能生效。',
      buttons: ['取消', '删除'],
      defaultId: 0,
      cancelId: 0,
      askedAt: Date.now(),
    });
    return answer === DELETE ? environment.deleteEnvironmentVariable(key) : null;
  });
}
