export interface ConnectedApp {
  runtimeId: string;
  appName: string;
  connected: boolean;
}

/** What the debug server says of itself, as far as the welcome panel shows it. */
export interface PairingState {
  status: string;
  reporterUrl?: string;
  lanReporterUrl?: string;
  requirePairing?: boolean;
  /** Only where pairing is required, and only for programs on the server's own machine. */
  pairingToken?: string;
  runtimes?: readonly ConnectedApp[];
  /** The address of the QR code's image; the desktop program gives it. */
  qr?: string;
}

/** What the desktop program offers its windows; a page in a browser has none of it. */
export interface DesktopBridge {
  getState?(): Promise<PairingState>;
  /** Returns what removes the listener again. */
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
 * Tells when there may be news of the server, and returns what ends that. The desktop program says so; a page in a browser has
 * to look.
 */
export function followState(listener: () => void): () => void {
  const {onState} = desktopBridge();
  if (onState) {
    return onState(listener);
  }
  const timer = setInterval(() => document.hidden || listener(), LOOK_AGAIN_MS);
  return () => clearInterval(timer);
}

/** Where a browser finds an app; the desktop program has a menu for that. */
export function addressOfApp({runtimeId}: ConnectedApp): string {
  return `?${new URLSearchParams({ws: `/cdp/${encodeURIComponent(runtimeId)}`, panel: 'network'})}`;
}

/** Apps in the local network use the address that reaches the server from there. */
export function reporterAddress(state: PairingState | null): string | undefined {
  return state?.lanReporterUrl ?? state?.reporterUrl;
}

/** What an app takes in to connect, the same as the QR code says. */
export function pairingConfiguration(state: PairingState): string {
  const configuration = {
    type: 'nvra.rorezuvu.pairing',
    version: 1,
    endpoint: reporterAddress(state),
    token: state.pairingToken ?? '',
  };
  return JSON.stringify(configuration, null, 2);
}
