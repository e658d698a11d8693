import { expect, test } from 'vitest';
import { createPdf } from '../document.ts';
import { pdfName } from '../objects/dict-entries.ts';
import { colorModel, colorSpaceEntry, readColorSpace } from './color-space.ts';

const doc = await createPdf();
const { context } = doc;
const profile = (entries: { N?: number }) => context.register(context.stream('', entries));

test.each([
  [pdfName('CMYK'), { family: 'DeviceCMYK', components: 4 }, 'cmyk'],
  [context.obj(['CalGray', {}]), { family: 'CalGray', components: 1 }, 'gray'],
  [context.obj(['Lab', {}]), { family: 'Lab', components: 3 }, undefined],
  [context.register(context.obj(['ICCBased', profile({ N: 4 })])), { components: 4 }, 'cmyk'],
  [context.obj(['ICCBased', profile({})]), { components: 0 }, 'rgb'],
  [context.obj(['Indexed', 'DeviceRGB', 1, '']), { components: 1, base: { family: 'DeviceRGB' } }, undefined],
  [context.obj(['Pattern', 'DeviceRGB']), { family: 'Pattern', components: 3 }, undefined],
  [context.obj(['Separation', 'Gr#C3#BCn', 'DeviceCMYK', 0]), { names: ['Grün'], base: { components: 4 } }, undefined],
  [context.obj(['DeviceN', ['Gr#FCn', 7], 'DeviceGray', 0]), { components: 2, names: ['Grün', undefined] }, undefined],
])('reads %s', (value, expected, model) => {
  const space = readColorSpace(doc, value);
  expect(space).toMatchObject(expected);
  expect(colorModel(space)).toBe(model);
});

test('a space that contains itself ends; what is no space is undefined', () => {
  const ref = context.nextRef();
  context.assign(ref, context.obj(['Indexed', ref, 1, '']));
  expect(readColorSpace(doc, ref)?.family).toBe('Indexed');
  for (const value of [undefined, pdfName('constructor'), context.obj([])]) {
    expect(readColorSpace(doc, value)).toBeUndefined();
  }
});

test('a resource may be called like an abbreviation', () => {
  const resources = context.obj({ ColorSpace: { G: 'DeviceCMYK' } });
  expect(colorSpaceEntry(resources, 'G')).toBe(pdfName('DeviceCMYK'));
  expect(colorSpaceEntry(resources, 'RGB')).toBe(pdfName('DeviceRGB'));
  expect(colorSpaceEntry(resources, 'Cs1')).toBeUndefined();
});
