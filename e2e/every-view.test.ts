/** Every tool, sidebar panel and global dialog opens without an error and has no barriers. The program's own lists say which there are. */

import { PDFDocument, PDFName, PDFString } from '@cantoo/pdf-lib';
import type { Page, Request } from 'playwright-core';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import { SIDEBAR_PANELS } from '../src/viewer/sidebar/sidebar-panels.ts';
import { TOOLS } from '../src/workspace/frame/tools.ts';
import { findings } from './barriers.ts';
import { asFile, closeBrowser, openFiles, openProgram, type WalkFile } from './program.ts';

afterAll(closeBrowser);

/** Gives the panels something to list: a field, a note, an attachment and a layer. */
async function contract(): Promise<WalkFile> {
  const doc = await PDFDocument.create();
  const { context, catalog } = doc;
  const [page] = [doc.addPage([595, 842]), doc.addPage([595, 842])];
  page.drawText('Mietvertrag', { x: 60, y: 760 });
  const field = doc.getForm().createTextField('ort');
  field.acroField.dict.set(PDFName.of('TU'), PDFString.of('Ort'));
  field.addToPage(page, { x: 60, y: 700, width: 150, height: 20 });
  const note = { Subtype: 'Text', Rect: [300, 750, 320, 770], T: PDFString.of('Anna'), Contents: PDFString.of('Gut') };
  page.node.addAnnot(context.register(context.obj(note)));
  await doc.attach(new TextEncoder().encode('Hausordnung'), 'Hausordnung.txt');
  const layer = context.register(context.obj({ Type: 'OCG', Name: PDFString.of('Grundriss') }));
  catalog.set(PDFName.of('OCProperties'), context.obj({ OCGs: [layer], D: { Order: [layer] } }));
  return asFile('Vertrag.pdf', await doc.save());
}

/** Gives a function that waits until no code is on its way and nothing spins. */
function watchLoading(page: Page): () => Promise<void> {
  const pending = new Set<Request>();
  page.on('request', (request) => {
    if (request.resourceType() === 'script' && !request.url().includes('worker')) pending.add(request);
  });
  page.on('requestfinished', (request) => pending.delete(request));
  page.on('requestfailed', (request) => pending.delete(request));
  const busy = async () => {
    await page.evaluate(() => new Promise((idle) => requestAnimationFrame(() => requestIdleCallback(idle))));
    return pending.size + (await page.locator('.animate-spin:visible').count());
  };
  return () => expect.poll(busy).toBe(0);
}

test.each([
  { colorScheme: 'light', viewport: { width: 1440, height: 900 } },
  { colorScheme: 'dark', viewport: { width: 390, height: 844 } },
] as const)(
  'every view opens and has no barriers, $colorScheme at $viewport.width px',
  { timeout: 240_000 },
  async (options) => {
    const { context, page, errors } = await openProgram(options);
    onTestFinished(() => context.close());
    const loaded = watchLoading(page);
    const button = (name: string) => page.getByRole('button', { name, exact: true });
    const dialog = page.getByRole('dialog');
    const found: string[] = [];
    const inspect = async (view: string) => {
      // A tooltip under the pointer is no part of the view.
      await page.mouse.move(0, 0);
      await loaded();
      const failed = await page.getByText('Das ließ sich nicht anzeigen').allTextContents();
      found.push(...[...failed, ...(await findings(page)), ...errors.splice(0)].map((text) => `${view}: ${text}`));
    };
    const inspectDialog = async (view: string) => {
      await dialog.waitFor();
      await inspect(view);
      await page.keyboard.press('Escape');
      await dialog.waitFor({ state: 'detached' });
    };
    await openFiles(page, await contract());

    const list = page.getByRole('region', { name: 'Werkzeuge', exact: true });
    for (const tool of TOOLS) {
      if (!(await list.isVisible())) await button('Werkzeuge').click();
      await list.waitFor();
      const entry = list.getByRole('button', { name: tool.description }).first();
      await entry.click();
      if (tool.dialog) {
        await inspectDialog(tool.label);
        continue;
      }
      await list.waitFor({ state: 'detached' });
      const close = page
        .getByRole('tabpanel')
        .getByRole('button', { name: /^(Fertig|PDF anzeigen|Werkzeug schließen)$/ })
        .first();
      await close.waitFor();
      await inspect(tool.label);
      await close.click();
    }

    const rail = page.getByRole('navigation', { name: 'Seitenleiste' });
    for (const { label } of SIDEBAR_PANELS) {
      const toggle = rail.getByRole('button', { name: label, exact: true });
      if ((await toggle.getAttribute('aria-pressed')) !== 'true') await toggle.click();
      await inspect(label);
    }

    const more = page.locator('header').getByRole('button', { name: 'Mehr', exact: true });
    const entries = page.getByRole('menuitem');
    await more.click();
    await entries.first().waitFor();
    for (const [index, label] of (await entries.allTextContents()).entries()) {
      if (index > 0) await more.click();
      await entries.nth(index).click();
      await inspectDialog(label);
    }
    await page.locator('header').getByRole('button', { name: 'Anmelden' }).click();
    await inspectDialog('Anmelden');
    expect(found).toEqual([]);
  },
);
