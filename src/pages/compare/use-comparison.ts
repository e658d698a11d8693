/**
 * The state of a comparison. Both versions are engine documents of the view's own: those of open documents are closed
 * soon after an edit, and their pages may not be cleaned up.
 */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { useEffect, useMemo, useState } from 'react';
import type { PdfFile } from '../../pdf/content/noted-scans.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { notify } from '../../ui/notify.ts';
import { useLoaded } from '../../ui/use-loaded.ts';
import { getDocument, isConfidential, type OpenDocument } from '../../workspace/documents/document-store.ts';
import { currentBytes } from '../../workspace/documents/edit-document.ts';
import {
  COMPARE_FAILURE,
  compareFormats,
  compareWords,
  nameNotedScans,
  openForComparing,
  type Pair,
  readVersions,
} from './compare-versions.ts';
import type { CompareOptions } from './compare-words.ts';
import { findMissingText, ownTexts } from './missing-text.ts';
import { pairPages } from './page-pairs.ts';
import { pagesNotCompared } from './text-changes.ts';
import type { VersionText } from './version-text.ts';

/**
 * A version that isn't open yet. `read` is asked for the bytes on each opening, so a source can be
 * kept while its content changes.
 */
export interface VersionSource {
  name: string;
  read(): Promise<Uint8Array>;
  password?: string;
  confidential?: boolean;
}

/** It may be edited or closed before it is read again. */
export function sourceOfDocument(doc: OpenDocument): VersionSource {
  const { id, name, password, bytes } = doc;
  const read = async () => {
    // Looked up by id at the moment of reading, so that edits made since the source was created
    // are in the bytes. Once the store no longer has the document, the bytes it had at creation
    // serve instead.
    const record = getDocument(id);
    return record ? currentBytes(record) : bytes;
  };
  return { name, password, read, confidential: isConfidential(doc) };
}

/** Both documents live until the signal is aborted that they are opened with. */
export interface OpenVersion {
  file: PdfFile;
  /** Without its pictures. */
  written: PDFDocumentProxy;
  openWithPictures(signal: AbortSignal): Promise<PDFDocumentProxy>;
}

/**
 * Ties the life of an engine document to a signal. An opening that fails passes its error on and
 * leaves nothing to close.
 */
async function closeLater(opening: Promise<PDFDocumentProxy>, signal: AbortSignal): Promise<PDFDocumentProxy> {
  const proxy = await opening;
  const close = () => void proxy.loadingTask.destroy();
  // The abort may have come while the document was opening. A listener added after that is never
  // called, and the document would stay open.
  if (signal.aborted) close();
  else signal.addEventListener('abort', close);
  return proxy;
}

async function openVersion({ read, password }: VersionSource, signal: AbortSignal): Promise<OpenVersion> {
  const bytes = await read();
  return {
    file: { bytes, password },
    written: await closeLater(openForComparing(bytes, password), signal),
    // Opens a further document on each call, so every caller has to abort its own signal.
    openWithPictures: (shown) => closeLater(openRenderDocument(bytes, { password }), shown),
  };
}

/** Nothing while no source is chosen or it is still opening. `onFailure` is called for one that can't be opened. */
export function useOtherVersion(source: VersionSource | undefined, onFailure: () => void) {
  return useLoaded(
    (signal) =>
      source &&
      openVersion(source, signal).catch(() => {
        // After an abort nobody waits for this version any more, so its failure brings neither a
        // message nor `onFailure`.
        if (signal.aborted) return undefined;
        notify.error(
          `${source.name} lässt sich nicht öffnen. Geschützte Dateien erst öffnen und den Schutz entfernen.`,
        );
        onFailure();
        return undefined;
      }),
    [source],
  ).value;
}

/** Follows the document through undo and redo. Other options compare the words again and read nothing. */
export function useComparison(
  doc: OpenDocument,
  other: OpenVersion | undefined,
  swapped: boolean,
  { ignoreCase, ignorePunctuation }: CompareOptions,
) {
  const [progress, setProgress] = useState(0);
  // Depends on the bytes, not on the whole record: an edit or an undo opens the document again,
  // another change to the record doesn't.
  const own = useLoaded((signal) => other && openVersion(sourceOfDocument(doc), signal), [doc.bytes, other]);
  // The first of the pair counts as the old version. Swapping only turns the pair around and opens
  // nothing again. Without the memo each render would make a new pair, and the reading below would
  // start over.
  const versions = useMemo(
    (): Pair<OpenVersion> | undefined => own.value && other && (swapped ? [other, own.value] : [own.value, other]),
    [own.value, other, swapped],
  );
  const read = useLoaded(
    async (signal): Promise<Pair<VersionText> | undefined> => {
      setProgress(0);
      if (!versions) return undefined;
      // Rounded to hundredths, so 0.4567 becomes 0.46 and many small reports end in the same
      // state, which needs no new render. A reading that was aborted must not overwrite the
      // progress of its successor.
      const report = (fraction: number) => signal.aborted || setProgress(Math.round(fraction * 100) / 100);
      const [before, after] = await readVersions([versions[0].written, versions[1].written], signal, report);
      return [
        await nameNotedScans(before, versions[0].file, signal),
        await nameNotedScans(after, versions[1].file, signal),
      ];
    },
    [versions],
  );
  const texts = read.value;
  const formats = useLoaded((signal) => texts && compareFormats(texts, signal), [texts]);
  // The texts travel with their words, so that `result` can tell whether the words belong to the
  // current texts. The two options are listed one by one, as a caller may pass a new object on
  // each render.
  const words = useLoaded(
    async (signal) => texts && { texts, ...(await compareWords(texts, { ignoreCase, ignorePunctuation }, signal)) },
    [texts, ignoreCase, ignorePunctuation],
    { keep: true },
  );

  // One flag for all four steps: if several fail together there is one message, and the next comes
  // only after the flag has been false in between.
  const failed = [own, read, formats, words].some(({ error }) => error);
  useEffect(() => {
    if (failed) notify.error(COMPARE_FAILURE);
  }, [failed]);
  const pairs = useMemo(() => texts && pairPages([texts[0].texts, texts[1].texts]), [texts]);
  const result = useMemo(() => {
    // Formats and words finish independently. Words that still belong to earlier texts would mix
    // the changes of two comparisons in one list, so there is no result until all parts fit
    // together.
    if (!versions || !texts || !pairs || !formats.value || !words.value || words.value.texts !== texts)
      return undefined;
    const pageTexts = [ownTexts(texts[0]), ownTexts(texts[1])] as const;
    return {
      versions,
      pairs,
      pageTexts,
      missingText: findMissingText(pageTexts, [versions[0].written.isPureXfa, versions[1].written.isPureXfa]),
      passages: words.value.passages,
      changes: [...words.value.changes, ...formats.value],
      notCompared: pagesNotCompared(...texts),
    };
  }, [versions, texts, pairs, formats.value, words.value]);
  return { result, failed, progress };
}

/**
 * Derived from the hook, so that a field added to `result` is in the type as well.
 */
export type Comparison = NonNullable<ReturnType<typeof useComparison>['result']>;
