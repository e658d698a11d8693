/*
 * Drives the organiser's commands on real documents and checks what comes of them. The first three
 * tests build a PDF with linkedPages, open it through openDocumentBytes and give its proxy to an
 * organiser; afterwards they load the stored bytes again or read the toasts. The last one opens no
 * document: it plays a second window by a BroadcastChannel of the clipboard's name and checks what
 * goes over it. Clipboard and toasts are module state that outlives a test, so the helpers that
 * read toasts clear them too.
 */
import { afterEach, expect, test } from 'vitest';
import { bytesEqual } from '../../formats/bytes.ts';
import { linkedPages } from '../../pdf/copying/linked-pages-fixture.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { dictsAt } from '../../pdf/objects/dict-entries.ts';
import { readOutline, writeOutline } from '../../pdf/outline/outline.ts';
import { addRedactionMark } from '../../protection/redaction/redaction-marks.ts';
import { MARKED_TEXT_WARNING } from '../../protection/sanitising/staying-text.ts';
import { toastStore } from '../../ui/notify.ts';
import { until } from '../../viewer/view-fixture.tsx';
import { documentStore, getDocument } from '../../workspace/documents/document-store.ts';
import { undoEdit } from '../../workspace/documents/undo.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import type { PageOrigin } from '../lost-restrictions.ts';
import { bookmark } from '../pages-fixture.ts';
import { createOrganiser } from './organiser-store.ts';
import { copiedPages, keepCopied } from './page-clipboard.ts';
import { cut, extract, openPrintLayout, PRINT_LAYOUTS, paste } from './page-copies.ts';
import { type CopiedPages, rotate } from './page-edits.ts';

afterEach(() => documentStore.setState({ docs: [], active: null }));

test('pages that are cut and pasted in their document keep their bookmarks and the links to them', async () => {
  const source = await linkedPages();
  // Pages count from 0: "zwei" points at the second page, and "drei" beneath it at the third.
  writeOutline(source, [bookmark('zwei', 1, [bookmark('drei', 2)])]);
  const id = (await openDocumentBytes('Akte.pdf', await savePdf(source)))!;
  const organiser = createOrganiser(id, getDocument(id)!.proxy);
  /** The bookmarks, and how many links and fields each page has. */
  const state = async () => {
    const doc = await loadPdf(getDocument(id)!.bytes);
    return [readOutline(doc), doc.getPages().map(({ node }) => dictsAt(node, 'Annots').length)];
  };

  await cut(organiser, [1]);
  // The cut takes "zwei" along, so "drei" moves up to the top level, and its page is now 1 instead
  // of 2.
  const without = [[bookmark('drei', 1)], [2, 1]];
  expect(await state()).toEqual(without);
  await paste(organiser, 0);
  // At gap 0 the page comes first. "zwei" is back with "drei" beneath it, and the page that had 2
  // entries left has 3 again: its link to the pasted page has returned.
  expect(await state()).toEqual([[bookmark('zwei', 0, [bookmark('drei', 2)])], [1, 3, 1]]);
  expect([...organiser.store.getState().selected]).toEqual([0]);

  // One undo takes back the paste alone, which leaves the document as it was after the cut.
  await undoEdit(id);
  expect(await state()).toEqual(without);
  organiser.followDocument();
  await rotate(organiser, [0], 90);
  // What was done in between must stay.
  await paste(organiser, 0);
  const doc = await loadPdf(getDocument(id)!.bytes);
  // The page turned at index 0 is now at 1, behind the pasted one. Had the paste brought back the
  // document from before the cut, the 90 would be gone.
  expect(doc.getPages().map((page) => page.getRotation().angle)).toEqual([0, 90, 0]);
});

