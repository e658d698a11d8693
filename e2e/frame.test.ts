/** From the start page to the open document and back. */

import { afterAll, expect, test } from 'vitest';
import { closeBrowser, makePdf, openFiles, openProgram } from './program.ts';

afterAll(closeBrowser);

test('documents open as tabs, close with Delete, and the start page lists them', async () => {
  const { page, errors } = await openProgram();
  await openFiles(page, await makePdf('Vertrag.pdf'), await makePdf('Rechnung.pdf'));
  expect(await page.title()).toBe('Rechnung.pdf · Parvela');

  await page.getByRole('tab', { name: 'Vertrag.pdf' }).click();
  expect(await page.title()).toBe('Vertrag.pdf · Parvela');
  await page.keyboard.press('Delete');
  await page.getByRole('tab', { name: 'Vertrag.pdf' }).waitFor({ state: 'detached' });
  expect(await page.title()).toBe('Rechnung.pdf · Parvela');

  await page.getByRole('button', { name: 'Startseite' }).click();
  await page.getByRole('button', { name: /^Vertrag\.pdf öffnen/ }).waitFor();
  expect(await page.title()).toBe('Parvela');
  expect(errors).toEqual([]);
});
