/** An entry of the setting "emulation.locations". */
export interface SavedLocation {
  title: string;
  lat: number;
  long: number;
  timezoneId: string;
  locale: string;
}
