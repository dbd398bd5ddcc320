import {version} from '../../package.json';

/** What the program is shipped with; `NVRA_ROREZUVU_…` environment variables and options of the server win over it. */
export const settings = {
  desktopVersion: version,
  host: '0.0.0.0',
  port: 17654,
  pairingToken: '870592',
};
