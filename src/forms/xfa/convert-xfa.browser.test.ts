/*
 * Converts small XFA forms made on the spot and checks the resulting PDF from two sides. The
 * helper opens a form, stores typed entries under the ids of its inputs, converts it, then opens
 * the bytes twice: with the render engine for texts and widgets, and as an editable document for
 * field values and raw objects. One test follows data and entries into the fields, the other
 * follows turned text and a repeated photo into the page.
 */
import { PDFRawStream } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { toBase64 } from '../../formats/bytes.ts';
import { loadPdf } from '../../pdf/document.ts';
import { encodeCanvas } from '../../pdf/raster/page-canvas.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { makeXfaForm, xfaField, xfaGroup, xfaItems, xfaWith } from '../../pdf/xfa/xfa-fixture.ts';
import { xfaInputs } from '../../pdf/xfa/xfa-inputs.ts';
import { collectFieldValues } from '../exchange/field-values.ts';
import { xfaToAcroForm } from './convert-xfa.ts';

/**
 * `entries` is keyed by the position of an input among those that the form yields, and each radio
 * option counts as one. The entries must be stored before the conversion, which draws the form
 * with them. Only the first converted page is read.
 */
async function convert(content: string, data = '', entries: Record<number, string> = {}) {
  const proxy = await openRenderDocument(await makeXfaForm(xfaWith(content, data)));
  const keys = xfaInputs(proxy).map(({ attributes }) => attributes!.dataId!);
  for (const [index, value] of Object.entries(entries)) proxy.annotationStorage.setValue(keys[+index], { value });
  const bytes = await xfaToAcroForm(proxy, 'Antrag');
  const converted = await openRenderDocument(bytes);
  const page = await converted.getPage(1);
  const texts = (await page.getTextContent()).items.filter((item) => 'str' in item);
  const widgets = await page.getAnnotations();
  for (const one of [proxy, converted]) await one.loadingTask.destroy();
  return { doc: await loadPdf(bytes), texts, widgets };
}

test('the converted form keeps its data and what was typed and chosen', async () => {
  const { doc, widgets } = await convert(
    xfaGroup('anrede', ['Herr', 'Frau']) +
      xfaField('land', xfaItems(['Polen', 'Italien']) + xfaItems(['PL', 'IT'], 'save="1"'), '<choiceList/>') +
      xfaField('tage', xfaItems(['Mo', 'Di', 'Mi']), '<choiceList open="multiSelect"/>') +
      xfaField('ort') +
      xfaField('pin', '', '<passwordEdit/>') +
      xfaField('akte').replace('<field', '<field presence="hidden"') +
      xfaField('farbe', xfaItems(['Rot']), '<choiceList textEntry="1"/>'),
    '<anrede>Frau</anrede><land>IT</land><tage>Mo\nMi</tage>',
    { 1: 'Łukasz', 2: 'Herr', 6: 'Ulm', 7: '4711', 8: 'AZ 7', 9: 'Grün' },
  );
  // Position 2 is the first option, so the typed "Herr" wins over "Frau" from the data, while
  // "land" and "tage" keep their data because nothing was typed there. The second "ort" becomes
  // "ort_2", and "Grün" is kept though the list only offers "Rot".
  expect(Object.fromEntries(collectFieldValues(doc))).toEqual({
    'antrag.person.ort': 'Köln',
    'antrag.person.name': 'Łukasz',
    'antrag.person.anrede': 'Herr',
    'antrag.person.land': ['IT'],
    'antrag.person.tage': ['Mo', 'Mi'],
    'antrag.person.ort_2': 'Ulm',
    'antrag.person.pin': '4711',
    'antrag.person.akte': 'AZ 7',
    'antrag.person.farbe': ['Grün'],
  });
  expect(widgets.filter(({ password }) => password).map(({ fieldName }) => fieldName)).toEqual(['antrag.person.pin']);
  expect(widgets.filter(({ hidden }) => hidden).map(({ fieldName }) => fieldName)).toEqual(['antrag.person.akte']);
  // Index 4, because the two options of "anrede" are widgets of their own before this one.
  expect(widgets[4].options[1]).toEqual({ exportValue: 'IT', displayValue: 'Italien' });
});

test('texts keep their direction, and a photo that comes twice is stored once, as it is', async () => {
  const photo = await encodeCanvas(document.createElement('canvas'), 'image/jpeg');
  const draw = (value: string, attributes = '') =>
    `<draw w="50mm" h="8mm" ${attributes}><value>${value}</value></draw>`;
  const picture = draw(`<image contentType="image/jpeg">${toBase64(photo)}</image>`);
  const turned = `<subform w="100mm" h="80mm">${draw('<text>Am Rand</text>', 'x="20mm" y="70mm" rotate="90"')}</subform>`;
  const { doc, texts } = await convert(turned + draw('<text>Ihr Antrag</text>') + picture + picture);
  expect(texts.map(({ str }) => str).filter(Boolean)).toEqual(['Am Rand', 'Ihr Antrag']);
  const [across, up, , , x, y] = texts[0].transform.map(Math.round);
  expect([Math.abs(across), Math.sign(up)]).toEqual([0, 1]);
  // Its box begins 20 mm from the left and 90 mm from the top; the baseline lies within it.
  expect(x).toBeGreaterThan(57);
  // 20 mm are 57 points, and the 8 mm of the box's height, now lying across, end at 79.
  expect(x).toBeLessThan(79);
  // 90 mm are 255 points, and 842 - 255 = 587.
  expect(Math.abs(y - 587)).toBeLessThan(3);
  // A stream exactly as long as the photo means that its bytes were stored unchanged, and a single
  // one that the second drawing reused it.
  const objects = doc.context.enumerateIndirectObjects().map(([, object]) => object);
  expect(objects.filter((one) => one instanceof PDFRawStream && one.contents.length === photo.length)).toHaveLength(1);
});
