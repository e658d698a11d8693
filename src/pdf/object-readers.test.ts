/*
 * Checks the readers on small objects built in a fresh document. Single values come first, each
 * behind a reference, then number trees. A helper builds a damaged tree, so one test covers both
 * the pairs that survive and the end of the recursion.
 */
import { type PDFDict, type PDFDocument, PDFHexString, PDFName, PDFNumber, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { createPdf } from './document.ts';
import { flattenNumberTree, resolveDict, resolveObject, resolveText } from './object-readers.ts';

test('values are read through references; anything else gives nothing', async () => {
  const doc = await createPdf();
  const { context } = doc;
  const stream = context.stream('x', { Kind: 'S' });
  const refs = [PDFString.of('Käse'), PDFHexString.fromText('Łódź'), PDFName.of('Name'), PDFNumber.of(1), stream];
  const texts = refs.map((object) => resolveText(doc, context.register(object)));
  expect(texts).toEqual(['Käse', 'Łódź', 'Name', undefined, undefined]);
  expect(resolveDict(doc, context.register(stream))).toBe(stream.dict);
  expect(resolveDict(doc, PDFName.of('Name'))).toBeUndefined();
  // `nextRef` only reserves a number, so the lookup finds no object behind it.
  expect(resolveObject(doc, context.nextRef())).toBeUndefined();
  expect(resolveText(doc, undefined)).toBeUndefined();
});

function numberTree(doc: PDFDocument): PDFDict {
  const { context } = doc;
  // Reserved before the root exists, so that the root can name itself among its own `Kids`.
  const self = context.nextRef();
  const leaf = context.register(context.obj({ Nums: [0, 'a', 1, 'b', 2] }));
  const root = context.obj({ Nums: [1, 'old', 'no number', 'x'], Kids: [leaf, self, 7] });
  context.assign(self, root);
  return root;
}

test('a number tree that lacks a value and runs in a circle still gives its pairs', async () => {
  const doc = await createPdf();
  const pairs = flattenNumberTree(doc, numberTree(doc));
  // Key 1 stands in both root and leaf, and the circle sets it again and again. The depth limit
  // decides which value comes last, so any string passes.
  expect(Array.from(pairs, ([key, value]) => [key, String(value)]).sort()).toEqual([
    [0, '/a'],
    [1, expect.any(String)],
  ]);
  expect(flattenNumberTree(doc, undefined).size).toBe(0);
});
