import {version} from '../../package.json';

/** Built-in defaults. Environment variables named `NVRA_ROREZUVU_…` and options of the server override them. */
export const settings = {
  desktopVersion: version,
  host: '0.0.0.0',
  port: 17654,
  pairingToken: '870592',
};
