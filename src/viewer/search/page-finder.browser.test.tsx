/*
 * Runs the search against PDFs built on the spot and checks what a person would meet: which match
 * is chosen, where the view stands and which hits are listed. The usual path is to write a query
 * into `searchStore`, await `runSearch` and read the results back from the store. Tests about the
 * marks also show the document and poll its container, as the marks are drawn some time after the
 * search. The store is shared by all tests, so it has to be reset between them, and a test without
 * a view takes its documents out of `documentStore` itself.
 */
import { PDFName, PDFOperator, PDFOperatorNames, PDFString } from '@cantoo/pdf-lib';
import { afterEach, expect, test, vi } from 'vitest';
import { beginStampMarker, endStampMarker, STAMP_MARKER_KEY } from '../../pdf/content/stamp-markers.ts';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { documentStore } from '../../workspace/documents/document-store.ts';
import { findInView, goToPage, setZoom } from '../view-commands.ts';
import {
  A5,
  makePages,
  openTestDocument,
  pageDrawn,
  type ShownView,
  showDocument,
  swapBytes,
  until,
} from '../view-fixture.tsx';
import { readViewState } from '../view-store.ts';
import { openSearchHit } from './open-search-hit.ts';
import { runSearch, stopSearch } from './search-run.ts';
import { searchStore } from './search-store.ts';

/**
 * Kept out here so that the view is closed even if an expectation throws halfway through a test.
 */
let shown: ShownView | undefined;
// Stopping comes before the reset: a search still under way could otherwise write its results into
// the fresh state of the next test.
afterEach(() => {
  stopSearch();
  searchStore.setState(searchStore.getInitialState());
  shown?.close();
  shown = undefined;
});

/** Every page has the word three times, the last one far down. */
function manyPages(count: number) {
  return makePages(Array(count).fill(A5), (pdf) => {
    for (const [index, page] of pdf.getPages().entries()) {
      // Heights count from the page's lower edge, so 560 and 540 lie near the top and 30 at the
      // very bottom. The numbers in the text are 1-based: "Müller 350.3" is the third row of page
      // 350.
      for (const [row, y] of [560, 540, 30].entries()) {
        page.drawText(`Müller ${index + 1}.${row + 1}`, { x: 40, y, size: 12 });
      }
    }
  });
}

/**
 * The mark covers only "Müller"; its parent holds the whole row, which tells which of the equal
 * matches was chosen. Gives undefined if none is, but throws before `shown` is set.
 */
const chosen = () => shown!.entry.container.querySelector('.highlight.selected')?.parentElement?.textContent;

test('a hit far back in a long document opens there, and the next match is the one after it', async () => {
  const doc = await openTestDocument(await manyPages(400));
  searchStore.setState({ query: 'müller' });
  const opening = showDocument(doc);
  // Has to equal the text read from the page, since the hit is given as a place in it. The last
  // "Müller" starts at 10 + 13 + 13 = 36. Without the three line breaks before it that is 33,
  // which `PageFinder` compares with the engine's positions 9, 21 and 33.
  const text = 'Seite 350\nMüller 350.1\nMüller 350.2\nMüller 350.3';
  const hit = { page: 350, index: text.lastIndexOf('Müller'), match: 'Müller', before: '', after: '' };
  // Before the view has its pages.
  const going = openSearchHit(doc.id, hit);
  shown = await opening;
  await going;
  await until(() => chosen() === 'Müller 350.3');
  const view = shown.host.getBoundingClientRect();
  const mark = shown.entry.container.querySelector('.highlight.selected')!.getBoundingClientRect();
  expect(mark.top).toBeGreaterThan(view.top);
  expect(mark.bottom).toBeLessThan(view.bottom);

  // Reaching page 351 shows that the controller's own place moved along with the choice. Had only
  // the mark been set, the step would start from another match.
  findInView(doc.id, { query: 'müller', again: true, matchDiacritics: true });
  await until(() => chosen() === 'Müller 351.1');
});

