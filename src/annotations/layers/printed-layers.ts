/** The platform's viewer prints all layers, hidden ones too. So what mustn't be on paper is taken out first. */

import { PDFArray, PDFDict, type PDFDocument, PDFRef } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { savePdf } from '../../pdf/document.ts';
import { loadPdfForChange } from '../../pdf/document-cache.ts';
import { dictAt, dictsAt, hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { removeHiddenLayers } from '../../protection/sanitising/remove-hidden-layers.ts';
import { layersInView } from '../../viewer/view-commands.ts';
import { annotationId } from '../builders/find-annotation.ts';
import { switchLayers } from './switch-layers.ts';

/** Layers that the document switches on for printing, whether they are shown or not. */
function wantedOnPaper(doc: PDFDocument): Set<string> {
  const view = dictAt(dictAt(doc.catalog, 'OCProperties'), 'D');
  const layers = dictsAt(view, 'AS')
    .filter((rule) => hasName(rule, 'Event', 'Print'))
    .flatMap((rule) => rule.lookupMaybe(pdfName('OCGs'), PDFArray)?.asArray() ?? [])
    .filter((layer) => layer instanceof PDFRef);
  const isOn = (layer: PDFRef) =>
    hasName(dictAt(dictAt(doc.context.lookupMaybe(layer, PDFDict), 'Usage'), 'Print'), 'PrintState', 'ON');
  return new Set(layers.filter(isOn).map(annotationId));
}

/** The same bytes when there is nothing hidden in them. `proxy` shows the document that `bytes` were saved from. */
export async function withoutHiddenLayers(
  bytes: Uint8Array,
  proxy: PDFDocumentProxy,
  viewId: string,
): Promise<Uint8Array> {
  const asOpened = await proxy.getOptionalContentConfig({ intent: 'display' });
  if ([...asOpened].length === 0) return bytes;
  const [onPaper, inView, doc] = await Promise.all([
    proxy.getOptionalContentConfig({ intent: 'print' }),
    layersInView(viewId),
    loadPdfForChange(bytes),
  ]);
  const wanted = wantedOnPaper(doc);
  // As the person has switched them, the others as the document wants them on paper.
  const layers = Array.from(onPaper, ([layer, { visible }]): [string, { visible: boolean }] => {
    const shown: boolean | undefined = inView?.getGroup(layer)?.visible;
    const isSwitched = shown !== undefined && shown !== asOpened.getGroup(layer)?.visible;
    return [layer, { visible: isSwitched ? shown : visible || wanted.has(layer) }];
  });
  switchLayers(doc, layers);
  return removeHiddenLayers(doc) > 0 ? savePdf(doc) : bytes;
}
