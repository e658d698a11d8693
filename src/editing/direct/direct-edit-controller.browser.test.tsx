/*
 * Drives the direct editing controller in a real browser with made-up pointer, mouse and key
 * events, and reads the outcome from the stores, the page's elements or the document's bytes. Each
 * test shows a document of its own and waits for the class pv-direct on the container before it
 * sends events. Places are given in PDF points, counted upwards from the bottom of the page, and
 * turned into client pixels by the viewport and the page's rectangle. The stores outlive a test:
 * the line edit is reset after each one, while a test that opens a text placement clears it
 * itself.
 */
import { rgb, StandardFonts } from '@cantoo/pdf-lib';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { loadTypingSlots } from '../../forms/slots/typing-slots.ts';
import { scannedPdf } from '../../ocr/scan-fixture.ts';
import { loadPdf } from '../../pdf/document.ts';
import { replayTypeAhead, startTypeAhead } from '../../viewer/page-view/text-boxes/type-ahead.ts';
import { setZoom } from '../../viewer/view-commands.ts';
import {
  A5,
  makePages,
  openTestDocument,
  pageDrawn,
  type ShownView,
  showDocument,
  until,
} from '../../viewer/view-fixture.tsx';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { runDocumentTask } from '../../workspace/documents/document-task.ts';
import { writeDrafts } from '../../workspace/documents/open-drafts.ts';
import { contribute } from '../../workspace/tools/contributed.ts';
import { lineEditStore } from '../line-editor/line-edit.ts';
import { readOwnTexts } from '../own-text/own-text.ts';
import { finishPlacement } from '../placement/finish-placement.ts';
import { textPlacementStore } from '../placement/text-placement.ts';
import { DirectEditController } from './direct-edit-controller.tsx';

let shown: ShownView;
// The text editors aren't contributed, so an opened edit or placement is read from its store and
// not from a box on the page.
beforeAll(() => contribute({ mainViewParts: [async () => DirectEditController] }));
afterEach(() => {
  // An edit left open would fulfil the next test's wait for one at once.
  lineEditStore.setState({ edit: null });
  shown.close();
});

test('the frame around the text under the pointer goes when the view is zoomed', async () => {
  const doc = await openTestDocument(await makePages([A5]));
  shown = await showDocument(doc);
  const { entry } = shown;
  await until(() => entry.container.matches('.pv-direct'));
  const text = (await pageDrawn(entry, 1)).div.querySelector('.textLayer span')!;
  const { left, top } = text.getBoundingClientRect();
  text.dispatchEvent(new PointerEvent('pointermove', { bubbles: true, clientX: left + 5, clientY: top + 5 }));
  const frame = () => entry.container.querySelector('.pv-hover-box');
  await until(frame);
  // The zoom moves the text while the pointer rests, so no further pointermove comes that could
  // take the frame away.
  setZoom(doc.id, '2');
  await until(() => !frame());
  expect(frame()).toBeNull();
});

test('a page that only passes beneath the pointer is not read', async () => {
  const doc = await openTestDocument(await makePages([A5, A5]));
  shown = await showDocument(doc);
  const { entry } = shown;
  await until(() => entry.container.matches('.pv-direct'));
  const texts = [];
  for (const page of [1, 2]) texts.push((await pageDrawn(entry, page)).div.querySelector('.textLayer span')!);
  // Spied on only after both pages are drawn, so that what drawing them reads doesn't count.
  const readPage = vi.spyOn(doc.proxy, 'getPage');
  // However slow the machine is, the pointer rests nowhere but on the last page.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  for (const text of texts) {
    const { left, top } = text.getBoundingClientRect();
    text.dispatchEvent(new PointerEvent('pointermove', { bubbles: true, clientX: left + 5, clientY: top + 5 }));
    // Two frames let work that was put off to the next frame run before the pointer moves on,
    // while the faked setTimeout holds back what waits for it to rest.
    await new Promise(requestAnimationFrame);
    await new Promise(requestAnimationFrame);
  }
  vi.runAllTimers();
  vi.useRealTimers();
  await until(() => entry.container.querySelector('.pv-hover-box'));
  // A set, because page 2 may be read more than once; a 1 in it would mean that the page passed on
  // the way was read too.
  expect(new Set(readPage.mock.calls.flat())).toEqual(new Set([2]));
});

