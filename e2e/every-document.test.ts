/**
 * Every tool on every kind of document, and every long run with its document closed or left in the middle. All of it
 * takes long, so only a fixed share runs unless `PARVELA_EVERY_CELL` is set.
 */

import type { Locator, Page } from 'playwright-core';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import { changesBeside, drawnPage } from '../scripts/judges/drawn-page.ts';
import { runJudge } from '../scripts/judges/judge.ts';
import { expectQpdfAccepts, pdfsigVerdicts, popplerText } from '../scripts/judges/pdf-judges.ts';
import { findTool, TOOLS } from '../src/workspace/frame/tools.ts';
import { ERRANDS, type Errand, type Walk } from './every-document/errands.ts';
import { bytesOfKind, KINDS, type Kind, PASSWORD } from './every-document/kinds.ts';
import { asFile, button, chooseFiles, closeBrowser, makePdf, openProgram, press, savedBytes } from './program.ts';

// Each test closes the context it opened in `openWithTool`, but not the browser, which therefore
// has to be closed here at the end.
afterAll(closeBrowser);

/**
 * Serves twice: as vitest's limit for a whole test, and for the last `expect.poll` of an
 * interrupted run, where vitest's default of one second would give up on a run that is still
 * finishing.
 */
const OPTIONS = { timeout: 300_000 };
const ALL_KINDS = Object.keys(KINDS) as Kind[];

/** Each kind and each interruption at least once, and what has gone wrong before. */
const SHARE = [
  'edit: change a line, on password',
  'sign: sign with a certificate, on turned',
  'forms: find fields, on scan',
  'responses: collect, on xfa',
  'comment: stamp, on signed',
  'measure: a distance, on turned',
  'measure: a distance, on signed',
  'redact: remove an area, on password',
  'protect: remove the password, as other tools ask, on password',
  'organize: delete a page, on long',
  'optimize: compress, on signed',
  'export: PDF/A, on restricted',
  'a11y: repair and tag, on turned',
  'protect: a copy for a recipient, closed in the middle',
  'ocr: recognise a page, left in the middle',
  'merge: two open documents, cancelled in the middle',
];

/**
 * Whole titles are compared, so renaming an errand or a kind means changing `SHARE` as well. Any
 * non-empty value of the variable switches everything on, even "0".
 */
const isChosen = ({ title }: { title: string }) => !!process.env.PARVELA_EVERY_CELL || SHARE.includes(title);

/**
 * The name is the start of a pattern, so "Vertrag" still finds the tab when more text follows the
 * file name. It goes in unescaped and must not contain characters that are special in regular
 * expressions.
 */
const tabOf = (page: Page, name: string) =>
  page.getByRole('tab', { name: new RegExp(`^${name}`), includeHidden: true });

/** Gives this answer whenever the question comes. */
function answerAlways(answer: Locator) {
  // An object rather than a number: the caller gets it back at once, while the loop is still
  // waiting, and reads the current count later.
  const given = { count: 0 };
  (async () => {
    while (true) {
      // Zero means no limit. With the page's default the loop would end after two minutes, and a
      // question that came later would stay unanswered.
      await answer.waitFor({ timeout: 0 });
      given.count++;
      await answer.click();
      // Without this wait the next turn could find the same question while it is still closing,
      // and count it twice.
      await answer.waitFor({ state: 'detached' });
    }
    // Ends with the page.
  })().catch(() => {});
  return given;
}

/**
 * Both kinds of test start here. "Anderes.pdf" is opened along with the document, which is then
 * brought to the front, so there is a second tab to switch to and to check for side effects. The
 * tool is opened only after the document has been displayed.
 */
