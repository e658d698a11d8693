/*
 * Tests the hooks for loading and running, and the controls shown in the gallery, in a real
 * browser. Each test renders into a fresh root through show. The hook tests use small components
 * that turn the hook's state into plain text, and settle the promises by hand to fix the order of
 * events. The control tests click and type as a person would, then check roles, values and focus.
 */
import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import './look/theme.css';
import { TooltipProvider } from './controls/tooltip.tsx';
import { Lists, Values } from './gallery/tool-controls.tsx';
import { useLoaded } from './use-loaded.ts';
import { type Run, type RunContext, useRun } from './use-run.ts';

let root: Root;
beforeEach(() => {
  document.body.replaceChildren();
  root = createRoot(document.body.appendChild(document.createElement('div')));
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
// Unmounting ends the components' effects before the next test empties the body.
afterEach(() => root.unmount());

/**
 * flushSync finishes the render before show returns, so the text can be read on the very next
 * line.
 */
const show = (view: ReactNode) => flushSync(() => root.render(<TooltipProvider>{view}</TooltipProvider>));
const shownText = () => expect.poll(() => document.body.textContent);

/**
 * Filled in the order of asking and never emptied: the index equals the question's number as long
 * as one test alone uses it, from 0 upwards.
 */
const answers: { resolve: (text: string) => void; reject: (error: Error) => void }[] = [];
const ask = () => new Promise<string>((resolve, reject) => answers.push({ resolve, reject }));
function Loading({ question, keep }: { question: number; keep?: boolean }) {
  const { value, error } = useLoaded(ask, [question], { keep });
  return error ?? value ?? 'lädt';
}

/**
 * Set anew at each render, so the tests call the hook's latest result from outside the component.
 */
let run: Run;
function Running() {
  run = useRun();
  return run.error ?? (run.busy ? run.text : 'frei');
}

test('a load shows only the answer to the latest question, or its error', async () => {
  show(<Loading question={0} />);
  show(<Loading question={1} />);
  // The later question is answered first. The late answer to question 0 must then not replace
  // "neu".
  answers[1].resolve('neu');
  answers[0].resolve('alt');
  await shownText().toBe('neu');
  // With keep the old value stays while the new question is open; without it, as for question 3,
  // the text falls back to "lädt".
  show(<Loading question={2} keep />);
  expect(document.body.textContent).toBe('neu');
  show(<Loading question={3} />);
  expect(document.body.textContent).toBe('lädt');
  answers[3].reject(new Error('Kaputt.'));
  await shownText().toBe('Kaputt.');
});

test('a run shows progress and errors; cancelled or left, it is aborted and gives no result', async () => {
  // On abort this resolves with a value instead of failing, so the undefined expected below shows
  // that start throws late results away.
  const untilAborted = ({ signal, report }: RunContext) => {
    report(0.5, 'halb');
    return new Promise((done) => signal.addEventListener('abort', () => done('zu spät')));
  };
  show(<Running />);
  expect(await run.start(() => 7)).toBe(7);
  // The await doesn't throw: a failed run settles normally, and its error reaches the page through
  // run.error.
  await run.start(() => Promise.reject(new Error('Kaputt.')));
  await shownText().toBe('Kaputt.');

  const cancelled = run.start(untilAborted);
  await shownText().toBe('halb');
  run.cancel();
  expect(await cancelled).toBeUndefined();
  await shownText().toBe('frei');

  const left = run.start(untilAborted);
  // Taking the component off the page must abort the run just as cancel does; otherwise the await
  // below would never end.
  show(null);
  expect(await left).toBeUndefined();
});

test.each([
  ['Farbe', 'Grün', 'Blau'],
  ['Bilder', 'Klein', 'Mittel'],
  ['Qualität', 'Klein', 'Mittel'],
])('the arrow keys choose in the group "%s"', async (name, first, next) => {
  show(<Values />);
  const group = page.getByRole('radiogroup', { name });
  await group.getByRole('radio', { name: first }).click();
  // The arrow key must move the choice itself, not just the focus.
  await userEvent.keyboard('{ArrowRight}');
  await expect.element(group.getByRole('radio', { name: next })).toBeChecked();
});

test.each([
  ['200', 144],
  ['1', 4],
  ['', 11],
  ['0', 11],
  ['12.5', 12.5],
])('"%s" in a bounded number field becomes %d', async (typed, value) => {
  // Numbers outside the bounds go to the nearest one: 200 becomes 144 and 1 becomes 4. An empty
  // field and 0 give 11 instead, and fractions are kept.
  show(<Values />);
  const field = page.getByLabelText('Größe in pt');
  await field.fill(typed);
  await userEvent.keyboard('{Enter}');
  await expect.element(field).toHaveValue(value);
});

test('a long list makes few rows, reaches its end and keeps the row with the focus', async () => {
  show(<Lists />);
  const list = page.getByRole('list', { name: 'Anmerkungen' });
  const first = list.getByRole('button', { name: /^1\. / });
  await first.click();
  const scroller = list.element().parentElement!;
  await expect
    .poll(() => {
      // Scrolls again at each try, since the full height may change as rows are made.
      scroller.scrollTop = scroller.scrollHeight;
      return scroller.textContent;
    })
    .toContain('5000. ');
  // Fewer than 40 rows exist although the list runs to 5000, yet the first one, far out of view,
  // must stay on the page to keep its focus.
  expect(list.getByRole('listitem').elements().length).toBeLessThan(40);
  await expect.element(first).toHaveFocus();
});

test('the keys walk, open and close a tree, also to rows that do not exist yet', async () => {
  show(<Lists />);
  await page.getByText('Kapitel 1', { exact: true }).click();
  // Each round goes on from the row where the last one ended. In the third, the two left arrows
  // return to "Kapitel 200" and close it; were it still open, the down arrow would land on a
  // child.
  for (const [keys, title] of [
    ['{End}', 'Kapitel 200'],
    ['{ArrowRight}{ArrowRight}{ArrowDown}', 'Einzelheiten'],
    ['{ArrowLeft}{ArrowLeft}{ArrowDown}', 'Kapitel 200'],
    ['{Home}{ArrowDown}', 'Überblick'],
  ]) {
    await userEvent.keyboard(keys);
    // The row may be made only after the key press, so the focus is polled.
    await expect.poll(() => document.activeElement?.textContent).toBe(title);
  }
});

test('the arrow keys lead through a long list, also to rows that do not exist yet', async () => {
  show(<Lists />);
  await page.getByRole('button', { name: /^1\. / }).click();
  // The ends hold: up from row 1 stays there, so two steps down reach row 3. Likewise down from
  // row 5000 stays, and one step up gives 4999.
  for (const [keys, start] of [
    ['{ArrowUp}{ArrowDown}{ArrowDown}', /^3\. /],
    ['{End}{ArrowDown}{ArrowUp}', /^4999\. /],
    ['{Home}', /^1\. /],
  ] as const) {
    await userEvent.keyboard(keys);
    await expect.poll(() => document.activeElement?.textContent).toMatch(start);
  }
});
