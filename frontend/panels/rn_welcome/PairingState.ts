/** What the debug server says of itself, as far as the welcome panel shows it. */
export interface PairingState {
  status: string;
  reporterUrl?: string;
  lanReporterUrl?: string;
  requirePairing?: boolean;
  /** Only where pairing is required, and only for programs on the server's own machine. */
  pairingToken?: string;
  runtimes?: ReadonlyArray<{connected: boolean}>;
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
