/** Listening to a document, with a voice that only writes down what it should say. */

import { PDFDocument } from '@cantoo/pdf-lib';
import type { Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { asFile, closeBrowser, openFiles, openProgram, press, type WalkFile } from './program.ts';

afterAll(closeBrowser);

/**
 * The state hangs on the page's `window`, because the walk reaches it through `evaluate`, which
 * runs in the page. `finishSentence` is set only between the start of a sentence and its end.
 */
interface StubbedWindow {
  spoken: { text: string; lang: string; rate: number }[];
  /** Ends the sentence that is spoken. */
  finishSentence?: () => void;
}

/** A voice that speaks one sentence until the walk ends it. */
function stubSpeech(localService: boolean) {
  // Playwright sends this function to the page as source text, so it may use nothing from the
  // module around it; `localService` comes in as its argument.
  const stub = window as unknown as StubbedWindow;
  stub.spoken = [];
  class Utterance {
    lang = '';
    rate = 1;
    onend?: () => void;
    onerror?: () => void;
    constructor(readonly text: string) {}
  }
  // A real event target, so that listeners can be added to it as to the browser's own object.
  const speech = Object.assign(new EventTarget(), {
    getVoices: () => [{ lang: 'de-DE', name: 'Probe', localService }],
    pause() {},
    resume() {},
    cancel() {
      // Taken out before it is called: `onend` may speak the next sentence at once, and clearing
      // afterwards would throw away that sentence's finisher.
      const finish = stub.finishSentence;
      stub.finishSentence = undefined;
      finish?.();
    },
    speak(utterance: Utterance) {
      const { text, lang, rate } = utterance;
      // The values are copied when speaking starts, so a later change of the tempo can't alter
      // what is on record.
      stub.spoken.push({ text, lang, rate });
      stub.finishSentence = () => utterance.onend?.();
    },
  });
  // The browser offers `speechSynthesis` without a setter, so a plain assignment wouldn't replace
  // it.
  Object.defineProperty(window, 'speechSynthesis', { value: speech });
  Object.defineProperty(window, 'SpeechSynthesisUtterance', { value: Utterance });
}

/**
 * Sets three traps for cutting text into sentences: the full stop in "3. März", a sentence that
 * runs over a line break, and a footer on both pages that nobody wants to hear.
 */
async function makeLetter(): Promise<WalkFile> {
  const doc = await PDFDocument.create();
  const pages = [
    ['Sehr geehrte Frau Roth. Am 3. März beginnt', 'der Umbau. Wir melden uns vorher.'],
    ['Mit freundlichen Grüßen. Ihr Bauamt'],
  ];
  for (const [index, lines] of pages.entries()) {
    const page = doc.addPage([595, 842]);
    page.drawText(lines.join('\n'), { x: 60, y: 700, size: 12, lineHeight: 16 });
    page.drawText(`Bauamt, Seite ${index + 1} von 2`, { x: 60, y: 40, size: 9 });
  }
  return asFile('Brief.pdf', await doc.save());
}

const spoken = (page: Page) => page.evaluate(() => (window as unknown as StubbedWindow).spoken);

/** Ends the sentence that is spoken, as soon as there are so many. */
async function finishSentence(page: Page, count: number) {
  // Waits for the exact number, so the finisher called next belongs to that sentence. One sentence
  // too many fails as well.
  await expect.poll(async () => (await spoken(page)).length).toBe(count);
  await page.evaluate(() => {
    const stub = window as unknown as StubbedWindow;
    const finish = stub.finishSentence;
    stub.finishSentence = undefined;
    finish?.();
  });
}

/**
 * Init scripts act only on documents loaded after they are added, and `openProgram` has already
 * loaded one. Hence the reload before the file is opened.
 */
async function openLetter({ localVoice = true } = {}) {
  const program = await openProgram();
  await program.context.addInitScript(stubSpeech, localVoice);
  await program.page.reload();
  await openFiles(program.page, await makeLetter());
  return program;
}

test('a letter is read in whole sentences, without its footer, and the view follows', async () => {
  const { page, errors } = await openLetter();
  await page.keyboard.press('Control+Shift+Y');
  const bar = page.getByRole('region', { name: 'Vorlesen' });
  await bar.getByText('Seite 1 von 2').waitFor();
  await finishSentence(page, 1);
  // The second sentence is already with the voice at rate 1, so the new tempo is heard from the
  // third on: 1, 1, 1.5.
  await bar.getByLabel('Tempo').selectOption('1,5×');
  await finishSentence(page, 2);
  await finishSentence(page, 3);
  await bar.getByText('Seite 2 von 2').waitFor();
  // The page number in the toolbar shows that the view has turned along with the voice.
  await expect.poll(() => page.getByRole('toolbar').getByRole('textbox').inputValue()).toBe('2');
  await finishSentence(page, 4);
  await finishSentence(page, 5);
  await bar.waitFor({ state: 'detached' });
  expect((await spoken(page)).map(({ text, rate }) => [text, rate])).toEqual([
    ['Sehr geehrte Frau Roth.', 1],
    ['Am 3. März beginnt der Umbau.', 1],
    ['Wir melden uns vorher.', 1.5],
    ['Mit freundlichen Grüßen.', 1.5],
    ['Ihr Bauamt', 1.5],
  ]);
  expect(errors).toEqual([]);
});

// Cancelling must not count as consent, so the second press has to ask again, and nothing may have
// been spoken until the button is pressed.
test('a voice on a server gets no text before the person has agreed', async () => {
  const { page, errors } = await openLetter({ localVoice: false });
  await press(page, 'Vorlesen');
  await press(page, 'Abbrechen');
  await press(page, 'Vorlesen');
  const agree = page.getByRole('button', { name: 'Trotzdem vorlesen' });
  await agree.waitFor();
  expect(await spoken(page)).toEqual([]);
  await agree.click();
  await finishSentence(page, 1);
  expect(errors).toEqual([]);
});

// In the first case each sentence reports an error at once; in the second there are no voices and
// `speak` stays silent without any event. Either way the reading has to stop on page 1 with a
// message, not treat the sentence as finished.
test.each(['fails to speak', 'has no voice and never answers'])(
  'a device that %s is named instead of turning the pages in silence',
  async (device) => {
    const { page } = await openLetter();
    await page.evaluate((fails) => {
      // Replaces the method on the stub after the page has loaded, which works because the stub is
      // an ordinary object.
      speechSynthesis.speak = (utterance) => {
        if (fails) utterance.onerror?.({ error: 'synthesis-failed' } as SpeechSynthesisErrorEvent);
      };
      if (!fails) speechSynthesis.getVoices = () => [];
    }, device.startsWith('fails'));
    await press(page, 'Vorlesen');
    await page.getByText(/^Vorlesen hat nicht geklappt/).waitFor();
    await expect.poll(() => page.getByRole('toolbar').getByRole('textbox').inputValue()).toBe('1');
    await expect.poll(() => page.getByRole('region', { name: 'Vorlesen' }).count()).toBe(0);
  },
);

// Reading starts at the page in view, so nothing of page 1 may be on record. The view is left
// while the second sentence is still being spoken; the bar has to go and page 2 has to stay.
test('the text view reads on from its page, and leaving it ends the reading', async () => {
  const { page, errors } = await openLetter();
  await page.keyboard.press('End');
  await expect.poll(() => page.getByRole('toolbar').getByRole('textbox').inputValue()).toBe('2');
  await page.getByRole('button', { name: 'Textansicht' }).click();
  await page.getByRole('region', { name: 'Seite 2' }).getByText('Ihr Bauamt').waitFor();
  await page.getByRole('button', { name: 'Vorlesen' }).click();
  await finishSentence(page, 1);
  await expect.poll(async () => (await spoken(page)).length).toBe(2);
  await page.getByRole('button', { name: 'Fertig' }).click();
  await page.locator('.pdfViewer .page[data-loaded] canvas').first().waitFor();
  await expect.poll(() => page.getByRole('toolbar').getByRole('textbox').inputValue()).toBe('2');
  await expect.poll(() => page.getByRole('region', { name: 'Vorlesen' }).count()).toBe(0);
  expect((await spoken(page)).map(({ text }) => text)).toEqual(['Mit freundlichen Grüßen.', 'Ihr Bauamt']);
  expect(errors).toEqual([]);
});
