/** How a Word file numbers its notes: endnotes count by themselves, and in Roman digits unless the writer chose others. */

import { raised } from '../flow-runs.ts';
import { attribute, below, child, type OfficePackage } from '../package/office-package.ts';
import { numberText } from './number-text.ts';

export type NoteKind = 'footnote' | 'endnote';

const USUAL_FORMATS: Record<NoteKind, string> = { footnote: 'decimal', endnote: 'lowerRoman' };

/** Letters can't be raised: "Text" with the mark "i" would read "Texti". */
export const markInText = (mark: string): string => (/^\p{L}/u.test(mark) ? `[${mark}]` : raised(mark));

/** Gives the mark of the next note of a kind. */
export function countNotes(opened: OfficePackage, body: Element): (kind: NoteKind) => string {
  const settings = opened.part(opened.besideMain('settings'));
  const section = below(body, 'w:sectPr');
  const readKind = (kind: NoteKind) => {
    const places = [child(section, `w:${kind}Pr`), child(settings, `w:${kind}Pr`)];
    const given = (name: 'w:numFmt' | 'w:numStart') =>
      places.map((place) => attribute(child(place, name), 'w:val')).find((value) => value !== undefined);
    return { format: given('w:numFmt') ?? USUAL_FORMATS[kind], next: Number(given('w:numStart')) || 1 };
  };
  const counts = { footnote: readKind('footnote'), endnote: readKind('endnote') };
  return (kind) => {
    const count = counts[kind];
    return markInText(numberText(count.next++, count.format));
  };
}
