/** Changes what fields do by themselves or when they are pressed. */

import { PDFDict, type PDFObject } from '@cantoo/pdf-lib';
import { dictAt, entryAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { ownDict } from '../fields/form-fields.ts';

/** Entries of an action that become others; undefined ones stay. */
export type ActionChanges = Record<string, PDFObject | undefined>;

/** More actions in a row than these go in a circle. */
const MOST_ACTIONS = 50;

/** Undefined where nothing changes. Else a copy: fields may share their actions. */
function changed(action: PDFDict, changesOf: (action: PDFDict) => ActionChanges, depth = 0): PDFDict | undefined {
  const next = entryAt(action, 'Next');
  const changes = {
    ...changesOf(action),
    Next: next instanceof PDFDict && depth < MOST_ACTIONS ? changed(next, changesOf, depth + 1) : undefined,
  };
  if (!Object.values(changes).some(Boolean)) return undefined;
  const copy = action.clone();
  for (const [key, value] of Object.entries(changes)) if (value) copy.set(pdfName(key), value);
  return copy;
}

/** In all actions of a field or widget, except its calculation. */
export function changeActions(dict: PDFDict, changesOf: (action: PDFDict) => ActionChanges): void {
  const pressed = dictAt(dict, 'A');
  const action = pressed && changed(pressed, changesOf);
  if (action) dict.set(pdfName('A'), action);
  const events = dictAt(dict, 'AA');
  for (const key of events?.keys() ?? []) {
    const event = key === pdfName('C') ? undefined : events?.lookup(key);
    const other = event instanceof PDFDict && changed(event, changesOf);
    if (other) ownDict(dict, 'AA').set(key, other);
  }
}
