import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { toastStore } from '../../ui/notify.ts';
import { storeDelete } from '../documents/device-store.ts';
import { settingsStore } from '../settings/settings.ts';
import { type AccountError, accountApi, accountAvailable } from './account-api.ts';
import { accountStore } from './account-store.ts';
import { readAccountLink, startAccount } from './start-account.ts';
import { dropToken, keepToken, readToken } from './stored-token.ts';

const TOKEN = 'parvela.konto';
const USER = { name: 'Ada', email: 'ada@example.org' };

interface Answer {
  status?: number;
  body?: unknown;
  /** The answer comes only after this. */
  after?: Promise<unknown>;
}

/** A small account service: what it answers by call, and what it was asked. */
let answers: Record<string, Answer>;
let asked: { call: string; token: string | null; body: unknown }[];
/**
 * Taken before the first replacement, so that requests outside /api/ still get through and
 * afterEach can put it back.
 */
const realFetch = window.fetch;

beforeEach(() => {
  localStorage.clear();
  settingsStore.getState().reset();
  // With an empty name the synchronisation fills in the account's, which is why uploads below
  // carry "Ada" though no test typed it.
  settingsStore.getState().update({ authorName: '' });
  toastStore.setState({ toasts: [] });
  asked = [];
  // An account whose GET /settings answers {} has no settings yet, so signing in uploads those of
  // the device.
  answers = {
    'GET /auth/me': { body: USER },
    'POST /auth/logout': {},
    'GET /settings': { body: {} },
    'PUT /settings': {},
  };
  window.fetch = async (address, { method, headers, body } = {}) => {
    const path = new URL(String(address), location.href).pathname;
    if (!path.startsWith('/api/')) return realFetch(address, { method, headers, body });
    // A GET to /api/auth/me becomes "GET /auth/me", the form of the keys in `answers`.
    const call = `${method} ${path.slice(4)}`;
    const sent = typeof body === 'string' ? JSON.parse(body) : undefined;
    // Recorded before the wait for `after`, so that a test can see a request that is still
    // unanswered.
    asked.push({ call, token: new Headers(headers).get('authorization'), body: sent });
    // Looked up before the wait: a reply exchanged meanwhile counts for later requests, not for
    // this one.
    const answer = answers[call];
    await answer?.after;
    // A call without an entry fails as fetch does when the service can't be reached. Deleting an
    // entry therefore plays "offline", while a status such as 503 plays a service that answers
    // with an error.
    if (!answer) throw new TypeError('Failed to fetch');
    // Strings go out as they are, so that a reply can be something other than JSON, such as a
    // start page.
    const text = typeof answer.body === 'string' ? answer.body : JSON.stringify(answer.body ?? {});
    return new Response(text, { status: answer.status ?? 200 });
  };
});

afterEach(async () => {
  // Comes before the real fetch returns, because signing out sends a logout. It also clears the
  // timer and listeners of the synchronisation, which would otherwise reach into the next test.
  await accountStore.getState().signOut();
  window.fetch = realFetch;
});

const uploads = () => asked.filter(({ call }) => call === 'PUT /settings').map(({ body }) => body);
const signIn = () => accountStore.getState().signIn({ token: 'geheim', user: USER });
const { update } = settingsStore.getState();

test('an account without settings gets those of this device; later changes go out once per burst', async () => {
  update({ readerSize: 20 });
  await signIn();
  const first = { authorName: 'Ada', speechRate: 1, readerSize: 20, keepVersions: false };
  await expect.poll(uploads).toEqual([{ settings: first }]);
  // uiScale isn't among the four synced settings, so this starts no upload. The three speech rates
  // after it each restart the settle timer, and one upload with 1.3 remains.
  update({ uiScale: 1.25 });
  for (const speechRate of [1.1, 1.2, 1.3]) update({ speechRate });
  await expect.poll(uploads).toEqual([{ settings: first }, { settings: { ...first, speechRate: 1.3 } }]);
});

test('the account’s settings win, as far as a setting can take them', async () => {
  update({ authorName: 'Lokal', speechRate: 1.5 });
  // The name 7 and the rate 99 are values the settings store passes over, so "Lokal" and 1.5 stay.
  // uiScale is valid but not synced, so it is never taken from the account.
  answers['GET /settings'] = {
    body: { settings: { authorName: 7, speechRate: 99, readerSize: 24, keepVersions: true, uiScale: 2 } },
  };
  await signIn();
  expect(settingsStore.getState()).toMatchObject({
    authorName: 'Lokal',
    speechRate: 1.5,
    readerSize: 24,
    keepVersions: true,
    uiScale: 1,
  });
  // The device's values from before the first sign-in count as agreed, not as changes, so nothing
  // has to be sent.
  expect(uploads()).toEqual([]);
});

