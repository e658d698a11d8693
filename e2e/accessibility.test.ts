/** What axe-core finds in each colour scheme: nothing. And what is seen when the system takes the colours away. */

import { afterAll, expect, test } from 'vitest';
import { findings } from './barriers.ts';
import { closeBrowser, makePdf, openFiles, openProgram, openTool, press } from './program.ts';

afterAll(closeBrowser);

// One walk through the program for each scheme, with a check at every stop. Each check waits for
// something of the new view first, or it would judge the view before.
test.each(['light', 'dark', 'gray'])(
  'start page, settings and workspace have no barriers in the scheme %s',
  async (scheme) => {
    const { context, page } = await openProgram();
    // The program reads its scheme at the start, so the choice is written to its storage and the
    // page loaded again.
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
    // This section stands for the search having answered.
    await page.getByRole('region', { name: 'Programm' }).waitFor();
    expect(await findings(page)).toEqual([]);
    await page.getByRole('button', { name: 'Fertig' }).click();

    await openFiles(page, await makePdf('Vertrag.pdf'), await makePdf('Rechnung.pdf'));
    await page.locator('.pdfViewer .page[aria-label]').first().waitFor();
    // What the browser draws itself, such as the calendar in a field for a date, keeps to it beside pages, too.
    const drawn = await page.locator('html').evaluate((root) => getComputedStyle(root).colorScheme);
    // CSS knows just light and dark here, so gray must report dark.
    expect(drawn).toBe(scheme === 'light' ? 'light' : 'dark');
    expect(await findings(page)).toEqual([]);
    await page.keyboard.press('Control+d');
    // The field for keywords shows that the shortcut's dialog is open.
    await page.getByLabel('Stichwörter').waitFor();
    expect(await findings(page)).toEqual([]);
    await context.close();
  },
);

// Forced colours replace backgrounds by system colours and drop shadows, so a state that is shown
// by a shade or a shadow alone would vanish. The test therefore asks for computed backgrounds and
// outlines.
test('with high contrast one sees which entry is lit, what is chosen and where one types', async () => {
  const { page, errors } = await openProgram({ forcedColors: 'active' });
  const styleOf = (selector: string, name: 'backgroundColor' | 'outlineStyle') =>
    page.locator(selector).evaluate((element, property) => getComputedStyle(element)[property], name);
  await openFiles(page, await makePdf('Vertrag.pdf'));
  // Opened and walked by keys, so the lit entry doesn't depend on where the mouse is.
  await page.getByRole('button', { name: 'Mehr', exact: true }).press('Enter');
  await page.keyboard.press('ArrowDown');
  await page.locator('[role^=menuitem][data-highlighted]').waitFor();
  // The system's colour for what is lit. Chosen switches and ticked boxes further down are
  // compared with it, so no colour value has to be written here.
  const lit = await styleOf('[role^=menuitem][data-highlighted]', 'backgroundColor');
  expect(lit).not.toBe(await styleOf('[role=menu]', 'backgroundColor'));
  await page.keyboard.press('Escape');

  await page.keyboard.press('Control+f');
  await page.locator('[aria-label="Suchbegriff"]:focus').waitFor();
  // An outline survives forced colours, where a ring made of a shadow does not.
  expect(await styleOf('[aria-label="Suchbegriff"]', 'outlineStyle')).toBe('solid');
  await page.keyboard.type('Vertrag');
  await page.locator('.textLayer .highlight.selected').waitFor();
  expect(await styleOf('.textLayer .highlight.selected', 'outlineStyle')).toBe('solid');
  // Both halves are needed: the chosen one has the colour, and its neighbour doesn't. If both had
  // it, the choice couldn't be seen.
  expect(await styleOf('[role=radio]:text-is("Dokument")', 'backgroundColor')).toBe(lit);
  expect(await styleOf('[role=radio]:text-is("Ordner")', 'backgroundColor')).not.toBe(lit);
  await openTool(page, 'Exportieren');
  expect(await styleOf('[role=radio][aria-label="PNG"]', 'backgroundColor')).toBe(lit);
  // The main button is a filled one, beside which the others are frames.
  const main = 'button.pv-button:text-is("Exportieren")';
  expect(await styleOf(main, 'backgroundColor')).not.toBe(await styleOf('body', 'backgroundColor'));
  await openTool(page, 'Kommentieren');
  await page.getByRole('radio', { name: 'Stempel', exact: true }).click();
  expect(await styleOf('[role=radiogroup][aria-label="Stempel"] [data-checked]', 'outlineStyle')).toBe('solid');
  await openTool(page, 'Schützen');
  // Relies on this view having a box that is ticked from the start.
  expect(await styleOf('input[type=checkbox]:checked', 'backgroundColor')).toBe(lit);
  await openTool(page, 'Ausfüllen & Unterschreiben');
  await press(page, 'Unterschrift erstellen');
  // The ink is dark, whatever the system's ground.
  expect(await styleOf('canvas[role=img]', 'backgroundColor')).toBe('rgb(255, 255, 255)');
  expect(errors).toEqual([]);
});
