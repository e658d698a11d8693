/*
 * Signs PDFs in a real browser with a certificate file, with a key held by a remote service and
 * with a signature drawn by hand, and reads off what the program says about the result. Most tests
 * open a file with the signing panel showing, work through the visible German labels, and poll the
 * status bar, because signing goes on after the press that starts it. The saved bytes then go to
 * tools outside the page, such as pdfsig, so the program's own verdict isn't the only one. Errors
 * the page reports are collected while a test runs and compared at its end with those the test
 * provokes.
 */
import { readFileSync } from 'node:fs';
import { gzipSync } from 'node:zlib';
import { PDFDocument, PDFString } from '@cantoo/pdf-lib';
import type { Page } from 'playwright-core';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import { runJudge } from '../scripts/judges/judge.ts';
import { pdfsigVerdicts, popplerText } from '../scripts/judges/pdf-judges.ts';
import { readCertificates } from '../src/crypto/certificate.ts';
import { toBase64 } from '../src/formats/bytes.ts';
import { encryptWithPassword } from '../src/pdf/encryption/password-encryption.ts';
import { DEFAULT_PERMISSIONS } from '../src/pdf/encryption/protection-record.ts';
import { addRedactionMark } from '../src/protection/redaction/redaction-marks.ts';
import { SECRETS, startSigningService } from '../src/signing/remote/service-fixture.ts';
import { asFile, chooseFiles, closeBrowser, makePdf, openFiles, openProgram, press, savedBytes } from './program.ts';

afterAll(closeBrowser);

/**
 * Resolved against this module, so the working directory of the test run doesn't matter.
 */
const fixture = (name: string) => readFileSync(new URL(`../src/crypto/fixtures/${name}`, import.meta.url));
/**
 * A locator searches anew each time it is used, so one bar follows the document in front through
 * tab changes and new signatures.
 */
const bar = (page: Page) => page.locator('[role=status][data-state]');
/**
 * Asking for data-loaded keeps clicks from landing on a placeholder that has no content yet.
 */
const firstPage = (page: Page) => page.locator('.pdfViewer .page[data-loaded]').first();

async function openWithPanel(file: Parameters<typeof openFiles>[1]) {
  const program = await openProgram();
  // Registered before anything else can fail, so the context is closed even when a later step
  // throws.
  onTestFinished(() => program.context.close());
  await openFiles(program.page, file);
  await program.page.getByRole('button', { name: 'Ausfüllen & Unterschreiben' }).click();
  return program;
}

async function openCertificate(page: Page, password = 'geheim') {
  // The pattern takes both labels of the button, so this helper works for the first file and again
  // for replacing it after a wrong password.
  await chooseFiles(page, asFile('Jörg.p12', fixture('rsa.pkcs12'), 'application/x-pkcs12'), () =>
    page.getByRole('button', { name: /Datei wählen|Andere Datei/ }).click(),
  );
  await page.getByText('Jörg.p12').waitFor();
  await page.getByLabel('Kennwort der Datei').fill(password);
  await page.keyboard.press('Enter');
}

async function signInvisibly(page: Page) {
  // Expects a certificate or remote key to be chosen already. Being invisible, the signature needs
  // no click on the page, unlike the stamp in the first test.
  await page.getByRole('radio', { name: 'Unsichtbar signieren' }).click();
  await press(page, 'Signieren');
}

