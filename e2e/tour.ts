/** Goes along the stops of `views.ts` and hands each view over to be looked at. */

import type { Locator, Page, Request } from 'playwright-core';
import { vi } from 'vitest';
import type { SidebarPanel } from '../src/viewer/sidebar/sidebar-panels.ts';
import type { ToolEntry } from '../src/workspace/frame/tools.ts';
import { button, chooseFiles, press } from './program.ts';
import type { Stop } from './views.ts';

const PATIENCE = { timeout: 60_000, interval: 20 };
const PRESSABLE = ['button', 'menuitem', 'radio', 'checkbox', 'tab'] as const;

/** Gives a function that waits until no code is on its way and nothing is at work. */
function watchLoading(page: Page): () => Promise<unknown> {
  const pending = new Set<Request>();
  page.on('request', (request) => {
    if (request.resourceType() === 'script' && !request.url().includes('worker')) pending.add(request);
  });
  page.on('requestfinished', (request) => pending.delete(request));
  page.on('requestfailed', (request) => pending.delete(request));
  const atWork = page.locator('[role=progressbar], .animate-pulse, p[role=status]:text-matches("…$")');
  const busy = async () => {
    await page.evaluate(
      () => new Promise((idle) => requestAnimationFrame(() => requestIdleCallback(idle, { timeout: 200 }))),
    );
    return pending.size + (await atWork.count());
  };
  return () => vi.waitUntil(async () => (await busy()) === 0, PATIENCE);
}

/** A dialog that follows a press on a page gives the focus back to the pages. */
const hasFocusBack = (opener: Element) =>
  [opener, document.querySelector('.pdfViewer')?.parentElement].includes(document.activeElement);

export function startTour(
  page: Page,
  inspect: (name: string, view: Locator) => Promise<void>,
  report: (problem: string) => void,
) {
  const loaded = watchLoading(page);
  const dialogs = page.locator('.pv-dialog');

  const look = async (name: string, view: Locator) => {
    await view.waitFor();
    // A tooltip under the pointer is no part of the view.
    await page.mouse.move(0, 0);
    await loaded();
    await inspect(name, view);
  };

  /** Gives the control, which may be in the view, or in a menu or dialog that the one before has opened. */
  const pressByKey = async (view: Locator, name: string | RegExp) => {
    const within = view.or(page.getByRole('menu')).or(dialogs);
    const control = PRESSABLE.map((role) => within.getByRole(role, { name, exact: true, disabled: false }))
      .reduce((any, next) => any.or(next))
      .locator('xpath=self::*[not(ancestor::*[@data-closed])]');
    await control.first().waitFor();
    const inMenu = control.and(page.getByRole('menuitem'));
    const element = await ((await inMenu.count()) > 0 ? inMenu : control).first().elementHandle();
    const isChoice = await element.evaluate((one) => one.matches('[role=radio], input'));
    await element.press(isChoice ? 'Space' : 'Enter');
    return element;
  };

  const follow = async (place: string, view: Locator, stops: readonly Stop[] = []) => {
    for (const { via = [], files, act, dialog, shows, inside, dropsFocus } of stops) {
      const name = `${place} > ${dialog ?? via.at(-1) ?? shows ?? 'weiter'}`;
      const pressed: Awaited<ReturnType<typeof pressByKey>>[] = [];
      const pressAll = async () => {
        for (const control of via) pressed.push(await pressByKey(view, control));
      };
      await (files ? chooseFiles(page, await files(page), pressAll) : pressAll());
      await act?.(page, view);
      if (dialog) await page.getByRole('dialog', { name: dialog, exact: true }).waitFor();
      // Not by its title, which may change.
      const shown = dialog ? dialogs.nth((await dialogs.count()) - 1) : view;
      if (shows) await page.getByText(shows, { exact: true }).first().waitFor();
      await look(name, shown);
      await follow(name, shown, inside);
      if (!dialog) continue;

      await page.keyboard.press('Escape');
      // Dialogs that hold files or a long text ask first.
      const discard = button(page.getByRole('dialog', { name: /verwerfen\?$/ }), 'Verwerfen');
      await vi.waitUntil(async () => !(await shown.isVisible()) || (await discard.isVisible()), PATIENCE);
      if (await discard.isVisible()) await discard.press('Enter');
      await shown.waitFor({ state: 'detached' });
      await loaded();
      if (!dropsFocus && !(await pressed[0].evaluate(hasFocusBack))) report(`${name}: the focus doesn't come back`);
    }
  };

  const putAway = async (name: string) => {
    if (await button(page, name).first().isVisible()) await button(page, name).first().click();
  };

  const visitTool = async ({ label, description, dialog }: ToolEntry, stops: Stop[]) => {
    const list = page.getByRole('region', { name: 'Werkzeuge', exact: true });
    const entry = new RegExp(`${description}$`);
    if (!(await list.isVisible())) await press(page, 'Werkzeuge');
    // In a narrow window it would lie over the tool.
    await putAway('Seitenleiste schließen');
    if (dialog) return follow(label, list, [{ via: [entry], dialog: /./, inside: stops }]);
    await pressByKey(list, entry);
    await lookAtTool(label, stops);
  };

  /** Of the tool that has just been chosen. */
  const lookAtTool = async (label: string, stops: Stop[]) => {
    const view = page.getByRole('region', { name: label, exact: true }).first();
    await look(label, view);
    await follow(label, view, stops);
    await pressByKey(view, /^(Fertig|PDF anzeigen|Zurück zu den Werkzeugen)$/);
    await view.waitFor({ state: 'detached' });
  };

  const visitPanel = async ({ label }: SidebarPanel, stops?: Stop[]) => {
    const view = page.getByRole('region', { name: label, exact: true });
    await putAway('Werkzeuge schließen');
    if (!(await view.isVisible())) await pressByKey(page.getByRole('navigation', { name: 'Seitenleiste' }), label);
    await look(label, view);
    await follow(label, view, stops);
  };

  return { look, follow, lookAtTool, visitTool, visitPanel };
}
