/** What axe-core finds in each colour scheme: nothing. */

import { afterAll, expect, test } from 'vitest';
import { findings } from './barriers.ts';
import { closeBrowser, makePdf, openFiles, openProgram } from './program.ts';

afterAll(closeBrowser);

test.each(['light', 'dark', 'gray'])(
  'start page, settings and workspace have no barriers in the scheme %s',
  async (scheme) => {
    const { context, page } = await openProgram();
    await page.evaluate((theme) => localStorage.setItem('parvela.theme', theme), scheme);
    await page.reload();
    await page.getByRole('heading', { level: 1 }).waitFor();
    expect(await findings(page)).toEqual([]);

    await page.getByRole('button', { name: 'Mehr', exact: true }).click();
    await page.getByRole('menuitem', { name: 'Einstellungen' }).click();
    await page.getByLabel('Einstellung suchen').waitFor();
    expect(await findings(page)).toEqual([]);
    // A letter that every section has shows them all at once.
    await page.getByLabel('Einstellung suchen').fill('e');
    await page.getByRole('region', { name: 'Programm' }).waitFor();
    expect(await findings(page)).toEqual([]);
    await page.getByRole('button', { name: 'Fertig' }).click();

    await openFiles(page, await makePdf('Vertrag.pdf'), await makePdf('Rechnung.pdf'));
    await page.locator('.pdfViewer .page[aria-label]').first().waitFor();
    // What the browser draws itself, such as the calendar in a field for a date, keeps to it beside pages, too.
    const drawn = await page.locator('html').evaluate((root) => getComputedStyle(root).colorScheme);
    expect(drawn).toBe(scheme === 'light' ? 'light' : 'dark');
    expect(await findings(page)).toEqual([]);
    await page.keyboard.press('Control+d');
    await page.getByLabel('Stichwörter').waitFor();
    expect(await findings(page)).toEqual([]);
    await context.close();
  },
);
