/** The account dialog against a small service that also refuses. */

import { afterAll, expect, test } from 'vitest';
import { closeBrowser, openProgram } from './program.ts';

afterAll(closeBrowser);

// Plays the service inside the browser context and walks one account through its whole life. The
// flags confirmed and resent are the service's memory, so the order of the steps decides what it
// answers.
test('an account is made, confirmed by a link, and deleted again', async () => {
  const { context, page } = await openProgram();
  const asked: string[] = [];
  let confirmed = false;
  let resent = 0;
  const user = { name: 'Ada', email: 'ada@example.org' };
  await context.route('**/api/**', (route) => {
    const request = route.request();
    // Method and path without "/api", so a request to /api/auth/login becomes "POST /auth/login".
    const call = `${request.method()} ${new URL(request.url()).pathname.slice(4)}`;
    const body = request.postDataJSON() as Record<string, string> | null;
    asked.push(call);
    const refuse = (status: number, error: string, message: string) =>
      route.fulfill({ status, json: { error, message } });
    // Refused until the link has been opened; the step with "POST /auth/confirm" below lifts this.
    if (call === 'POST /auth/login' && !confirmed) return refuse(403, 'unconfirmed', 'Erst bestätigen.');
    if (call === 'DELETE /auth/me' && body?.password !== 'lang genug 1')
      return refuse(403, 'password', 'Falsches Passwort.');
    // Only calls to resend reach the counter, because && stops before it for others. The first is
    // refused, the second goes through.
    if (call === 'POST /auth/resend' && resent++ === 0) return refuse(429, 'often', 'Zu viele Versuche.');
    if (call === 'POST /auth/confirm') confirmed = true;
    const session = { token: 'abc', user };
    // Whatever isn't refused gets a session and a message in one answer, of which each caller
    // takes what it needs. Settings come back empty.
    return route.fulfill({ json: call === 'GET /settings' ? {} : { ...session, message: 'Die Mail ist unterwegs.' } });
  });

  const dialog = page.getByRole('dialog');
  const password = dialog.getByLabel('Passwort', { exact: true });
  await page.locator('header').getByRole('button', { name: 'Anmelden' }).click();
  await dialog.getByRole('radio', { name: 'Registrieren' }).click();
  await dialog.getByLabel('Name').fill('Ada');
  await dialog.getByLabel('E-Mail-Adresse').fill(' ada@example.org ');
  // Nine characters, one fewer than the form accepts.
  await password.fill('neun Zei.');
  await page.keyboard.press('Enter');
  await dialog.getByText('Das Passwort braucht mindestens 10 Zeichen.').waitFor();
  // The form must refuse by itself: not a single request to the service has gone out so far.
  expect(asked).toEqual([]);
  await password.fill('lang genug 1');
  await page.keyboard.press('Enter');
  await dialog.getByText('Die Mail ist unterwegs. Öffne den Link in der Mail').waitFor();

  await dialog.getByRole('button', { name: 'Zur Anmeldung' }).click();
  // The fields keep what was typed for the registration, so Enter is enough to sign in.
  await password.press('Enter');
  await dialog.getByText('Deine Adresse ist noch nicht bestätigt.').waitFor();
  await dialog.getByRole('button', { name: 'Mail erneut senden' }).click();
  await dialog.getByText('Zu viele Versuche.').waitFor();
  await dialog.getByRole('button', { name: 'Mail erneut senden' }).click();
  await dialog.getByText('Die Mail ist unterwegs.').waitFor();

  // The address that the mail's link would carry, built on the origin under test.
  await page.goto(`${new URL(page.url()).origin}/?konto=bestaetigen&token=link`);
  await page.getByText('Deine Adresse ist bestätigt. Du bist angemeldet.').waitFor();
  // The token must leave the address once used, so that the reload below doesn't send it again.
  // That Ada is still signed in afterwards shows that the session was stored.
  expect(new URL(page.url()).search).toBe('');
  await page.reload();
  await page.getByRole('button', { name: 'Konto: Ada' }).click();
  await dialog.getByRole('button', { name: 'Konto löschen …' }).click();
  const confirmation = dialog.getByLabel('Passwort zur Bestätigung');
  await confirmation.fill('falsch');
  await confirmation.press('Enter');
  await dialog.getByText('Falsches Passwort.').waitFor();
  // The dialog has to stay open after the refusal and take a second try.
  await confirmation.fill('lang genug 1');
  await confirmation.press('Enter');
  await page.getByText('Dein Konto und seine Einstellungen sind gelöscht.').waitFor();
  await page.locator('header').getByRole('button', { name: 'Anmelden' }).waitFor();
  // Signing out on the screen isn't enough; the stored session must be gone as well.
  expect(await page.evaluate(() => localStorage.getItem('parvela.konto'))).toBeNull();
});
