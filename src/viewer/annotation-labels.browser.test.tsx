import { type PDFContext, PDFName, PDFString } from '@cantoo/pdf-lib';
import { afterEach, expect, test } from 'vitest';
import { getPageView } from './registry.ts';
import { A5, makePages, openTestDocument, type ShownView, showDocument, until } from './view-fixture.tsx';

let shown: ShownView | undefined;
afterEach(() => {
  shown?.close();
  shown = undefined;
});

/** A sound on the page as the program embeds it: a play action with the file. */
function soundAnnotation(context: PDFContext) {
  const file = context.register(context.flateStream(new Uint8Array([1, 2, 3]), { Type: 'EmbeddedFile' }));
  const spec = { Type: 'Filespec', F: PDFString.of('gruss.mp3'), EF: { F: file } };
  const clip = { S: 'MCD', CT: PDFString.of('audio/mpeg'), D: context.register(context.obj(spec)) };
  return {
    Type: 'Annot',
    Subtype: 'Screen',
    Rect: [50, 400, 150, 450],
    Contents: PDFString.of('Begrüßung'),
    A: { S: 'Rendition', OP: 0, R: { S: 'MR', C: clip } },
  };
}

test('media, fields and hidden notes on a page are named or hidden as the file says', async () => {
  const bytes = await makePages([A5], (pdf) => {
    const page = pdf.getPage(0);
    const field = pdf.getForm().createTextField('iban');
    field.addToPage(page, { x: 50, y: 100, width: 200, height: 20 });
    field.acroField.getWidgets()[0].dict.set(PDFName.of('TU'), PDFString.of('Kontonummer'));
    const note = { Type: 'Annot', Subtype: 'Text', Rect: [300, 300, 320, 320], Contents: PDFString.of('Antwort') };
    for (const annotation of [soundAnnotation(pdf.context), { ...note, F: 6 }, { ...note, F: 4 }]) {
      page.node.addAnnot(pdf.context.register(pdf.context.obj(annotation)));
    }
  });
  shown = await showDocument(await openTestDocument(bytes));
  const { div } = getPageView(shown.entry, 1)!;
  const button = await until(() => div.querySelector<HTMLElement>('.mediaPlayButton[aria-label^="Ton"]'));
  expect(button.ariaLabel).toBe('Ton abspielen: Begrüßung');
  expect(div.querySelector('input')?.ariaLabel).toBe('Kontonummer');
  const notes = [...div.querySelectorAll<HTMLElement>('.textAnnotation')];
  expect(notes.map((note) => note.checkVisibility())).toEqual([false, true]);
});
