/** The scale that a measurement was made by, as an XFDF element. */

import type { PDFDict } from '@cantoo/pdf-lib';
import { childrenNamed, escapeXmlText } from '../../../formats/xml.ts';
import { dictAt, dictsAt, numberAt } from '../../../pdf/objects/dict-entries.ts';
import { pdfText } from '../../../pdf/pdf-strings.ts';
import { setEntries, textOf } from '../../appearances/annotation-entries.ts';

/** How lengths on the page, results and areas are counted. Each may take several units: feet, and inches for the rest. */
const COUNTS = { axis: 'X', distance: 'D', area: 'A' };
/**
 * Keys inside one unit's dictionary, which is why D is a precision here and the list of distances
 * in COUNTS.
 */
const TEXTS = { unit: 'U', decimalSymbol: 'RD', thousandsSymbol: 'RT' };
const NUMBERS = { factor: 'C', precision: 'D' };

/**
 * Writes one unit as an empty element. An entry that is missing or empty leaves its attribute out.
 * Numbers become text first, so a 0 is still written, as "0".
 */
function countElement(tag: string, format: PDFDict): string {
  const entries = [
    ...Object.entries(TEXTS).map(([name, key]) => [name, textOf(format, key)]),
    ...Object.entries(NUMBERS).map(([name, key]) => [name, numberAt(format, key)?.toString()]),
  ];
  const attributes = entries.map(([name, value]) => (value ? ` ${name}="${escapeXmlText(value)}"` : ''));
  return `<${tag}${attributes.join('')}/>`;
}

/**
 * An annotation without a scale gives an empty string, so nothing is written for it. The units of
 * each kind keep their order, since the later ones count what the earlier ones leave over.
 */
export function measureElement(annot: PDFDict): string {
  const measure = dictAt(annot, 'Measure');
  if (!measure) return '';
  const counts = Object.entries(COUNTS).flatMap(([tag, key]) =>
    dictsAt(measure, key).map((format) => countElement(tag, format)),
  );
  return `<measure scale="${escapeXmlText(textOf(measure, 'R'))}">${counts.join('')}</measure>`;
}

/**
 * Turns the attributes back into the entries that countElement read: unit="m" factor="0.5" gives U
 * and a C of 0.5. Missing or empty attributes set no key. A number that can't be read, or is 0,
 * becomes 1.
 */
function formatOf(count: Element) {
  const given = (names: Record<string, string>) =>
    Object.entries(names).flatMap(([name, key]) => {
      const value = count.getAttribute(name);
      return value ? [[key, value] as const] : [];
    });
  return Object.fromEntries([
    ...given(TEXTS).map(([key, text]) => [key, pdfText(text)]),
    ...given(NUMBERS).map(([key, text]) => [key, Number(text) || 1]),
  ]);
}

/**
 * Without a measure element the annotation stays as it is; of several, the first counts.
 */
export function takeMeasure(annot: PDFDict, element: Element): void {
  const [measure] = childrenNamed(element, 'measure');
  if (!measure) return;
  // A kind that the file doesn't name gets an empty list.
  const counts = Object.entries(COUNTS).map(([tag, key]) => [key, childrenNamed(measure, tag).map(formatOf)]);
  const R = pdfText(measure.getAttribute('scale') ?? '');
  setEntries(annot, { Measure: { Type: 'Measure', Subtype: 'RL', R, ...Object.fromEntries(counts) } });
}