test('a document is signed twice, checked against the trusted list, and found out when one byte changes', async () => {
  const { page, errors } = await openWithPanel(await makePdf('Vertrag.pdf', 2));
  await press(page, 'Digital signieren');
  // The wrong password comes first on purpose. Its message is the single error that the end of
  // this test allows.
  await openCertificate(page, 'falsch');
  await page.getByText('Das Kennwort passt nicht zu dieser Zertifikatsdatei.').waitFor();
  await openCertificate(page);
  await page.getByLabel('Grund').fill('Freigegeben');
  await press(page, 'Weiter zum Platzieren');
  await page.getByText('Den Bereich für den Signaturstempel').waitFor();
  // The position counts in CSS pixels from the top left corner of the page, so the stamp lands far
  // down.
  await firstPage(page).click({ position: { x: 120, y: 1000 } });
  await expect
    .poll(() => bar(page).textContent())
    .toContain('Signiert von Jörg Müßig · Dokument seit der Signatur unverändert');

  // The certificate isn't opened a second time: the program still has it from the first signature.
  await press(page, 'Digital signieren');
  await signInvisibly(page);
  await expect
    .poll(() => bar(page).textContent())
    .toContain('2 Signaturen · Dokument seit der letzten Signatur unverändert');
  // Taken here, with both signatures in it, because the altered copy and the check by pdfsig
  // further down start from exactly these bytes.
  const saved = await savedBytes(page);

  await press(page, 'Details');
  const panel = page.getByRole('region', { name: 'Signaturen' });
  // The mark is gone after a moment, so the page itself measures it.
  const marked = page.waitForFunction(() => document.querySelector('.pv-flash')?.getBoundingClientRect().bottom);
  await press(panel, 'Zur Signatur');
  // The edge is measured from the top of the window, not of the page. The stamp was set about 1000
  // pixels down its page, so a value below 900 means that the view was scrolled to it.
  expect(await (await marked).jsonValue()).toBeLessThan(900);
  await press(page, 'Vertrauensliste laden');
  const periods = [{ type: 'CA/QC', status: 'granted', from: '2017-01-01T00:00:00Z' }];
  // The first certificate of the chain stands for the listed service. The signer's certificate has
  // to lead to it for the qualified verdict expected below.
  const certificates = [toBase64(readCertificates(fixture('chain.pem'))[0].der)];
  // The message about the loaded list is derived from these values: one entry in services and one
  // territory in lists give "1 Dienst aus 1 Land", and built becomes the day shown.
  const list = {
    built: '2026-01-15',
    lists: [{ territory: 'DE' }],
    services: [{ provider: 'Testring', territory: 'DE', certificates, periods }],
  };
  await chooseFiles(page, asFile('Liste.json.gz', gzipSync(JSON.stringify(list)), 'application/gzip'), () =>
    press(page, 'Aus Datei laden'),
  );
  await page.getByText('Stand 15.01.2026: 1 Dienst aus 1 Land').waitFor();
  await page.keyboard.press('Escape');
  // Two hits, one for each signature, since both were made with the same certificate.
  await expect.poll(() => panel.getByText('Qualifizierte elektronische Signatur nach eIDAS').count()).toBe(2);

  await press(page, 'Prüfbericht als PDF');
  // The report opens as a document of its own and comes to the front, so firstPage now means the
  // report. That is why the test goes back to the Vertrag tab afterwards.
  await firstPage(page).getByText('2 Signaturen, die signierten Fassungen sind unverändert.').waitFor();
  await page.getByRole('tab', { name: /^Vertrag/ }).click();
  await press(page, 'Signierte Fassung öffnen');
  await page.getByRole('tab', { name: 'Vertrag (signierte Fassung 1).pdf' }).waitFor();
  // The first signed version ends before the second signature was added, so the bar names a single
  // signer again instead of counting two.
  await expect.poll(() => bar(page).textContent()).toContain('Signiert von Jörg Müßig');

  // Flips one bit near the start of the file, a part that both signatures cover, so both must
  // fail. The method with returns a changed copy and leaves saved as it was for pdfsig.
  await openFiles(page, asFile('Verändert.pdf', saved.with(11, saved[11] ^ 1)));
  await expect.poll(() => bar(page).textContent()).toContain('Mindestens eine Signatur ist ungültig');
  await press(page, 'Details');
  // Only the exact word counts. Without that, longer sentences containing it would be counted too.
  await expect.poll(() => panel.getByText('Ungültig', { exact: true }).count()).toBe(2);
  // The trusted list is still loaded, but a broken signature must not be called qualified.
  await expect.poll(() => panel.textContent()).not.toContain('eIDAS');
  expect(errors).toEqual([expect.stringContaining('Das Kennwort passt nicht')]);
  expect(await pdfsigVerdicts(saved)).toEqual(['Signature is Valid.', 'Signature is Valid.']);
});

