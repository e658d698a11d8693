/** Finds account numbers, addresses, names and the like in the text of one page. */

import { ibanCheckDigitsOk } from '../../formats/iban.ts';
import { literalSource } from '../../viewer/search/search-pattern.ts';

interface SensitivePattern {
  id: string;
  label: string;
  hint: string;
  pattern: RegExp;
  check?: (match: string) => boolean;
}

function luhnOk(text: string): boolean {
  const digits = [...text.replace(/\D/g, '')].reverse().map(Number);
  const sum = digits.reduce((total, digit, at) => total + (at % 2 ? 2 * digit - (digit > 4 ? 9 : 0) : digit), 0);
  return digits.length >= 13 && digits.length <= 19 && sum % 10 === 0;
}

export const SENSITIVE_PATTERNS: readonly SensitivePattern[] = [
  {
    id: 'iban',
    label: 'IBAN',
    hint: 'Kontonummern im IBAN-Format, mit Prüfziffer kontrolliert',
    pattern: /\b[A-Z]{2}\d{2}(?: ?[A-Z\d]{4}){3,7}(?: ?[A-Z\d]{1,3})?\b/g,
    check: ibanCheckDigitsOk,
  },
  {
    id: 'email',
    label: 'E-Mail-Adressen',
    hint: 'name@example.de',
    pattern: /\b[\w.%+-]+@[A-Za-z\d.-]+\.[A-Za-z]{2,}\b/g,
  },
  {
    id: 'phone',
    label: 'Telefonnummern',
    hint: '+49 30 1234567, 030 1234567, 0171-1234567',
    pattern: /(?<![\w+])(?:\+\d{2,3}[\s/-]?|\b0)\d{2,5}(?:[\s/-]?\d{2,}){1,4}\b/g,
  },
  {
    id: 'taxid',
    label: 'Steuer-ID',
    hint: 'Elf Ziffern, auch in Gruppen geschrieben',
    pattern: /\b\d{2} ?\d{3} ?\d{3} ?\d{3}\b/g,
  },
  {
    id: 'card',
    label: 'Kartennummern',
    hint: 'Kreditkarten, mit Luhn-Prüfung',
    pattern: /\b(?:\d[ -]?){12,18}\d\b/g,
    check: luhnOk,
  },
  {
    id: 'date',
    label: 'Datumsangaben',
    hint: '01.10.2026, 1.10.26, 2026-10-01',
    pattern: /\b(?:\d{1,2}\.\s?\d{1,2}\.\s?(?:\d{4}|\d{2})|\d{4}-\d{2}-\d{2})\b/g,
  },
];

export interface SensitiveMatch {
  /** The id of a pattern, "term" or "custom". */
  pattern: string;
  label: string;
  /** Offsets in the text; `end` is exclusive. */
  start: number;
  end: number;
  match: string;
}

/** A pattern may take in the word after the number, as in "AT61 1904 3002 3457 3201 BIC". Empty when no part passes. */
function checkedPart(match: string, check: (text: string) => boolean): string {
  let part = match;
  while (part && !check(part)) part = part.slice(0, Math.max(0, part.lastIndexOf(' ')));
  return part;
}

function mergeOverlaps(matches: readonly SensitiveMatch[]): SensitiveMatch[] {
  const merged: SensitiveMatch[] = [];
  for (const match of matches.toSorted((a, b) => a.start - b.start || b.end - a.end)) {
    const last = merged.at(-1);
    if (last && match.start < last.end) last.end = Math.max(last.end, match.end);
    else merged.push({ ...match });
  }
  return merged;
}

/** `ownMatches` are those of the person's own expression, which has to run in a worker with a timeout. */
export function findSensitiveMatches(
  text: string,
  patternIds: readonly string[],
  terms: readonly string[],
  ownMatches: readonly { index: number; match: string }[] = [],
): SensitiveMatch[] {
  const found: SensitiveMatch[] = [];
  const add = (pattern: string, label: string, start: number, match: string) => {
    if (match) found.push({ pattern, label, start, end: start + match.length, match });
  };
  // Long numbers are often grouped with blanks that don't break.
  const plain = text.replace(/[\u00a0\u2007\u2009\u202f]/g, ' ');
  for (const { id, label, pattern, check } of SENSITIVE_PATTERNS.filter(({ id }) => patternIds.includes(id))) {
    for (const { 0: match, index } of plain.matchAll(pattern))
      add(id, label, index, check ? checkedPart(match, check) : match);
  }
  for (const term of terms.map((line) => line.trim()).filter(Boolean)) {
    const pattern = new RegExp(`(?<![\\p{L}\\p{N}])${literalSource(term)}(?![\\p{L}\\p{N}])`, 'giu');
    for (const { 0: match, index } of text.matchAll(pattern)) add('term', 'Begriff', index, match);
  }
  for (const { index, match } of ownMatches) add('custom', 'Eigener Ausdruck', index, match);
  return mergeOverlaps(found);
}

/** Enough to recognise a hit without showing it to whoever looks at the screen. */
export function maskMatch(match: string): string {
  const text = match.replace(/\s+/g, ' ').trim();
  if (text.length <= 4) return '•'.repeat(text.length);
  return text.slice(0, 2) + '•'.repeat(Math.min(8, text.length - 4)) + text.slice(-2);
}