test('a double-click opens text beneath marks, but not beneath a link', async () => {
  const kinds = ['Highlight', 'Underline', 'StrikeOut', 'Link'];
  const bytes = await makePages([A5], (pdf) => {
    const page = pdf.getPage(0);
    for (const [index, kind] of kinds.entries()) {
      // The lines stand at 550, 520, 490 and 460, and each annotation reaches from 4 points below
      // its baseline to 16 above, so none overlaps the next.
      const y = 550 - 30 * index;
      page.drawText(`Erstes ${kind}`, { x: 40, y, size: 16 });
      const annotation = {
        Type: 'Annot',
        Subtype: kind,
        Rect: [38, y - 4, 240, y + 16],
        QuadPoints: [38, y + 16, 240, y + 16, 38, y - 4, 240, y - 4],
        A: kind === 'Link' ? { S: 'Named', N: 'FirstPage' } : undefined,
      };
      page.node.addAnnot(pdf.context.register(pdf.context.obj(annotation)));
    }
  });
  shown = await showDocument(await openTestDocument(bytes));
  const { entry } = shown;
  await until(() => entry.container.matches('.pv-direct'));
  const { div } = await pageDrawn(entry, 1);
  // Before the annotations are there, the double-click would hit the text itself and prove
  // nothing.
  await until(() => div.querySelectorAll('.annotationLayer section').length === kinds.length);
  const opened: string[] = [];
  for (const kind of kinds) {
    lineEditStore.setState({ edit: null });
    const text = [...div.querySelectorAll('.textLayer span')].find((span) => span.textContent === `Erstes ${kind}`)!;
    const { left, top, height } = text.getBoundingClientRect();
    const place = { clientX: left + 5, clientY: top + height / 2 };
    // The event goes to whatever lies on top at this place, as a real click would; the check below
    // makes sure that it is the annotation and not the text.
    const target = document.elementFromPoint(place.clientX, place.clientY)!;
    expect(target.closest('.annotationLayer section')).not.toBeNull();
    // dispatchEvent gives false once a handler has called preventDefault, which works only on a
    // cancelable event. True therefore means that the double-click was left to the link.
    const isLeft = target.dispatchEvent(new MouseEvent('dblclick', { bubbles: true, cancelable: true, ...place }));
    expect(isLeft).toBe(kind === 'Link');
    if (isLeft) continue;
    const { line, selectAt } = await until(() => lineEditStore.getState().edit);
    // The pair in selectAt becomes the start and end for slice: 0 and 6 cut “Erstes” out of
    // “Erstes Highlight”. Without a pair the whole line would be pushed and the comparison below
    // would fail.
    opened.push(line.text.slice(...(selectAt ?? [])));
  }
  expect(opened).toEqual(['Erstes', 'Erstes', 'Erstes']);
});

// The raised “1,9” stays out of the selection, which leaves the 5 letters of “Suppe”, while the
// raised “2” belongs to “km” and makes it 3.
test.each([
  ['Suppe', '1,9', 5],
  ['km', '2', 3],
])('a double-click on “%s” with a raised “%s” selects %i letters', async (word, raised, selected) => {
  const bytes = await makePages([A5], (pdf) => {
    const page = pdf.getPage(0);
    const width = pdf.embedStandardFont(StandardFonts.Helvetica).widthOfTextAtSize(word, 16);
    page.drawText(word, { x: 40, y: 500, size: 16 });
    // Begins exactly where the word ends, 5 points higher and in size 9 instead of 16, so that no
    // gap parts the two.
    page.drawText(raised, { x: 40 + width, y: 505, size: 9 });
  });
  shown = await showDocument(await openTestDocument(bytes));
  const { entry } = shown;
  await until(() => entry.container.matches('.pv-direct'));
  const { div } = await pageDrawn(entry, 1);
  const text = [...div.querySelectorAll('.textLayer span')].find((span) => span.textContent === word)!;
  const { left, top, width, height } = text.getBoundingClientRect();
  text.dispatchEvent(
    new MouseEvent('dblclick', { bubbles: true, clientX: left + width / 2, clientY: top + height / 2 }),
  );
  expect((await until(() => lineEditStore.getState().edit)).selectAt).toEqual([0, selected]);
});

