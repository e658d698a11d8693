/** Steps that errands in the browser and in the desktop program have in common. */

import { readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { asFile, button, chooseFiles, openSheet, openTool, press } from './program.ts';

/** A white sheet with these lines on a dark table. */
export async function photoOf(name: string, ...lines: string[]) {
  const sheet =
    'margin:120px;padding:120px 70px;height:1320px;background:#f4f1ea;font-size:40px;line-height:2;rotate:2deg';
  const table = `<body style="margin:0;background:#432"><p style="${sheet}">${lines.join('<br>')}`;
  const page = await openSheet(table, { width: 1400, height: 1800 });
  const photo = await page.screenshot({ type: 'jpeg', quality: 90 });
  await page.close();
  return asFile(name, photo, 'image/jpeg');
}

export async function recogniseText(page: Page): Promise<void> {
  const recognition = await openTool(page, 'Texterkennung');
  await press(recognition, 'Text erkennen');
  await button(recognition, 'Übernehmen').click({ timeout: 90_000 });
  await page
    .getByText(/jetzt durchsuchbar\./)
    .first()
    .waitFor();
}

/** Up to the question where the signature is to stand. It is that of Jörg Müßig. */
export async function openCertificate(page: Page): Promise<void> {
  await press(await openTool(page, 'Ausfüllen & Unterschreiben'), 'Digital signieren');
  const key = readFileSync(new URL('../src/crypto/fixtures/rsa.pkcs12', import.meta.url));
  await chooseFiles(page, asFile('Jörg.p12', key), () => page.getByRole('button', { name: 'Datei wählen' }).click());
  await page.getByText('Jörg.p12').waitFor();
  await page.getByLabel('Kennwort der Datei').fill('geheim');
  await page.keyboard.press('Enter');
}
