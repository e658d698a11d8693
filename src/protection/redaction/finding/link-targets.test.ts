import { PDFDocument, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { findInLinks } from './link-targets.ts';

test('a link whose text doesn’t say to whom it leads is found by its address, unless it goes anyway', async () => {
  const doc = await PDFDocument.create();
  const page = doc.addPage([300, 300]);
  const addresses = [
    'mailto:j.wolf@x.example',
    'https://x.example/?name=J%C3%B6rg%20Wolf',
    'https://x.example/0301234567',
    'tel:+49301234567',
  ];
  const links = addresses.map((address, at) => ({
    Type: 'Annot',
    Subtype: 'Link',
    Rect: [10, 200 - 30 * at, 90, 220 - 30 * at],
    A: { S: 'URI', URI: PDFString.of(address) },
  }));
  page.node.set(doc.context.obj('Annots') as never, doc.context.obj(links));
  const found = (marked: Parameters<typeof findInLinks>[4]) =>
    findInLinks(doc, 0, ['email', 'phone'], ['Jörg Wolf'], marked).map(({ found: { match } }) => match);
  expect(found([])).toEqual(['j.wolf@x.example', 'Jörg Wolf', '+49301234567']);
  expect(found([[10, 220, 90, 220, 10, 200, 90, 200]])).toEqual(['Jörg Wolf', '+49301234567']);
});