test('a remote key signs with PIN and one-time password, and only its address is kept', async () => {
  // Runs as a local server that the test closes itself; closing the browser context wouldn't end
  // it.
  const service = await startSigningService(2);
  onTestFinished(async () => void (await service.close()));
  const { page, errors } = await openWithPanel(await makePdf('Vertrag.pdf'));
  // Read by the route handler at each request, so the service can fall silent in the middle of the
  // test.
  let isSilent = false;
  await page.route('https://dienst.example/**', async (route) => {
    // Returning without an answer leaves the request hanging, as with a service that never
    // replies. Only the signing call is affected; the calls before it still get through.
    if (isSilent && route.request().url().endsWith('signHash')) return;
    // Only the front of the address is exchanged; the version and the method behind it reach the
    // local service unchanged.
    const response = await route.fetch({
      url: route.request().url().replace('https://dienst.example/csc', service.url),
    });
    // The page and the service have different origins, so the browser would withhold the answer
    // from the page without this header. Headers given here replace those of the response.
    await route.fulfill({ response, headers: { 'access-control-allow-origin': '*' } });
  });
  await press(page, 'Digital signieren');
  await page.getByRole('radio', { name: 'Fernsignatur' }).click();
  await page.getByLabel('Adresse des Signaturdienstes').fill('https://dienst.example/csc/v2');
  await page.getByLabel('Zugangstoken').fill(SECRETS.token);
  await press(page, 'Verbinden');
  await page.getByLabel('Signaturschlüssel').selectOption('p384');
  await press(page, 'Verwenden');
  // No PIN has been entered yet, so this press has to end in a request for one instead of a
  // signature.
  await signInvisibly(page);
  await page.getByText('Bitte die PIN deines Signaturschlüssels eingeben.').waitFor();
  // A wrong PIN together with the right one-time password: the service refuses, and the dialog
  // asks for the PIN alone. The one-time password isn't typed again.
  await page.getByLabel('PIN').fill('0');
  await press(page, 'Einmalkennwort anfordern');
  await page.getByText('Der Dienst hat dir ein Einmalkennwort geschickt.').first().waitFor();
  await page.getByLabel('Einmalkennwort').fill(SECRETS.otp);
  await press(page, 'Signieren');
  // Looking inside the dialog keeps its PIN field and its button apart from those of the same name
  // used just before.
  const again = page.getByRole('dialog', { name: 'PIN eingeben' });
  await again.getByText('Die PIN stimmt nicht.').waitFor();
  await again.getByLabel('PIN').fill(SECRETS.pin);
  await press(again, 'Signieren');
  await expect
    .poll(() => bar(page).textContent())
    .toContain('Signiert von Kurve 384 · Dokument seit der Signatur unverändert');

  // Switched only after the first signature is complete, so the document already holds a valid one
  // when the second is cancelled.
  isSilent = true;
  await press(page, 'Digital signieren');
  await page.getByLabel('PIN').fill(SECRETS.pin);
  await page.getByLabel('Einmalkennwort').fill(SECRETS.otp);
  await signInvisibly(page);
  await page.getByText('Der Signaturdienst signiert').waitFor();
  await press(page, 'Abbrechen');
  await page.getByText('ist nicht signiert.').waitFor();
  // Exactly one verdict: the cancelled attempt has left no second signature behind and hasn't
  // damaged the first.
  expect(await pdfsigVerdicts(await savedBytes(page))).toEqual(['Signature is Valid.']);

  // The whole storage as one string, so a secret would be found under whatever key it was kept.
  const stored = await page.evaluate(() => JSON.stringify(localStorage));
  expect(stored).toContain('https://dienst.example/csc/v2');
  for (const secret of [SECRETS.token, SECRETS.otp]) expect(stored).not.toContain(secret);
  // In this order: the missing PIN, then the answer with status 400 to the wrong one. Cancelling
  // adds no error.
  expect(errors).toEqual([expect.stringContaining('Bitte die PIN'), expect.stringContaining('400')]);
});

