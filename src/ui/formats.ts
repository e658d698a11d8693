/** How the program writes dates, times, sizes, numbers and plurals in German. */

const LOCALE = 'de-DE';

const NUMERIC_DATE = new Intl.DateTimeFormat(LOCALE);
const MEDIUM_DATE = new Intl.DateTimeFormat(LOCALE, { dateStyle: 'medium' });
const MEDIUM_TIME = new Intl.DateTimeFormat(LOCALE, { timeStyle: 'medium' });
const DATE_TIME = new Intl.DateTimeFormat(LOCALE, { dateStyle: 'medium', timeStyle: 'short' });
const LONG_DATE_TIME = new Intl.DateTimeFormat(LOCALE, { dateStyle: 'long', timeStyle: 'medium' });
const ONE_DECIMAL = new Intl.NumberFormat(LOCALE, { maximumFractionDigits: 1 });

/** 1.25 gives "125 %". */
export const PERCENT_FORMAT = new Intl.NumberFormat(LOCALE, { style: 'percent', maximumFractionDigits: 0 });
export const NUMBER_FORMAT = new Intl.NumberFormat(LOCALE);

/** A date, or milliseconds since 1970. */
type Moment = Date | number;

/** Dates come out of files too, so none and an invalid one give an empty text instead of an error. */
function format(style: Intl.DateTimeFormat, moment: Moment | null | undefined): string {
  return moment == null || Number.isNaN(Number(moment)) ? '' : style.format(moment);
}

/** "26.12.2026, 14:05", or the date alone. */
export function formatDate(moment: Moment | null | undefined, withTime = true): string {
  return format(withTime ? DATE_TIME : MEDIUM_DATE, moment);
}

/** "26.12.2026" */
export function formatMediumDate(moment: Moment | null | undefined): string {
  return format(MEDIUM_DATE, moment);
}

/** "5.1.2026" */
export function formatNumericDate(moment: Moment | null | undefined): string {
  return format(NUMERIC_DATE, moment);
}

/** "26.12.2026, 14:05" */
export function formatDateTime(moment: Moment | null | undefined): string {
  return format(DATE_TIME, moment);
}

/** "26. Dezember 2026 um 14:05:09" */
export function formatDateTimeLong(moment: Moment | null | undefined): string {
  return format(LONG_DATE_TIME, moment);
}

/** "14:05:09" */
export function formatTime(moment: Moment | null | undefined): string {
  return format(MEDIUM_TIME, moment);
}

/** "1,5 KB", in steps of 1024. */
export function formatByteSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} Byte`;
  if (bytes < 1024 ** 2) return `${ONE_DECIMAL.format(bytes / 1024)} KB`;
  if (bytes < 1024 ** 3) return `${ONE_DECIMAL.format(bytes / 1024 ** 2)} MB`;
  return `${ONE_DECIMAL.format(bytes / 1024 ** 3)} GB`;
}

/** "1 Seite", "3 Seiten" */
export function pluralCount(count: number, singular: string, plural: string): string {
  return `${count} ${count === 1 ? singular : plural}`;
}

/** "2026-12-26" by the clock of this device; `toISOString` alone gives the day in Greenwich. */
export function localIsoDate(date = new Date()): string {
  return new Date(date.getTime() - date.getTimezoneOffset() * 60_000).toISOString().slice(0, 10);
}