test('boxes of a checklist are all ticked, however fast they are pressed, and saved right after', async () => {
  const bytes = await makePages([A5], (pdf) => {
    for (const y of [100, 140, 180])
      pdf.getPage(0).drawRectangle({ x: 60, y, width: 12, height: 12, borderWidth: 1, borderColor: rgb(0, 0, 0) });
  });
  const doc = await openTestDocument(bytes);
  shown = await showDocument(doc);
  await until(() => shown.entry.container.matches('.pv-direct'));
  const { div, viewport } = await pageDrawn(shown.entry, 1);
  const { left, top } = div.getBoundingClientRect();
  // The middles of the boxes: 6 points above the lower edges at 100, 140 and 180, and 66 across.
  // Nothing is awaited between the presses, so each may come while the one before is still being
  // written.
  for (const y of [106, 146, 186]) {
    const [right, down] = viewport.convertToViewportPoint(66, y);
    const place = { bubbles: true, clientX: left + right, clientY: top + down };
    for (const event of ['pointerdown', 'pointerup']) div.dispatchEvent(new PointerEvent(event, place));
  }
  await writeDrafts(doc.id, true);
  const saved = await runDocumentTask(doc.id, 'Speichern', async () => getDocument(doc.id)!.bytes);
  // Each tick is stored as a text of its own, so a lost press would leave fewer than three.
  expect(readOwnTexts(await loadPdf(saved!), 0)).toHaveLength(3);
});

test('on a scan, what is typed after a press shows at once and goes to the line there, and Tab leads to the next one', async () => {
  const lines = ['Name: ________', 'Ort: ________'];
  const doc = await openTestDocument(await scannedPdf([{ lines }]));
  shown = await showDocument(doc);
  await until(() => shown.entry.container.matches('.pv-direct'));
  const { div, viewport } = await pageDrawn(shown.entry, 1);
  const { left, top } = div.getBoundingClientRect();
  const press = ([x, y]: readonly [number, number]) => {
    const [right, down] = viewport.convertToViewportPoint(x, y);
    const place = { bubbles: true, clientX: left + right, clientY: top + down };
    for (const event of ['pointerdown', 'pointerup']) div.dispatchEvent(new PointerEvent(event, place));
  };
  const type = (key: string) => document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  const { patch } = textPlacementStore.getState();
  const place = () => textPlacementStore.getState().open;

  // As on a device that needs long to look through the picture.
  let search = () => {};
  // Hands the promise's resolve out to the test, which lets the held messages go by calling
  // search.
  const waiting = new Promise<void>((resolve) => {
    search = resolve;
  });
  // Taken before the spy replaces it, and applied to the worker in question, since postMessage
  // can't run without one.
  const { postMessage } = Worker.prototype;
  const slowed = vi.spyOn(Worker.prototype, 'postMessage').mockImplementation(function (this: Worker, ...sent) {
    // Only messages that carry a scan are held back; other work for the workers goes on as usual.
    if ('scan' in (sent[0] as object)) void waiting.then(() => postMessage.apply(this, sent as [unknown]));
    else postMessage.apply(this, sent as [unknown]);
  });
  press([130, 145]);
  await new Promise((resolve) => setTimeout(resolve, 300));
  // A press alone shows nothing while the picture is still being searched; the first letter is
  // what opens a place.
  expect(place()).toBeNull();
  type('U');
  const pressed = await until(place);
  // The place stands where the press was, at 130, and has no slot, as the search hasn't answered
  // yet.
  expect([pressed.x, pressed.slot]).toEqual([expect.closeTo(130, 0), undefined]);
  patch({ text: 'Ulm' });
  // Started while the search is still held, and awaited only after it is let go: waiting here
  // could last for ever.
  const next = finishPlacement('right');
  search();
  await next;
  slowed.mockRestore();
  const second = await until(place);
  textPlacementStore.getState().set(null);
  const [{ x, y }] = readOwnTexts(await loadPdf(getDocument(doc.id)!.bytes), 0);
  expect(second.slot?.kind).toBe('line');
  // Once the line was found, the text moved from the pressed 130 to the left, towards the line's
  // start.
  expect(x).toBeLessThan(110);
  // Heights count upwards, so the second line's is the smaller one; the lines of the scan lie 27
  // points apart, give or take half a point.
  expect(y - second.y).toBeCloseTo(27, 0);
});

