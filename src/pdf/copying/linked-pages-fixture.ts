/** For tests: a document whose pages hang together in every way that pulls one page's content along with another. */

import { decodePDFRawStream, type PDFDocument, PDFName, PDFRawStream, PDFString } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { createPdf, loadPdf, savePdf } from '../document.ts';

/**
 * Three pages with one list of resources. Page N shows "TEXT-N" and the form "FORM-N", and has a widget of the field
 * "Person.FeldN" with the value "WERT-N". Page 1 links to page 3, and to page 2 by the name "zwei". Its form is in a
 * layer that is switched off. The resources of the fields hold one more "FORM-2".
 */
export async function linkedPages(): Promise<PDFDocument> {
  const doc = await createPdf();
  const { context } = doc;
  const pages = [1, 2, 3].map(() => doc.addPage([200, 200]));
  const layer = context.register(context.obj({ Type: 'OCG', Name: PDFString.of('Entwurf') }));
  doc.catalog.set(PDFName.of('OCProperties'), context.obj({ OCGs: [layer], D: { OFF: [layer], Order: [layer] } }));
  const resources = context.nextRef();
  const form = (number: number) =>
    context.register(
      context.stream(`BT /F1 9 Tf 20 60 Td (FORM-${number}) Tj ET`, {
        Subtype: 'Form',
        BBox: [0, 0, 200, 200],
        Resources: resources,
        OC: number === 1 ? layer : undefined,
      }),
    );
  const Font = { F1: { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica' } };
  context.assign(resources, context.obj({ Font, XObject: { X1: form(1), X2: form(2), X3: form(3) } }));
  const person = context.nextRef();
  const Rect = [20, 20, 120, 40];
  const widgets = pages.map((page, index) => {
    const number = index + 1;
    const content = `BT /F1 12 Tf 20 100 Td (TEXT-${number}) Tj ET /X${number} Do`;
    page.node.set(PDFName.Contents, context.register(context.stream(content)));
    page.node.set(PDFName.Resources, resources);
    const [T, V] = [PDFString.of(`Feld${number}`), PDFString.of(`WERT-${number}`)];
    const widget = context.register(
      context.obj({ Type: 'Annot', Subtype: 'Widget', FT: 'Tx', T, V, Rect, P: page.ref, Parent: person }),
    );
    const link = (entries: object) => context.register(context.obj({ Subtype: 'Link', Rect, ...entries }));
    const links = [link({ Dest: [pages[2].ref, 'Fit'] }), link({ A: { S: 'GoTo', D: PDFString.of('zwei') } })];
    page.node.set(PDFName.Annots, context.obj(number === 1 ? [widget, ...links] : [widget]));
    return widget;
  });
  context.assign(person, context.obj({ T: PDFString.of('Person'), Kids: widgets }));
  const DA = PDFString.of('/F1 9 Tf 0 g');
  doc.catalog.set(
    PDFName.of('AcroForm'),
    context.obj({ Fields: [person], DA, DR: { Font, XObject: { FRM: form(2) } } }),
  );
  const Names = [PDFString.of('zwei'), [pages[1].ref, 'XYZ', 0, 150, 0]];
  doc.catalog.set(PDFName.of('Names'), context.obj({ Dests: { Names } }));
  return loadPdf(await savePdf(doc));
}

/** Which of the marks above stand anywhere in the file, sorted. */
export async function marksIn(bytes: Uint8Array): Promise<string[]> {
  const texts = (await loadPdf(bytes)).context
    .enumerateIndirectObjects()
    .map(([, object]) =>
      object instanceof PDFRawStream ? decodeLatin1(decodePDFRawStream(object).decode()) : `${object}`,
    );
  return [...new Set(texts.join().match(/(TEXT|FORM|WERT)-\d/g))].sort();
}
