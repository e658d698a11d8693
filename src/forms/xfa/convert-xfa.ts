/** Turns a dynamic XFA form into an ordinary PDF with fields, as the engine draws it and with what was typed. */

import { type PDFDocument, StandardFonts } from '@cantoo/pdf-lib';
import { type PDFDocumentProxy, XfaLayer } from 'pdfjs-dist';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { deleteEntries, pdfName } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import { fillForm } from '../exchange/fill-form.ts';
import type { FormValues } from '../exchange/form-values.ts';
import { createFields, type NewField, typingAppearance } from '../fields/create-field.ts';
import { drawFields } from '../fields/draw-field.ts';
import { allFields, groupNamesOf, setFlag } from '../fields/form-fields.ts';
import { copyDrawing, type PageCopy, pageBox } from './copy-drawing.ts';
import { restoreRadioChoices } from './radio-choices.ts';
import '../../viewer/page-view/viewer.css';

interface FoundField extends NewField {
  fontSize: number;
  value?: string | string[] | boolean;
}

function dottedName(start: Element | null): string {
  const names: string[] = [];
  for (let node = start; node && !node.matches('.xfaPage'); node = node.parentElement) {
    const name = node.getAttribute('xfaName');
    if (name && name !== names[0]) names.unshift(name);
  }
  return (
    names
      .join('.')
      .replace(/[^\p{L}\p{N}_.-]+/gu, '_')
      .split('.')
      .filter(Boolean)
      .join('.') || 'Feld'
  );
}

function readInput(copy: PageCopy, input: HTMLElement, page: number): FoundField {
  const container = input.closest('.xfaField') ?? input;
  const { x, y, width, height } = pageBox(copy, input.getBoundingClientRect());
  const field: FoundField = {
    kind: 'text',
    name: dottedName(container),
    label: (input.ariaLabel || container.querySelector('.xfaCaption, .xfaCaptionForCheckButton')?.textContent)?.trim(),
    page,
    rect: [x, y, x + width, y + height],
    fontSize: Number.parseFloat(getComputedStyle(input).fontSize) || 10,
  };
  if (input instanceof HTMLSelectElement) {
    const texts = (options: Iterable<HTMLOptionElement>) =>
      [...options].flatMap((one) => (one.value && one.text) || []);
    const options = texts(input.options);
    const value = texts(input.selectedOptions);
    return { ...field, kind: 'dropdown', options: options.length > 0 ? options : [''], value };
  }
  const { type, value, checked } = input as HTMLInputElement;
  if (type !== 'checkbox' && type !== 'radio')
    return { ...field, kind: type === 'textarea' ? 'multiline' : 'text', value };
  const side = Math.min(width, height, 14);
  const [left, bottom] = [x + (width - side) / 2, y + (height - side) / 2];
  field.rect = [left, bottom, left + side, bottom + side];
  if (type === 'checkbox') return { ...field, kind: type, value: checked };
  const options = [(container.getAttribute('xfaName') || input.getAttribute('xfaOn') || '1').replace(/\s+/g, '_')];
  return {
    ...field,
    kind: type,
    name: dottedName(input.closest('.xfaExclgroup') ?? container),
    options,
    value: checked,
  };
}

/** XFA allows equal names, and a field "a" beside "a.b". `groups` tells the options of one group by the name of their inputs. */
function makeNamesUnique(fields: FoundField[], groups: (string | null)[]): void {
  const taken = new Set(fields.flatMap(({ name }) => groupNamesOf(name)));
  const unique = (text: string, used: Set<string>) => {
    let name = text;
    for (let number = 2; used.has(name); number++) name = `${text}_${number}`;
    used.add(name);
    return name;
  };
  const known = new Map<string | null, { name: string; options: Set<string> }>();
  for (const [index, field] of fields.entries()) {
    const group = (field.kind === 'radio' && known.get(groups[index])) || {
      name: unique(field.name, taken),
      options: new Set(['Off']),
    };
    field.name = group.name;
    if (field.kind !== 'radio') continue;
    known.set(groups[index], group);
    field.options = [unique(field.options![0], group.options)];
  }
}

async function writeFields(doc: PDFDocument, found: FoundField[], inputs: HTMLElement[]): Promise<void> {
  makeNamesUnique(
    found,
    inputs.map((input) => input.getAttribute('name')),
  );
  await createFields(doc, found);
  const places = new Map(found.map(({ name }, index) => [name, index]));
  const fields = allFields(doc).filter(({ type }) => type !== 'checkbox' && type !== 'radio');
  for (const field of fields) {
    const index = places.get(field.name)!;
    // The frame is part of the page.
    deleteEntries(field.dict, 'MK', 'BS');
    field.dict.set(pdfName('DA'), typingAppearance(doc, found[index].fontSize));
    if (!inputs[index].matches('select[multiple]')) continue;
    setFlag(field, 'combo', false);
    setFlag(field, 'multiSelect', true);
    field.type = 'list';
  }
  await drawFields(doc, fields);
  const values: FormValues = new Map();
  for (const { kind, name, value, options } of found)
    if (value) values.set(name, kind === 'radio' ? options![0] : value);
  await fillForm(doc, values);
}

export async function xfaToAcroForm(proxy: PDFDocumentProxy, title: string): Promise<Uint8Array> {
  if (!proxy.isPureXfa) throw new Error('Das Dokument hat kein dynamisches XFA-Formular.');
  const doc = await createPdf();
  doc.setTitle(title, { showInWindowTitleBar: true });
  doc.setLanguage('de-DE');
  const { Helvetica, HelveticaBold, HelveticaOblique, HelveticaBoldOblique } = StandardFonts;
  const fonts = [Helvetica, HelveticaBold, HelveticaOblique, HelveticaBoldOblique].map((name) =>
    doc.embedStandardFont(name),
  );
  const found: FoundField[] = [];
  const inputs: HTMLElement[] = [];
  const stage = document.body.appendChild(document.createElement('div'));
  stage.style.cssText =
    'position:fixed;left:-30000px;top:0;opacity:0;pointer-events:none;color:#000;color-scheme:only light';
  // In a form of their own, the options don't untick their twins in the view.
  const holder = stage.appendChild(document.createElement('form'));
  try {
    for (let pageNumber = 1; pageNumber <= proxy.numPages; pageNumber++) {
      await breathe();
      const source = await proxy.getPage(pageNumber);
      const xfaHtml = await source.getXfa();
      if (!xfaHtml) continue;
      const div = document.createElement('div');
      holder.replaceChildren(div);
      const viewport = source.getViewport({ scale: 1 }).clone({ dontFlip: true });
      const options = { viewport, div, xfaHtml, annotationStorage: proxy.annotationStorage, intent: 'display' };
      XfaLayer.render(options as unknown as Parameters<typeof XfaLayer.render>[0]);
      restoreRadioChoices(proxy, div);
      await Promise.allSettled([...div.querySelectorAll('img')].map((image) => image.decode()));
      await document.fonts.ready;
      const drawn = div.querySelector('.xfaPage') ?? div;
      const page = doc.addPage([viewport.width, viewport.height]);
      const copy: PageCopy = { page, origin: drawn.getBoundingClientRect(), fonts, inputs: [] };
      await copyDrawing(copy, drawn);
      found.push(...copy.inputs.map((input) => readInput(copy, input, doc.getPageCount() - 1)));
      inputs.push(...copy.inputs);
    }
  } finally {
    stage.remove();
  }
  if (doc.getPageCount() === 0) throw new Error('Das XFA-Formular hat keine Seiten, die sich umwandeln lassen.');
  await writeFields(doc, found, inputs);
  return savePdf(doc);
}
