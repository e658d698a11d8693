/** For each signature of a file: what has changed since, and what that does to the signed text. */

import { type PDFDict, type PDFDocument, PDFName, type PDFObject, PDFRawStream, type PDFRef } from '@cantoo/pdf-lib';
import { encryptionOf } from '../../pdf/library/decryption-repairs.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { onlyBlanksFollow } from '../signed-range.ts';
import type { ScanCover } from './covered-scans.ts';
import { hasGround } from './entry-style.ts';
import { laterFieldsShowOther } from './field-display.ts';
import { judgeLaterAnnotations, type LaterNote, type PicturedSignature } from './later-annotations.ts';
import { CHANGES, changeBetween } from './later-changes.ts';
import { type ObjectView, type Revision, RevisionReader } from './revision.ts';
import { dictOf, inheritedIn, itemsOf, nameAt } from './view-entries.ts';

/**
 * A missing entry reads as an empty string, so a field without a value and one with an empty value
 * count as equal.
 */
const entryIn = (view: ObjectView, field: PDFDict) => decodePdfText(view.resolve(inheritedIn(view, field, 'V'))) ?? '';

/**
 * Compares the written form of two objects. Streams are never taken as the same, so a stream that
 * was written again counts as later even with equal bytes.
 */
const isSameObject = (a: PDFObject, b: PDFObject) =>
  !(a instanceof PDFRawStream || b instanceof PDFRawStream) && String(a) === String(b);

export interface LaterFindings {
  /** One of `CHANGES`. */
  change: number;
  /**
   * Empty, like the two lists below, where the annotations weren't judged or judging them failed.
   */
  notes: LaterNote[];
  /** What may hide something on a scan. */
  scanCovers: ScanCover[];
  /** Signatures whose pictures must be looked at. */
  pictured: PicturedSignature[];
}

const NOTHING_SEEN = { notes: [], scanCovers: [], pictured: [] };

/** For each of these signed lengths, what has changed since. */
export async function findLaterChanges(
  bytes: Uint8Array,
  doc: PDFDocument,
  signedLengths: readonly number[],
): Promise<Map<number, LaterFindings>> {
  const found = new Map<number, LaterFindings>();
  const reader = new RevisionReader(bytes, encryptionOf(doc.context)?.cipher);
  // A revision that can't be read becomes undefined, which the loop below takes for a change of
  // content.
  const revisionAt = (end: number) => {
    try {
      return reader.revision(end);
    } catch {
      return undefined;
    }
  };
  // `after` moves back from signature to signature, while `last` stays at the end of the file,
  // because annotations are judged as they show now.
  let after = revisionAt(bytes.length);
  const last = after;
  /** What comments, stamps and filled fields do to the signed text. */
  const effectOf = (length: number, signed: Revision | undefined): LaterFindings => {
    const isLater = (ref: PDFRef) => {
      // With a signed length of 4000, an object stored at 5000 is later unless it equals its
      // signed form, one at 3000 is not. An object not found in the last revision counts as later.
      const [then, now] = [signed?.stored(ref.objectNumber), last?.stored(ref.objectNumber)];
      // Programs write objects again as they were.
      return (now?.start ?? length) >= length && !(then && now && isSameObject(then.object, now.object));
    };
    const formerField = (ref: PDFRef) => {
      const [then, now] = [signed && dictOf(signed, ref), last && dictOf(last, ref)];
      if (!(signed && then && last && now) || nameAt(signed, then, 'Subtype') !== 'Widget') return undefined;
      const values = [entryIn(signed, then), entryIn(last, now)];
      // A tick box can change its appearance state alone, so that counts as refilled even with
      // equal values.
      const isTicked = nameAt(signed, then, 'AS') !== nameAt(last, now, 'AS');
      const isRefilled = isTicked || values[0] !== values[1];
      return { hidText: hasGround(signed, then), isRefilled, signedText: values[0], text: values[1] };
    };
    const wasOn = (page: PDFRef, annotation: PDFRef) => {
      const then = signed && dictOf(signed, page);
      return !!then && itemsOf(signed, then.get(PDFName.of('Annots'))).includes(annotation);
    };
    try {
      const { misleads, ...seen } = judgeLaterAnnotations(doc, { isLater, wasOn, formerField });
      // Fields that show something else outweigh a misleading annotation, so this comes first.
      if (laterFieldsShowOther(doc, isLater)) return { change: CHANGES.content, ...seen };
      return { change: misleads ? CHANGES.covering : CHANGES.nothing, ...seen };
    } catch {
      // What can't be read may hide anything.
      return { ...NOTHING_SEEN, change: CHANGES.covering };
    }
  };
  let change = CHANGES.nothing;
  // From the longest length to the shortest, so that `change` only grows. With lengths 9000 and
  // 5000 in a file of 12000, the end is compared with 9000, then 9000 with 5000, and the shorter
  // length inherits the first result.
  for (const length of [...new Set(signedLengths)].sort((a, b) => b - a)) {
    const before = revisionAt(length);
    if (!onlyBlanksFollow(bytes, length)) {
      const step = before && after ? await changeBetween(before, after) : CHANGES.content;
      change = Math.max(change, step);
      after = before;
    }
    // Only changes between the two extremes need a look at the annotations.
    const isJudged = change > CHANGES.nothing && change < CHANGES.content;
    const effect = isJudged ? effectOf(length, before) : { ...NOTHING_SEEN, change };
    change = Math.max(change, effect.change);
    found.set(length, { ...effect, change });
  }
  return found;
}