async function openWithTool({ tool: id }: Errand, kind: Kind) {
  const file = asFile('Vertrag.pdf', await bytesOfKind(kind));
  const { context, page, errors } = await openProgram();
  onTestFinished(() => context.close());
  // Applies to each single wait. It stays below the five minutes of the test, so a step that hangs
  // fails with a message of its own.
  page.setDefaultTimeout(120_000);
  await chooseFiles(page, [await makePdf('Anderes.pdf'), file], () => press(page.locator('header'), 'Öffnen'));
  // A restricted file is encrypted too, but opens without asking.
  if (kind === 'password') {
    await page.getByRole('dialog').getByLabel('Kennwort').fill(PASSWORD);
    await page.keyboard.press('Enter');
  }
  await tabOf(page, 'Vertrag').click();
  await page
    .locator(kind === 'xfa' ? '.pdfViewer .xfaLayer' : '.pdfViewer .page[data-loaded]')
    .first()
    .waitFor();
  const { label, description, dialog } = findTool(id)!;
  await page.getByRole('region', { name: 'Werkzeuge', exact: true }).getByRole('button', { name: description }).click();
  // Playwright refuses to act on a locator that matches several elements, hence the first region
  // with this label.
  const tool = dialog ? page.getByRole('dialog') : page.getByRole('region', { name: label, exact: true }).first();
  return { page, errors, file, kind, tool };
}

/** Without the encryption, and always the same bytes for the same objects. */
async function decrypted(bytes: Uint8Array): Promise<Uint8Array> {
  const args = ['--decrypt', `--password=${PASSWORD}`, '--static-id', 'a.pdf', 'b.pdf'];
  return (await runJudge('qpdf', args, { 'a.pdf': bytes })).files['b.pdf'];
}

/**
 * Judges the file with the errand's changes still in it, using programs other than the one under
 * test: qpdf for the structure, poppler for text and signatures, and the drawn first page for what
 * has changed and where.
 */
async function expectSoundFile({ changes, reads }: Errand, kind: Kind, saved: Uint8Array, wasAsked: boolean) {
  const original = await bytesOfKind(kind);
  await expectQpdfAccepts(saved, { password: kind === 'password' ? PASSWORD : '' });
  if (kind === 'password') await expect(popplerText(saved)).rejects.toThrow('password');
  // Whoever answers "Trotzdem ändern" accepts a broken signature, so it has to be valid only if no
  // question came.
  if (kind === 'signed' && !wasAsked) expect((await pdfsigVerdicts(saved))[0]).toBe('Signature is Valid.');
  // The steps below pass no password on, so both files are decrypted first and compared in that
  // form.
  const [before, after] = kind === 'password' ? await Promise.all([original, saved].map(decrypted)) : [original, saved];
  if (reads) expect(await popplerText(after, 1)).toMatch(reads);
  // `true` names no place, and then there is nothing to measure in the picture.
  if (!Array.isArray(changes)) return;
  const [was, is] = await Promise.all([drawnPage(before, 1), drawnPage(after, 1)]);
  // Two counts, because either alone could pass by mistake: the first has to find a change
  // somewhere on the page, the second must find none once the errand's area is left out.
  expect(changesBeside(was, is, []), 'changed pixels').toBeGreaterThan(0);
  expect(changesBeside(was, is, [changes]), 'changed pixels elsewhere').toBe(0);
}

async function undoAll(page: Page): Promise<void> {
  const undo = page.getByRole('tabpanel').getByRole('button', { name: 'Rückgängig', exact: true });
  // While the button is enabled, the right side presses the keys and yields undefined, so the poll
  // tries again. Once it is disabled, the left side yields true and nothing more is pressed. An
  // errand may thus consist of several steps.
  await expect.poll(async () => (await undo.isDisabled()) || void (await page.keyboard.press('Control+z'))).toBe(true);
}

async function expectOriginal(kind: Kind, saved: Uint8Array): Promise<void> {
  // Fetched anew and compared byte by byte below, so `bytesOfKind` has to return the same bytes
  // for a kind on each call.
  const original = await bytesOfKind(kind);
  // Saving writes an encrypted file anew even when nothing was changed.
  if (kind === 'password' || kind === 'restricted') {
    const plain = (bytes: Uint8Array) => (kind === 'password' ? decrypted(bytes) : bytes);
    const [was, is] = await Promise.all([original, saved].map(async (bytes) => drawnPage(await plain(bytes), 1)));
    expect(changesBeside(was, is, [])).toBe(0);
  } else expect(Buffer.from(saved).equals(original), 'the bytes that were opened').toBe(true);
}

