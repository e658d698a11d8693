/** The program without a net, and the change to a new version. Both need a server of their own, to stop it or to change its files. */

import { cpSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PDFDocument, PDFString } from '@cantoo/pdf-lib';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import { firstScreenScript } from '../scripts/first-screen.mjs';
import { expectQpdfAccepts, fontsNotEmbedded, popplerText } from '../scripts/judges/pdf-judges.ts';
import { serveDist } from '../scripts/serve.mjs';
import { docx, wordParagraph, wordText } from '../src/convert/fixture.ts';
import { makeXfaForm } from '../src/pdf/xfa/xfa-fixture.ts';
import { TOOLS } from '../src/workspace/frame/tools.ts';
import {
  asFile,
  button,
  chooseFiles,
  closeBrowser,
  downloaded,
  makePdf,
  openFiles,
  openProgram,
  openTool,
  press,
} from './program.ts';

/**
 * The tests rewrite and delete files of the program, so they work on a copy and leave `dist` as it
 * was built.
 */
const folder = mkdtempSync(join(tmpdir(), 'parvela-offline-'));
let served: Awaited<ReturnType<typeof serveDist>>;

function stopServer() {
  // `close` alone takes no new connections but lets open ones live on, and a browser that keeps
  // one could still get answers.
  served.server.closeAllConnections();
  served.server.close();
}

// Needs a finished build in `dist`, looked up from the folder the tests are started in.
beforeAll(() => cpSync('dist', folder, { recursive: true }));

beforeEach(async () => {
  // Port 0 lets the system choose a free one. The server is new for each test, but the folder is
  // shared, so changed files carry over to the tests that follow.
  served = await serveDist(0, folder);
});
afterEach(stopServer);

async function installedProgram(): Promise<Page> {
  const { page, context } = await openProgram({ serviceWorkers: 'allow' }, served.address);
  onTestFinished(() => context.close());
  // The worker is active now, but a page that was loaded without it may stay outside its control.
  // The reload brings the page under it, and the wait for `controller` confirms that.
  await page.evaluate(() => navigator.serviceWorker.ready);
  await page.reload();
  await page.waitForFunction(() => navigator.serviceWorker.controller !== null);
  return page;
}

afterAll(async () => {
  // The browser goes first, so nothing asks for files while the folder is being removed.
  await closeBrowser();
  rmSync(folder, { recursive: true, force: true });
});

test('the first screen needs less than 170 kB of compressed script', () => {
  const size = firstScreenScript(folder);
  // The lower bound catches a measurement that found no script and would pass with 0.
  expect(size).toBeGreaterThan(10_000);
  expect(size).toBeLessThan(170_000);
});

test('all that comes before the first page of a document is less than 640 kB on the line', async () => {
  const page = await (await fetch(served.address)).text();
  const named = [...page.matchAll(/(?:src|href)="(\/assets\/[^"]+\.(?:js|css))"/g)].map(([, path]) => path);
  // If these files were renamed or no longer named in the page, the sum below would be smaller
  // without the program being so.
  expect(named.filter((path) => /documents-/.test(path))).toHaveLength(2);
  // The page doesn't name the engine's worker, and part of its file name varies, so it is looked
  // up by pattern.
  const worker = readdirSync(join(folder, 'engine')).find((file) => /^worker-.*\.mjs$/.test(file));
  const sizeOf = async (path: string) => {
    // With `HEAD` and Brotli the length in the answer is the compressed one, and no content has to
    // be fetched.
    const headers = { 'Accept-Encoding': 'br' };
    const answer = await fetch(served.address + path, { method: 'HEAD', headers });
    return Number(answer.headers.get('Content-Length'));
  };
  const sizes = await Promise.all([...named, `/engine/${worker}`].map(sizeOf));
  // A missing length becomes `Number(null)`, that is 0, and would make the sum look good.
  expect(Math.min(...sizes)).toBeGreaterThan(0);
  expect(sizes.reduce((sum, size) => sum + size)).toBeLessThan(640_000);
});

