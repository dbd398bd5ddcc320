import {Runtime} from '#core/root/Runtime.ts';

export interface ConnectedApp {
  runtimeId: string;
  appName: string;
  deviceName?: string;
  connected: boolean;
}

/** The part of the debug server's state that the welcome panel shows. */
export interface PairingState {
  status: string;
  reporterUrl?: string;
  lanReporterUrl?: string;
  /** Whether other machines can reach the server. */
  lanAvailable?: boolean;
  requirePairing?: boolean;
  /** Present only if pairing is required, and only for programs on the server's own machine. */
  pairingToken?: string;
  runtimes?: readonly ConnectedApp[];
  /** The QR code as a data URL. Only the desktop program provides it. */
  qr?: string;
}

/** The desktop program's interface for its windows. A page in a normal browser has none of it. */
export interface DesktopBridge {
  getState?(): Promise<PairingState>;
  /** Returns a function that removes the listener. */
  onState?(listener: () => void): () => void;
  setPairingToken?(token: string): Promise<PairingState>;
  copy?(text: string): Promise<void>;
  openWebsite?(): Promise<void>;
  openEnvironment?(): Promise<void>;
}

export const desktopBridge = (): DesktopBridge => (globalThis as {rorezuvuHost?: DesktopBridge}).rorezuvuHost ?? {};

export async function loadPairingState(): Promise<PairingState> {
  try {
    const bridge = desktopBridge();
    if (bridge.getState) {
      return await bridge.getState();
    }
    const response = await fetch('/state');
    if (!response.ok) {
      throw new Error(`/state answered ${response.status}`);
    }
    return await response.json();
  } catch {
    return {status: 'unavailable'};
  }
}

const LOOK_AGAIN_MS = 1000;

/**
 * Calls the listener when the server's state may have changed, and returns a function that stops this. Outside the
 * desktop program the state is polled.
 */
export function followState(listener: () => void): () => void {
  const {onState} = desktopBridge();
  if (onState) {
    return onState(listener);
  }
  const timer = setInterval(() => document.hidden || listener(), LOOK_AGAIN_MS);
  return () => clearInterval(timer);
}

/**
 * The page of an app for normal browsers. The desktop program has a menu instead. On other machines than the server's,
 * the page needs the pairing token.
 */
export function addressOfApp({runtimeId}: ConnectedApp, token: string): string {
  const query = token && `?${new URLSearchParams({token})}`;
  return `?${new URLSearchParams({ws: `/cdp/${encodeURIComponent(runtimeId)}${query}`, panel: 'network'})}`;
}

/** The token with which this page has connected; empty if it needed none. */
export function ownToken(): string {
  const [, query = ''] = Runtime.queryParam('ws')?.split('?') ?? [];
  return new URLSearchParams(query).get('token') ?? '';
}

const appNames: ReadonlyArray<(app: ConnectedApp) => string> = [
  ({appName}) => appName,
  ({appName, deviceName, runtimeId}) => `${appName}（${deviceName || runtimeId}）`,
  ({appName, runtimeId}) => `${appName}（${runtimeId}）`,
];

/** The shortest name that no other app has: several devices may run the same app. */
export function distinctNameOf(app: ConnectedApp, apps: readonly ConnectedApp[]): string {
  const name = appNames.find(nameOf => apps.every(other => other === app || nameOf(other) !== nameOf(app)));
  return name?.(app) ?? app.runtimeId;
}

/** The address for apps in the local network. */
export function reporterAddress(state: PairingState | null): string | undefined {
  return state?.lanReporterUrl ?? state?.reporterUrl;
}

/** The data that an app needs to connect, the same as in the QR code. */
export function pairingConfiguration(state: PairingState): string {
  const configuration = {
    type: 'nvra.rorezuvu.pairing',
    version: 1,
    endpoint: reporterAddress(state),
    token: state.pairingToken ?? '',
  };
  return JSON.stringify(configuration, null, 2);
}
