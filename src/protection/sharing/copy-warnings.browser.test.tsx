/*
 * Puts the warnings for a copy on a real page, once for each of six documents, and reads the text
 * that appears. The builders below start from the same small form, add one thing that a copy would
 * take along, and return the saved bytes. The signed case needs no builder of its own. The
 * component gets these bytes and works out its warnings from them, so nothing is mocked.
 */
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { addStickyNote } from '../../annotations/builders/add-annotations.ts';
import { cropImage } from '../../editing/images/image-edits.ts';
import { listPageImages } from '../../pdf/content/image-placements.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { makeForm } from '../../workspace/documents/fixtures/form.ts';
import { addRedactionMark } from '../redaction/redaction-marks.ts';
import { CopyWarnings } from './copy-warnings.tsx';

afterEach(() => document.body.replaceChildren());

async function marked() {
  const doc = await loadPdf(await makeForm());
  addRedactionMark(doc, 0, { rect: [0, 0, 50, 50] }, { reason: '' });
  return savePdf(doc);
}

async function commented() {
  const doc = await loadPdf(await makeForm());
  addStickyNote(doc, 0, [50, 50], { color: [1, 1, 0], contents: 'Nur für uns' });
  return savePdf(doc);
}

/**
 * The text stands at a height of 10 points, and the crop box starts at 100 and still ends at the
 * old top edge. The words are thus out of view but stay in the page's content.
 */
async function cropped() {
  const doc = await loadPdf(await makeForm());
  const page = doc.getPage(0);
  page.drawText('Nur für uns', { x: 50, y: 10 });
  page.setCropBox(0, 100, page.getWidth(), page.getHeight() - 100);
  return savePdf(doc);
}

async function withCutPicture() {
  const made = await loadPdf(await makeForm());
  const canvas = Object.assign(document.createElement('canvas'), { width: 20, height: 20 });
  const picture = await made.embedPng(canvas.toDataURL());
  made.getPage(0).drawImage(picture, { x: 50, y: 50, width: 100, height: 100 });
  // pdf-lib writes an embedded picture into its file only on saving, so the document is saved and
  // loaded again before its pictures are listed.
  const doc = await loadPdf(await savePdf(made));
  const [{ op }] = listPageImages(doc, 0);
  cropImage(doc, 0, op, [0, 0.5, 1, 0.5]);
  return savePdf(doc);
}

/**
 * The rectangle comes after the text and so covers it, from 0 to 40 points in height. Without a
 * colour, pdf-lib fills it black.
 */
async function blackened() {
  const doc = await loadPdf(await makeForm());
  const page = doc.getPage(0);
  page.drawText('Nur für uns', { x: 50, y: 10 });
  page.drawRectangle({ x: 40, y: 0, width: 200, height: 40 });
  return savePdf(doc);
}

test.each([
  ['signed', () => makeForm({ signed: true }), /^Die Signaturen des Dokuments sind in der Kopie ungültig/],
  ['marked', marked, /^Im Dokument sind Schwärzungen markiert, aber nicht angewendet/],
  ['cropped', cropped, /^Auf zugeschnittenen Seiten steht noch Text/],
  ['partly shown', withCutPicture, /^Zugeschnittene Bilder stecken noch ganz in der Datei \(Seite 1\)/],
  ['blackened', blackened, /^Unter schwarzen Flächen steht noch Text \(Seite 1\)/],
  ['commented', commented, /^Die Kommentare des Dokuments bleiben lesbar/],
])('the copy of a %s document comes with its own warning alone', async (_, make, warning) => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  root.render(<CopyWarnings doc={{ bytes: await make() } as OpenDocument} />);
  await expect.element(page.getByText(warning)).toBeVisible();
  // The pattern is tied to the start of the whole text, so another warning ahead of the expected
  // one fails the test.
  expect(document.body.textContent?.trim()).toMatch(warning);
  root.unmount();
});
