/*
 * Loads the start address with stored settings but with the program's scripts emptied, and checks
 * what `first-paint.js` alone makes of the page.
 */
import { afterAll, expect, inject, test } from 'vitest';
import { closeBrowser, launchBrowser } from './program.ts';

afterAll(closeBrowser);

test('the first frame has the stored scheme, accent and size, also where inline scripts are forbidden', async () => {
  const page = await (await launchBrowser()).newPage();
  const address = inject('address');
  const errors: string[] = [];
  page.on('console', (message) => message.type() === 'error' && errors.push(message.text()));
  // Runs before the page's own scripts, so the settings are there when the first of them reads the
  // storage.
  await page.addInitScript(() => {
    localStorage.setItem('parvela.theme', 'dark');
    localStorage.setItem('parvela.settings', '{"accent":"green","uiScale":1.25}');
  });
  await page.route(new URL('/', address).href, async (route) => {
    const response = await route.fetch();
    // This policy makes the browser refuse inline scripts and report each refusal as a console
    // error, which the last check would catch.
    const headers = { ...response.headers(), 'content-security-policy': "script-src 'self'" };
    await route.fulfill({ response, headers });
  });
  // The interface itself never arrives: what is seen is what the page has before it.
  await page.route(/\.js$/, (route) =>
    route.request().url().endsWith('/first-paint.js')
      ? route.continue()
      : route.fulfill({ contentType: 'text/javascript', body: '' }),
  );
  await page.goto(address);

  // The size is 16px × 1.25 = 20px; `#0c1220` is the same colour as `rgb(12, 18, 32)`.
  expect(
    await page.evaluate(() => ({
      ground: getComputedStyle(document.body).backgroundColor,
      size: getComputedStyle(document.documentElement).fontSize,
      accent: document.documentElement.dataset.accent,
      bar: document.querySelector<HTMLMetaElement>('meta[name="theme-color"]')!.content,
    })),
  ).toEqual({ ground: 'rgb(12, 18, 32)', size: '20px', accent: 'green', bar: '#0c1220' });
  expect(errors).toEqual([]);
});