test('marks come back after an edit without moving the view; the next match is the one in sight', async () => {
  const bytes = await manyPages(30);
  const doc = await openTestDocument(bytes);
  shown = await showDocument(doc);
  const { container } = shown.entry;
  searchStore.setState({ query: 'Müller' });
  await runSearch(doc.id);
  // 30 pages with three matches each make 90. Waiting for the full count keeps late counting out
  // of what is measured below.
  await until(() => chosen() === 'Müller 1.1' && readViewState(doc.id).find.total === 90);

  goToPage(doc.id, 20);
  // Away from the page's top, so that a jump to the start of page 20 would change `scrollTop` and
  // be noticed.
  container.scrollTop += 100;
  await until(() => container.querySelector('.page[data-page-number="20"] .highlight'));
  const place = container.scrollTop;
  await swapBytes(doc.id, bytes.slice());
  // With `keepPlace` the matches are marked but none is chosen, hence the undefined below.
  await runSearch(doc.id, { keepPlace: true });
  await until(() => container.querySelector('.page[data-page-number="20"] .highlight'));
  expect(container.scrollTop).toBe(place);
  expect(chosen()).toBeUndefined();

  // With nothing chosen, a repeated search starts at the page in view: page 20 has index 19, so
  // the next match is 20.1 and not 1.1.
  findInView(doc.id, { query: 'Müller', again: true, matchDiacritics: true });
  await until(() => chosen() === 'Müller 20.1');
});

test('Enter and the search itself, both asked for while the pages are being swapped, lead to the first match', async () => {
  const bytes = await manyPages(3);
  const doc = await openTestDocument(bytes);
  shown = await showDocument(doc);
  const failed = vi.spyOn(console, 'error');
  const { find } = shown.entry;
  // Puts the controller into the state between two documents, in which requests have to wait until
  // the next `setDocument`.
  find.setDocument(null as never);
  findInView(doc.id, { query: 'Müller', again: true, matchDiacritics: true });
  findInView(doc.id, { query: 'Müller', matchDiacritics: true });
  find.setDocument(await openRenderDocument(bytes));
  // Both requests are carried out, yet the choice must not move on to 1.2: the plain search, asked
  // for last, begins afresh.
  await until(() => chosen() === 'Müller 1.1');
  expect(failed).not.toHaveBeenCalled();
  failed.mockRestore();
});

test('a match on a page that was drawn before the view was zoomed comes into sight', async () => {
  const doc = await openTestDocument(await manyPages(6));
  shown = await showDocument(doc);
  goToPage(doc.id, 5);
  await pageDrawn(shown.entry, 5);
  // Page 1 is out of sight now, and text drawn for it before the zoom stays hidden. `showPage`
  // must not take such a page for ready to be scrolled to.
  setZoom(doc.id, '2');
  await pageDrawn(shown.entry, 5);
  findInView(doc.id, { query: 'Müller 1.2' });
  await until(() => chosen() === 'Müller 1.2');
});

test('what the list finds is marked, too: a name in capitals, and a word that goes on in the next line', async () => {
  const bytes = await makePages([A5], (pdf) => {
    const [page] = pdf.getPages();
    for (const [row, text] of ['HAUPTSTRASSE 1', 'Die E-Mail-', 'Adresse fehlt', 'Eine Müller-Straße'].entries()) {
      page.drawText(text, { x: 40, y: 500 - row * 20, size: 12 });
    }
  });
  const doc = await openTestDocument(bytes);
  shown = await showDocument(doc);
  const marked = () => [...shown!.entry.container.querySelectorAll('.highlight')].map((mark) => mark.textContent);
  // "ß" has to match "SS" and the other way round. The second query is one match over two lines,
  // so it gets two marks. The marks come in page order, and comparing the whole list also waits
  // until those of the previous query are gone.
  for (const [query, marks] of [
    ['hauptstraße', ['HAUPTSTRASSE']],
    ['E-Mail-Adresse', ['E-Mail-', 'Adresse']],
    ['straße', ['STRASSE', 'Straße']],
  ] as const) {
    searchStore.setState({ query });
    await runSearch(doc.id);
    await until(() => marked().join() === marks.join());
  }
});

test('of two searches only the newer one publishes, and each finds its own', async () => {
  const first = await openTestDocument(await manyPages(60));
  const second = await openTestDocument(await manyPages(3));
  const published: unknown[] = [];
  // Notes the first document of the list at each change of the store, and undefined while there is
  // no list.
  const stop = searchStore.subscribe(({ results }) => published.push(results?.[0]?.docId));
  searchStore.setState({ query: 'müller 2.' });
  // Not awaited, so that the second search begins while the first is still under way.
  const older = runSearch(first.id);
  const newer = runSearch(second.id);
  await Promise.all([older, newer]);
  stop();
  expect(published).not.toContain(first.id);
  expect(searchStore.getState()).toMatchObject({ running: false, scanned: 3 });
  expect(searchStore.getState().results).toMatchObject([
    { docId: second.id, hits: [{ page: 2 }, { page: 2 }, { page: 2 }] },
  ]);

  searchStore.setState({ scope: 'open', query: 'müller' });
  await runSearch(first.id);
  // 60 and 3 pages with three matches each. The exact list also requires that no document of an
  // earlier test is left in the store, which is why documents are removed at the end.
  expect(searchStore.getState().results?.map(({ hits }) => hits.length)).toEqual([180, 9]);
  for (const { id } of [first, second]) documentStore.getState().remove(id);
});