test('boxes of a scan are all ticked, also when they are pressed again while the picture is looked through', async () => {
  const doc = await openTestDocument(await scannedPdf([{ lines: ['□ ja', '□ nein'] }]));
  shown = await showDocument(doc);
  await until(() => shown.entry.container.matches('.pv-direct'));
  const { slots } = await loadTypingSlots(doc, 1);
  const { div, viewport } = await pageDrawn(shown.entry, 1);
  const { left, top } = div.getBoundingClientRect();
  const boxes = slots.filter(({ kind }) => kind === 'check');
  // Goes over the boxes and then over the same ones again, without waiting in between.
  for (const { x1, x2, y1, y2 } of [...boxes, ...boxes]) {
    const [right, down] = viewport.convertToViewportPoint((x1 + x2) / 2, (y1 + y2) / 2);
    const place = { bubbles: true, clientX: left + right, clientY: top + down };
    for (const event of ['pointerdown', 'pointerup']) div.dispatchEvent(new PointerEvent(event, place));
  }
  await writeDrafts(doc.id, true);
  const saved = await runDocumentTask(doc.id, 'Speichern', async () => getDocument(doc.id)!.bytes);
  // One X for each box: a second press neither adds another nor takes the first away.
  expect(readOwnTexts(await loadPdf(saved!), 0).map(({ text }) => text)).toEqual(['X', 'X']);
});

test('a double click waits for the text before it, which gets the letters typed for it', async () => {
  shown = await showDocument(await openTestDocument(await makePages([A5])));
  await until(() => shown.entry.container.matches('.pv-direct'));
  lineEditStore.setState({ edit: null });
  // Puts the controller in the state in which a text before is still being finished and letters
  // are gathered for later.
  startTypeAhead();
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'x', bubbles: true }));
  const text = (await pageDrawn(shown.entry, 1)).div.querySelector('.textLayer span')!;
  const { left, top, height } = text.getBoundingClientRect();
  text.dispatchEvent(new MouseEvent('dblclick', { bubbles: true, clientX: left + 5, clientY: top + height / 2 }));
  // Time enough for an edit to open too early, which the next check would notice.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(lineEditStore.getState().edit).toBeNull();
  const typed: string[] = [];
  // Hands over the gathered letters and ends the wait, after which the double click may open its
  // text. The x was typed before that click and so belongs to the earlier text.
  replayTypeAhead((letters) => typed.push(letters));
  expect(typed).toEqual(['x']);
  expect(await until(() => lineEditStore.getState().edit)).toBeTruthy();
});