test.each([
  ['an error', { status: 500 }],
  ['a start page', { body: '<html></html>' }],
])('settings that could not be read because of %s are read before anything replaces them', async (_, failure) => {
  answers['GET /settings'] = failure;
  await signIn();
  expect(uploads()).toEqual([]);
  answers['GET /settings'] = { body: { settings: { authorName: 'Ada L.', readerSize: 24, speechRate: 2 } } };
  // The failed read left the device's old values as the agreed ones. Only the rate differs from
  // them, so 1.2 beats the account's 2, while the name and the size 24 come from the account.
  update({ speechRate: 1.2 });
  const merged = { authorName: 'Ada L.', speechRate: 1.2, readerSize: 24, keepVersions: false };
  await expect.poll(uploads).toEqual([{ settings: merged }]);
  expect(settingsStore.getState()).toMatchObject(merged);
});

test('another device’s settings aren’t overwritten with old ones, and a change outlasts a service that is away', async () => {
  answers['GET /settings'] = { body: { settings: { authorName: 'Ada', readerSize: 20, speechRate: 1 } } };
  await signIn();
  // Another device has raised the size from 20 to 28. The change below reads the account again
  // before sending, so the upload carries 28 and not the 20 known here.
  answers['GET /settings'] = { body: { settings: { authorName: 'Ada', readerSize: 28, speechRate: 1 } } };
  update({ speechRate: 1.5 });
  await expect.poll(uploads).toMatchObject([{ settings: { readerSize: 28, speechRate: 1.5 } }]);
  expect(settingsStore.getState().readerSize).toBe(28);

  answers['PUT /settings'] = { status: 503 };
  update({ speechRate: 1.75 });
  await expect.poll(() => uploads().length).toBe(2);
  // The program starts anew, with the account as it was before.
  answers['GET /settings'] = { body: { settings: { authorName: 'Ada', readerSize: 28, speechRate: 1.5 } } };
  answers['PUT /settings'] = {};
  // The failed upload left 1.5 as the agreed rate in localStorage. The device has 1.75, so the new
  // synchronisation takes it for a change made here and sends it again.
  await signIn();
  await expect.poll(() => uploads().at(-1)).toMatchObject({ settings: { speechRate: 1.75 } });
  expect(settingsStore.getState().speechRate).toBe(1.75);
});

test('what came from the account before sending failed isn’t sent back over a newer value', async () => {
  answers['GET /settings'] = { body: { settings: { authorName: 'Ada', readerSize: 20, speechRate: 1 } } };
  await signIn();
  answers['GET /settings'] = { body: { settings: { authorName: 'Ada', readerSize: 28, speechRate: 1 } } };
  answers['PUT /settings'] = { status: 503 };
  update({ speechRate: 1.5 });
  await expect.poll(() => uploads().length).toBe(1);
  answers['GET /settings'] = { body: { settings: { authorName: 'Ada', readerSize: 24, speechRate: 1 } } };
  answers['PUT /settings'] = {};
  // Reads the account at once instead of after the retry time of a minute. The 28 was noted as
  // agreed although sending failed, so it doesn't count as a change here and gives way to 24. Had
  // 20 remained the agreed size, 28 would have overwritten the newer value.
  window.dispatchEvent(new Event('online'));
  await expect.poll(() => uploads().at(-1)).toMatchObject({ settings: { readerSize: 24, speechRate: 1.5 } });
});

test('signing out ends what is still on its way', async () => {
  let answer = () => {};
  answers['GET /settings'] = {
    body: { settings: { readerSize: 30 } },
    after: new Promise<void>((resolve) => {
      answer = resolve;
    }),
  };
  const signingIn = signIn();
  await expect.poll(() => asked.length).toBe(1);
  update({ speechRate: 1.4 });
  // Signing out while GET /settings is unanswered: the late reply with size 30 must be ignored,
  // and the pending timer for 1.4 must not fire.
  await accountStore.getState().signOut();
  answer();
  await signingIn;
  answers['GET /settings'] = { body: {} };
  await signIn();
  await expect.poll(() => uploads().length).toBe(1);
  update({ speechRate: 1.6 });
  await accountStore.getState().signOut();
  // Longer than the settle time of 800 ms, so an upload left over from the change to 1.6 would
  // show up.
  await new Promise((resolve) => setTimeout(resolve, 1000));
  expect(uploads().length).toBe(1);
  expect(settingsStore.getState().readerSize).toBe(18);
  expect(localStorage.getItem(TOKEN)).toBeNull();
});

