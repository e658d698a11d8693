/*
 * Drives openFiles in a real browser, from picked files to the documents in the store and the
 * notices the person sees. The files are made on the spot: forms, drawn pictures, broken bytes and
 * files in the browser's private storage. Document store and toast store are shared by all tests
 * here and emptied after each one, so the expected lists hold only what that test caused.
 * Converters for Word are put in through contribute, which keeps the real conversion out of it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { attachFile } from '../../pdf/attachments/embedded-files.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { imagesToPdf } from '../../pdf/drawing/images-to-pdf.ts';
import { pdfName } from '../../pdf/objects/dict-entries.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { toastStore } from '../../ui/notify.ts';
import { documentStore } from '../documents/document-store.ts';
import { makeForm } from '../documents/fixtures/form.ts';
import { contribute } from '../tools/contributed.ts';
import { platformFileHandle, writeToHandle } from './file-handle.ts';
import { classifyFile, openFiles } from './open-files.ts';

const UNKNOWN = 'lässt sich nicht öffnen. Parvela öffnet PDF, Bilder, Text, Word, OpenDocument, HTML und E-Rechnungen.';

/** Red on the left, blue on the right. */
async function picture(type: 'image/png' | 'image/jpeg', width = 80, height = 40): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#f00';
  context.fillRect(0, 0, width / 2, height);
  context.fillStyle = '#00f';
  context.fillRect(width / 2, 0, width / 2, height);
  return new Uint8Array(await (await canvas.convertToBlob({ type, quality: 1 })).arrayBuffer());
}

/** The same JPEG as a camera held another way writes it. */
function turned(jpeg: Uint8Array, orientation: number): Uint8Array {
  const tiff = [0x4d, 0x4d, 0, 42, 0, 0, 0, 8, 0, 1, 1, 18, 0, 3, 0, 0, 0, 1, 0, orientation, 0, 0, 0, 0, 0, 0];
  // The length counts its own two bytes, the six that follow and the 26 of tiff: 34 in all. It is
  // written as 0 and one byte, so tiff has to stay short.
  const exif = [0xff, 0xe1, 0, 8 + tiff.length, 0x45, 0x78, 0x69, 0x66, 0, 0, ...tiff];
  // The first two bytes of the JPEG are written anew in front, so that the inserted part comes
  // directly behind them.
  return new Uint8Array([0xff, 0xd8, ...exif, ...jpeg.subarray(2)]);
}

/**
 * There is no handle, so openFiles skips the search for a document that is already open: the same
 * name may be picked twice and opens twice.
 */
const pick = (name: string, bytes: Uint8Array | string, type = '') => ({
  file: new File([bytes as Uint8Array<ArrayBuffer>], name, { type }),
});
const toasts = () => toastStore.getState().toasts.map(({ text }) => text);
const names = () => documentStore.getState().docs.map(({ name }) => name);

async function pageText(index: number): Promise<string> {
  const page = await documentStore.getState().docs[index].proxy.getPage(1);
  const { items } = await page.getTextContent();
  // Marks of structure among the items have no text of their own.
  return items.map((item) => ('str' in item ? item.str : '')).join(' ');
}

afterEach(() => {
  documentStore.setState({ docs: [], active: null });
  toastStore.setState({ toasts: [] });
  vi.restoreAllMocks();
});

test('what the browser can’t read isn’t called damaged', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const folder = pick('Rechnungen', '');
  // An empty file is read through arrayBuffer, not in pieces, so this stands in for the whole read
  // and fails as a folder does.
  folder.file.arrayBuffer = () => Promise.reject(new DOMException('', 'NotFoundError'));
  expect(await openFiles([folder])).toBeNull();
  expect(toasts()).toEqual(['Rechnungen lässt sich nicht lesen. Ist es ein Ordner, dann öffne die Dateien darin.']);
});

