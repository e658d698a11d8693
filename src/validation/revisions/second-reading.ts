/** Asks whether viewers, who follow a file's lists of objects, find other objects than the object library did. */

import { PDFDict, type PDFDocument, type PDFObject, type PDFRef } from '@cantoo/pdf-lib';
import { type Revision, RevisionReader } from './revision.ts';
import { Comparison, libraryView } from './same-objects.ts';

/** Looks at these objects only, not at what they refer to. For unencrypted files. */
export function viewersSeeOtherwise(bytes: Uint8Array, doc: PDFDocument, refs: readonly PDFRef[]): boolean {
  let revision: Revision;
  let listed: (PDFObject | undefined)[];
  try {
    revision = new RevisionReader(bytes).revision(bytes.length);
    listed = refs.map((ref) => revision.resolve(ref));
  } catch {
    // With damaged lists viewers search the file, as the library does.
    return false;
  }
  const library = libraryView(doc);
  const comparison = new Comparison(revision, library, 'content');
  try {
    comparison.values(revision.trailer('Root'), library.trailer('Root'));
    for (const [index, ref] of refs.entries()) {
      const [seen, loaded] = [listed[index], library.resolve(ref)];
      // Loading adds a Type that is missing.
      if (seen instanceof PDFDict && loaded instanceof PDFDict) comparison.dicts(seen, loaded, (key) => key === 'Type');
      else comparison.values(seen, loaded);
    }
    return false;
  } catch {
    return true;
  }
}
