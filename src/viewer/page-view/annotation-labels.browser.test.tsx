import { type PDFContext, PDFDict, PDFHexString, PDFName, PDFString } from '@cantoo/pdf-lib';
import { afterEach, expect, test } from 'vitest';
import { readPageBlocks } from '../../pdf/text/page-blocks.ts';
import { overlayRoot } from '../overlays/overlay-root.ts';
import { getPageView } from '../registry.ts';
import { A5, makePages, openTestDocument, type ShownView, showDocument, swapBytes, until } from '../view-fixture.tsx';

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
    pdf.getForm().createTextField('konto.bank[0]').addToPage(page, { x: 50, y: 60, width: 200, height: 20 });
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
  const fields = [...div.querySelectorAll('input')];
  expect(fields.map((field) => field.ariaLabel)).toEqual(['Kontonummer', 'bank']);
  const notes = [...div.querySelectorAll<HTMLElement>('.textAnnotation')];
  expect(notes.map((note) => note.checkVisibility())).toEqual([false, true]);
});

test('what is preset in forms of TeX and LibreOffice shows as they mean it', async () => {
  const bytes = await makePages([A5], (pdf) => {
    const page = pdf.getPage(0);
    const [list, box] = [pdf.getForm().createDropdown('klasse'), pdf.getForm().createCheckBox('post')];
    list.addOptions(['Stufe 1', 'Stufe 2']);
    list.addToPage(page, { x: 50, y: 100, width: 200, height: 20 });
    const preset = 'FEFFFEFF000053000074000075000066000065000020000032';
    list.acroField.dict.set(PDFName.of('V'), PDFHexString.of(preset));
    box.addToPage(page, { x: 50, y: 60, width: 20, height: 20 });
    const { dict } = box.acroField.getWidgets()[0];
    const look = dict.lookup(PDFName.of('AP'), PDFDict).lookup(PDFName.of('N'), PDFDict).get(PDFName.of('Yes'))!;
    dict.set(PDFName.of('AP'), pdf.context.obj({ N: { Off: look, an: look } }));
    for (const key of ['V', 'AS']) dict.set(PDFName.of(key), PDFName.of('Yes'));
  });
  shown = await showDocument(await openTestDocument(bytes));
  const { div } = getPageView(shown.entry, 1)!;
  const box = await until(() => div.querySelector<HTMLInputElement>('input[type=checkbox]'));
  expect([div.querySelector('select')?.value, box.checked]).toEqual(['Stufe 2', true]);
});

const XFA_FORM = `<xdp:xdp xmlns:xdp="http://ns.adobe.com/xdp/">
  <template xmlns="http://www.xfa.org/schema/xfa-template/3.3/"><subform name="form" layout="tb">
    <pageSet><pageArea><contentArea w="200mm" h="280mm"/><medium short="210mm" long="297mm"/></pageArea></pageSet>
    <subform w="200mm" layout="tb"><field name="iban" w="100mm" h="10mm">
      <ui><textEdit/></ui><caption reserve="30mm"><value><text> Kontonummer </text></value></caption>
    </field></subform>
  </subform></template></xdp:xdp>`;

test('the fields of an XFA form are named by their captions, which can be read as text', async () => {
  const bytes = await makePages([A5], ({ catalog, context }) => {
    const form = { XFA: context.register(context.flateStream(XFA_FORM)), Fields: [] };
    catalog.set(PDFName.of('AcroForm'), context.obj(form));
    catalog.set(PDFName.of('NeedsRendering'), context.obj(true));
  });
  const doc = await openTestDocument(bytes);
  expect(doc.proxy.isPureXfa).toBe(true);
  shown = await showDocument(doc);
  const { div } = getPageView(shown.entry, 1)!;
  await until(() => div.querySelector('.xfaLayer input')?.ariaLabel === 'Kontonummer');
  expect(await readPageBlocks(doc.proxy, 1)).toEqual([{ kind: 'paragraph', text: 'Kontonummer', top: 0 }]);

  await swapBytes(doc.id, bytes);
  await until(() => shown!.entry.container.querySelector('.pv-freeze'));
  await until(() => !shown!.entry.container.querySelector('.pv-freeze'));
});

test('what tools draw over a page lies above its form fields, however many there are', async () => {
  const bytes = await makePages([A5], (pdf) => {
    for (let row = 0; row < 20; row++) {
      const box = { x: 50, y: 560 - 20 * row, width: 300, height: 18 };
      pdf.getForm().createTextField(`feld${row}`).addToPage(pdf.getPage(0), box);
    }
  });
  shown = await showDocument(await openTestDocument(bytes));
  const { container } = shown.entry;
  const field = await until(() => [...container.querySelectorAll('input')].at(19));
  const { x, y, width, height } = field.getBoundingClientRect();
  const drawn = document.createElement('div');
  drawn.style.cssText = `position:fixed;left:${x}px;top:${y}px;width:${width}px;height:${height}px`;
  overlayRoot(container).append(drawn);
  expect(document.elementFromPoint(x + width / 2, y + height / 2)).toBe(drawn);
});

test('a list shows the value that it holds, also one that it doesn’t offer', async () => {
  const bytes = await makePages([A5], (pdf) => {
    const list = pdf.getForm().createDropdown('ort');
    list.addOptions(['Bonn', 'Ulm']);
    list.enableEditing();
    list.select('Köln');
    list.addToPage(pdf.getPage(0), { x: 20, y: 200, width: 100, height: 20 });
  });
  shown = await showDocument(await openTestDocument(bytes));
  await until(() => document.querySelector<HTMLSelectElement>('.annotationLayer select')?.value === 'Köln');
});

test('fields with a box for each letter and those for a password show their whole text, also once they were left', async () => {
  const bytes = await makePages([A5], (pdf) => {
    const form = pdf.getForm();
    const [page] = pdf.getPages();
    const name = form.createTextField('name');
    name.setMaxLength(20);
    name.enableCombing();
    const code = form.createTextField('code');
    code.enablePassword();
    for (const [index, field] of [name, code].entries()) {
      field.setText('Anna Maria');
      field.addToPage(page, { x: 20, y: 200 + 40 * index, width: 300, height: 20 });
    }
  });
  shown = await showDocument(await openTestDocument(bytes));
  const fields = await until(() => {
    const inputs = [...document.querySelectorAll<HTMLInputElement>('.annotationLayer input')];
    return inputs.length === 2 && inputs.every(({ value }) => value === 'Anna Maria') && inputs;
  });
  for (const field of fields) {
    field.focus();
    field.blur();
    expect(field.value).toBe('Anna Maria');
  }
});