test('while the line is broken, a page shows although its comments have formats, and a form says what it lacks', async () => {
  const doc = await PDFDocument.create();
  // `RC` holds the formatted text of a PDF comment; it is what makes this document want the part
  // held back below.
  const RC = PDFString.of('<body><p>Bitte <b>prüfen</b></p></body>');
  const comment = { Type: 'Annot', Subtype: 'Text', Rect: [20, 20, 40, 40], RC };
  doc.addPage([100, 100]).node.addAnnot(doc.context.register(doc.context.obj(comment)));
  const { page, context } = await openProgram({}, served.address);
  onTestFinished(() => context.close());
  const lateParts = /engine\/forms-/;
  // As on trains: nothing comes, and nothing says so.
  await context.route(lateParts, () => {});
  await openFiles(page, asFile('Entwurf.pdf', await doc.save()));

  const later = await openProgram({}, served.address);
  onTestFinished(() => later.context.close());
  // Here the request fails at once, so the program can notice it and has to say so.
  await later.context.route(lateParts, (route) => route.abort());
  const form = asFile('Antrag.pdf', await makeXfaForm());
  await chooseFiles(later.page, [form], () => press(later.page.locator('header'), 'Öffnen'));
  await later.page.getByText('Antrag.pdf konnte nicht geöffnet werden. Ein Teil von Parvela ließ sich').waitFor();
  // There is no reload after this: the same window has to try the part again after its failure.
  await later.context.unroute(lateParts);
  await openFiles(later.page, form);
  await later.page.locator('.pdfViewer [xfaName=name] input').waitFor();
});

test('a new version waits until each window takes it; after the first visit all works without a server', async () => {
  const worker = join(folder, 'sw.js');
  const offline = readFileSync(worker, 'utf8');
  // As parts of the engine's worker, whose names change with their content.
  const part = join(folder, 'engine/old-part.mjs');
  writeFileSync(part, 'old part');
  // Enters the extra file in the worker's list, so the first version stores it when it installs.
  writeFileSync(worker, offline.replace('"installed":{', '"installed":{"/engine/old-part.mjs":"1",'));
  const page = await installedProgram();
  // A second window of the same context shares the worker and its caches with the first.
  const other = await page.context().newPage();
  await other.goto(page.url());
  await openFiles(other, await makePdf('Rechnung.pdf'));
  // Fetches from inside the other window, so the answer comes by way of the worker that controls
  // it.
  const runs = (text: string) => other.evaluate((path) => fetch(path).then((answer) => answer.text()), text);
  const before = await runs('/engine/l10n/index.json');

  // A file whose name stays, with content that only the new version can read.
  const l10n = join(folder, 'engine/l10n/index.json');
  // A leading space changes the bytes but leaves valid JSON, so the two versions can be told apart
  // by their text.
  writeFileSync(l10n, ` ${readFileSync(l10n, 'utf8')}`);
  rmSync(part);
  // Starts from the worker as it was built, so the new version no longer lists the old part. The
  // changed mark for `index.json` tells it that this file has new content.
  writeFileSync(
    worker,
    offline.replace('"version":"', '"version":"new-').replace('index.json":"', 'index.json":"new-'),
  );
  // Makes the browser look for a changed `sw.js` now instead of at some later time.
  await page.evaluate(async () => (await navigator.serviceWorker.getRegistration())?.update());
  await page.getByText('Eine neue Version von Parvela ist da.').waitFor();
  // Listening starts before the click, because the reload could be over before a later wait began.
  const reloaded = page.waitForEvent('load');
  await page.getByRole('button', { name: 'Neu laden' }).click();
  await reloaded;
  expect(await page.evaluate(() => caches.keys())).toContainEqual(expect.stringContaining('parvela-new-'));

  // Nobody asked the other window, which goes on with the files of its own version.
  await other.getByRole('tab', { name: 'Rechnung.pdf' }).waitFor();
  // The server's copy begins with a space by now, so an answer equal to `before` can't come from
  // there.
  expect(await runs('/engine/l10n/index.json')).toBe(before);
  // The file was deleted from the folder, so its content has to come from the old version's cache,
  // which must outlive the change in the first window.
  expect(await runs('/engine/old-part.mjs')).toBe('old part');
  const followed = other.waitForEvent('load');
  await other.getByRole('button', { name: 'Neu laden' }).click();
  await followed;
  await other.close();

  // `afterEach` calls this again on the stopped server, which does no harm.
  stopServer();
  await page.reload();
  await openFiles(page, await makePdf('Ohne Netz.pdf'));
  await expect.poll(() => page.title()).toBe('Ohne Netz.pdf · Parvela');
});

