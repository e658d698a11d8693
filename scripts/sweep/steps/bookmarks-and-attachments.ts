/** A bookmark and a file are added: mutool and pdfdetach find them, and what was there before, as the panels do. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { attachmentBytes, listAttachments } from '../../../src/annotations/attachments/list-attachments.ts';
import { type Bookmark, listBookmarks } from '../../../src/annotations/bookmarks/list-bookmarks.ts';
import { shownOutlineNode } from '../../../src/annotations/bookmarks/outline-edits.ts';
import { collectElements } from '../../../src/annotations/elements/collect-elements.ts';
import { bytesEqual } from '../../../src/formats/bytes.ts';
import { attachFile } from '../../../src/pdf/attachments/embedded-files.ts';
import { modifyPdf } from '../../../src/pdf/document.ts';
import { readOutline, writeOutline } from '../../../src/pdf/outline/outline.ts';
import { PdfError } from '../../../src/pdf/pdf-error.ts';
import { openRenderDocument } from '../../../src/pdf/render-document.ts';
import { runJudge } from '../../judges/judge.ts';
import { Refused, type SweepStep, UnreadableFile } from '../step.ts';

/**
 * The proxy is destroyed once the reading has settled, whether it succeeded or failed. The result
 * must therefore be complete by then: anything that still needs the proxy has to be awaited inside
 * read.
 */
async function shown<Result>(bytes: Uint8Array, read: (proxy: PDFDocumentProxy) => Promise<Result>): Promise<Result> {
  const proxy = await openRenderDocument(bytes);
  return read(proxy).finally(() => proxy.loadingTask.destroy());
}

/**
 * Meant for the first reading of the input only. The same failure on the saved bytes is not
 * translated and so counts as an error of the program.
 */
function unreadable(error: Error): never {
  throw new UnreadableFile(error.message);
}

/**
 * A PdfError from loading, changing or saving becomes a refusal with its own message; anything
 * else is passed on as it is.
 */
function changed(bytes: Uint8Array, change: (doc: PDFDocument) => void): Promise<Uint8Array> {
  return modifyPdf(bytes, change).catch((error) => {
    throw error instanceof PdfError ? new Refused(error.message) : error;
  });
}

/** Depth, title and page of each bookmark. */
async function mutoolOutline(bytes: Uint8Array): Promise<string[]> {
  const { stdout } = await runJudge('mutool', ['show', 'a.pdf', 'outline'], { 'a.pdf': bytes });
  // The tabs stay in the row, so a bookmark that moves to another depth no longer matches. A
  // bookmark without a page gives a row ending in "undefined", which still compares equal before
  // and after.
  return [...stdout.matchAll(/^[-+|](\t+".*")\t(#page=\d+)?/gm)].map(([, title, page]) => `${title} ${page}`);
}

/**
 * Parents come before their children, and a path holds the index at each level: the second child
 * of the first bookmark has the path [0, 1].
 */
const rowsOf = (nodes: Bookmark[], above: number[] = []): { title: string; path: number[] }[] =>
  nodes.flatMap(({ title, children }, index) => [
    { title, path: [...above, index] },
    ...rowsOf(children, [...above, index]),
  ]);

export const addBookmarkStep: SweepStep = {
  name: 'bookmarks: add one',
  endings: ['pdf'],
  share: 0.08,
  async run({ bytes }) {
    const rows = rowsOf(await shown(bytes, listBookmarks).catch(unreadable));
    const saved = await changed(bytes, (doc) => {
      const nodes = readOutline(doc);
      // The titles and paths the panel listed are passed on against the outline read from the
      // file. The new bookmark is added last at the top level, so the existing paths keep their
      // indexes.
      for (const { path, title } of rows) shownOutlineNode(nodes, path, title);
      writeOutline(doc, [...nodes, { title: 'Neu', target: { kind: 'page', page: 0 }, children: [], open: false }]);
    });
    // The collected elements are not used; this only fails the step if collecting them from the
    // saved file throws.
    await shown(saved, (proxy) => collectElements({ bytes: saved, proxy }));
    const [before, after] = [await mutoolOutline(bytes), await mutoolOutline(saved)];
    // Pages count from 0 in the target and from 1 in mutool, hence #page=1 for page 0. This search
    // ignores how often a row occurs, so a lost duplicate shows only in the count below.
    const lost = [...before, '\t"Neu" #page=1'].find((row) => !after.includes(row));
    if (lost) throw new Error(`mutool misses ${lost.trim()}`);
    if (after.length !== rows.length + 1) throw new Error(`mutool lists ${after.length}, the panel ${rows.length + 1}`);
    return rows.length > 0 ? 'own bookmarks kept' : undefined;
  },
};

async function detached(bytes: Uint8Array): Promise<Uint8Array[]> {
  const { stdout } = await runJudge('pdfdetach', ['-list', 'a.pdf'], { 'a.pdf': bytes });
  const contents: Uint8Array[] = [];
  // The number at the start of the list is the count, and -save takes numbers from 1. If no number
  // can be read, the comparison with NaN is false and the list stays empty.
  for (let number = 1; number <= Number.parseInt(stdout, 10); number++) {
    const { files } = await runJudge('pdfdetach', ['-save', `${number}`, '-o', 'out', 'a.pdf'], { 'a.pdf': bytes });
    if (files.out) contents.push(files.out);
  }
  return contents;
}

export const attachFileStep: SweepStep = {
  name: 'attachments: add one',
  endings: ['pdf'],
  share: 0.08,
  async run({ bytes }) {
    const before = await shown(bytes, listAttachments).catch(unreadable);
    // Every byte value from 0 to 255 occurs once, so a conversion to text or of line ends on the
    // way would show.
    const content = Uint8Array.from({ length: 256 }, (_, byte) => byte);
    // The name has an umlaut, a space and an unpaired bracket, which needs escaping in a literal
    // PDF string.
    const saved = await changed(bytes, (doc) => attachFile(doc, 'Prüfung (1.bin', content));
    // The contents are fetched while the proxy is still open. An attachment that can't be read
    // becomes undefined but keeps its place, so it still counts in the comparison of numbers.
    const listed = await shown(saved, async (proxy) =>
      Promise.all((await listAttachments(proxy)).map(({ id }) => attachmentBytes(proxy, id).catch(() => undefined))),
    );
    if (listed.length !== before.length + 1) throw new Error(`${before.length} attachments became ${listed.length}`);
    const after = await detached(saved);
    const wanted = [content, ...(await detached(bytes)), ...listed];
    // Contents are compared, not names or order. Empty and unreadable entries are skipped, since
    // there are no bytes to look for.
    if (wanted.some((file) => file?.length && !after.some((found) => bytesEqual(file, found)))) {
      throw new Error('pdfdetach does not get every file back');
    }
    return before.length > 0 ? 'own attachments kept' : undefined;
  },
};
