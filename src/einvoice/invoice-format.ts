/** The values of an invoice as German texts, for the screen and for paper. Missing values give empty texts. */

import { formatMediumDate } from '../ui/formats.ts';
import type { Invoice, InvoiceParty } from './invoice.ts';
import {
  ADJUSTMENT_NAMES,
  EXEMPTION_NAMES,
  MEANS_NAMES,
  TYPE_NAMES,
  UNIT_NAMES,
  UNTAXED_NAMES,
} from './invoice-names.ts';

const LOCALE = 'de-DE';

const QUANTITY = new Intl.NumberFormat(LOCALE, { maximumFractionDigits: 4 });
const ALL_DECIMALS = new Intl.NumberFormat(LOCALE, { maximumFractionDigits: 20 });
const TWO_DECIMALS = new Intl.NumberFormat(LOCALE, { minimumFractionDigits: 2, maximumFractionDigits: 2 });

const moneyFormats = new Map<string, Intl.NumberFormat | null>();

/** Null for a code that is no well-formed currency. */
function moneyFormat(currency: string): Intl.NumberFormat | null {
  let format = moneyFormats.get(currency);
  if (format === undefined) {
    try {
      format = new Intl.NumberFormat(LOCALE, { style: 'currency', currency });
    } catch {
      format = null;
    }
    moneyFormats.set(currency, format);
  }
  return format;
}

/** Codes come out of files: one that happens to be called like a built-in property has no name. */
const nameOf = (names: Record<string, string>, code: string) => (Object.hasOwn(names, code) ? names[code] : undefined);

/** "1.234,50 €" */
export function formatMoney(amount: number | undefined, currency?: string): string {
  if (amount === undefined) return '';
  return moneyFormat(currency || 'EUR')?.format(amount) ?? `${TWO_DECIMALS.format(amount)} ${currency}`;
}

/** Like money, but with all decimals: 1000 kWh at 0,2875 € aren't 290 €. A third of a cent is cut off somewhere. */
export function formatPrice(price: number, currency?: string): string {
  const isExact = Number(price.toFixed(10)) === price;
  const shown = isExact ? price : Number(price.toFixed(4)) || Number(price.toPrecision(2));
  if (shown === Number(shown.toFixed(2))) return formatMoney(shown, currency);
  return formatMoney(price, currency).replace(/-?[\d.,]+/, ALL_DECIMALS.format(shown));
}

/** As exactly as the file has it; what is no number stays as it is. */
export function formatWrittenNumber(text: string): string {
  const value = Number(text);
  return Number.isFinite(value) ? ALL_DECIMALS.format(value) : text;
}

/** For quantities and rates: at most four decimals. */
export function formatQuantity(value: number): string {
  return QUANTITY.format(value);
}

/** "2026-12-26" gives "26.12.2026"; what is no date stays as it is. */
export function formatInvoiceDate(date: string | undefined): string {
  if (!date) return '';
  // Some programs write the time zone behind the day.
  const written = date.replace(/(?<=^\d{4}-\d\d-\d\d)(Z|[+-]\d\d:\d\d)$/, '');
  // At noon no time zone moves it to another day. The 31st of February would come out as a day in March.
  const day = new Date(`${written}T12:00:00`);
  return day.getDate() === Number(written.slice(-2)) ? formatMediumDate(day) : date;
}

export function unitName(code: string | undefined): string {
  return code ? (nameOf(UNIT_NAMES, code) ?? code) : '';
}

export function typeName(code: string): string {
  return nameOf(TYPE_NAMES, code) ?? `Rechnung (Art ${code})`;
}

export function meansName(code: string | undefined): string {
  return code ? (nameOf(MEANS_NAMES, code) ?? `Art ${code}`) : '';
}

/** Undefined for codes that few would know by any name. */
export function adjustmentName(code: string | undefined): string | undefined {
  return code ? nameOf(ADJUSTMENT_NAMES, code) : undefined;
}

export function exemptionName(code: string): string {
  return nameOf(EXEMPTION_NAMES, code.toUpperCase()) ?? `Ohne Umsatzsteuer aus dem Grund ${code}`;
}

export function untaxedName(category: string): string | undefined {
  return nameOf(UNTAXED_NAMES, category);
}

type Address = Pick<InvoiceParty, 'name' | 'street' | 'postcode' | 'city' | 'country'>;

export function addressLines({ name, street, postcode, city, country }: Address): string[] {
  const place = [postcode, city].filter(Boolean).join(' ');
  return [name, street ?? '', place, country && country !== 'DE' ? country : ''].filter((line) => line.trim() !== '');
}

/** What the invoice's specification is called. */
export function profileLabel({ profile = '', syntax }: Pick<Invoice, 'profile' | 'syntax'>): string {
  const version = /xrechnung_(\d+\.\d+)/i.exec(profile)?.[1];
  if (version) return `XRechnung ${version} (${syntax})`;
  if (/factur-x|zugferd|en16931/i.test(profile)) {
    return syntax === 'CII' ? 'EN 16931 (ZUGFeRD / Factur-X)' : 'EN 16931 (UBL)';
  }
  return syntax === 'CII' ? 'Cross Industry Invoice' : 'UBL 2.1';
}
