/** The fonts of a page as the engine has taken them in. */

import type { PDFPageProxy } from 'pdfjs-dist';

/** In milliseconds: one that the browser never reports is no reason to wait for long. */
const LONGEST_WAIT = 2000;

/** Nothing for one that isn't there yet. One that failed to load is an error's text. */
export function loadedFont<Font extends object>(page: PDFPageProxy, fontId: string): Font | undefined {
  const object: unknown = page.commonObjs.has(fontId) ? page.commonObjs.get(fontId) : undefined;
  return object && typeof object === 'object' && !(object instanceof Error) ? (object as Font) : undefined;
}

/** The engine gives a page's operations before the browser has taken in their fonts. */
export async function waitForFonts(page: PDFPageProxy, fontIds: Iterable<string>): Promise<void> {
  const loaded = Array.from(fontIds, (id) => new Promise((done) => page.commonObjs.get(id, done)));
  let timer: ReturnType<typeof setTimeout> | undefined;
  const longest = new Promise((done) => {
    timer = setTimeout(done, LONGEST_WAIT);
  });
  await Promise.race([Promise.all(loaded), longest]);
  clearTimeout(timer);
}
