/** The rules that a field can carry, their checks, and how they are put in words. */

import { ibanCheckDigitsOk } from '../../formats/iban.ts';
import { formatGermanNumber, parseNumberText } from './numbers.ts';

export const AGGREGATE_LABELS = { SUM: 'Summe', PRD: 'Produkt', AVG: 'Durchschnitt', MIN: 'Minimum', MAX: 'Maximum' };

export type Aggregate = keyof typeof AGGREGATE_LABELS;

export type Calculation = { kind: 'aggregate'; op: Aggregate; fields: string[] } | { kind: 'formula'; formula: string };

export const CHECK_LABELS = {
  range: 'Zahlenbereich',
  email: 'E-Mail-Adresse',
  postcode: 'Postleitzahl',
  iban: 'IBAN',
  phone: 'Telefonnummer',
};

export const CHECK_MESSAGES = {
  email: 'Bitte eine gültige E-Mail-Adresse eingeben.',
  postcode: 'Bitte eine Postleitzahl mit vier oder fünf Ziffern eingeben.',
  iban: 'Bitte eine gültige IBAN eingeben.',
  phone: 'Bitte eine gültige Telefonnummer eingeben.',
};

export type FormatCheck = keyof typeof CHECK_MESSAGES;

export type Check = { kind: 'range'; min?: number; max?: number } | { kind: FormatCheck };

export interface ShowWhen {
  /** The name of the field that decides. */
  field: string;
  /** What it must hold; null for anything but nothing and "Off". */
  value: string | null;
}

export interface FieldRules {
  calculation?: Calculation;
  check?: Check;
  showWhen?: ShowWhen;
  /** Slots with a script of another program, which is kept and never run. Absent when there is none. */
  foreign?: ('calculate' | 'validate')[];
}

export function hasRules({ calculation, check, showWhen }: FieldRules): boolean {
  return Boolean(calculation || check || showWhen);
}

export const EMAIL_PATTERN = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;

const PASSES: Record<FormatCheck, (text: string) => boolean> = {
  email: (text) => EMAIL_PATTERN.test(text),
  postcode: (text) => /^\d{4,5}$/.test(text),
  iban: ibanCheckDigitsOk,
  phone: (text) => /^\+?[\d\s/()-]{6,}$/.test(text),
};

function describeRange(min?: number, max?: number): string {
  if (min === undefined) return max === undefined ? 'beliebig' : `höchstens ${formatGermanNumber(max)}`;
  if (max === undefined) return `mindestens ${formatGermanNumber(min)}`;
  return `zwischen ${formatGermanNumber(min)} und ${formatGermanNumber(max)}`;
}

/** What is wrong with a field's value, or null. An empty field always passes. */
export function checkValue(check: Check, value: string): string | null {
  const text = value.trim();
  if (!text) return null;
  if (check.kind !== 'range') return PASSES[check.kind](text) ? null : CHECK_MESSAGES[check.kind];
  const { min, max } = check;
  const number = parseNumberText(text);
  const isOutside = (min !== undefined && number < min) || (max !== undefined && number > max);
  return isOutside ? `Der Wert muss ${describeRange(min, max)} sein.` : null;
}

/** One line for each rule. */
export function describeRules({ calculation, check, showWhen, foreign }: FieldRules): string[] {
  const lines: string[] = [];
  if (calculation?.kind === 'aggregate') {
    lines.push(`${AGGREGATE_LABELS[calculation.op]} aus ${calculation.fields.join(', ')}`);
  } else if (calculation) lines.push(`= ${calculation.formula}`);
  if (check?.kind === 'range') lines.push(`Wert ${describeRange(check.min, check.max)}`);
  else if (check) lines.push(`Prüft ${CHECK_LABELS[check.kind]}`);
  if (showWhen) {
    lines.push(`Sichtbar, wenn ${showWhen.field} ${showWhen.value === null ? 'ausgefüllt' : `= ${showWhen.value}`}`);
  }
  if (foreign?.length) lines.push('Eigenes Skript');
  return lines;
}