test('the token is stored sealed; one from before is taken over, a damaged one removed', async () => {
  localStorage.setItem(TOKEN, 'eyJhbGciOi.alt');
  expect(await readToken()).toBe('eyJhbGciOi.alt');
  const sealed = localStorage.getItem(TOKEN)!;
  expect(sealed).not.toContain('alt');
  expect(await readToken()).toBe('eyJhbGciOi.alt');

  // Sealing is asynchronous, so dropToken runs before it ends. keepToken then sees that a later
  // change was made and doesn't write the token back.
  const keeping = keepToken('zu spät');
  dropToken();
  await keeping;
  expect(localStorage.getItem(TOKEN)).toBeNull();

  localStorage.setItem(TOKEN, sealed);
  // Without this entry of the device store the sealed text can't be opened any more. readToken
  // answers null and removes what has become useless.
  await storeDelete('schluessel');
  expect(await readToken()).toBeNull();
  expect(localStorage.getItem(TOKEN)).toBeNull();
});

test('without cryptography the token is stored nowhere', async () => {
  const subtle = vi.spyOn(crypto, 'subtle', 'get').mockReturnValue(undefined as unknown as SubtleCrypto);
  await signIn();
  expect(accountStore.getState().token).toBe('geheim');
  expect(localStorage.getItem(TOKEN)).toBeNull();
  subtle.mockRestore();
});

// Only a refusal with 401 drops the token. With 503, or no reply at all (undefined), it stays for
// the next start; in each case the start ends ready and signed out.
test.each([
  [401, false],
  [503, true],
  [undefined, true],
])('at the start, status %s keeps the token: %s', async (status, kept) => {
  await keepToken('geheim');
  if (status) answers['GET /auth/me'] = { status };
  else delete answers['GET /auth/me'];
  await accountStore.getState().start();
  expect(accountStore.getState()).toMatchObject({ user: null, ready: true });
  expect(localStorage.getItem(TOKEN) !== null).toBe(kept);
});

test('errors speak with the service’s words, else with ours', async () => {
  const fail = async () =>
    accountApi.login('a', 'b').catch((error: AccountError) => [error.message, error.code, error.status]);
  answers['POST /auth/login'] = { status: 403, body: { error: 'unconfirmed', message: 'Erst bestätigen.' } };
  expect(await fail()).toEqual(['Erst bestätigen.', 'unconfirmed', 403]);
  answers['POST /auth/login'] = { status: 502, body: 'Bad Gateway' };
  expect(await fail()).toEqual(['Der Kontodienst meldet einen Fehler (HTTP 502).', 'server', 502]);
  // No reply, a page instead of JSON and a login without a token all count as unreachable, with
  // status 0, even though the last two arrive with HTTP 200.
  for (const answer of [undefined, { body: '<html></html>' }, { body: { user: USER } }]) {
    if (answer) answers['POST /auth/login'] = answer;
    else delete answers['POST /auth/login'];
    expect(await fail()).toEqual([
      'Der Kontodienst ist gerade nicht erreichbar. Parvela funktioniert auch ohne Anmeldung.',
      'offline',
      0,
    ]);
  }
});

test.each([
  ['', 'https://parvela.test/', true],
  ['', 'http://localhost:8080/', true],
  ['', 'http://parvela.test/', false],
  ['', 'app://parvela/index.html', false],
  ['https://konto.test', 'app://parvela/index.html', true],
  ['http://konto.test', 'https://parvela.test/', false],
])('service %j, page %j: available %s', (base, page, available) => {
  expect(accountAvailable(base, page)).toBe(available);
});

test('a link from a mail confirms the address and leaves the page’s own', async () => {
  const before = location.href;
  const visit = (query: string) => history.replaceState(null, '', `${location.pathname}${query}`);
  // A link without a token is no account link, so nothing is taken out of the address.
  visit('?konto=passwort&a=1');
  expect(readAccountLink()).toBeNull();
  expect(location.search).toBe('?konto=passwort&a=1');

  const toasts = () => toastStore.getState().toasts.map(({ text }) => text);
  answers['POST /auth/confirm'] = { status: 410, body: { message: 'Der Link ist abgelaufen.' } };
  visit('?konto=bestaetigen&token=abc&a=1#b');
  const starting = startAccount();
  // Checked before awaiting: the link leaves the address before startAccount first waits, while
  // the other parameter and the hash stay.
  expect(location.search + location.hash).toBe('?a=1#b');
  await starting;
  expect(toasts()).toEqual(['Der Link ist abgelaufen.']);

  answers['POST /auth/confirm'] = { body: { token: 'neu', user: USER } };
  visit('?konto=bestaetigen&token=abc');
  await startAccount();
  expect(toasts().at(-1)).toBe('Deine Adresse ist bestätigt. Du bist angemeldet.');
  expect(accountStore.getState().user).toEqual(USER);
  history.replaceState(null, '', before);
});
