/*
 * Writes invoices in the running program through a browser and checks what the form accepts,
 * proposes and remembers. One helper fills labelled fields inside a named group, and the other
 * uses it to begin an invoice with a buyer and a single priced position. What outlives a form is
 * tested by starting the next invoice in the same page, by reloading, and by writing to the
 * storage from a second window. A test ends by demanding that the page has reported no errors.
 */
import type { Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { button, chooseFiles, closeBrowser, downloaded, makePdf, openFiles, openProgram, press } from './program.ts';

afterAll(closeBrowser);

async function fill(page: Page, section: string, values: Record<string, string>): Promise<void> {
  // Labels such as PLZ and Ort occur for the buyer and the sender alike, so the search stays
  // within one group.
  const group = page.getByRole('group', { name: section, exact: true });
  for (const [label, value] of Object.entries(values)) await group.getByLabel(label, { exact: true }).fill(value);
}

async function startInvoice(page: Page): Promise<void> {
  await page
    .getByRole('button', { name: /^E-Rechnung erstellen/ })
    .first()
    .click();
  await fill(page, 'Empfänger', { Name: 'Stadt Köln', PLZ: '50667', Ort: 'Köln', 'E-Mail': 'amt@example.org' });
  await fill(page, 'Positionen', { 'Bezeichnung Position 1': 'Beratung', 'Einzelpreis Position 1': '42,50' });
}

test('a ZUGFeRD invoice passes its own check, and the next one, a credit note in UBL, starts from it', async () => {
  const { page, errors } = await openProgram();
  await openFiles(page, await makePdf('Brief.pdf'));
  await startInvoice(page);
  await page.keyboard.press('Escape');
  await button(page, 'Weiter bearbeiten').click();
  // A year of two digits, and a date that lost its day.
  await fill(page, 'Rechnung', { 'Fällig am': '0026-03-01' });
  // Backspace empties just one part of the date, which leaves the field filled in by halves rather
  // than blank.
  await page.getByLabel('Leistungsdatum').press('Backspace');
  await button(page, 'PDF erstellen').click();
  await page.getByText('8 Angaben fehlen oder stimmen nicht.').waitFor();
  await page.getByText('Leistungsdatum ist kein gültiges Datum.').waitFor();
  await fill(page, 'Rechnung', { Nummer: "O'7", Leistungsdatum: '2026-02-27', 'Fällig am': '2026-03-01' });
  // This notice is no obstacle: the date stays as it is, and the PDF is still made below.
  await page.getByText('Das ist vor dem Rechnungsdatum.').waitFor();
  await fill(page, 'Absender', {
    'Firma oder Name': 'Müller',
    'Straße und Hausnummer': 'Ringweg 17',
    PLZ: '51147',
    Ort: 'Köln',
    'USt-IdNr.': 'DE123456789',
    Ansprechpartner: 'Anna',
    Telefon: '0221 123',
    'E-Mail': 'anna@example.org',
  });
  await fill(page, 'Zahlung und Steuer', { IBAN: 'DE89 3704 0044 0532 0130 00' });
  for (const [number, rate] of [
    [2, '7'],
    [3, '0'],
  ] as const) {
    await button(page, 'Position hinzufügen').click();
    await fill(page, 'Positionen', {
      [`Bezeichnung Position ${number}`]: 'Ware',
      [`Einzelpreis Position ${number}`]: '1.000',
    });
    await page.getByLabel(`Umsatzsteuer Position ${number}`).selectOption(rate);
  }
  // As in a spreadsheet, it leads on instead of writing the invoice.
  await page.getByLabel('Einzelpreis Position 1').press('Enter');
  // Waits until the field is both the labelled one and the focused one, since Enter adds the
  // position first.
  await page.getByLabel('Bezeichnung Position 2').and(page.locator(':focus')).waitFor();
  await button(page, 'PDF erstellen').click();
  await page.getByRole('tab', { name: "O'7.pdf" }).waitFor();
  // 19 % of 42,50 is 8,075, rounded up to 8,08. The pattern is anchored so that a longer amount
  // ending in these digits does not match, and \s also accepts a no-break space before the sign.
  await page
    .locator('.textLayer')
    .getByText(/^8,08\s€$/)
    .waitFor();
  await startInvoice(page);
  // The proposal counts up the digits at the end of the last number, O'7, and keeps what stands
  // before them.
  await expect.poll(() => page.getByLabel('Nummer', { exact: true }).inputValue()).toBe("O'8");
  await page.getByLabel('Art', { exact: true }).selectOption('381');
  await fill(page, 'Rechnung', { 'Leitweg-ID oder Käuferreferenz': '04011000-12345-34' });
  await page.getByText('XRechnung (UBL)').click();
  const { buffer } = await downloaded(page, () => press(page, 'XML erstellen'));
  expect(String(buffer)).toContain('<ubl:CreditNote ');
  await chooseFiles(page, { name: "O'8.xml", mimeType: 'application/xml', buffer }, () =>
    button(page, 'Öffnen').click(),
  );
  await page
    .getByRole('heading', { name: /Gutschrift/ })
    .first()
    .waitFor();
  // This document has the one position from startInvoice, so the total is 42,50 + 8,08 = 50,58.
  await page
    .getByText(/^50,58\s€$/)
    .first()
    .waitFor();
  expect(errors).toEqual([]);
});

test('an invoice that is being written comes back after the phone has ended the page, until it is discarded', async () => {
  const { page, errors } = await openProgram();
  await startInvoice(page);
  // Has to be registered before the reload, because a question about leaving would come up while
  // the reload is still waiting.
  page.once('dialog', (question) => question.accept());
  await page.reload();
  // A locator looks its element up anew at each use, so this one still works after the reload and
  // in the fresh form.
  const buyer = page.getByRole('group', { name: 'Empfänger', exact: true }).getByLabel('Name', { exact: true });
  await expect.poll(() => buyer.inputValue()).toBe('Stadt Köln');
  await expect.poll(() => page.getByLabel('Einzelpreis Position 1').inputValue()).toBe('42,50');
  await page.keyboard.press('Escape');
  await press(page, 'Verwerfen');
  await page
    .getByRole('button', { name: /^E-Rechnung erstellen/ })
    .first()
    .click();
  await expect.poll(() => buyer.inputValue()).toBe('');
  expect(errors).toEqual([]);
});

test('the number that another window has used meanwhile is not proposed any more, unless it was typed', async () => {
  const { page, errors } = await openProgram();
  const other = await page.context().newPage();
  await other.goto(page.url());
  // A storage event reaches the other windows of an origin, not the one that wrote, hence the
  // write from a second page.
  const use = (lastNumber: string) =>
    other.evaluate((record) => localStorage.setItem('parvela.invoice', record), JSON.stringify({ lastNumber }));
  await use('RE-2026-0041');
  await startInvoice(page);
  const number = page.getByLabel('Nummer', { exact: true });
  await expect.poll(() => number.inputValue()).toBe('RE-2026-0042');
  await use('RE-2026-0042');
  await expect.poll(() => number.inputValue()).toBe('RE-2026-0043');
  await use('GS-7');
  await number.fill('RE-2026-0050');
  await use('RE-2026-0050');
  await use('RE-2026-0051');
  // The value is already right at this point, so polling alone would pass at once. The pause gives
  // a wrong replacement, such as RE-2026-0052, time to show up.
  await page.waitForTimeout(300);
  await expect.poll(() => number.inputValue()).toBe('RE-2026-0050');
  expect(errors).toEqual([]);
});
