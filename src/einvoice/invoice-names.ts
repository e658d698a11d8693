/** German names of the codes that people see most. Forms have longer ones of their own. */

/** Document types (UNTDID 1001). */
export const TYPE_NAMES: Record<string, string> = {
  380: 'Rechnung',
  381: 'Gutschrift',
  384: 'Korrekturrechnung',
  389: 'Selbst ausgestellte Rechnung',
  326: 'Teilrechnung',
  875: 'Teilschlussrechnung',
  876: 'Abschlagsrechnung',
  877: 'Schlussrechnung',
};

/** Units (UN/ECE Recommendations 20 and 21). */
export const UNIT_NAMES: Record<string, string> = {
  C62: 'Stück',
  H87: 'Stück',
  XPP: 'Stück',
  EA: 'Stück',
  HUR: 'Std.',
  MIN: 'Min.',
  DAY: 'Tag',
  WEE: 'Woche',
  MON: 'Monat',
  ANN: 'Jahr',
  KGM: 'kg',
  GRM: 'g',
  TNE: 't',
  MTR: 'm',
  KMT: 'km',
  MTK: 'm²',
  MTQ: 'm³',
  LTR: 'l',
  LS: 'Pauschale',
  SET: 'Satz',
  PR: 'Paar',
  SEC: 'Sek.',
  QAN: 'Quartal',
  KWH: 'kWh',
  MWH: 'MWh',
  MGM: 'mg',
  MLT: 'ml',
  HLT: 'hl',
  MMT: 'mm',
  CMT: 'cm',
  HAR: 'ha',
  E48: 'Leistung',
  XBO: 'Flasche',
  XBX: 'Karton',
  XCT: 'Karton',
  XPK: 'Packung',
  XPX: 'Palette',
  XRO: 'Rolle',
  XSA: 'Sack',
  P1: '%',
};

/** Payment means (UNTDID 4461). */
export const MEANS_NAMES: Record<string, string> = {
  // Not defined: the terms say it.
  1: '',
  10: 'Bar',
  20: 'Scheck',
  30: 'Überweisung',
  42: 'Zahlung auf Bankkonto',
  48: 'Karte',
  49: 'Lastschrift',
  57: 'Dauerauftrag',
  58: 'SEPA-Überweisung',
  59: 'SEPA-Lastschrift',
  ZZZ: 'Sonstige',
};

/** Reasons for discounts (UNTDID 5189) and charges (UNTDID 7161). */
export const ADJUSTMENT_NAMES: Record<string, string> = {
  64: 'Sondervereinbarung',
  65: 'Fertigungsfehler',
  66: 'Neukundenrabatt',
  68: 'Auslaufware',
  88: 'Materialzuschlag oder -abschlag',
  95: 'Rabatt',
  100: 'Sonderrabatt',
  102: 'Langfristiger Rabatt',
  104: 'Standardrabatt',
  105: 'Jahresumsatzbonus',
  ABL: 'Verpackung',
  ADR: 'Sonstige Leistungen',
  FC: 'Fracht',
  FI: 'Finanzierung',
  IN: 'Versicherung',
  PC: 'Verpackung',
  SH: 'Versand und Bearbeitung',
};

/** Why there is no VAT (VATEX), as far as German invoices need it. */
export const EXEMPTION_NAMES: Record<string, string> = {
  'VATEX-EU-AE': 'Steuerschuldnerschaft des Leistungsempfängers',
  'VATEX-EU-D': 'Differenzbesteuerung: Reisebüros',
  'VATEX-EU-F': 'Differenzbesteuerung: Gebrauchtgegenstände',
  'VATEX-EU-G': 'Steuerfreie Ausfuhrlieferung',
  'VATEX-EU-I': 'Differenzbesteuerung: Kunstgegenstände',
  'VATEX-EU-IC': 'Steuerfreie innergemeinschaftliche Lieferung',
  'VATEX-EU-J': 'Differenzbesteuerung: Sammlungsstücke und Antiquitäten',
  'VATEX-EU-O': 'Nicht steuerbar',
};

/** Kinds of VAT (UNTDID 5305) that have a rate of 0 %. */
export const UNTAXED_NAMES: Record<string, string> = {
  AE: 'Reverse Charge',
  E: 'steuerfrei',
  G: 'Ausfuhr',
  K: 'innergemeinschaftliche Lieferung',
  O: 'nicht steuerbar',
  Z: 'Nullsatz',
};
