/** Which fields of a form its signatures keep from being changed. Many programs don't mark them as read-only. */

import { type PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { ALLOWS, allowedChanges } from '../../pdf/certification.ts';
import { resolveDict } from '../../pdf/object-readers.ts';
import { libraryView } from '../revisions/same-objects.ts';
import { lockOf } from '../revisions/signed-entries.ts';
import { engineId, formFields } from '../signature-fields.ts';

/** The widgets, as the rendering engine names them. */
export function lockedWidgetIds(doc: PDFDocument): Set<string> {
  const fields = formFields(doc, true);
  const forbidsAll = allowedChanges(doc) === ALLOWS.nothing;
  const signed = fields.filter(({ type, dict }) => type === 'Sig' && resolveDict(doc, dict.get(PDFName.of('V'))));
  const locks = signed.map(({ dict }) => lockOf(libraryView(doc), dict));
  const locked = fields.filter(({ type, name }) => type !== 'Sig' && (forbidsAll || locks.some((lock) => lock(name))));
  return new Set(locked.flatMap(({ widgets }) => widgets.flatMap(({ ref }) => (ref ? [engineId(ref)] : []))));
}