test('a mixed drop opens what can be opened and names the rest', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // "Grüße" with one byte for each umlaut, which is no valid UTF-8.
  const umlauts = new Uint8Array([0x47, 0x72, 0xfc, 0xdf, 0x65]);
  const plan = new Uint8Array(await picture('image/png'));
  // Overwrites width and height in the PNG's header, at bytes 16 and 20. The picture no longer
  // decodes, and its stated 557,976,342 pixels are more than the 250,000,000 of MOST_PIXELS, so
  // the reason given is its size and not damage.
  for (const [at, side] of [19_866, 28_087].entries()) new DataView(plan.buffer).setUint32(16 + 4 * at, side);
  const last = await openFiles([
    pick('photo.jpg', await picture('image/png'), 'image/jpeg'),
    pick('a.pdf', await makeForm()),
    pick('broken.jpg', new Uint8Array([0xff, 0xd8, 0xff, 0, 1, 2]), 'image/jpeg'),
    pick('plan.png', plan, 'image/png'),
    pick('note.txt', umlauts, 'text/plain'),
    pick('x.rtf', '{\\rtf1}', 'application/rtf'),
    pick('really-a-pdf.docx', await makeForm()),
  ]);
  // photo.pdf was dropped first but comes last, since images wait until the other files are done.
  // As the only image left it keeps its own name. The .docx opens as it is, because its bytes
  // begin a PDF.
  expect(names()).toEqual(['a.pdf', 'note.pdf', 'really-a-pdf.docx', 'photo.pdf']);
  // What was made from another format exists nowhere as a PDF yet, so it counts as unsaved.
  expect(documentStore.getState().docs.map(({ dirty }) => dirty)).toEqual([false, true, false, true]);
  expect(last).toBe(documentStore.getState().docs.at(-1)!.id);
  expect(await pageText(1)).toBe('Grüße');
  expect(toasts()).toEqual([
    'broken.jpg konnte nicht geöffnet werden. Das Bild ist beschädigt.',
    'plan.png konnte nicht geöffnet werden. Das Bild ist mit 19.866 × 28.087 Pixeln zu groß.',
    `x.rtf ${UNKNOWN}`,
  ]);
});

test('a download that broke off opens, and says that something may be missing', async () => {
  const plan = await imagesToPdf([{ bytes: await picture('image/png') }]);
  await openFiles([pick('Plan.pdf', plan)]);
  expect(toasts()).toEqual([]);
  // The same bytes without their last 40: the end mark is gone, but the pages can still be read.
  await openFiles([pick('Vertrag.pdf', plan.subarray(0, -40))]);
  expect(names()).toEqual(['Plan.pdf', 'Vertrag.pdf']);
  expect(toasts()).toEqual([
    'Vertrag.pdf ist unvollständig: Das Ende der Datei fehlt. Es können Seiten, Inhalte oder Unterschriften fehlen.',
  ]);
});

test('a portfolio shows its files, even if it doesn’t ask for their list', async () => {
  const doc = await loadPdf(await makeForm());
  attachFile(doc, 'Angebot.pdf', new Uint8Array(3));
  // The entry makes the PDF a portfolio, but nothing in it asks the viewer to show the list of
  // attachments.
  doc.catalog.set(pdfName('Collection'), doc.context.obj({ View: 'D' }));
  const id = await openFiles([pick('Unterlagen.pdf', await savePdf(doc))]);
  const notice = 'Eine Datei ist in diesem PDF enthalten. Du findest sie links unter „Anlagen“.';
  // openDocumentBytes doesn't wait for the look at the attachments, so the notice may come after
  // openFiles has returned.
  await expect.poll(toasts).toEqual([notice]);
  expect(documentStore.getState().docs.find((doc) => doc.id === id)?.panel).toBe('attachments');
});

test('of many files that don’t open, the names stay in view', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // A single "x" is neither a PDF nor a picture, so each fails in its own way: unreadable, unknown
  // ending or undecodable image.
  const broken = ['1.pdf', '2.rtf', '3.jpg', '4.xyz', '5.pdf'].map((name) => pick(name, 'x'));
  await openFiles([...broken, pick('a.pdf', await makeForm())]);
  // Single notices for the failed files appear too. Only the summary is lasting, and it comes when
  // more than MOST_NOTICES files were refused.
  const lasting = toastStore.getState().toasts.filter((toast) => toast.lasting);
  expect(lasting.map(({ text }) => text)).toEqual([
    '5 von 6 Dateien wurden nicht geöffnet: 1.pdf, 2.rtf, 3.jpg, 4.xyz, 5.pdf.',
  ]);
});