test('a list whose search was stopped is not taken for complete when the search goes on', async () => {
  const doc = await openTestDocument(await manyPages(60));
  searchStore.setState({ query: 'müller' });
  // Stops the search from within its first published list, which leaves an incomplete one: 15 hits
  // are 5 of the 60 pages.
  const stopListening = searchStore.subscribe(({ results }) => results && stopSearch());
  await runSearch(doc.id);
  stopListening();
  const hits = () => searchStore.getState().results![0].hits.length;
  expect(hits()).toBe(15);

  const goingOn = runSearch(doc.id, { keepPlace: true });
  // Read before awaiting, as only now the two cases differ. An incomplete list stays visible but
  // counts as running; the complete one below, with 180 hits, is renewed without a sign of it.
  expect([searchStore.getState().running, hits()]).toEqual([true, 15]);
  await goingOn;
  const renewing = runSearch(doc.id, { keepPlace: true });
  expect([searchStore.getState().running, hits()]).toEqual([false, 180]);
  await renewing;
  documentStore.getState().remove(doc.id);
});

test('a damaged page is named and the others are searched', async () => {
  const doc = await openTestDocument(await manyPages(5));
  const { proxy } = doc;
  // Fetched and bound before it is replaced, or the replacement would call itself. It has to be in
  // place before the first search, because page texts are read once per document.
  const getPage = proxy.getPage.bind(proxy);
  proxy.getPage = (page) => (page === 3 ? Promise.reject(new Error('damaged')) : getPage(page));
  searchStore.setState({ query: 'müller' });
  await runSearch(doc.id);
  const [result] = searchStore.getState().results!;
  expect(result.unread).toEqual([3]);
  expect(new Set(result.hits.map(({ page }) => page))).toEqual(new Set([1, 2, 4, 5]));
  documentStore.getState().remove(doc.id);
});

test('a scan that has only been numbered or named counts as a page without text', async () => {
  // Not `makePages`, whose pages carry a printed "Seite 1" and so on. That would be text of their
  // own outside the marks.
  const pdf = await createPdf();
  const sheet = Object.assign(document.createElement('canvas'), { width: 600, height: 900 });
  const picture = await pdf.embedPng(sheet.toDataURL());
  const [numbered, named, letter] = [pdf.addPage(A5), pdf.addPage(A5), pdf.addPage(A5)];
  for (const scan of [numbered, named]) scan.drawImage(picture, { width: 420, height: 595 });
  beginStampMarker(numbered, 'HeaderFooter', 'Footer');
  numbered.drawText('Blatt 1 von 3', { x: 40, y: 20, size: 9 });
  endStampMarker(numbered);
  // Marks the name as added by way of the properties of a "Span", the second form that has to be
  // recognised next to `beginStampMarker`.
  const properties = `<</${STAMP_MARKER_KEY} /Text>>`;
  named.pushOperators(PDFOperator.of(PDFOperatorNames.BeginMarkedContentSequence, ['/Span', properties]));
  named.drawText('Anlage 1', { x: 40, y: 560, size: 12 });
  endStampMarker(named);
  letter.drawText('Anlage 1 liegt bei.', { x: 40, y: 500, size: 12 });
  const doc = await openTestDocument(await savePdf(pdf));
  searchStore.setState({ query: 'keller' });
  await runSearch(doc.id);
  // The word is nowhere, yet the document is listed because of its two pages without text. The
  // third page has the same words unmarked and no picture, so it counts as text.
  expect(searchStore.getState().results).toMatchObject([{ hits: [], textless: [1, 2] }]);
  documentStore.getState().remove(doc.id);
});

