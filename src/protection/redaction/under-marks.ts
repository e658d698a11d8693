/** The form fields and annotations that marked areas touch. */

import { PDFArray, PDFDict, type PDFDocument, PDFInvalidObject, type PDFPage } from '@cantoo/pdf-lib';
import { totalsWithLostFields } from '../../forms/rules/parted-calculations.ts';
import { pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { type Rect, rectsOverlap } from '../../pdf/geometry/rect.ts';
import { dictAt, dictsAt, entryAt, hasName, itemsOf } from '../../pdf/objects/dict-entries.ts';
import { allAnnots, eraseAnnotations, fieldParents } from '../sanitising/erase-annotations.ts';
import { wholeText } from './finding/annotation-text.ts';
import { annotRect, coreOf } from './redaction-marks.ts';

function touches(annot: PDFDict, areas: readonly Rect[]): boolean {
  const rect = annotRect(annot);
  return !!rect && areas.some((area) => rectsOverlap(coreOf(rect), area));
}

/** What can't be read may hold the very value that is to go. */
function assertReadable(doc: PDFDocument, fields: Iterable<PDFDict>): void {
  const form = entryAt(doc.catalog, 'AcroForm');
  const top = form instanceof PDFDict ? entryAt(form, 'Fields') : form;
  const lists = [top, ...Array.from(fields, (field) => entryAt(field, 'Kids'))];
  const parts = lists.flatMap((list) => [list, ...itemsOf(list)]);
  const annots = doc.getPages().flatMap(({ node }) => itemsOf(entryAt(node, 'Annots')));
  if ([...parts, ...annots].some((part) => part instanceof PDFInvalidObject) || (top && !(top instanceof PDFArray))) {
    throw new Error('Formular oder Anmerkungen des Dokuments sind beschädigt; ihre Inhalte blieben in der Datei.');
  }
}

/**
 * Removes the marks, the annotations they touch, and the fields of the widgets they touch with all their other widgets.
 * All pages in one go, since clearing references means a walk through the whole file. `texts` are what they said,
 * `totals` the fields that were calculated from them.
 */
export function removeUnderMarks(
  doc: PDFDocument,
  areasByPage: ReadonlyMap<PDFPage, readonly Rect[]>,
): { fieldsRemoved: number; totals: string[]; annotationsRemoved: number; texts: string[] } {
  const parents = fieldParents(doc);
  assertReadable(doc, parents.keys());
  const listed = new Set(allAnnots(doc));
  const parentOf = (dict: PDFDict) => parents.get(dict) ?? dictAt(dict, 'Parent');
  const isWidget = (dict: PDFDict) => parents.has(dict) || hasName(dict, 'Subtype', 'Widget');
  const unlisted = [...parents.keys()].filter((dict) => !listed.has(dict));

  const marks: PDFDict[] = [];
  const annots: PDFDict[] = [];
  const fields = new Set<PDFDict>();
  for (const [page, areas] of areasByPage) {
    for (const annot of [...pageAnnots(page), ...unlisted.filter((dict) => dictAt(dict, 'P') === page.node)]) {
      if (hasName(annot, 'Subtype', 'Redact')) marks.push(annot);
      else if (!touches(annot, areas)) continue;
      else if (!isWidget(annot)) annots.push(annot);
      else fields.add(entryAt(annot, 'T') ? annot : (parentOf(annot) ?? annot));
    }
  }
  const gone = new Set(fields);
  for (const annot of listed) if (isWidget(annot) && fields.has(parentOf(annot) ?? annot)) gone.add(annot);
  for (const field of gone) for (const kid of dictsAt(field, 'Kids')) gone.add(kid);
  const texts = [...annots, ...gone].map((annot) => wholeText(doc, annot, parentOf));
  const totals =
    gone.size > 0
      ? totalsWithLostFields(doc, ({ dict, widgets }) => ![dict, ...widgets].some((part) => gone.has(part)))
      : [];
  eraseAnnotations(doc, [...marks, ...annots, ...gone]);
  return { fieldsRemoved: fields.size, totals, annotationsRemoved: annots.length, texts };
}
