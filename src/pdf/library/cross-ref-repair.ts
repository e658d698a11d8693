/** Makes the library write long documents in time; the rest of the repairs need it, and it needs none of them. */

import { PDFCrossRefStream, type PDFRef } from '@cantoo/pdf-lib';
import { patch } from './patch.ts';

interface CrossRefEntry {
  ref: PDFRef;
}

interface CrossRefStream {
  entries: CrossRefEntry[];
  appendEntry(entry: CrossRefEntry): void;
}

// The library searches all entries for the place of each new one: seconds for a document of 60,000 objects.
patch(
  PDFCrossRefStream.prototype as unknown as CrossRefStream,
  'appendEntry',
  () =>
    function (this: CrossRefStream, entry) {
      const { entries } = this;
      const number = entry.ref.objectNumber;
      let low = 0;
      let high = entries.length;
      if (high && entries[high - 1].ref.objectNumber <= number) low = high;
      while (low < high) {
        const middle = (low + high) >> 1;
        if (entries[middle].ref.objectNumber <= number) low = middle + 1;
        else high = middle;
      }
      entries.splice(low, 0, entry);
    },
);
