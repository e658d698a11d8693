/**
 * Every tool, sidebar panel and dialog opens without an error, has no barriers, fits a wide, a middling and a narrow
 * window, and works by keyboard. `views.ts` says how to get to each.
 */

import type { Locator, Page } from 'playwright-core';
import { afterAll, expect, type TestContext, test, vi } from 'vitest';
import { SIDEBAR_PANELS } from '../src/viewer/sidebar/sidebar-panels.ts';
import { findTool, TOOL_GROUPS, TOOLS } from '../src/workspace/frame/tools.ts';
import { findings, keyboardBarriers, overflows } from './barriers.ts';
import { chooseFiles, closeBrowser, makePdf, openFiles, openProgram, press } from './program.ts';
import { startTour } from './tour.ts';
import { contract, FRAME_STOPS, SIDEBAR_STOPS, TOOL_STOPS } from './views.ts';

afterAll(closeBrowser);
vi.setConfig({ maxConcurrency: 3 });

/** The last is the one that the tour goes on in. */
const WINDOWS = [
  { width: 390, height: 844, colorScheme: 'dark', checks: [overflows, (view: Locator) => findings(view.page(), view)] },
  { width: 820, height: 1100, colorScheme: 'light', checks: [overflows] },
  {
    width: 1440,
    height: 900,
    colorScheme: 'light',
    checks: [overflows, (view: Locator) => findings(view.page()), keyboardBarriers],
  },
] as const;

const LONG = { timeout: 1_200_000, concurrent: true };

/** A narrow window closes the panels that only show the way. */
async function reopen(page: Page, view: Locator, name: string) {
  if (!SIDEBAR_PANELS.some(({ label }) => label === name)) return;
  // Once the window has answered to its new size.
  await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))));
  if (!(await view.isVisible())) await press(page.getByRole('navigation', { name: 'Seitenleiste' }), name);
}

async function start({ onTestFinished }: TestContext) {
  const { context, page, errors } = await openProgram({ reducedMotion: 'reduce' });
  onTestFinished(() => context.close());
  page.setDefaultTimeout(120_000);
  const found: string[] = [];
  const inspect = async (name: string, view: Locator) => {
    const { width } = (await view.boundingBox())!;
    for (const { colorScheme, checks, ...size } of WINDOWS) {
      // What has room in the middling window looks there as it does in the wide one.
      if (size.width === 820 && width < 780) continue;
      await page.emulateMedia({ colorScheme });
      await page.setViewportSize(size);
      await reopen(page, view, name);
      // Views that measure themselves need one frame to notice, and one to draw.
      await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))));
      for (const check of checks)
        found.push(...(await check(view)).map((text) => `${name}, ${size.width} px: ${text}`));
    }
    const failed = await page.getByText('Das ließ sich nicht anzeigen').allTextContents();
    found.push(...[...failed, ...errors.splice(0)].map((text) => `${name}: ${text}`));
  };
  await openFiles(page, await contract());

  return { page, found, tour: startTour(page, inspect, (problem) => found.push(problem)) };
}

test.for(TOOL_GROUPS)('the tools of $title, and their dialogs', LONG, async ({ ids }, context) => {
  const { tour, found } = await start(context);
  for (const id of ids) await tour.visitTool(findTool(id)!, TOOL_STOPS[id]);
  expect(found).toEqual([]);
});

test('the sidebar, the dialogs of the window and the text view', LONG, async (context) => {
  const { page, tour, found } = await start(context);
  for (const panel of SIDEBAR_PANELS) await tour.visitPanel(panel, SIDEBAR_STOPS[panel.id]);
  await tour.follow('Fenster', page.locator('#root'), FRAME_STOPS);
  await press(page, 'Textansicht');
  await tour.lookAtTool('Textansicht', TOOL_STOPS.reflow);
  expect(found).toEqual([]);
});

test('the start page offers every tool, and its quick actions lead to theirs', LONG, async (context) => {
  const { page, tour, found } = await start(context);
  await press(page, 'Startseite');
  // The notice about the attachment would lie over a tile for some seconds.
  await page.locator('.pv-toast').waitFor({ state: 'detached' });
  await tour.look('Startseite', page.locator('main'));
  expect(await page.getByRole('region', { name: 'Werkzeuge', exact: true }).getByRole('button').count()).toBe(
    TOOLS.length,
  );
  const actions = page.getByRole('region', { name: 'Schnell erledigt' });
  for (const [action, tool] of [
    [/^Text bearbeiten/, 'Bearbeiten'],
    [/^Ausfüllen/, 'Ausfüllen & Unterschreiben'],
    [/^Verkleinern/, 'Komprimieren'],
  ] as const) {
    await chooseFiles(page, await makePdf(`${tool}.pdf`), () => press(actions, action));
    await page.getByRole('region', { name: tool, exact: true }).waitFor();
    await press(page, 'Startseite');
  }
  await press(actions, /^PDFs kombinieren/);
  await page.getByRole('dialog', { name: 'Dateien zusammenführen' }).waitFor();
  expect(found).toEqual([]);
});
