/*
 * Prints documents through `printDocument` and looks at the two ways to paper: the invisible
 * frame, found by its title, and the pictures under `.pv-print`. The stores, timers and mocks are
 * shared between the tests and reset after each one. A frame in the page is not part of that
 * reset, so a test that leaves one behind removes it itself, else the next test would find it
 * under the same title.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { createPdf, savePdf } from '../../../pdf/document.ts';
import { promptStore } from '../../../ui/prompt-store.ts';
import { documentStore } from '../../documents/document-store.ts';
import { registerDraftEditor } from '../../documents/open-drafts.ts';
import { openDocumentBytes } from '../open-document.ts';
import { printDocument } from './print-pdf.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  documentStore.setState({ docs: [], active: null });
});

async function openLetter(...sizes: [number, number][]) {
  const doc = await createPdf();
  // The square sits at the origin, which in a PDF is the bottom left corner, so a page printed
  // upside down can be told from an upright one.
  for (const size of sizes) doc.addPage(size).drawRectangle({ x: 0, y: 0, width: 30, height: 30 });
  return (await openDocumentBytes('Brief.pdf', await savePdf(doc)))!;
}

const printFrame = () => document.querySelector<HTMLIFrameElement>('iframe[title="Druck: Brief.pdf"]');

test.each(['saves PDF files', 'never shows the frame'])(
  'a browser that %s prints pictures of the pages',
  async (how) => {
    const id = await openLetter([300, 600], [600, 300]);
    const showsPdf = how !== 'saves PDF files';
    vi.spyOn(navigator, 'pdfViewerEnabled', 'get').mockReturnValue(showsPdf);
    const silence = (event: Event) => event.stopImmediatePropagation();
    window.addEventListener('load', silence, { capture: true });
    onTestFinished(() => window.removeEventListener('load', silence, { capture: true }));
    const printed: number[][] = [];
    // The sheets are read at the moment of printing, because the `afterprint` event below makes
    // `printSheets` take them out again.
    vi.spyOn(window, 'print').mockImplementation(() => {
      for (const image of document.querySelectorAll<HTMLImageElement>('.pv-print img')) {
        const { width, height } = image.parentElement!.style;
        const canvas = new OffscreenCanvas(image.naturalWidth, image.naturalHeight).getContext('2d')!;
        canvas.drawImage(image, 0, 0);
        const redAt = (y: number) => canvas.getImageData(5, y, 1, 1).data[0];
        printed.push([parseFloat(width), parseFloat(height), redAt(5), redAt(image.naturalHeight - 5)]);
      }
      window.dispatchEvent(new Event('afterprint'));
    });
    // Only timeouts are faked, and they also run on by themselves, so drawing the pages goes on
    // while the test can still jump ahead.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
    await printDocument(id);
    expect(printFrame() !== null).toBe(showsPdf);
    // As long as the frame waits for its `load` event before it is removed and pictures are drawn
    // instead.
    vi.advanceTimersByTime(8000);
    await expect.poll(() => printed).toHaveLength(2);
    // 300 by 600 points at 96/72 give 400 by 800 CSS pixels. Near the top the paper is white
    // (255), near the bottom lies the black square (0).
    expect(printed).toEqual([
      [400, 800, 255, 0],
      [800, 400, 255, 0],
    ]);
    expect(document.querySelector('.pv-print') ?? printFrame()).toBeNull();
  },
);

test('what is printed stays there for as long as the print dialog has the focus, and until its pages are drawn', async () => {
  const id = await openLetter(...Array<[number, number]>(40).fill([300, 300]));
  vi.spyOn(navigator, 'pdfViewerEnabled', 'get').mockReturnValue(true);
  await printDocument(id);
  const frame = printFrame()!;
  const print = vi.fn();
  Object.defineProperty(frame, 'contentWindow', { value: { focus() {}, print } });
  // `clearTimeout` stays real, since the frame's wait for its `load` event was started with the
  // real clock.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const focus = vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  frame.dispatchEvent(new Event('load'));
  expect(print).toHaveBeenCalled();
  // Without the focus the checks at 60, 120 and 180 seconds each only start another one.
  vi.advanceTimersByTime(200_000);
  expect(frame.isConnected).toBe(true);
  focus.mockReturnValue(true);
  // The check at 240 seconds finds the focus. From then on 40 pages get 3 seconds each, so the
  // frame stays until 360 seconds: it is there at 300 and gone at 380.
  vi.advanceTimersByTime(100_000);
  expect(frame.isConnected).toBe(true);
  vi.advanceTimersByTime(80_000);
  expect(frame.isConnected).toBe(false);
});

test('typed text that could not be written is missed only after a question', async () => {
  const id = await openLetter([300, 300]);
  vi.spyOn(navigator, 'pdfViewerEnabled', 'get').mockReturnValue(true);
  let isTyping = true;
  onTestFinished(() => {
    isTyping = false;
  });
  registerDraftEditor({ name: 'line', isTyping: () => isTyping, write: async () => false, discard() {} });
  for (const [answer, isPrinted] of [['back', false] as const, ['leave', true] as const]) {
    const printing = printDocument(id);
    await expect.poll(() => promptStore.getState().confirm?.title).toBe('Ohne den getippten Text weiter?');
    promptStore.getState().confirm!.resolve(answer);
    await printing;
    expect(printFrame() !== null).toBe(isPrinted);
  }
  printFrame()!.remove();
});

test('a damaged file without its head is printed too', async () => {
  const doc = await createPdf();
  doc.addPage();
  // Cuts the first eight bytes off, so that `bytesForPrinting` finds no `%PDF-` and writes the
  // file anew.
  const id = (await openDocumentBytes('Brief.pdf', (await savePdf(doc)).slice('%PDF-1.7'.length)))!;
  vi.spyOn(navigator, 'pdfViewerEnabled', 'get').mockReturnValue(true);
  await printDocument(id);
  expect(await (await fetch(printFrame()!.src)).text()).toMatch(/^%PDF-/);
  printFrame()!.remove();
});
