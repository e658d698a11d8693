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
  P1: '%',
};

/** Payment means (UNTDID 4461). */
export const MEANS_NAMES: Record<string, string> = {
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