test('a click that waited opens its place also where the text before it now has a handle', async () => {
  const bytes = await makePages([A5], (pdf) => {
    // The cells share the edge at 140. The press at 145 lies 5 points inside the right one, which
    // reaches to 220.
    const cell = { y: 100, width: 80, height: 20, borderWidth: 1, borderColor: rgb(0, 0, 0) };
    for (const x of [60, 140]) pdf.getPage(0).drawRectangle({ ...cell, x });
  });
  shown = await showDocument(await openTestDocument(bytes));
  await until(() => shown.entry.container.matches('.pv-direct'));
  const { div, viewport } = await pageDrawn(shown.entry, 1);
  const { left, top } = div.getBoundingClientRect();
  const [right, down] = viewport.convertToViewportPoint(145, 110);
  const place = { bubbles: true, clientX: left + right, clientY: top + down };
  startTypeAhead();
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'x', bubbles: true }));
  for (const event of ['pointerdown', 'pointerup']) div.dispatchEvent(new PointerEvent(event, place));
  // Stands in for the editor of the earlier text. Its handle, 10 pixels wide and fixed to the
  // window, is centred on the pressed place, so looking up what lies there now would find the
  // handle and not the page.
  const editor = document.createElement('div');
  editor.className = 'pv-text-edit';
  editor.innerHTML = '<div class="pv-text-handle" style="position: fixed; width: 10px; height: 10px"></div>';
  Object.assign((editor.firstChild as HTMLElement).style, {
    left: `${place.clientX - 5}px`,
    top: `${place.clientY - 5}px`,
  });
  shown.entry.container.append(editor);
  replayTypeAhead(() => {});
  const { cell } = await until(() => textPlacementStore.getState().open);
  textPlacementStore.getState().set(null);
  // The right cell begins at 140; the left one would give 60.
  expect(cell!.x1).toBeCloseTo(140, 0);
});

test('what is typed right after a double click is for the text that it opens', async () => {
  shown = await showDocument(await openTestDocument(await makePages([A5])));
  await until(() => shown.entry.container.matches('.pv-direct'));
  const text = (await pageDrawn(shown.entry, 1)).div.querySelector('.textLayer span')!;
  const { left, top, height } = text.getBoundingClientRect();
  // A real double click selects text by itself, but a dispatched event doesn't.
  getSelection()!.selectAllChildren(text);
  text.dispatchEvent(new MouseEvent('dblclick', { bubbles: true, clientX: left + 5, clientY: top + height / 2 }));
  // Sent without a wait, before the edit is open, so the letter has to be kept for it.
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: '2', bubbles: true }));
  await until(() => lineEditStore.getState().edit);
  const typed: string[] = [];
  replayTypeAhead((letters) => typed.push(letters));
  expect(typed).toEqual(['2']);
});

test.each(['while an edit swaps the pages', 'on a new page that is only drawn'])(
  'a double click %s waits until its text can be pressed',
  async (when) => {
    shown = await showDocument(await openTestDocument(await makePages([A5])));
    const { container } = shown.entry;
    await until(() => container.matches('.pv-direct'));
    const layer = (await pageDrawn(shown.entry, 1)).div.querySelector('.textLayer')!;
    // Measured before the layer is taken out, as a removed element has an empty rectangle.
    const { left, top, height } = layer.querySelector('span')!.getBoundingClientRect();
    const page = layer.parentElement!;
    layer.remove();
    const oldPages = document.createElement('div');
    oldPages.className = 'pv-freeze';
    const isSwapping = when.startsWith('while');
    if (isSwapping) container.append(oldPages);
    const place = { bubbles: true, clientX: left + 5, clientY: top + height / 2 };
    // During a swap the event hits the container, where the old pages lie; otherwise it hits the
    // new page, which is drawn but has no text layer yet.
    (isSwapping ? container : page).dispatchEvent(new MouseEvent('dblclick', place));
    // Does nothing in the second case, where the element was never added.
    oldPages.remove();
    await new Promise((resolve) => setTimeout(resolve, 100));
    // Only now is there text at the pressed place, so the edit that opens comes from the double
    // click that waited.
    page.append(layer);
    expect(await until(() => lineEditStore.getState().edit)).toBeTruthy();
  },
);