test('a new version that is only half on the server is not taken', async () => {
  const page = await installedProgram();
  const worker = join(folder, 'sw.js');
  // Read from the folder as it stands, because the test before leaves its changed worker there.
  const whole = readFileSync(worker, 'utf8');
  // Puts the worker back even when the test fails; otherwise the tests after this one would
  // install half a version.
  onTestFinished(() => writeFileSync(worker, whole));
  const half = whole.replace('"version":"', '"version":"half-');
  // The list now names a file the server doesn't have, so the installation can't be completed.
  writeFileSync(worker, half.replace('"installed":{', '"installed":{"/assets/not-yet-there.js":"",'));
  const state = await page.evaluate(async () => {
    const registration = (await navigator.serviceWorker.getRegistration())!;
    await registration.update();
    // By the time `update` is through, the new worker may still be installing or already be
    // waiting.
    const next = registration.installing ?? registration.waiting!;
    while (next.state === 'installing') await new Promise((resolve) => setTimeout(resolve, 50));
    return next.state;
  });
  // A worker ends as `redundant` when its installation fails, and the old version stays in charge.
  expect(state).toBe('redundant');
});

test('without a net every tool opens and a Word file reaches the archive; recognition says what it lacks', async () => {
  const page = await installedProgram();
  stopServer();
  await page.reload();
  const missing: string[] = [];
  // Listens from after the reload on, so what counts is what the tools ask for.
  page.on('requestfailed', (request) => {
    // Templates and policy are an organisation's files, not the program's.
    if (!/vorlagen|richtlinien/.test(request.url())) missing.push(request.url());
  });
  await openFiles(page, asFile('Brief.docx', docx({ body: wordParagraph(wordText('Grüße aus dem Funkloch')) })));

  // Goes through the program's own list, so a tool added there is tried here too.
  for (const { label, dialog } of TOOLS) {
    // The lookahead turns away names that go on with " erstellen".
    await openTool(page, `${label}(?! erstellen)`);
    const close = button(
      page.getByRole(dialog ? 'dialog' : 'tabpanel'),
      /^(Fertig|PDF anzeigen|Werkzeug schließen|Schließen)$/,
    ).first();
    await close.click();
    if (dialog) await page.getByRole('dialog').waitFor({ state: 'detached' });
  }
  const exporting = await openTool(page, 'Exportieren');
  await exporting.getByRole('radio', { name: /^PDF\/A/ }).click();
  const archived = (await downloaded(page, () => press(exporting, 'Exportieren'))).buffer;
  // Has to come before the text recognition, which may ask for files that are not on the device.
  expect(missing).toEqual([]);

  const recognition = await openTool(page, 'Texterkennung');
  await recognition.getByRole('radio', { name: 'Alle', exact: true }).click();
  await press(recognition, 'Text erkennen');
  await recognition.getByText('Beim ersten Gebrauch ist dafür eine Internetverbindung nötig.').waitFor();
  await openFiles(page, asFile('Antrag.pdf', await makeXfaForm()));
  await page.locator('.pdfViewer [xfaName=name] input').waitFor();

  // Three independent views of the archive: its structure, its embedded fonts and the text that
  // can be read from it.
  await expectQpdfAccepts(archived);
  expect(await fontsNotEmbedded(archived)).toEqual([]);
  expect(await popplerText(archived)).toContain('Grüße aus dem Funkloch');
});

test("the organisation's policy holds without a net as it was last fetched", async () => {
  // Written before the program is opened, so that the policy is there to be fetched on the first
  // visit.
  writeFileSync(join(folder, 'richtlinien.json'), '{"name":"Stadtwerke","standard":"streng"}');
  const page = await installedProgram();
  // The first round does nothing beforehand and runs with the server; the second runs without it
  // and has to show the same notice.
  for (const step of [() => {}, stopServer]) {
    step();
    await page.reload();
    await openFiles(page, await makePdf('Akte.pdf'));
    const properties = await openTool(page, 'Eigenschaften');
    await properties.getByText('Darf nicht nach außen weitergegeben werden. Richtlinie von Stadtwerke.').waitFor();
    // A middle click closes the tab, so the next round starts without a document and
    // `getByRole('tab')` again means a single one.
    await page.getByRole('tab').click({ button: 'middle' });
    await page.getByRole('tab').waitFor({ state: 'detached' });
  }
});