test('before signing, the dialog names marks that were never applied', async () => {
  const doc = await PDFDocument.create();
  doc.addPage();
  // The mark is only put on page index 0 and never applied, so what lies under it is still in the
  // file when the signing dialog looks at it.
  addRedactionMark(doc, 0, { rect: [50, 50, 200, 80] }, { reason: '' });
  const { page, errors } = await openWithPanel(asFile('Akte.pdf', await doc.save()));
  await press(page, 'Digital signieren');
  await openCertificate(page);
  // The notice has to come before anything is signed, so the test stops here without pressing the
  // sign button.
  await page.getByText('Im Dokument sind Schwärzungen markiert, aber nicht angewendet.').waitFor();
  expect(errors).toEqual([]);
});

test('a document with a password is signed once its protection is removed', async () => {
  const { buffer } = (await makePdf('Geheim.pdf')) as { buffer: Buffer };
  const protection = { userPassword: 'Auf', ownerPassword: 'Auf', permissions: DEFAULT_PERMISSIONS };
  // openWithPanel doesn't fit here, because the password has to be typed between opening the file
  // and reaching the panel.
  const { page } = await openProgram();
  const locked = asFile('Geheim.pdf', await encryptWithPassword(new Uint8Array(buffer), protection));
  await chooseFiles(page, locked, () => page.locator('header').getByRole('button', { name: 'Öffnen' }).click());
  await page.getByRole('dialog').locator('input').fill('Auf');
  await page.keyboard.press('Enter');
  await firstPage(page).waitFor();
  await page.getByRole('button', { name: 'Ausfüllen & Unterschreiben' }).click();
  await press(page, 'Digital signieren');
  await openCertificate(page);
  await signInvisibly(page);
  // With a protection still set, signing ends in this notice. The steps below take the way out of
  // it that a user has.
  await page.getByText('Für dieses Dokument ist ein Kennwortschutz eingestellt').first().waitFor();

  await press(page, 'Zurück zu den Werkzeugen');
  await page.getByRole('button', { name: /^Schützen/ }).click();
  await press(page, 'Schutz entfernen');
  await press(page, 'Zurück zu den Werkzeugen');
  await page.getByRole('button', { name: 'Ausfüllen & Unterschreiben' }).first().click();
  await press(page, 'Digital signieren');
  // Goes straight to signing: the certificate chosen before the detour is still there.
  await signInvisibly(page);
  await expect.poll(() => bar(page).textContent()).toContain('Dokument seit der Signatur unverändert');
  // pdfsig is given no password, so the saved file must open without one.
  expect(await pdfsigVerdicts(await savedBytes(page))).toEqual(['Signature is Valid.']);
});