test('extracted pages and print layouts say that what is only marked for redaction goes along', async () => {
  const source = await linkedPages();
  // The mark is on page 1 alone. Extracting page 0 must therefore stay silent, while a print
  // layout takes the whole document and has to warn.
  addRedactionMark(source, 1, { rect: [50, 50, 90, 70] }, { reason: '' });
  const id = (await openDocumentBytes('Akte.pdf', await savePdf(source)))!;
  const organiser = createOrganiser(id, getDocument(id)!.proxy);
  const isTold = async (making: Promise<unknown>) => {
    await making;
    const { toasts } = toastStore.getState();
    // Cleared after reading, or the warning of one command would count for the next.
    toastStore.setState({ toasts: [] });
    return toasts.some(({ text }) => text === MARKED_TEXT_WARNING);
  };
  expect(await isTold(extract(organiser, [0], 'tab'))).toBe(false);
  expect(await isTold(extract(organiser, [1], 'tab'))).toBe(true);
  expect(await isTold(openPrintLayout(organiser, PRINT_LAYOUTS[2]))).toBe(true);
});

test('an extracted page says that it brings switched-off layers, covered text and the title of its document', async () => {
  const source = await linkedPages();
  source.setTitle('Angebot Müller');
  // All pages but the first get a rectangle over their text, so the two extracts below have
  // different things to tell.
  for (const page of source.getPages().slice(1)) page.drawRectangle({ x: 15, y: 95, width: 99, height: 20 });
  const id = (await openDocumentBytes('Akte.pdf', await savePdf(source)))!;
  const organiser = createOrganiser(id, getDocument(id)!.proxy);
  const told = async (page: number) => {
    await extract(organiser, [page], 'tab');
    // extract doesn't wait for noteStayingText, so this toast may come after the command has
    // settled.
    const notice = await until(() => toastStore.getState().toasts.find(({ text }) => text.startsWith('Geht mit')));
    toastStore.setState({ toasts: [] });
    return notice.text.split(': ')[1];
  };
  expect(await told(0)).toBe('ausgeschaltete Ebenen, der Titel „Angebot Müller“.');
  expect(await told(1)).toBe('Text unter Flächen oder Bildern, der Titel „Angebot Müller“.');
});

test('other windows get copied scans as a Blob, which needs no memory there, but those of protected documents as they are', async () => {
  const other = new BroadcastChannel('parvela.pages');
  // To be called before the copying starts, as a channel doesn't keep messages for later
  // listeners. What comes without pages, such as the word that a copy has begun, is passed over.
  const sent = () =>
    new Promise<{ at: number; pages: CopiedPages }>((resolve) => {
      other.onmessage = ({ data }) => data.pages && resolve(data);
    });
  const scan = new Uint8Array(9 * 1024 * 1024).fill(7);
  const copyOf = (isConfidential: boolean): CopiedPages => {
    return { bytes: scan, count: 1, missing: '', missingElsewhere: '', origin: { isConfidential } as PageOrigin };
  };
  let message = sent();
  keepCopied(Promise.resolve(copyOf(true)));
  expect((await message).pages.bytes).toBeInstanceOf(Uint8Array);
  message = sent();
  keepCopied(Promise.resolve(copyOf(false)));
  const { at, pages } = await message;
  expect(pages.bytes).toBeInstanceOf(Blob);

  // Whoever pastes while the other window is still copying means those pages, not the ones before.
  const isBegun = sent();
  // One more than the last copy's time makes this the latest copy. The question behind it is
  // answered with this window's own copy, and as messages keep their order, that answer proves
  // that the first one was handled.
  other.postMessage({ at: at + 1 });
  other.postMessage('what is copied?');
  await isBegun;
  const pasted = copiedPages();
  // The same time as announced, which is how the waiting paste gets these pages. The count of 2
  // tells them from the earlier copy with 1, and the Blob has to come back as bytes.
  other.postMessage({ at: at + 1, pages: { ...pages, count: 2 } });
  const { count, bytes } = (await pasted)!;
  expect([count, bytesEqual(bytes, scan)]).toEqual([2, true]);
  other.close();
});
