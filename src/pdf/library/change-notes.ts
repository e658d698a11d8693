/** Which objects of a loaded document were changed. */

import { PDFContext, type PDFObject } from '@cantoo/pdf-lib';
import { patch } from './patch.ts';

const changeLists = new WeakMap<PDFContext, Set<PDFObject>>();

/** From now on the context notes every dictionary, array and stream that is changed. */
export function noteChanges(context: PDFContext): Set<PDFObject> {
  const changed = new Set<PDFObject>();
  changeLists.set(context, changed);
  return changed;
}

// The library searches the whole document for the place of each changed dictionary.
patch(
  PDFContext.prototype,
  'registerObjectChange',
  (original) =>
    function (this: PDFContext, object) {
      const changed = changeLists.get(this);
      if (changed) changed.add(object);
      else original.call(this, object);
    },
);