test('once a signed form is saved with another entry, the bar says that a filled field was changed', async () => {
  const doc = await PDFDocument.create();
  const rent = doc.getForm().createTextField('Miete');
  rent.setText('950,00');
  rent.addToPage(doc.addPage([595, 842]), { x: 60, y: 700, width: 200, height: 24 });
  // Field and widget share one dictionary, which is added to the form's field list by its
  // reference. It has a name and a rectangle but no value, so it counts as a place still to be
  // signed.
  const place = doc.context.obj({ FT: 'Sig', T: PDFString.of('Mieter'), Subtype: 'Widget', Rect: [60, 100, 260, 160] });
  doc.getForm().acroForm.addField(doc.context.register(place));
  const { page, errors } = await openWithPanel(asFile('Vertrag.pdf', await doc.save()));
  await press(page, 'Digital signieren');
  await openCertificate(page);
  await page.getByRole('radio', { name: 'In das Signaturfeld „Mieter“' }).waitFor();
  // Exact, because a plain search for "Ort" also finds labels that merely contain it, such as
  // "Kennwort der Datei". The Tab then has to reach the choice that names the signature field.
  await page.getByLabel('Ort', { exact: true }).press('Tab');
  await expect.poll(() => page.locator(':focus').getAttribute('aria-label')).toContain('Signaturfeld');
  await signInvisibly(page);
  await expect.poll(() => bar(page).textContent()).toContain('Dokument seit der Signatur unverändert');

  // Changes the rent from 950,00 to 590,00 after signing. Until it is saved the bar speaks only of
  // something appended; the more precise message about a changed field comes with the save.
  await firstPage(page).locator('.annotationLayer input').fill('590,00');
  await expect.poll(() => bar(page).textContent()).toContain('Nach der letzten Signatur wurde etwas angehängt');
  // Called for its effect alone; the bytes aren't needed.
  await savedBytes(page);
  await expect.poll(() => bar(page).textContent()).toContain('wurden ausgefüllte oder gesperrte Felder geändert');
  expect(errors).toEqual([]);
});

test('a signed document that is given a password says that its signatures end, until the password is taken back', async () => {
  const { page } = await openWithPanel(await makePdf('Vertrag.pdf'));
  await press(page, 'Digital signieren');
  await openCertificate(page);
  await signInvisibly(page);
  await expect.poll(() => bar(page).textContent()).toContain('unverändert');
  await press(page, 'Zurück zu den Werkzeugen');
  await page.getByRole('button', { name: /^Schützen/ }).click();
  // Without exact, the field for repeating the password would match as well.
  await page.getByLabel('Kennwort', { exact: true }).fill('Straßenbahn');
  await page.getByLabel('Kennwort wiederholen').fill('Straßenbahn');
  await page.keyboard.press('Enter');
  // Encrypting rewrites the contents that the signature covers, so it can't survive. The bar says
  // so while the protection is merely set and nothing has been saved.
  await expect.poll(() => bar(page).textContent()).toContain('Durch den geänderten Schutz in der Datei ungültig');
  await press(page, 'Schutz entfernen');
  await expect.poll(() => bar(page).textContent()).toContain('unverändert');
  // Setting and removing the password between two saves must leave the signed bytes untouched.
  expect(await pdfsigVerdicts(await savedBytes(page))).toEqual(['Signature is Valid.']);
});

test('a signature that was being drawn is on its pad again when the page has gone', async () => {
  const { page, errors } = await openWithPanel(await makePdf('Antrag.pdf'));
  await press(page, 'Unterschrift erstellen');
  const pad = page.getByRole('img', { name: 'Fläche zum Unterschreiben' });
  // The steps add mouse moves between the two ends, so the pad receives a stroke and not just a
  // start and an end.
  await pad.dragTo(pad, { sourcePosition: { x: 100, y: 120 }, targetPosition: { x: 400, y: 60 }, steps: 10 });
  const isKept = () =>
    page.evaluate(async () => {
      // Opened without a version number, so the existing version is used and no upgrade starts.
      const request = indexedDB.open('parvela');
      await new Promise((done) => (request.onsuccess = done));
      const keys = request.result.transaction('values').objectStore('values').getAllKeys();
      await new Promise((done) => (keys.onsuccess = done));
      request.result.close();
      // Both records are needed before the reload: one under session: and one under draft:.
      // Reloading as soon as one exists would test a half-kept state.
      return ['draft:', 'session:'].every((prefix) => keys.result.some((key) => String(key).startsWith(prefix)));
    });
  await expect.poll(isKept).toBe(true);
  await page.reload();
  // Nothing is opened or drawn after the reload, so this button can only work with the stroke that
  // was restored.
  await press(page, 'Übernehmen');
  await page.getByText('um zu unterschreiben').waitFor();
  expect(errors).toEqual([]);
});

