import type { PDFStream } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { createPdf } from '../document.ts';
import { dictAt, entryAt, pdfName } from '../objects/dict-entries.ts';
import { ensureOwnResources, rewriteForms, tryDecodeStream } from './stream-content.ts';

test('rewrites each form once, with the resources its names refer to, and leaves what cannot be decoded', async () => {
  const doc = await createPdf();
  const { context } = doc;
  const outer = context.nextRef();
  const inner = context.register(context.stream('6F6C64>', { Subtype: 'Form', Filter: 'ASCIIHexDecode', DL: 3 }));
  const broken = context.register(context.stream('x', { Subtype: 'Form', Filter: 'Unknown' }));
  const Resources = { Font: { F1: {} }, XObject: { inner, outer, broken } };
  context.assign(outer, context.stream('outer', { Subtype: 'Form', BBox: [0, 0, 1, 1], Resources }));
  for (const page of [doc.addPage(), doc.addPage()]) page.node.setXObject(pdfName('X'), outer);

  rewriteForms(doc, (content, resources, form) => {
    expect(dictAt(resources, 'Font')).toBeDefined();
    ensureOwnResources(form, resources);
    return new TextEncoder().encode(`${new TextDecoder().decode(content)}+`);
  });

  expect([outer, inner].map((ref) => new TextDecoder().decode(tryDecodeStream(doc, ref)))).toEqual(['outer+', 'old+']);
  const { dict } = context.lookup(inner) as PDFStream;
  expect(entryAt(dict, 'DL')).toBeUndefined();
  expect(dictAt(dictAt(dictAt(dict, 'Resources'), 'Font'), 'F1')).toBeDefined();
  expect(tryDecodeStream(doc, broken)).toBeUndefined();
});
