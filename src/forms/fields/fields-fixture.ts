/** Forms for tests: made with our own functions, or written by hand the way other programs write them. */

import { type PDFDocument, PDFString } from '@cantoo/pdf-lib';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { dictAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import type { FieldRules } from '../rules/field-rules.ts';
import { recalculateForm, writeFieldRules } from '../rules/stored-rules.ts';
import { createFields, type NewField } from './create-field.ts';
import { drawFields } from './draw-field.ts';
import { onStateOf, setFieldText, storeValue } from './field-value.ts';
import { allFields, type FormField, requireField } from './form-fields.ts';

type TestField = Partial<NewField> & { name: string; value?: string; rules?: FieldRules };

export const fieldNamed = (doc: PDFDocument, name: string): FormField => requireField(allFields(doc), name);

/** For boxes and options the value is the name of the state. */
export async function fill(doc: PDFDocument, name: string, value: string): Promise<void> {
  const field = fieldNamed(doc, name);
  if (field.type === 'checkbox' || field.type === 'radio') {
    for (const widget of field.widgets) widget.set(pdfName('AS'), pdfName(onStateOf(widget) === value ? value : 'Off'));
    return storeValue(field, pdfName(value));
  }
  setFieldText(field, value);
  await drawFields(doc, [field]);
}

/** Fields beneath each other, on one page unless said otherwise, filled in and calculated. */
export async function makeForm(
  fields: TestField[],
  finish?: (doc: PDFDocument) => unknown,
  pages = 1,
): Promise<Uint8Array> {
  const doc = await createPdf();
  for (let page = 0; page < pages; page++) doc.addPage([595, 842]);
  await createFields(
    doc,
    fields.map((field, row) => ({ kind: 'text', page: 0, rect: [50, 780 - 30 * row, 250, 800 - 30 * row], ...field })),
  );
  for (const { name, value, rules } of fields) {
    if (value) await fill(doc, name, value);
    if (rules) writeFieldRules(doc, name, rules);
  }
  await recalculateForm(doc);
  await finish?.(doc);
  return savePdf(doc);
}

/** One field "Name" as a program fills it in that draws with the standard font, without the letters which that lacks, or not at all. */
export const filledElsewhere = (value: string, drawn: string) =>
  makeForm([{ name: 'Name' }], (doc) => {
    const { dict } = fieldNamed(doc, 'Name');
    setFieldText(fieldNamed(doc, 'Name'), value);
    const Font = { Helv: { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica', Encoding: 'WinAnsiEncoding' } };
    const look = doc.context.stream(`/Tx BMC q ${drawn && `BT /Helv 9 Tf 2 5 Td (${drawn}) Tj ET`} Q EMC`, {
      Subtype: 'Form',
      BBox: [0, 0, 200, 20],
      Resources: { Font },
    });
    dictAt(dict, 'AP')!.set(pdfName('N'), doc.context.register(look));
  });

export const formula = (text: string): FieldRules => ({ calculation: { kind: 'formula', formula: text } });

/**
 * What libraries tend to spoil: "Adresse.Ort" inherits its font size and has a CMYK border, "Haken" has no drawing for
 * Off, "Art" names its options in a list, "Land" shows other texts than it stores, and one entry is no field at all.
 */
export async function foreignForm(): Promise<Uint8Array> {
  const doc = await createPdf();
  const page = doc.addPage([595, 842]);
  const { context } = doc;
  const text = PDFString.of;
  const drawing = () => context.register(context.stream('0 0 9 9 re f', { Subtype: 'Form', BBox: [0, 0, 9, 9] }));
  const widget = (row: number, entries: object) => {
    const Rect = [50.123, 700 - 30 * row, 250.456, 720 - 30 * row];
    const ref = context.register(
      context.obj({ Type: 'Annot', Subtype: 'Widget', F: 4, P: page.ref, Rect, ...entries }),
    );
    page.node.addAnnot(ref);
    return ref;
  };
  const [address, kind] = [context.nextRef(), context.nextRef()];
  const town = widget(0, {
    T: text('Ort'),
    Parent: address,
    V: text('Bonn'),
    DV: text('Ulm'),
    MK: { BC: [0, 1, 1, 0] },
  });
  context.assign(address, context.obj({ T: text('Adresse'), FT: 'Tx', Kids: [town] }));
  const options = [0, 1].map((index) =>
    widget(1 + index, { Parent: kind, AS: index ? '1' : 'Off', AP: { N: { [index]: drawing() } } }),
  );
  context.assign(
    kind,
    context.obj({ T: text('Art'), FT: 'Btn', Ff: 1 << 15, V: '1', Opt: [text('Ja'), text('Nein')], Kids: options }),
  );
  const tick = widget(3, { T: text('Haken'), FT: 'Btn', AS: 'Off', AP: { N: { Ja: drawing() } } });
  const Opt = [[text('DE'), text('Deutschland')]];
  const country = widget(4, { T: text('Land'), FT: 'Ch', Ff: 1 << 17, V: text('DE'), Opt });
  const Fields = [address, kind, null, tick, country];
  doc.catalog.set(pdfName('AcroForm'), context.obj({ DA: text('/Helv 9 Tf 0 g'), Fields }));
  return savePdf(doc);
}