test('a dozen Word files leave one notice of what is missing, not one each', async () => {
  const pdf = await makeForm();
  contribute({
    converters: {
      office: async () => async (_kind: string, _bytes: Uint8Array, name: string, tell?: (text: string) => void) => {
        // Five of the six files report a loss, and 1.docx doesn't.
        if (name !== '1.docx') tell?.(`Es fehlt etwas aus ${name}.`);
        return pdf;
      },
    },
  });
  await openFiles(['1', '2', '3', '4', '5', '6'].map((name) => pick(`${name}.docx`, 'x')));
  const { toasts } = toastStore.getState();
  // Twenty signs are enough to tell the notices apart: the second one is cut right behind the 2 of
  // "2.docx".
  expect(toasts.map(({ text, lasting = false }) => [text.slice(0, 20), lasting])).toEqual([
    ['Aus Word umgewandelt', false],
    ['Es fehlt etwas aus 2', true],
  ]);
  // The losses of 2, 3 and 4 are told in full, those of 5 and 6 only by name.
  expect(toasts[1].text).toContain('aus 4.docx. Auch bei diesen Dateien weicht das PDF ab: 5.docx, 6.docx.');
});

test('a file that is open comes to the front instead of a second time, unless it has changed since', async () => {
  const native = await (await navigator.storage.getDirectory()).getFileHandle('Akte.pdf', { create: true });
  const handle = platformFileHandle(native);
  // Each call makes a new handle object, so the open document has to be found by the file behind
  // it and not by the object.
  const openAgain = async () => openFiles([{ file: await native.getFile(), handle: platformFileHandle(native) }]);
  await writeToHandle(handle, await makeForm());
  const first = await openAgain();
  await openFiles([pick('b.pdf', await makeForm())]);
  expect(await openAgain()).toBe(first);
  expect([names(), documentStore.getState().active]).toEqual([['Akte.pdf', 'b.pdf'], first]);
  documentStore.getState().remove(first!);
  // The same file from a list or a folder, by impatient double clicks.
  const [again, twice] = await Promise.all([openAgain(), openAgain()]);
  expect([names(), twice]).toEqual([['b.pdf', 'Akte.pdf'], again]);

  // Another number of pages means other bytes, so the open tab no longer shows what is in the
  // file.
  await writeToHandle(handle, await makeForm({ pages: 2 }));
  const second = await openAgain();
  expect(names()).toEqual(['b.pdf', 'Akte.pdf', 'Akte.pdf']);
  // Saving the older one must not take the newer content away.
  expect(documentStore.getState().docs.map((doc) => !!doc.handle)).toEqual([false, false, true]);
  documentStore.getState().patch(second!, { dirty: true });
  // The file itself hasn't changed since, so the tab with the unsaved changes comes to the front
  // instead of a fresh copy.
  expect(await openAgain()).toBe(second);
  expect(toasts()).toEqual([
    'Akte.pdf wurde inzwischen geändert und öffnet sich in einem neuen Tab. Was du im älteren Tab änderst, kommt nicht mehr in diese Datei.',
    'Akte.pdf ist schon geöffnet und hat ungespeicherte Änderungen.',
  ]);
});

test('of many files the first is shown at once and the last in the end', async () => {
  const shown: (string | null)[] = [];
  // Notes the active document only when it differs from the last one noted, as the store also
  // reports other changes.
  const stop = documentStore.subscribe(({ active }) => active !== shown.at(-1) && shown.push(active));
  const names = ['eins.pdf', 'zwei.pdf', 'drei.pdf', 'vier.pdf'];
  // The empty x.pdf comes last and fails. It must not take the place of vier.pdf as the last one
  // opened.
  await openFiles([...(await Promise.all(names.map(async (name) => pick(name, await makeForm())))), pick('x.pdf', '')]);
  stop();
  const { docs } = documentStore.getState();
  expect(docs.map(({ name }) => name)).toEqual(names);
  // The two in between never came to the front: once a document has opened, the next ones are
  // added behind.
  expect(shown).toEqual([docs[0].id, docs[3].id]);
});

test('several images become one document, and other kinds go through their converter', async () => {
  const images = [pick('a.png', await picture('image/png')), pick('b.jpg', await picture('image/jpeg'))];
  await openFiles(images);
  expect(names()).toEqual(['Bilder.pdf']);
  expect(documentStore.getState().docs[0].proxy.numPages).toBe(2);

  const converted = await makeForm();
  // Returns a finished PDF whatever it gets, and reports nothing missing, so the content "PK" is
  // never looked at.
  contribute({ converters: { office: async () => async () => converted } });
  await openFiles([pick('brief.docx', 'PK')], { tool: 'edit' });
  expect(documentStore.getState().docs[1]).toMatchObject({ name: 'brief.pdf', dirty: true, tool: 'edit' });
  expect(toasts().at(-1)).toContain('Aus Word umgewandelt');
});