/**
 * The exact name fails for a document with unsaved changes, because its tab then also carries the
 * word "ungespeichert".
 */
async function expectUntouched(page: Page, name: string): Promise<void> {
  expect(await page.getByRole('tab', { name: `${name}.pdf`, exact: true, includeHidden: true }).count()).toBe(1);
}

/**
 * "edit: change a line" lists six kinds and so gives six cells. Kinds that the tool refuses are
 * cells as well; there the test expects the refusal.
 */
const CELLS = ERRANDS.flatMap((errand) =>
  (errand.only ?? ALL_KINDS).map((kind) => ({ errand, kind, title: `${errand.tool}: ${errand.name}, on ${kind}` })),
);

for (const { title, errand, kind } of CELLS.filter(isChosen))
  test(title, OPTIONS, async () => {
    const { errors, ...walk } = await openWithTool(errand, kind);
    const { page } = walk;
    const questions = answerAlways(button(page, 'Trotzdem ändern'));
    const start = async (starter: Locator) => {
      await starter.hover();
      // The wait begins before the click, or a progress bar that is soon gone could be missed. For
      // the other kinds this is false, which `Promise.all` lets through.
      const progress = kind === 'long' && page.waitForFunction(() => document.querySelector('[role=progressbar]'));
      await Promise.all([progress, starter.click()]);
    };
    // Not awaited yet, because on a refused kind the errand gets stuck halfway and never shows its
    // outcome.
    const running = errand.run({ ...walk, start });

    const refusal = errand.refusals?.[kind];
    if (refusal) {
      // The stuck errand fails when its wait runs out or the page closes. Without a handler,
      // vitest would report that as an unhandled error.
      running.catch(() => {});
      await page.getByText(refusal).first().waitFor();
      await expectUntouched(page, 'Vertrag');
      expect(errors.filter((error) => !error.includes(refusal))).toEqual([]);
      return;
    }
    await running;
    if (errand.isComment) expect(questions.count, 'questions about signatures').toBe(0);
    if (errand.changes) {
      // The order counts: first the changed file is judged, then everything is undone and the
      // document saved again, which has to give back the original.
      await expectSoundFile(errand, kind, await savedBytes(page), questions.count > 0);
      await undoAll(page);
      await expectOriginal(kind, await savedBytes(page));
    } else await expectUntouched(page, 'Vertrag');
    await expectUntouched(page, 'Anderes');
    expect(await page.getByRole('alert').allTextContents()).toEqual([]);
    expect(errors).toEqual([]);
  });

/** What is pressed as soon as a run shows its progress. */
const INTERRUPTIONS = {
  closed: { selector: '[title^="Vertrag"][title$="schließen"]', text: '' },
  left: { selector: '[role=tab]', text: 'Anderes.pdf' },
  cancelled: { selector: '[role=dialog] button', text: 'Abbrechen' },
};

type Interruption = keyof typeof INTERRUPTIONS;

/** In the page itself: from outside, a short run could be over before the press arrives. */
function interruptAtProgress(page: Page, how: Interruption) {
  // The promise is wrapped in an object because `evaluateHandle` would wait for a bare one. This
  // way the call returns as soon as the observer is in place, and the caller can press the
  // starter.
  return page.evaluateHandle(({ selector, text }) => {
    const done = new Promise<void>((resolve) => {
      new MutationObserver((_, observer) => {
        if (!document.querySelector('[role=progressbar]')) return;
        // Comes before the press, whose own changes to the page could otherwise set off a second
        // one.
        observer.disconnect();
        [...document.querySelectorAll<HTMLElement>(selector)].find((it) => it.textContent.includes(text))!.click();
        resolve();
      }).observe(document.body, { childList: true, subtree: true });
    });
    return { done };
  }, INTERRUPTIONS[how]);
}

