/*
 * Runs withoutHiddenLayers on small real PDFs and reads back which layers are left for paper.
 * makePlan gives each layer a rectangle of its own width, so the widths that widthsOnPaper finds
 * in the drawing operations name the remaining layers. The first test lets the document's settings
 * decide and then adds a view with switched layers; the second expects untouched bytes.
 */
import { endMarkedContent, PDFName, PDFOperator, PDFString } from '@cantoo/pdf-lib';
import { expect, onTestFinished, test } from 'vitest';
import { createPdf, loadPdf, savePdf } from '../../pdf/document.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { registerViewer, unregisterViewer, type ViewerEntry } from '../../viewer/registry.ts';
import { withoutHiddenLayers } from './printed-layers.ts';

/** Each layer draws a square as wide as its place in the list. */
async function makePlan(usages: object[], off: number[]) {
  const doc = await createPdf();
  const { context } = doc;
  const page = doc.addPage([300, 300]);
  const layers = usages.map((Usage, index) =>
    context.register(context.obj({ Type: 'OCG', Name: PDFString.of(`${index + 1}`), Usage } as never)),
  );
  const AS = [{ Event: 'Print', Category: ['Print'], OCGs: layers }];
  // `off` holds widths, which start at 1, so [2, 5] switches off the second and fifth layer.
  const D = { OFF: off.map((width) => layers[width - 1]), AS };
  doc.catalog.set(PDFName.of('OCProperties'), context.obj({ OCGs: layers, D }));
  const names = context.obj(Object.fromEntries(layers.map((layer, index) => [`L${index + 1}`, layer])));
  page.node.Resources()!.set(PDFName.of('Properties'), names);
  for (const width of layers.keys()) {
    // What is drawn up to the end of the marked content belongs to the layer that the page's
    // Properties list under this name.
    page.pushOperators(PDFOperator.of('BDC' as never, [PDFName.of('OC'), PDFName.of(`L${width + 1}`)]));
    page.drawRectangle({ x: 40 * width, y: 40, width: width + 1, height: 30 });
    page.pushOperators(endMarkedContent());
  }
  const bytes = await savePdf(doc);
  const proxy = await openRenderDocument(bytes);
  onTestFinished(() => proxy.loadingTask.destroy());
  // The rendering engine's form of a layer id: object 4 of generation 0 is "4R".
  return { bytes, proxy, ids: layers.map(({ objectNumber }) => `${objectNumber}R`) };
}

/** Without the document's settings for layers, as the platform prints it. */
async function widthsOnPaper(bytes: Uint8Array): Promise<number[]> {
  const doc = await loadPdf(bytes);
  // With these settings gone, nothing counts as hidden, so a layer is missing only if its content
  // was really taken out.
  doc.catalog.delete(PDFName.of('OCProperties'));
  const proxy = await openRenderDocument(await savePdf(doc));
  const { argsArray } = await (await proxy.getPage(1)).getOperatorList();
  await proxy.loadingTask.destroy();
  // For a drawn path the third argument is its bounding box, from which the width follows.
  const boxes = argsArray.flatMap((args) => (args?.[2] instanceof Float32Array ? [args[2]] : []));
  return boxes.map(([left, , right]) => Math.round(right - left));
}

test('paper shows the layers that are switched on, and of the others those that the document wants there', async () => {
  const onlyScreen = { View: { ViewState: 'ON' }, Print: { PrintState: 'OFF' } };
  const onlyPaper = { View: { ViewState: 'OFF' }, Print: { PrintState: 'ON' } };
  const { bytes, proxy, ids } = await makePlan([{}, {}, onlyScreen, onlyPaper, onlyPaper], [2, 5]);
  expect(await widthsOnPaper(bytes)).toEqual([1, 2, 3, 4, 5]);
  // Layer 2 is off and layer 3 is unwanted on paper. Layer 5 is off too, but its PrintState brings
  // it back.
  expect(await widthsOnPaper(await withoutHiddenLayers(bytes, proxy, 'plan'))).toEqual([1, 4, 5]);

  const inView = await proxy.getOptionalContentConfig({ intent: 'display' });
  inView.setVisibility(ids[0], false);
  inView.setVisibility(ids[1], true);
  registerViewer('plan', { viewer: { optionalContentConfigPromise: Promise.resolve(inView) } } as ViewerEntry);
  onTestFinished(() => unregisterViewer('plan'));
  // Layers 1 and 2 follow the switches made in the view. Layer 3 shows there as it did on opening,
  // so the document still decides and keeps it off paper.
  expect(await widthsOnPaper(await withoutHiddenLayers(bytes, proxy, 'plan'))).toEqual([2, 4, 5]);
});

test('a document whose layers all show is printed as it is', async () => {
  const { bytes, proxy } = await makePlan([{}], []);
  // toBe asks for the very same array, not for an equal copy.
  expect(await withoutHiddenLayers(bytes, proxy, 'plan')).toBe(bytes);
});
