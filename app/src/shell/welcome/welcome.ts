/*
 * Runs the welcome page: it shows the server's status, address, QR code and apps, and sends the
 * user's clicks to the program. Each pushed signal makes `readState` fetch the full state, which
 * `render` draws and keeps in `current`. `copyConfiguration` works from that kept state, so what
 * it copies belongs to the address on show.
 */
import {followSystemColours} from '../../colours.ts';
import type {ServerState} from '../../server/RorEzuvuServer.ts';

/**
 * Only a type: the object itself must be on the page before this script runs, under the name given
 * in `pageBridge`.
 */
declare const rorezuvuHost: {
  getState(): Promise<ServerState & {qr: string}>;
  onState(listener: () => void): () => void;
  copy(text: string): Promise<void>;
  openRuntime(runtimeId: string): Promise<void>;
  openEnvironment(): Promise<void>;
};

const CONFIRMATION_MS = 1600;

/**
 * The cast hides a null, so the page must contain every id that is looked up here.
 */
const find = <T extends HTMLElement>(id: string) => document.getElementById(id) as T;
const copyButton = find<HTMLButtonElement>('copy');
const environmentButton = find<HTMLButtonElement>('environment');
/**
 * Taken once at load, since a later reading could catch the confirmation text instead.
 */
const copyLabel = copyButton.textContent;
let current: ServerState | undefined;
let confirmation: ReturnType<typeof setTimeout>;

function render(state: ServerState): void {
  current = state;
  find('status').textContent = state.status === 'listening' ? '调试服务已启动' : '调试服务暂不可用';
  find('url').textContent = addressOf(state) || '—';
  const targets = find('targets');
  if (state.runtimes.length === 0) {
    const line = document.createElement('span');
    line.className = 'empty';
    line.textContent = '等待应用连接…';
    targets.replaceChildren(line);
    return;
  }
  // Replacing all rows drops the old buttons with their listeners, so repeated rendering adds no
  // duplicates.
  targets.replaceChildren(
    ...state.runtimes.map(({runtimeId, appName, deviceName, platform, connected}) => {
      const line = document.createElement('div');
      const text = document.createElement('span');
      const button = document.createElement('button');
      line.className = 'target';
      // With neither a device name nor a platform, the separator is left out too.
      const device = deviceName || platform;
      text.textContent = `${connected ? '●' : '○'} ${appName}${device ? ` · ${device}` : ''}`;
      button.textContent = '打开调试器';
      button.addEventListener('click', () => void rorezuvuHost.openRuntime(runtimeId));
      line.append(text, button);
      return line;
    }),
  );
}

/**
 * An empty LAN address also falls back to the other one.
 */
const addressOf = (state: ServerState | undefined) => state?.lanReporterUrl || state?.reporterUrl;

/** The pushed state has neither the token nor the QR code, so it is only the signal to read both again. */
async function readState(): Promise<void> {
  try {
    const state = await rorezuvuHost.getState();
    find<HTMLImageElement>('qr').src = state.qr;
    render(state);
  } catch {
    // Keep showing the last state.
  }
}

async function copyConfiguration(): Promise<void> {
  const endpoint = addressOf(current);
  if (!current || !endpoint) {
    return;
  }
  // Without required pairing the token is sent empty, even if the state contains one.
  const token = current.requirePairing ? (current.pairingToken ?? '') : '';
  const configuration = {type: 'nvra.rorezuvu.pairing', version: 1, endpoint, token};
  try {
    await rorezuvuHost.copy(JSON.stringify(configuration, null, 2));
    copyButton.textContent = '已复制连接配置';
  } catch {
    copyButton.textContent = '复制失败，请重试';
  }
  // A second click restarts the period: after clicks at 0 and 1000 ms the label returns at 2600
  // ms, not at 1600.
  clearTimeout(confirmation);
  confirmation = setTimeout(() => {
    copyButton.textContent = copyLabel;
  }, CONFIRMATION_MS);
}

async function openEnvironment(): Promise<void> {
  environmentButton.disabled = true;
  try {
    await rorezuvuHost.openEnvironment();
  } catch {
    environmentButton.textContent = '打开失败，请重试';
  }
  // Reached after a failure too, so the user can try again.
  environmentButton.disabled = false;
}

followSystemColours();
copyButton.addEventListener('click', copyConfiguration);
environmentButton.addEventListener('click', openEnvironment);
// Subscribed before the first read, so a change during that read triggers another one.
rorezuvuHost.onState(readState);
void readState();
