/*
 * Smoke test: loads the program and expects rendered content, its title and no reported errors.
 */
import { afterAll, expect, test } from 'vitest';
import { closeBrowser, openProgram } from './program.ts';

afterAll(closeBrowser);

test('the program starts without an error', async () => {
  const { page, errors } = await openProgram();
  await page.waitForSelector('#root > *');
  await expect.poll(() => page.title()).toContain('Parvela');
  expect(errors).toEqual([]);
});
