/*
 * Draws the whole gallery once in a real browser and lets axe search it for accessibility faults
 * in three colour schemes. Each round scans the bare page, then the open menu, then a dialog
 * opened after an error notice was raised, and expects an empty list each time. The rounds share
 * one mounted page, so a pop-up has to be closed again before the next step.
 */
import axe from 'axe-core';
import { createRoot } from 'react-dom/client';
import { beforeAll, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../look/theme.css';
import { applyThemeScheme } from '../look/theme-store.ts';
import { Gallery } from './gallery.tsx';

beforeAll(async () => {
  document.documentElement.lang = 'de';
  document.title = 'Bedienelemente';
  createRoot(document.body.appendChild(document.createElement('div'))).render(<Gallery />);
  await page.getByRole('heading', { name: 'Bedienelemente' }).findElement();
});

/** The toolkit's pop-ups stand outside the page's regions, between guards that must take the focus though hidden. */
const POPUP_OPEN = { context: { exclude: ['[data-base-ui-focus-guard]'] }, rules: { region: { enabled: false } } };

async function findings({ context, rules }: Partial<typeof POPUP_OPEN> = {}) {
  // Colours are measured as they end up, not on the way there, which pop-ups begin a frame late.
  await expect.poll(() => document.querySelector('[data-starting-style]')).toBeNull();
  for (const animation of document.getAnimations()) {
    // Calling `finish` on an endless animation throws, so those with infinite iterations are left
    // running; the others jump to their end.
    if (animation.effect?.getTiming().iterations !== Number.POSITIVE_INFINITY) animation.finish();
  }
  const { violations } = await axe.run(context ?? document, { rules });
  return violations.flatMap(({ id, nodes }) => nodes.map((node) => `${id}: ${node.html} ${node.failureSummary}`));
}

test.each(['light', 'dark', 'gray'] as const)('everything can be reached and read in the scheme %s', async (scheme) => {
  // Set past the gallery's own switches, whose effect runs again only when their preference
  // changes and so leaves this scheme standing.
  applyThemeScheme(scheme);
  expect(await findings()).toEqual([]);

  await page.getByRole('button', { name: 'Menü' }).click();
  await page.getByRole('menu').findElement();
  expect(await findings(POPUP_OPEN)).toEqual([]);
  await userEvent.keyboard('{Escape}');

  await page.getByRole('button', { name: 'Fehler' }).click();
  await page.getByRole('button', { name: 'Großer Dialog' }).click();
  await page.getByRole('dialog').findElement();
  expect(await findings(POPUP_OPEN)).toEqual([]);
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});
