import { PDFString } from '@cantoo/pdf-lib';
import { afterEach, beforeAll, expect, test } from 'vitest';
import { A5, makePages, openTestDocument, type ShownView, showDocument, until } from '../viewer/view-fixture.tsx';
import { documentStore, getDocument } from '../workspace/documents/document-store.ts';
import { contribute } from '../workspace/tools/contributed.ts';
import { LiveSignaturePlaces } from './live-signature-places.ts';

beforeAll(() => contribute({ everyViewParts: [async () => LiveSignaturePlaces] }));

let shown: ShownView;
afterEach(() => {
  shown.close();
  documentStore.setState({ docs: [], active: null });
});

test('a field that waits for a signature has a frame that leads to the signing tool, a signed one has none', async () => {
  const bytes = await makePages([A5], (pdf) => {
    const { context } = pdf;
    const add = (T: string, Rect: number[], rest: object) => {
      const widget = { FT: 'Sig', Type: 'Annot', Subtype: 'Widget', F: 4, T: PDFString.of(T), Rect, ...rest };
      const ref = context.register(context.obj(widget));
      pdf.getPage(0).node.addAnnot(ref);
      pdf.getForm().acroForm.addField(ref);
    };
    add('mutter', [42, 100, 210, 140], { TU: PDFString.of('Unterschrift') });
    add('vater', [220, 100, 380, 140], { V: { Type: 'Sig' } });
  });
  const { id } = await openTestDocument(bytes);
  shown = await showDocument(getDocument(id)!);
  const places = () => [...shown.host.querySelectorAll<HTMLElement>('.annotationLayer button')];
  await until(() => places().length > 0);
  expect(places().map(({ ariaLabel }) => ariaLabel)).toEqual(['Hier unterschreiben: Unterschrift']);
  const page = shown.host.querySelector('.page canvas')!.getBoundingClientRect();
  const place = places()[0].getBoundingClientRect();
  expect((place.left - page.left) / page.width).toBeCloseTo(0.1, 2);
  expect((page.bottom - place.bottom) / page.height).toBeCloseTo(100 / 595, 2);
  places()[0].click();
  expect(getDocument(id)?.tool).toBe('sign');

  // On a phone the tool takes the lower half.
  const { container } = shown.entry;
  const bottomOf = (element: Element) => Math.floor(element.getBoundingClientRect().bottom);
  const isInSight = () => bottomOf(places()[0]) <= bottomOf(container);
  container.style.height = '250px';
  expect(isInSight()).toBe(false);
  await until(isInSight);
});