test('a regular expression that takes too long neither stops the window nor the next search', async () => {
  // A run of 60 letters can be split into groups in 2^59 ways, and "(a+)+b" tries them all in
  // vain, as no "b" follows.
  const bytes = await makePages([A5], (pdf) =>
    pdf.getPage(0).drawText(`${'a'.repeat(60)}!`, { x: 10, y: 100, size: 8 }),
  );
  const doc = await openTestDocument(bytes);
  searchStore.setState({ query: '(a+)+b', regex: true });
  const lost = runSearch(doc.id);
  // This timer can only fire if the pattern isn't being tried in the window's own thread.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(searchStore.getState()).toMatchObject({ running: true, results: null });
  // `regex` is still on. Only the last nine letters are followed by "!", which makes exactly one
  // hit.
  searchStore.setState({ query: 'a{9}!' });
  await Promise.all([lost, runSearch(doc.id)]);
  expect(searchStore.getState().results).toMatchObject([{ hits: [{ match: 'aaaaaaaaa!' }] }]);

  // Replaced before the search starts, so that its time limit is set on the false clock. The poll
  // waits until that has happened; then the limit runs out at once.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  searchStore.setState({ query: '(a+)+b' });
  const given = runSearch(doc.id);
  await expect.poll(() => vi.getTimerCount()).toBeGreaterThan(0);
  vi.runAllTimers();
  vi.useRealTimers();
  await given;
  expect(searchStore.getState()).toMatchObject({
    results: null,
    running: false,
    error: 'Der reguläre Ausdruck braucht zu lange. Ein einfacheres Muster hilft.',
  });
  documentStore.getState().remove(doc.id);
});

test('what was typed into a field is found, and leads to its page instead of to the same word in print', async () => {
  const bytes = await makePages(Array(4).fill(A5), (pdf) => {
    pdf.getPage(0).drawText('Lang', { x: 40, y: 500, size: 12 });
    const field = pdf.getForm().createTextField('Name');
    field.addToPage(pdf.getPage(2), { x: 40, y: 400, width: 200, height: 20 });
    field.setText('Anna Lang');
  });
  const doc = await openTestDocument(bytes);
  shown = await showDocument(doc);
  searchStore.setState({ query: 'lang' });
  await runSearch(doc.id);
  const hits = searchStore.getState().results![0].hits;
  expect(hits.map(({ page, before }) => [page, before])).toEqual([
    [1, 'Seite 1 '],
    [3, 'Seite 3 Anna '],
  ]);
  await until(() => chosen() === 'Lang');
  // The second hit is in a field, where no mark can be set. The view goes to page 3 and the choice
  // of the printed "Lang" on page 1 is dropped.
  await openSearchHit(doc.id, hits[1]);
  await until(() => readViewState(doc.id).page === 3 && chosen() === undefined);

  const input = () => shown!.entry.container.querySelector<HTMLInputElement>('.annotationLayer input');
  await until(() => !!input());
  input()!.value = 'Jan Kurz';
  // Setting `value` from a script raises no event, and without one the engine doesn't store the
  // entry.
  input()!.dispatchEvent(new Event('input'));
  searchStore.setState({ query: 'kurz' });
  await runSearch(doc.id);
  // The page's text was read before, but what is typed is added anew at each request.
  expect(searchStore.getState().results![0].hits).toMatchObject([{ page: 3, match: 'Kurz' }]);
});

test('amounts and choices in fields are found as the page shows them', async () => {
  const bytes = await makePages([A5], (pdf) => {
    const form = pdf.getForm();
    const amount = form.createTextField('Betrag');
    amount.addToPage(pdf.getPage(0), { x: 40, y: 400, width: 200, height: 20 });
    amount.setText('120.400,55');
    const country = form.createDropdown('Land');
    country.acroField.setOptions([{ value: PDFString.of('AT'), display: PDFString.of('Austria') }]);
    country.addToPage(pdf.getPage(0), { x: 40, y: 300, width: 200, height: 20 });
    // Draws "120.400,55" while it is still the value. The stored values are changed only
    // afterwards and directly, so that page and file differ.
    form.updateFieldAppearances();
    // What a form with a number format stores.
    amount.acroField.setValue(PDFString.of('120400.55'));
    country.acroField.dict.set(PDFName.of('V'), PDFString.of('AT'));
  });
  const doc = await openTestDocument(bytes);
  for (const query of ['120.400,55', 'Austria']) {
    searchStore.setState({ query });
    await runSearch(doc.id);
    expect(searchStore.getState().results).toMatchObject([{ hits: [{ match: query }] }]);
  }
  documentStore.getState().remove(doc.id);
});
