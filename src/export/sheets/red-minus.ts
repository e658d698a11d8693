/** Decides which red numbers of a table are minus: number formats can show it by the colour alone, and so can a reminder what is due. */

import type { CellValue } from './cell-value.ts';
import { countProofs } from './proven-signs.ts';

type IsRed = (row: number, column: number) => boolean;

/** The names of columns that hold what was gained as well as what was lost. */
const WITH_BOTH_SIGNS =
  /Sald(?:o|en)|Abweichung|Differenz|Veränderung|Ergebnis|Gewinn|Überschuss|Kontostand|Cashflow|Verfügbar|Deckungsbeitrag|Zu(?:gang|gänge|-)[^\p{L}]+(?:und )?Ab|\+ ?\/ ?[-\u2212\u2013]/iu;

/** What lists of money that comes and goes are called. */
const OF_BOTH_SIGNS =
  /Kassen(?:buch|bericht)|Haushalts(?:buch|plan)|Kontoauszug|Kontobewegung|Umsatz(?:übersicht|anzeige|liste)|(?:Einnahmen|Einzahlungen)[^\p{L}]+(?:und )?Aus|Gewinn- und Verlust|Cashflow|Liquidität|Betriebswirtschaftliche Auswertung/iu;

/** In letters; longer texts only speak of such a list. */
const LONGEST_NAME = 60;

export const listsBothSigns = (texts: readonly string[]) =>
  texts.some((text) => text.length <= LONGEST_NAME && OF_BOTH_SIGNS.test(text));

const isNumber = (value: CellValue | undefined) => typeof value === 'object' && 'n' in value;
const numberOf = (value: CellValue | undefined) => (typeof value === 'object' && 'n' in value ? value.n : undefined);

const isMoney = (value: CellValue) =>
  typeof value === 'object' && 'n' in value && (value.format === 'euro' || value.decimals === 2);

interface RedNumbers {
  values: CellValue[][];
  /** Places of the red numbers that may or may not be minus. */
  unclear: [row: number, column: number][];
}

/** `isOfBothSigns` for a table in a list of money that comes and goes. */
export function withRedMinus(values: CellValue[][], isRed: IsRed, isOfBothSigns = false): RedNumbers {
  const width = Math.max(0, ...values.map(({ length }) => length));
  const isDoubtful = (row: number, column: number) =>
    (column > 0 || width === 1) && (numberOf(values[row]?.[column]) ?? 0) > 0 && isRed(row, column);
  const proofsOf = (sign: number) =>
    countProofs(
      values.map((row, at) =>
        row.map((value, column) => {
          const n = numberOf(value);
          return n !== undefined && isDoubtful(at, column) ? sign * n : n;
        }),
      ),
      isDoubtful,
    );
  const doubtful = Array.from({ length: width }, (_, column) =>
    values.flatMap((_, row) => (isDoubtful(row, column) ? row : [])),
  );
  if (doubtful.every(({ length }) => length === 0)) return { values: withColor(values, isRed), unclear: [] };
  const [asMinus, asPlus] = [proofsOf(-1), proofsOf(1)];
  const proven = doubtful.map((_, column) => Math.sign(asPlus[column] - asMinus[column]));
  const told = doubtful.map((rows, column) => {
    if (rows.length === 0 || proven[column]) return proven[column] || 1;
    const others = values.flatMap((row, at) => (isNumber(row[column]) && !rows.includes(at) ? [row[column]] : []));
    // A column that is red as a whole is only coloured, and where a red number has its sign, all have.
    if (others.every((value) => !numberOf(value))) return 1;
    const withSign = values.flatMap((row, at) => (numberOf(row[column])! < 0 ? at : []));
    if (withSign.length > 0) return withSign.some((at) => isRed(at, column)) ? 1 : 0;
    const names = values.slice(0, rows[0]).map((row) => row[column]);
    const isNamed = names.some((name) => typeof name === 'string' && WITH_BOTH_SIGNS.test(name));
    return isNamed || (isOfBothSigns && rows.every((row) => isMoney(values[row][column]))) ? -1 : 0;
  });
  // What red means in one column it means in the others.
  const known = new Set(told.filter((sign, column) => sign < 0 || proven[column] > 0));
  const signs = told.map((sign) => sign || (known.size === 1 ? [...known][0] : 0));
  const signed = values.map((row, at) =>
    row.map((value, column) =>
      isNumber(value) && isDoubtful(at, column) && signs[column] < 0 ? { ...value, n: -value.n } : value,
    ),
  );
  return {
    values: withColor(signed, isRed),
    unclear: doubtful.flatMap((rows, column) =>
      signs[column] === 0 ? rows.map((row): [number, number] => [row, column]) : [],
    ),
  };
}

const withColor = (values: CellValue[][], isRed: IsRed): CellValue[][] =>
  values.map((row, at) =>
    row.map((value, column) => (isNumber(value) && isRed(at, column) ? { ...value, isRed: true } : value)),
  );