/** Ends when the window has had nothing to do for longer than a closed document's engine stays. */
function atRest(page: Page) {
  return page.evaluate(async () => {
    // Thirty idle moments in a row with 50 ms after each make at least 1.5 seconds. A single one
    // with 10 ms or less to spare starts the count again.
    for (let idle = 0; idle < 30; ) {
      const deadline = await new Promise<IdleDeadline>((resolve) => requestIdleCallback(resolve));
      idle = deadline.timeRemaining() > 10 ? idle + 1 : 0;
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
  });
}

/**
 * An errand that runs in the document gives two tests, one in a dialog gives one, and one without
 * `runsIn` gives none.
 */
const WAYS = { document: ['closed', 'left'], dialog: ['cancelled'] } as const;

const RUNS = ERRANDS.flatMap((errand) =>
  errand.runsIn
    ? WAYS[errand.runsIn].map((how) => ({ errand, how, title: `${errand.tool}: ${errand.name}, ${how} in the middle` }))
    : [],
);

// On the longest document that the errand takes.
for (const { title, errand, how } of RUNS.filter(isChosen))
  test(title, OPTIONS, async () => {
    // Relies on `only` having its longest kind last, as `WITH_TEXT` ends with "long".
    const { errors, ...walk } = await openWithTool(errand, errand.only?.at(-1) ?? 'long');
    const { page } = walk;
    const questions = answerAlways(button(page, 'Verwerfen'));
    // Settled by whichever comes first: the interruption, or a failure of the errand on its way
    // there. Later failures have no effect, since a promise settles once.
    await new Promise<void>((interrupted, failed) => {
      const start: Walk['start'] = async (starter) => {
        await starter.hover();
        const watch = await interruptAtProgress(page, how);
        await starter.click();
        await watch.evaluate(({ done }) => done);
        interrupted();
        // The rest of the errand isn't done.
        await new Promise(() => {});
      };
      errand.run({ ...walk, start }).catch(failed);
    });

    if (how === 'closed') await tabOf(page, 'Vertrag').waitFor({ state: 'detached' });
    const notices = () => page.locator('.pv-toast').allTextContents();
    // Taken after the interruption and before the rest, so that a notice, tab or download which
    // appears in between shows a run that went on regardless.
    const [earlier, tabs] = [await notices(), await page.getByRole('tab', { includeHidden: true }).count()];
    const downloads: string[] = [];
    page.on('download', (download) => downloads.push(download.suggestedFilename()));
    // A cancelled run belongs to a dialog, which may still be open.
    if (how !== 'cancelled') expect(await page.locator('[role=progressbar], [role=dialog]').count()).toBe(0);
    await atRest(page);

    if (how === 'left') {
      // Leaving a document doesn't have to stop its run, so the test goes back and just waits
      // below for the progress to end.
      await tabOf(page, 'Vertrag').click();
    } else {
      const isExpected = (text: string) => text.startsWith('0 von') || text.includes('ist abgebrochen, weil Vertrag');
      expect((await notices()).filter((text) => !earlier.includes(text) && !isExpected(text))).toEqual([]);
      expect([downloads, await page.getByRole('tab', { includeHidden: true }).count()]).toEqual([[], tabs]);
      // The engine keeps its workers for the next document.
      expect(
        page
          .workers()
          .map((worker) => worker.url())
          .filter((url) => !url.includes('/engine/')),
      ).toEqual([]);
      if (!errand.changes) expect(questions.count, 'questions about changes').toBe(0);
    }
    await expect.poll(() => page.locator('[role=progressbar]').count(), OPTIONS).toBe(0);
    await expectUntouched(page, 'Anderes');
    expect(errors).toEqual([]);
  });

test('every tool has an errand, and the share names only cells that exist', () => {
  // Compared as sets: a tool may have several errands, but none may lack one.
  expect(new Set(ERRANDS.map(({ tool }) => tool))).toEqual(new Set(TOOLS.map(({ id }) => id)));
  // A misspelt title in the share would otherwise match nothing and quietly leave its test out.
  expect([...CELLS, ...RUNS].map(({ title }) => title)).toEqual(expect.arrayContaining(SHARE));
});