test('a drawn signature and a text go onto the page, and the signature is remembered', async () => {
  const doc = await PDFDocument.load((await makePdf('Antrag.pdf')).buffer);
  doc.getForm().createTextField('Ort').addToPage(doc.getPage(0), { x: 300, y: 750, width: 150, height: 20 });
  const { page, errors } = await openWithPanel(asFile('Antrag.pdf', await doc.save()));
  const place = async (hint: string, y: number) => {
    // Waiting for the hint first matters: a click before the program asks for a place would go to
    // the page as an ordinary click.
    await page.getByText(hint).waitFor();
    await firstPage(page).click({ position: { x: 300, y } });
  };
  await press(page, 'Unterschrift erstellen');
  const pad = page.getByRole('img', { name: 'Fläche zum Unterschreiben' });
  await pad.dragTo(pad, { sourcePosition: { x: 100, y: 120 }, targetPosition: { x: 400, y: 60 }, steps: 10 });
  await press(page, 'Übernehmen');
  await place('um zu unterschreiben', 300);
  // Waits until the first signature counts as a change to the document before going on to the
  // field and the second signature.
  await expect.poll(() => page.getByRole('button', { name: 'Rückgängig' }).isEnabled()).toBe(true);
  // Of two, the later one can be moved at once.
  const movable = page.getByRole('button', { name: /^Bild auf Seite 1/ });
  await movable.waitFor();
  // The press that leaves the signature goes into the field.
  await page.getByRole('textbox', { name: 'Ort' }).click();
  await page.keyboard.type('Ulm');
  // The second signature is set without opening the pad again, from the one drawn before.
  await press(page, 'Unterschrift setzen');
  await place('um zu unterschreiben', 500);
  const top = (await firstPage(page).boundingBox())!.y;
  // The clicks were at 300 and 500 pixels, so more than 400 below the page's top can only be the
  // later signature. A missing box counts as 0 and keeps the poll going.
  await expect.poll(async () => ((await movable.boundingBox())?.y ?? 0) - top).toBeGreaterThan(400);
  const dates = await page.getByLabel('Datumsformat').locator('option').allTextContents();
  // A set drops duplicates, so equal sizes mean that no date format is offered twice.
  expect(new Set(dates).size).toBe(dates.length);
  await press(page, 'Text');
  await page.getByRole('dialog').getByLabel('Text', { exact: true }).fill(' Köln ');
  await page.keyboard.press('Enter');
  // Looking something up in another document doesn't end it.
  await openFiles(page, await makePdf('Notizen.pdf'));
  await page.getByRole('tab', { name: /^Antrag/ }).click();
  await place('an denen der Text stehen soll', 400);
  await firstPage(page).getByText('Köln').waitFor();
  const saved = await savedBytes(page);

  await page.reload();
  await openFiles(page, await makePdf('Zweiter.pdf'));
  await page.getByRole('button', { name: 'Ausfüllen & Unterschreiben' }).first().click();
  // A different document after a reload, and still the button says "setzen" instead of
  // "erstellen": the signature outlasted the page.
  await page.getByRole('button', { name: 'Unterschrift setzen', exact: true }).waitFor();
  expect(errors).toEqual([]);
  // The s flag lets the dot run across line breaks, since the two words stand on different lines.
  expect(await popplerText(saved)).toMatch(/Köln.*Ulm/s);
  // Cut down to the stroke, and clear around it.
  const { stdout } = await runJudge('pdfimages', ['-list', 'a.pdf'], { 'a.pdf': saved });
  // The number behind smask in the table of pdfimages is the mask's width in pixels. Without such
  // a row this becomes NaN, which isn't less than 300 either, so an image without transparency
  // fails too.
  expect(Number(/smask\s+(\d+)/.exec(stdout)?.[1])).toBeLessThan(300);
});
