import { PDFWorker } from 'pdfjs-dist';
import { expect, test } from 'vitest';
import { createPdf, savePdf } from '../document.ts';
import { ENGINE_WORKER } from '../engine-worker.ts';
import { openRenderDocument } from '../render-document.ts';
import { withPageCanvas } from './page-canvas.ts';

const PASSED = 24;

async function scan(): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(2400, 1800);
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#3060c0';
  context.fillRect(0, 0, 2400, 1800);
  const jpeg = await (await canvas.convertToBlob({ type: 'image/jpeg' })).arrayBuffer();
  const pdf = await createPdf();
  for (let page = 0; page <= PASSED; page++) {
    pdf.addPage([400, 300]).drawImage(await pdf.embedJpg(jpeg), { width: 400, height: 300 });
  }
  return savePdf(pdf);
}

test('pictures of pages that only flew past are not decoded, and the page where one stops is drawn', async () => {
  const port = new Worker(ENGINE_WORKER, { type: 'module' });
  let pictures = 0;
  port.addEventListener('message', ({ data }) => {
    if (data.action === 'obj') pictures++;
  });
  const worker = new PDFWorker({ port: port as unknown as null });
  const proxy = await openRenderDocument(await scan(), { worker });
  const pages = await Promise.all(Array.from({ length: PASSED }, (_, index) => proxy.getPage(index + 1)));
  const drawn = pages.map((page) => {
    const canvas = document.createElement('canvas');
    const task = page.render({ canvas, viewport: page.getViewport({ scale: 0.1 }) });
    return { page, task, end: task.promise.catch(() => {}) };
  });
  for (const { page, task, end } of drawn) {
    task.cancel();
    await end;
    page.cleanup();
  }
  const colour = await withPageCanvas(await proxy.getPage(PASSED + 1), { scale: 0.1 }, ({ context }) =>
    Array.from(context.getImageData(9, 9, 1, 1).data),
  );
  for (const [index, part] of [0x30, 0x60, 0xc0, 0xff].entries())
    expect(Math.abs(colour[index] - part)).toBeLessThan(6);
  expect(pictures).toBeLessThan(PASSED / 2);
  await proxy.loadingTask.destroy();
  worker.destroy();
  port.terminate();
});