test('photos stand upright', async () => {
  const jpeg = await picture('image/jpeg');
  // Where the red half of the picture has to be: a camera says 6 when the picture must be turned right to stand.
  const redSides: [orientation: number, side: string][] = [
    [1, 'left'],
    [2, 'right'],
    [3, 'right'],
    [4, 'left'],
    [5, 'top'],
    [6, 'top'],
    [7, 'bottom'],
    [8, 'bottom'],
  ];
  const bytes = await imagesToPdf(
    redSides.map(([orientation]) => ({ bytes: turned(jpeg, orientation) })),
    'image',
  );
  const doc = await openRenderDocument(bytes);
  for (const [index, [orientation, side]] of redSides.entries()) {
    const page = await doc.getPage(index + 1);
    const viewport = page.getViewport({ scale: 1 });
    // From 5 on the picture lies on its side, so 80 × 40 has to become a page that is higher than
    // wide.
    expect(viewport.width > viewport.height).toBe(orientation < 5);
    const canvas = document.createElement('canvas');
    canvas.width = viewport.width;
    canvas.height = viewport.height;
    await page.render({ canvas, viewport }).promise;
    const isRed = (x: number, y: number) => {
      const [red, , blue] = canvas.getContext('2d')!.getImageData(x * canvas.width, y * canvas.height, 1, 1).data;
      // JPEG doesn't keep colours exactly, so red only has to outweigh blue. On white paper they
      // are equal, and that counts as not red.
      return red > blue;
    };
    const sides = { left: isRed(0.2, 0.5), right: isRed(0.8, 0.5), top: isRed(0.5, 0.2), bottom: isRed(0.5, 0.8) };
    const red = Object.entries(sides).filter(([, found]) => found);
    // With red on the left, the samples for top and bottom lie on the line between the colours and
    // may go either way. So the expected side only has to be among the red ones, and its opposite
    // is checked by itself.
    expect(red.map(([name]) => name)).toContain(side);
    const opposite = { left: sides.right, right: sides.left, top: sides.bottom, bottom: sides.top }[side];
    expect(opposite).toBe(false);
  }
});

test('kinds follow media type and ending, and convertible names have none', () => {
  const kinds = [
    ['Rechnung.PDF', '', 'pdf'],
    ['scan', 'image/jpeg', 'image'],
    ['x.xml', '', 'xml'],
    ['notiz.txt', '', 'text'],
    ['seite.xhtml', 'application/xhtml+xml', 'xml'],
    ['seite.htm', 'text/html', null],
    ['brief.docx', 'application/pdf', null],
    ['x.rtf', 'application/rtf', null],
    ['x.dotx', 'application/vnd.openxmlformats-officedocument.wordprocessingml.template', null],
  ] as const;
  // For brief.docx the ending wins over a media type that says PDF. The long type of x.dotx
  // contains "xml" only within a word, which the pattern for XML doesn't accept.
  for (const [name, type, kind] of kinds) expect(classifyFile({ name, type })).toBe(kind);
});

test.each(['dialog', 'field'])(
  'whoever is writing in a %s of a document stays there when another file opens',
  async (where) => {
    const first = await openFiles([pick('eins.pdf', await makeForm())]);
    const place = document.createElement('div');
    // The attributes make a plain element count as an open dialog, or as the page of a document.
    for (const name of where === 'dialog' ? ['data-modal', 'data-open'] : ['data-document'])
      place.toggleAttribute(name, true);
    const field = document.createElement('input');
    place.append(field);
    document.body.append(place);
    field.focus();
    const opening = openFiles([pick('zwei.pdf', await makeForm())]);
    // openFiles has set up its listener before it first waits, so this input already counts as
    // writing during the opening.
    field.dispatchEvent(new InputEvent('input', { bubbles: true }));
    await opening;
    expect(documentStore.getState()).toMatchObject({ active: first, docs: { length: 2 } });
    expect(toasts()).toContain('zwei.pdf ist in einem eigenen Tab geöffnet.');
    // With the element gone there is neither a dialog nor a focused field, so the next file may
    // come to the front again.
    place.remove();
    const third = await openFiles([pick('drei.pdf', await makeForm())]);
    expect(documentStore.getState().active).toBe(third);
  },
);
