import {InspectorFrontendHostInstance} from './InspectorFrontendHost.ts';

/** "mac", "windows" or "linux". */
export function platform(): string {
  return InspectorFrontendHostInstance.platform();
}

export function isMac(): boolean {
  return platform() === 'mac';
}

export function isWin(): boolean {
  return platform() === 'windows';
}

/** The font of the platform's own interface. @public */
export function fontFamily(): string {
  switch (platform()) {
    case 'windows':
      return "'Segoe UI', 'Microsoft YaHei UI', Tahoma, sans-serif";
    case 'mac':
      return "system-ui, -apple-system, 'PingFang SC', sans-serif";
    default:
      return "system-ui, Ubuntu, 'Noto Sans', 'Noto Sans CJK SC', sans-serif";
  }
}

/** Whether the host serves a build of the frontend other than its own. */
export function isCustomRorezuvuFrontend(): boolean {
  return globalThis.location?.href.startsWith('rorezuvu://rorezuvu/custom/') ?? false;
}
