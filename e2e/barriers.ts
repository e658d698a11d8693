/** What stands in the way of people on the screen as it is now: what axe-core finds, what sticks out, what keys miss. */

import { createRequire } from 'node:module';
import type { AxeResults } from 'axe-core';
import type { Locator, Page } from 'playwright-core';

const AXE = createRequire(import.meta.url).resolve('axe-core/axe.min.js');

/** With a view, only in that one. */
export async function findings(page: Page, view?: Locator): Promise<string[]> {
  if (!(await page.evaluate(() => 'axe' in window))) await page.addScriptTag({ path: AXE });
  // Colours that are still fading count as too weak. One that is cancelled, because its element went, ends no other;
  // and what fades out can make room for what fades in.
  await page.evaluate(async () => {
    // What has just come into the page begins to fade in one frame later.
    await new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)));
    const fading = () =>
      document
        .getAnimations()
        .filter(({ playState, effect }) => playState === 'running' && effect?.getComputedTiming().endTime !== Infinity);
    for (let running = fading(); running.length > 0; running = fading()) {
      await Promise.allSettled(running.map(({ finished }) => finished));
    }
  });
  const results = await (view ?? page.locator('html')).evaluate((root) =>
    (window as unknown as { axe: { run(root: Node, options: object): Promise<AxeResults> } }).axe.run(
      root === document.documentElement ? document : root,
      { resultTypes: ['violations'] },
    ),
  );
  return results.violations.flatMap(({ id, nodes }) =>
    nodes.map(({ html, any }) => `${id}: ${html} ${any[0]?.message ?? ''}`),
  );
}

/** Whatever is wider than the view, the window or its own button. A part that scrolls sideways on purpose may hold more. */
export function overflows(view: Locator): Promise<string[]> {
  return view.evaluate((root) => {
    const frame = root.getBoundingClientRect();
    const found = frame.left < -1 || frame.right > innerWidth + 1 ? ['it sticks out of the window'] : [];
    const search = (element: Element, left: number, right: number) => {
      const box = element.getBoundingClientRect();
      const { overflowX } = getComputedStyle(element);
      if (element instanceof SVGElement || element.matches('.sr-only') || !element.checkVisibility()) return;
      const isOutside = box.width > 1 && (box.left < left - 1 || box.right > right + 1);
      const spills = overflowX === 'visible' && element.matches('p, h2, h3, dd, label, button, [role=radio]');
      if (isOutside || (spills && element.scrollWidth > element.clientWidth + 1 && element.clientWidth > 0)) {
        found.push(`too wide: ${element.outerHTML.slice(0, 60)} ${element.textContent.slice(0, 60)}`);
      } else if (overflowX !== 'hidden' && !element.matches('[class*=overflow-x-auto], .overflow-auto')) {
        for (const child of element.children) search(child, left, right);
      }
    };
    search(root, frame.left, frame.right);
    return found;
  });
}

/** Follows the tab key from the start of the view, and gives a function that tells what it missed. Runs in the page. */
function watchTabs(root: HTMLElement | SVGElement) {
  const CONTROLS = 'a[href], button, input, select, textarea, summary, [role=radio], [role=option], [role=treeitem]';
  // One stop each: inside them the arrow keys lead on.
  const GROUPS = '[role=radiogroup], [role=tablist], [role=tree], [role=listbox], [role=list]:has(.pv-thumbnail)';
  const describe = (element: Element) => element.ariaLabel ?? (element.textContent || element.outerHTML).slice(0, 60);
  const isThere = (element: Element) =>
    element.checkVisibility({ visibilityProperty: true }) &&
    !element.matches(':disabled, [aria-hidden=true], [aria-hidden=true] *');
  const controls = [...root.querySelectorAll<HTMLElement>(CONTROLS)].filter(isThere);
  const reached = new Set<Element>();
  const found = new Set<string>();
  const ending = new AbortController();

  // Before the next press: by then the control has been scrolled into sight.
  const note = (event: KeyboardEvent) => {
    const element = document.activeElement!;
    if (element === root) return;
    // Whatever comes after the view stays untouched.
    if (!root.contains(element) || (reached.has(element) && !element.matches('[type=date]')))
      return event.preventDefault();
    reached.add(element);
    const hasRing = [element, element.parentElement!, ...element.querySelectorAll('*')].some(
      (part) => getComputedStyle(part).outlineStyle !== 'none',
    );
    if (element.matches(CONTROLS) && !hasRing && getComputedStyle(element).boxShadow === 'none')
      found.add(`no ring: ${describe(element)}`);
    const { x, y, width, height } = element.getBoundingClientRect();
    const cover = document.elementFromPoint(x + width / 2, y + height / 2)?.closest('.sticky, .pv-toast');
    if (cover && !cover.contains(element)) found.add(`covered while it has the focus: ${describe(element)}`);
  };
  addEventListener('keydown', note, { capture: true, signal: ending.signal });

  for (const element of root.querySelectorAll('div, span, li, p, img, tr, td')) {
    const props = Object.entries(element).find(([key]) => key.startsWith('__reactProps'))?.[1];
    if (props?.onClick && isThere(element) && !element.matches(CONTROLS))
      found.add(`only clicks: ${describe(element)}`);
  }
  if (root.querySelector('footer .bg-ink.pv-button') && !root.querySelector('[role=tablist], ol, table')) {
    for (const field of root.querySelectorAll<HTMLInputElement>('input.pv-field')) {
      const submits = [...(field.form?.elements ?? [])].some((other) => other.matches('[type=submit]'));
      if (!submits) found.add(`Enter does nothing in: ${describe(field)}`);
    }
  }
  const ownIndex = root.getAttribute('tabindex');
  root.tabIndex = -1;
  root.focus({ preventScroll: true });

  const finish = () => {
    ending.abort();
    if (ownIndex === null) root.removeAttribute('tabindex');
    const stops = new Set([...reached].map((element) => element.closest(GROUPS) ?? element));
    const missed = controls.filter((control) => control.isConnected && !stops.has(control.closest(GROUPS) ?? control));
    return [...found, ...missed.map((control) => `not reached: ${describe(control)}`)];
  };
  return { presses: controls.length + 3 * root.querySelectorAll('[type=date]').length + 3, finish };
}

/** Controls that the tab key doesn't reach, that don't show their focus, or that take nothing but a click. */
export async function keyboardBarriers(view: Locator): Promise<string[]> {
  const watch = await view.evaluateHandle(watchTabs);
  const presses = await watch.evaluate((one) => one.presses);
  for (let press = 0; press < presses; press++) await view.page().keyboard.press('Tab');
  return watch.evaluate((one) => one.finish());
}
