/** The codes that the program writes into an invoice, with the names they have in the form. */

export const INVOICE_PROFILES = {
  EN16931: 'urn:cen.eu:en16931:2017',
  XRECHNUNG: 'urn:cen.eu:en16931:2017#compliant#urn:xeinkauf.de:kosit:xrechnung_3.0',
};

export type ProfileKey = keyof typeof INVOICE_PROFILES;

export const BILLING_PROCESS_ID = 'urn:fdc:peppol.eu:2017:poacc:billing:01:1.0';

/** With VAT, small business, reverse charge. */
export type VatCategory = 'S' | 'E' | 'AE';

export const VAT_EXEMPTIONS: Partial<Record<VatCategory, { code?: string; text: string }>> = {
  E: { text: 'Kein Ausweis von Umsatzsteuer, da Kleinunternehmer gemäß § 19 UStG' },
  AE: { code: 'VATEX-EU-AE', text: 'Steuerschuldnerschaft des Leistungsempfängers (Reverse Charge)' },
};

const options = (...rows: [value: string, label: string][]) => rows.map(([value, label]) => ({ value, label }));

export const INVOICE_TYPES = options(
  ['380', 'Rechnung'],
  ['326', 'Teilrechnung'],
  ['381', 'Gutschrift'],
  ['384', 'Korrekturrechnung'],
);

export const INVOICE_UNITS = options(
  ['H87', 'Stück'],
  ['HUR', 'Stunde'],
  ['DAY', 'Tag'],
  ['MON', 'Monat'],
  ['LS', 'Pauschale'],
  ['KGM', 'Kilogramm'],
  ['MTR', 'Meter'],
  ['MTK', 'Quadratmeter'],
  ['LTR', 'Liter'],
);

export const INVOICE_COUNTRIES = options(
  ['DE', 'Deutschland'],
  ['AT', 'Österreich'],
  ['CH', 'Schweiz'],
  ['BE', 'Belgien'],
  ['DK', 'Dänemark'],
  ['ES', 'Spanien'],
  ['FR', 'Frankreich'],
  ['IT', 'Italien'],
  ['LU', 'Luxemburg'],
  ['NL', 'Niederlande'],
  ['PL', 'Polen'],
  ['CZ', 'Tschechien'],
);
