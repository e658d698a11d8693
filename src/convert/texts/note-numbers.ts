/** How a Word file numbers its notes: endnotes count by themselves, and in Roman digits unless the writer chose others. */

import { raised } from '../flow-runs.ts';
import { attribute, child, isNamed, type OfficePackage } from '../package/office-package.ts';
import { numberText } from './number-text.ts';

export type NoteKind = 'footnote' | 'endnote';

const USUAL_FORMATS: Record<NoteKind, string> = { footnote: 'decimal', endnote: 'lowerRoman' };

/** Letters can't be raised: "Text" with the mark "i" would read "Texti". */
export const markInText = (mark: string): string => (/^\p{L}/u.test(mark) ? `[${mark}]` : raised(mark));

/** A section's properties stand in its last paragraph, those of the last section behind all text. */
function sectionsByReference(body: Element): Map<string, Element | undefined> {
  const sections = new Map<string, Element | undefined>();
  let waiting: string[] = [];
  const endSection = (section: Element | undefined) => {
    for (const name of waiting) if (!sections.has(name)) sections.set(name, section);
    waiting = [];
  };
  const walk = (element: Element) => {
    for (const inner of element.children) {
      if (isNamed(inner, 'w:footnoteReference')) waiting.push(`footnote ${attribute(inner, 'w:id')}`);
      else if (isNamed(inner, 'w:endnoteReference')) waiting.push(`endnote ${attribute(inner, 'w:id')}`);
      else walk(inner);
    }
    if (isNamed(element, 'w:p')) {
      const section = child(child(element, 'w:pPr'), 'w:sectPr');
      if (section) endSection(section);
    }
  };
  walk(body);
  endSection(child(body, 'w:sectPr'));
  return sections;
}

interface NoteCounts {
  /** The mark of a note that nobody marked by hand. */
  next(kind: NoteKind, id: string): string;
  /** Whether the marks of a section also stand for other notes further on. */
  isOwnOf(section: Element | undefined, kind: NoteKind): boolean;
}

export function countNotes(opened: OfficePackage, body: Element): NoteCounts {
  const settings = opened.part(opened.besideMain('settings'));
  const sections = sectionsByReference(body);
  const given = (kind: NoteKind, section: Element | undefined, name: 'w:numFmt' | 'w:numStart' | 'w:numRestart') =>
    [child(section, `w:${kind}Pr`), child(settings, `w:${kind}Pr`)]
      .map((place) => attribute(child(place, name), 'w:val'))
      .find((value) => value !== undefined);
  const counts: Record<NoteKind, { section?: Element; next?: number }> = { footnote: {}, endnote: {} };
  const isOwnOf: NoteCounts['isOwnOf'] = (section, kind) => given(kind, section, 'w:numRestart') === 'eachSect';
  const next: NoteCounts['next'] = (kind, id) => {
    const count = counts[kind];
    const section = sections.get(`${kind} ${id}`);
    const restarts = section !== count.section && isOwnOf(section, kind);
    if (count.next === undefined || restarts) count.next = Number(given(kind, section, 'w:numStart')) || 1;
    count.section = section;
    return markInText(numberText(count.next++, given(kind, section, 'w:numFmt') ?? USUAL_FORMATS[kind]));
  };
  return { next, isOwnOf };
}
