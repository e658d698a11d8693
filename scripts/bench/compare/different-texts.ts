/*
 * Compares two documents without a common word in the program's window and reports added memory,
 * longest block and duration. A timer watches for blocks while a loop asks for the memory until
 * the list of changes has its first entry.
 */
import { StandardFonts } from '@cantoo/pdf-lib';
import { createPdf, savePdf } from '../../../src/pdf/document.ts';
import { delay } from '../../../src/pdf/pause.ts';
import { toggleTool } from '../../../src/workspace/documents/document-store.ts';
import { handOffForCompare } from '../../../src/workspace/documents/versions/compare-handoff.ts';
import { openDocumentBytes } from '../../../src/workspace/files/open-document.ts';
import { pageStands, showProgram } from '../program-window.tsx';

/** 20 pages of 50 lines of 10 words, none of them twice. */
async function words(prefix: string): Promise<Uint8Array> {
  const doc = await createPdf();
  const font = doc.embedStandardFont(StandardFonts.Helvetica);
  let count = 0;
  // The count runs on over lines and pages up to 10,000 words, and the prefix keeps the words of
  // one document out of the other.
  const line = () => Array.from({ length: 10 }, () => prefix + count++).join(' ');
  for (let page = 0; page < 20; page++) {
    const text = Array.from({ length: 50 }, line).join('\n');
    doc.addPage().drawText(text, { font, size: 10, lineHeight: 15, x: 50, y: 790 });
  }
  return savePdf(doc);
}

/** From opening the tool until its result is drawn: the most memory it adds, and the longest block of the window. */
export async function measure(): Promise<string> {
  showProgram();
  const id = (await openDocumentBytes('Neu.pdf', await words('neu')))!;
  handOffForCompare(id, { name: 'Alt.pdf', bytes: await words('alt') });
  await pageStands(id);
  await delay(2000);
  // The start values are taken after two seconds of rest, so that opening the document doesn't
  // count.
  const [before, start] = [await window.browserMemory(), performance.now()];
  let [last, longest, most] = [start, 0, before];
  const timer = setInterval(() => {
    // The timer has no delay of its own, so a long gap between two calls is time in which the
    // window was blocked.
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
  });
  toggleTool(id, 'compare');
  while (!document.querySelector('[aria-label=Änderungen] li')) {
    most = Math.max(most, await window.browserMemory());
    await delay(100);
  }
  const time = performance.now() - start;
  // The duration is already fixed here. The timer runs on for a moment, because a block shows only
  // in the first call after it.
  await delay(300);
  clearInterval(timer);
  most = Math.max(most, await window.browserMemory());
  return `${Math.round((most - before) / 1e6)} MB more, longest block ${Math.round(longest)} ms, done in ${Math.round(time)} ms`;
}
