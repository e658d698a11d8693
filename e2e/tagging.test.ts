/** From an untagged file to the PDF/UA mark, and the two reports. */

import { createHash } from 'node:crypto';
import { afterAll, expect, test } from 'vitest';
import { untaggedArticle } from '../src/checks/accessibility/page-fixture.ts';
import { closeBrowser, makePdf, openFiles, openProgram, openTool, savedBytes } from './program.ts';

afterAll(closeBrowser);

test('a document is repaired, described and marked; what was typed outlasts another repair', async () => {
  const { page, errors } = await openProgram();
  // Playwright takes file contents as a Buffer, while the fixture's document saves to plain bytes.
  const buffer = Buffer.from(await (await untaggedArticle()).save());
  await openFiles(page, { name: 'Bericht.pdf', mimeType: 'application/pdf', buffer });
  const panel = await openTool(page, 'Barrierefreiheit');
  const press = (name: string) => panel.getByRole('button', { name }).click();

  await press('5 Punkte beheben');
  await page
    .getByText(/^Getaggt: 6 Absätze und Überschriften, 1 Abbildungen, 1 Links und Felder\./)
    .first()
    .waitFor();
  // Undo brings the same five points back, so the repair can be run again with one of them left
  // out.
  await page.keyboard.press('Control+z');
  const title = panel.getByRole('listitem').filter({ hasText: 'Dokumenttitel' }).getByRole('checkbox');
  // Follows aria-describedby to the element it points at, which gives the description a screen
  // reader adds to the checkbox.
  const told = await title.evaluate(
    (box) => document.getElementById(box.getAttribute('aria-describedby')!)?.textContent,
  );
  expect(told).toBe('Dokumenttitel');
  await title.uncheck();
  // Five points less the unticked title make four; the title alone is then left for "1 Punkt
  // beheben".
  await press('4 Punkte beheben');
  // Typed but not yet saved. The next repair changes the document underneath, and this text must
  // still be there when it is saved afterwards.
  await panel.getByLabel('Abbildung 1, Seite 1').fill('Ein grauer Balken');
  await press('1 Punkt beheben');
  await panel.getByText('„Bericht“ wird in der Titelleiste angezeigt.').waitFor();
  await press('Alternativtexte speichern');
  await page.getByText('Ein Alternativtext gespeichert.').first().waitFor();
  await press('Als PDF/UA-1 kennzeichnen');
  await panel.getByText('Als PDF/UA-1 gekennzeichnet.').waitFor();
  await expect.poll(() => panel.getByLabel('Abbildung 1, Seite 1').inputValue()).toBe('Ein grauer Balken');

  await press('Prüfbericht als PDF');
  await page.getByRole('tab', { name: /^Prüfbericht Barrierefreiheit Bericht/ }).waitFor();
  // Anchored at the start, so the tab of the report, which begins with "Prüfbericht", doesn't
  // match.
  await page.getByRole('tab', { name: /^Bericht/ }).click();
  await page.keyboard.press('Control+d');
  await page.getByRole('region', { name: 'Eigenschaften' }).getByText('PDF/UA-1', { exact: true }).waitFor();
  await page.getByRole('button', { name: 'Nachweis erstellen' }).click();
  await page.getByRole('tab', { name: /^Konformitätsnachweis Bericht/ }).waitFor();
  expect(errors).toEqual([]);
});

test('the evidence names the checksum of the saved file, which protection makes differ from the open one', async () => {
  const { page, errors } = await openProgram();
  await openFiles(page, await makePdf('Akte.pdf'));
  const panel = await openTool(page, 'Schützen');
  // Exact, because "Kennwort" is also part of the other label.
  for (const label of ['Kennwort', 'Kennwort wiederholen'])
    await panel.getByLabel(label, { exact: true }).fill('Straßenbahn');
  await page.keyboard.press('Enter');
  await panel.getByText('Öffnen nur mit Kennwort. Keine Einschränkungen.').waitFor();
  // Encryption is applied on saving, so the checksum has to be taken from the saved bytes and not
  // from the file that was opened.
  const checksum = createHash('sha256')
    .update(await savedBytes(page))
    .digest('hex')
    .toUpperCase();

  await openTool(page, 'Eigenschaften');
  await page.getByRole('button', { name: 'Nachweis erstellen' }).click();
  const report = page.locator('.textLayer').filter({ hasText: 'Mit Kennwort verschlüsselt (AES-256).' });
  // The report prints the 64 hex digits in four blocks of 16 with blanks between them, so the
  // checksum is split the same way.
  await expect.poll(() => report.textContent()).toContain(checksum.match(/.{16}/g)!.join(' '));
  expect(errors).toEqual([]);
});