test('a box to tick and a field that are pressed while an edit swaps the pages get the tick and what is typed', async () => {
  const bytes = await makePages([A5], (pdf) => {
    const sheet = pdf.getPage(0);
    pdf.getForm().createTextField('Ort').addToPage(sheet, { x: 60, y: 400, width: 150, height: 20 });
    pdf.getForm().createCheckBox('Einverstanden').addToPage(sheet, { x: 60, y: 440, width: 20, height: 20 });
  });
  shown = await showDocument(await openTestDocument(bytes));
  const { container } = shown.entry;
  await until(() => container.matches('.pv-direct'));
  const { div } = await pageDrawn(shown.entry, 1);
  const fieldOf = (type: string) =>
    until(() => div.querySelector<HTMLInputElement>(`.annotationLayer input[type=${type}]`));
  const [tick, field] = [await fieldOf('checkbox'), await fieldOf('text')];
  // Both rectangles are needed later, when the fields themselves are out of the page.
  const places = [tick, field].map((it) => it.getBoundingClientRect());
  const layer = field.closest<HTMLElement>('.annotationLayer')!;
  layer.remove();
  const oldPages = document.createElement('div');
  oldPages.className = 'pv-freeze';
  oldPages.style.pointerEvents = 'none';
  container.append(oldPages);
  for (const { left, top } of places) {
    const place = { bubbles: true, clientX: left + 5, clientY: top + 5 };
    for (const event of ['pointerdown', 'pointerup']) div.dispatchEvent(new PointerEvent(event, place));
  }
  // The letters come while the field is gone, after the presses on the tick and then on the field,
  // so they are meant for the last one pressed.
  for (const key of 'Ulm') document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  await new Promise((resolve) => setTimeout(resolve, 300));
  // On a slow device the old pages go before the new ones have their fields.
  oldPages.remove();
  await new Promise((resolve) => setTimeout(resolve, 300));
  // The same elements come back, so the variables for the tick and the field still hold and can be
  // checked below.
  div.append(layer);
  await until(() => document.activeElement === field);
  expect(field.value).toBe('Ulm');
  expect(tick.checked).toBe(true);
});

/**
 * Selects the first text as a drag does, but leaves the pointer down: each test decides how the
 * press ends, or whether it ends at all.
 */
async function selectFirstText() {
  shown = await showDocument(await openTestDocument(await makePages([A5, A5, A5])));
  const { container } = shown.entry;
  await until(() => container.matches('.pv-direct'));
  const text = (await pageDrawn(shown.entry, 1)).div.querySelector('.textLayer span')!;
  text.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  getSelection()?.selectAllChildren(text);
  // The browser reports the new selection only later; this one reaches the handlers before the
  // caller goes on.
  document.dispatchEvent(new Event('selectionchange'));
  return { container, text };
}

test.each(['pointerup', 'pointercancel'])('a selection gets its bar after a %s beside the view', async (type) => {
  const { container } = await selectFirstText();
  // Dispatched on the body, as when a drag ends outside the view, so a handler on the container
  // alone would miss it.
  document.body.dispatchEvent(new PointerEvent(type, { bubbles: true }));
  expect(await until(() => container.querySelector('.pv-selection-bar'))).toBeTruthy();
});

test('the bar of a selection in the first line that is seen stands below it, inside the view', async () => {
  const { container, text } = await selectFirstText();
  // Leaves the text 5 pixels below the upper edge of the view, too little room for a bar above it.
  // With the text at 120 and the container at 50, it scrolls by 65 and the text ends up at 55.
  container.scrollTop += text.getBoundingClientRect().top - container.getBoundingClientRect().top - 5;
  document.body.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }));
  const bar = (await until(() => container.querySelector('.pv-selection-bar'))).getBoundingClientRect();
  expect(bar.top).toBeGreaterThan(text.getBoundingClientRect().bottom);
  expect(bar.left).toBeGreaterThanOrEqual(container.getBoundingClientRect().left);
});

test.each([
  ['offers a selection that the right-click itself cleared', false],
  ['has forgotten it once other text has been scrolled there', true],
])('the menu %s', async (_, isScrolled) => {
  const { container, text } = await selectFirstText();
  const { left, top } = text.getBoundingClientRect();
  // Does by hand what some browsers do on a right-click, before the menu's event arrives.
  getSelection()?.removeAllRanges();
  // The event alone is enough; the text stays where it is, so the same place can be clicked in
  // both cases.
  if (isScrolled) container.dispatchEvent(new Event('scroll'));
  text.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, clientX: left + 5, clientY: top + 5 }));
  const menu = await until(() => document.querySelector('[role="menu"]'));
  // The menu names this command only while it has a selection to work on, which tells the two
  // cases apart.
  expect(menu.textContent?.includes('Schwärzen')).toBe(!isScrolled);
});
