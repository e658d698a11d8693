/*
 * Runs the client, the file handle and their helpers against fake servers, which are functions
 * handed to `cloudClient` in place of `fetch`. Several of them wrap `plainServer`, which keeps its
 * files in the shared map `files`, and drop its answers or cut short what is sent to it.
 * `beforeEach` sets this shared state anew and signs the store in, without which a handle refuses
 * to save. The tests then save through a handle and look at the map, the handle's name and the
 * toasts: they tell whether the file was replaced or a copy laid beside it. Long waits run on a
 * fake clock that is moved on by hand.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { toastStore } from '../../ui/notify.ts';
import { writeToHandle } from '../files/file-handle.ts';
import { connectionProblem } from './cloud-address.ts';
import { cloudFileHandle, conflictCopyName } from './cloud-file-handle.ts';
import { cloudStore } from './cloud-store.ts';
import { visibleEntries } from './open-cloud-file.ts';
import { cloudClient, davRoot } from './webdav-client.ts';
import { parseDavResponse } from './webdav-xml.ts';

/**
 * The "@" has to come out as %40 wherever the user name becomes part of a path, as the expected
 * roots below show.
 */
const LOGIN = { user: 'ada@example.org', password: 'geheim' };

// A path that already leads into WebDAV is kept and ends in exactly one slash, so "webdav//"
// becomes "webdav/". Other addresses are cut back to where the installation lies, "/nextcloud" or
// nothing, before the Nextcloud path is added. A "dav" in the query or in the host name doesn't
// count as such a path, as the third and the last row show.
test.each([
  [' https://cloud.test/ ', 'https://cloud.test/remote.php/dav/files/ada%40example.org/'],
  ['https://cloud.test/nextcloud', 'https://cloud.test/nextcloud/remote.php/dav/files/ada%40example.org/'],
  ['https://cloud.test/apps/files/files/7?dir=/Dav', 'https://cloud.test/remote.php/dav/files/ada%40example.org/'],
  ['https://test/nextcloud/index.php/login', 'https://test/nextcloud/remote.php/dav/files/ada%40example.org/'],
  ['https://cloud.test/remote.php/webdav//', 'https://cloud.test/remote.php/webdav/'],
  ['https://files.test/DAV/akten', 'https://files.test/DAV/akten/'],
  ['https://dav.test', 'https://dav.test/remote.php/dav/files/ada%40example.org/'],
])('the files behind %j', (url, root) => {
  expect(davRoot({ url, user: LOGIN.user })).toBe(root);
});

// Plain http passes for localhost itself, but not for a host that merely begins with that word, so
// the whole host name has to be compared.
test.each([
  ['cloud.test', /beginnt mit https/],
  ['http://cloud.test', /unverschlüsselt/],
  ['http://localhost.cloud.test', /unverschlüsselt/],
  ['http://localhost:8080', null],
  ['https://cloud.test', null],
])('an address is checked before anything is sent: %j', (url, problem) => {
  const found = connectionProblem({ url, ...LOGIN });
  if (problem) expect(found).toMatch(problem);
  else expect(found).toBeNull();
});

test('copies are named after the minute', () => {
  // Months count from 0, so 11 is December. The date is built in local time and `STAMP` formats in
  // local time, so the expected text holds in any time zone.
  const time = new Date(2026, 11, 21, 18, 5);
  expect(conflictCopyName('Vertrag.PDF', time)).toBe('Vertrag (Kopie 21.12. 18.05).PDF');
  expect(conflictCopyName('Vertrag', time, 2)).toBe('Vertrag (Kopie 21.12. 18.05, 2)');
  // 125 "ü" of two bytes each fill the 250 bytes alone. The addition with its ending takes 25, so
  // letters are dropped until 112 are left: 224 + 25 = 249. The ending must survive the cut, or
  // the copy would no longer be known as a PDF.
  const long = conflictCopyName(`${'ü'.repeat(125)}.pdf`, time);
  expect(long).toMatch(/^ü+ \(Kopie 21\.12\. 18\.05\)\.pdf$/);
  expect(new TextEncoder().encode(long).length).toBeLessThanOrEqual(250);
});

const response = (href: string, properties: string, status = 'HTTP/1.1 200 OK') =>
  `<x:response><x:href>${href}</x:href><x:propstat><x:prop>${properties}</x:prop><x:status>${status}</x:status></x:propstat></x:response>`;
/**
 * Binds the prefix `x` that `response` uses, so what `response` gives can be parsed only inside
 * this element.
 */
const multistatus = (...responses: string[]) => `<x:multistatus xmlns:x="DAV:">${responses.join('')}</x:multistatus>`;

test('a search finds names whose umlauts are written as two signs', () => {
  // "u" and U+0308 become one "ü" in NFC. `visibleEntries` brings the name and the search to that
  // form for comparing, and gives back the entry with its name unchanged.
  const entry = { path: '/', name: 'Mu\u0308ller.pdf', folder: false, size: 0, type: '' };
  expect(visibleEntries([entry], 'mül')).toEqual([entry]);
});

test('entries of a folder, however the server writes their paths', () => {
  const folder = '<x:resourcetype><x:collection/></x:resourcetype>';
  // Four spellings have to end up under the same root: a full address, a bare "@" without a
  // closing slash, a "%" that begins no valid escape, and a display name with blanks around it.
  // Folders get a closing slash in their path, files don't.
  const text = multistatus(
    response('https://cloud.test/dav/ada%40x/', folder),
    response('/dav/ada@x/Vertr%C3%A4ge', folder),
    response('/dav/ada%40x/100%.pdf', '<x:getcontentlength>12</x:getcontentlength><x:getetag>"a"</x:getetag>'),
    response('/dav/ada%40x/b.pdf', '<x:displayname> B </x:displayname><x:getlastmodified>gestern</x:getlastmodified>'),
  );
  const entries = parseDavResponse(text, '/dav/ada%40x');
  expect(entries.map(({ path, name, folder }) => [path, name, folder])).toEqual([
    ['/', 'ada@x', true],
    ['/Verträge/', 'Verträge', true],
    ['/100%.pdf', '100%.pdf', false],
    ['/b.pdf', 'B', false],
  ]);
  expect(entries[2]).toMatchObject({ size: 12, etag: '"a"' });
  // "gestern" can't be read as a date, so the field stays empty instead of holding an invalid one.
  expect(entries[3].modified).toBeUndefined();
});

test.each([
  ['a start page', '<html><body>Willkommen</body></html>'],
  ['an answer that broke off', multistatus(response('/dav/a.pdf', '')).slice(0, -9)],
  ['an answer with entities', `<!DOCTYPE x [<!ENTITY a "a">]>${multistatus(response('/dav/&a;.pdf', ''))}`],
])('%s is no folder', async (_, text) => {
  // All three bodies come with status 200, so the status can't give them away and the text itself
  // must be refused. Cutting off nine characters leaves the closing tag as "</x:mul", which no XML
  // parser accepts.
  const client = cloudClient({ url: 'https://cloud.test/dav', ...LOGIN }, async () => new Response(text));
  await expect(client.list()).rejects.toThrow('Die Verbindung hat nicht geklappt.');
});

/** A server without locks, whose versions a browser sees only in listings. */
let files: Map<string, { text: string; version: number }>;
/**
 * Method and If-Match of the requests that reach `plainServer`, such as `PUT "1"`; without a
 * condition just the method. What the login page answers isn't noted.
 */
let asked: string[];
/** Runs once, after the next write and before its answer. */
let afterWrite: () => void;
beforeEach(() => {
  // Text and version match what the tests give their handles, "alt" and "1". A test that changes
  // one side alone creates a conflict.
  files = new Map([['/dav/Akte.pdf', { text: 'alt', version: 1 }]]);
  asked = [];
  afterWrite = () => {};
  loginPage = false;
  toastStore.setState({ toasts: [] });
  // A handle asks `loginFor` at each save, which fails before any request when the store has no
  // connection to the same root and user. A test that uses another host must set this again.
  cloudStore.setState({ connection: { url: 'https://cloud.test/dav', ...LOGIN } });
});

/** A network's login page answers instead of the server. */
let loginPage: boolean;

const plainServer: typeof fetch = async (address, { method, headers, body } = {}) => {
  if (loginPage) {
    // The page brings an etag of its own, which must not be taken for a version of the file.
    const headers = { 'content-type': 'text/html; charset=utf-8', etag: '"page"' };
    return new Response('<html><body>Bitte anmelden</body></html>', { headers });
  }
  const path = decodeURIComponent(new URL(String(address)).pathname);
  const file = files.get(path);
  const condition = new Headers(headers);
  asked.push([method, condition.get('if-match') ?? ''].join(' ').trim());
  if (method === 'GET') return file ? new Response(file.text) : new Response('', { status: 404 });
  if (method === 'PROPFIND') {
    if (!file) return new Response('', { status: 404 });
    const properties = `<x:getetag>"${file.version}"</x:getetag><x:getcontentlength>${file.text.length}</x:getcontentlength>`;
    return new Response(multistatus(response(path, properties)), { status: 207 });
  }
  // LOCK ends here too. 501 means "not implemented", which makes this a server without locks.
  if (method !== 'PUT') return new Response('', { status: 501 });
  const expected = condition.get('if-match');
  // For a missing file the right side reads "undefined" in quotes, so a condition on a file that
  // was deleted fails with 412 as well.
  if (expected && expected !== `"${file?.version}"`) return new Response('', { status: 412 });
  if (file && condition.get('if-none-match')) return new Response('', { status: 412 });
  // A blob leaves the window free while a large file goes out.
  expect(body).toBeInstanceOf(Blob);
  files.set(path, { text: await (body as Blob).text(), version: (file?.version ?? 0) + 1 });
  afterWrite();
  afterWrite = () => {};
  // The answer names no version, so `confirmWrite` has to look the file up before the handle knows
  // what to send with its next save.
  return new Response(null, { status: 204 });
};

const bytesOf = (text: string) => new TextEncoder().encode(text);

/**
 * Whatever version is passed, the handle believes that "alt" lies on the server. A second call
 * after a save therefore gives a handle whose knowledge is outdated.
 */
async function openAkte(version?: string) {
  const client = cloudClient({ url: 'https://cloud.test/dav', ...LOGIN }, plainServer);
  const handle = cloudFileHandle(client, { path: '/Akte.pdf', name: 'Akte.pdf' }, version, bytesOf('alt'));
  const save = async (text: string) => {
    const writer = await handle.openWriter();
    await writer.write(bytesOf(text));
    await writer.close();
  };
  return { handle, save };
}

test('without locks a save goes out for the version that was read or saved last', async () => {
  // The weak mark has to be gone from the request, because If-Match never finds a weak version.
  // The "2" of the second save can come only from a listing.
  const { handle, save } = await openAkte('W/"1"');
  await save('neu');
  await save('neuer');
  expect(asked.filter((question) => question.startsWith('PUT'))).toEqual(['PUT "1"', 'PUT "2"']);
  expect(handle.name).toBe('Akte.pdf');
  expect(await (await handle.readFile()).text()).toBe('neuer');
});

test('what someone writes right after a save isn’t taken for it', async () => {
  const { handle, save } = await openAkte('"1"');
  // Lands between the write and the look that confirms it. `confirmWrite` then finds neither "neu"
  // nor its beginning and gives no version, instead of passing off "3" as the handle's own. The
  // next save compares contents, meets a stranger's text and goes into a copy.
  afterWrite = () => files.set('/dav/Akte.pdf', { text: 'von anderen', version: 3 });
  await save('neu');
  await save('neuer');
  expect(files.get('/dav/Akte.pdf')?.text).toBe('von anderen');
  expect(files.get(`/dav${handle.cloudPath}`)?.text).toBe('neuer');
  expect(handle.name).toMatch(/^Akte \(Kopie .*\)\.pdf$/);
  expect(toastStore.getState().toasts.map(({ text }) => text)).toEqual([
    `Akte.pdf wurde inzwischen auf dem Server geändert. Deine Fassung liegt daneben als „${handle.name}“.`,
  ]);
});

test.each([undefined, '"0"'])('where the version is unknown or outdated (%s), the contents decide', async (version) => {
  // Without a version the contents are compared at once; with "0" that happens after the server
  // has refused the outdated version. Both find "alt", which the handle knows, so the file may be
  // replaced.
  const unchanged = await openAkte(version);
  await unchanged.save('neu');
  expect(files.get('/dav/Akte.pdf')?.text).toBe('neu');
  // This handle still expects "alt" but meets "neu", which isn't the beginning of "anderes"
  // either. That is a conflict, so the text goes into a copy.
  const outdated = await openAkte(version);
  await outdated.save('anderes');
  expect(files.get('/dav/Akte.pdf')?.text).toBe('neu');
  expect(files.get(`/dav${outdated.handle.cloudPath}`)?.text).toBe('anderes');
});

test('a file that is opened anew after a save without an answer is written, not copied', async () => {
  let isSilent = true;
  const silent: typeof fetch = async (address, init) => {
    if (isSilent && init?.method === 'PUT') throw new TypeError('no answer');
    return plainServer(address, init);
  };
  const client = cloudClient({ url: 'https://cloud.test/dav', ...LOGIN }, silent);
  const place = { path: '/Akte.pdf', name: 'Akte.pdf' };
  const write = async (version: string | undefined, bytes?: Uint8Array) => {
    const handle = cloudFileHandle(client, place, version, bytes);
    const writer = await handle.openWriter();
    await writer.write(bytesOf('neu'));
    await writer.close().catch(() => {});
    return handle;
  };
  const left = await write('"1"', bytesOf('alt'));
  isSilent = false;
  // `serverFile` falls back on `certain`, so it still says "1" after the failed save. The new
  // handle gets no contents to compare, which leaves this version as its only proof that nobody
  // else has written.
  const again = await write(left.serverFile!.version);
  expect([again.name, files.get('/dav/Akte.pdf')?.text]).toEqual(['Akte.pdf', 'neu']);
});

test('saves that were given up for a newer one, and arrived all the same, aren’t taken for someone else’s work', async () => {
  let isLate = true;
  const late: typeof fetch = async (address, init) => {
    const answer = await plainServer(address, init);
    if (isLate && init?.method === 'PUT') {
      // The text is already stored at this point. Only the answer is held back, and it fails 5 ms
      // after the save was given up.
      await new Promise((_, fail) => init.signal!.addEventListener('abort', () => setTimeout(fail, 5)));
    }
    return answer;
  };
  const client = cloudClient({ url: 'https://cloud.test/dav', ...LOGIN }, late);
  const handle = cloudFileHandle(client, { path: '/Akte.pdf', name: 'Akte.pdf' }, '"1"', bytesOf('alt'));
  const save = async (text: string, signal?: AbortSignal) => {
    const writer = await handle.openWriter(signal);
    await writer.write(bytesOf(text));
    await writer.close();
  };
  for (const text of ['neu', 'neuer']) {
    const left = new AbortController();
    void save(text, left.signal).catch(() => {});
    // Giving up before the text has arrived would test a different case, so the loop waits for it
    // in the map first.
    await expect.poll(() => files.get('/dav/Akte.pdf')?.text).toBe(text);
    left.abort();
  }
  isLate = false;
  // Meets "neuer", which was never confirmed. `versionOf` accepts it because the handle keeps what
  // it sent in `unanswered` until a save succeeds.
  await save('am neusten');
  expect([handle.name, files.get('/dav/Akte.pdf')?.text]).toEqual(['Akte.pdf', 'am neusten']);
});

test('a file that was deleted on the server comes back as a copy; a failed save says why', async () => {
  const { handle, save } = await openAkte('"1"');
  files.clear();
  await save('neu');
  expect([...files.keys()]).toEqual([`/dav${handle.cloudPath}`]);
  expect(toastStore.getState().toasts[0].text).toContain('Akte.pdf liegt nicht mehr an seinem Platz auf dem Server.');
  // 507 is neither a conflict nor 404 or 423, so `save` doesn't try a copy, which would need space
  // as well, and passes the server's reason on.
  const full = cloudClient({ url: 'https://cloud.test/dav', ...LOGIN }, async () => new Response('', { status: 507 }));
  const writer = await cloudFileHandle(full, { path: '/a.pdf', name: 'a.pdf' }, '"1"', bytesOf('')).openWriter();
  await expect(writer.close()).rejects.toThrow('Auf dem Server ist kein Platz mehr.');
});

test('an open document is saved with the new password after the old one has expired', async () => {
  const refused: unknown[] = [];
  const expired: typeof fetch = async (address, init) => {
    const isNew = new Headers(init?.headers).get('authorization') === `Basic ${btoa(`${LOGIN.user}:neu`)}`;
    if (isNew) return plainServer(address, init);
    refused.push(init?.method);
    return new Response('', { status: 401 });
  };
  const connection = { url: 'https://cloud.test/dav', ...LOGIN };
  const entry = { path: '/Akte.pdf', name: 'Akte.pdf' };
  const handle = cloudFileHandle(cloudClient(connection, expired), entry, '"1"', bytesOf('alt'));
  const save = async () => {
    const writer = await handle.openWriter();
    await writer.write(bytesOf('neu'));
    await writer.close();
  };
  await expect(save()).rejects.toThrow('Passwort');
  // On a slow line the whole file would be sent for nothing.
  expect(refused).not.toContain('PUT');
  // The handle stays the same. `openWriter` fetches the login from the store at each save, so the
  // new password takes effect without opening the document again.
  cloudStore.setState({ connection: { ...connection, password: 'neu' } });
  await save();
  expect(files.get('/dav/Akte.pdf')?.text).toBe('neu');
});

test('after signing out, an open document isn’t saved under the old login until the person is back', async () => {
  const { save } = await openAkte('"1"');
  await cloudStore.getState().forget();
  await expect(save('neu')).rejects.toThrow(
    'Akte.pdf liegt auf cloud.test, und Parvela ist dort nicht mehr angemeldet.',
  );
  // The same server under another user isn't enough, as the path could mean someone else's file.
  cloudStore.setState({ connection: { url: 'https://cloud.test/dav', user: 'grace', password: 'x' } });
  await expect(save('neu')).rejects.toThrow('nicht mehr angemeldet');
  expect([asked, files.get('/dav/Akte.pdf')?.text]).toEqual([[], 'alt']);
  // The closing slash makes this a different text but the same root, and `loginFor` compares
  // roots. The empty `asked` above shows that the refused saves never reached the server.
  cloudStore.setState({ connection: { url: 'https://cloud.test/dav/', ...LOGIN } });
  await save('neu');
  expect(files.get('/dav/Akte.pdf')?.text).toBe('neu');
});

test('a login page that agrees to everything has saved nothing', async () => {
  const { handle, save } = await openAkte('"1"');
  loginPage = true;
  await expect(save('neu')).rejects.toThrow('Die Verbindung hat nicht geklappt.');
  loginPage = false;
  // "alt" still lies there. The failed save has made the version uncertain, so `versionOf`
  // compares contents, recognises it and lets the file be replaced.
  await save('neuer');
  expect([handle.name, files.get('/dav/Akte.pdf')?.text]).toEqual(['Akte.pdf', 'neuer']);
});

const LOCK = multistatus(
  response('/dav/Akte.pdf', '<x:activelock><x:locktoken><x:href>t</x:href></x:locktoken></x:activelock>'),
);

test.each([
  ['a filter that answers for the server', 0, 200, false],
  ['a filter that answers for a server with locks', 0, 200, true],
  ['a server that keeps nothing', 0, 204, true],
  ['a server that keeps the beginning', 3, 204, false],
])('%s has saved nothing, and the next save replaces what is left', async (_, kept, status, hasLocks) => {
  let isBroken = true;
  const broken: typeof fetch = async (address, init) => {
    if (hasLocks && init?.method === 'LOCK') return new Response(LOCK);
    if (!isBroken || init?.method !== 'PUT') return plainServer(address, init);
    // Status 200 stands for the filter: the request never reaches the files. Otherwise the server
    // stores the first `kept` bytes and agrees as if it had them all.
    if (status !== 200) await plainServer(address, { ...init, body: (init.body as Blob).slice(0, kept) });
    return new Response(status === 200 ? 'Gesperrt' : null, { status, headers: { 'content-type': 'text/html' } });
  };
  // The host differs from row to row, so nothing tied to a host can carry over. The store needs
  // the same address, or `loginFor` would refuse the save.
  const connection = { url: `https://${status}-${hasLocks}.test/dav`, ...LOGIN };
  cloudStore.setState({ connection });
  const client = cloudClient(connection, broken);
  const handle = cloudFileHandle(client, { path: '/Akte.pdf', name: 'Akte.pdf' }, '"1"', bytesOf('alt'));
  const save = async (text: string) => {
    const writer = await handle.openWriter();
    await writer.write(bytesOf(text));
    await writer.close();
  };
  await expect(save('neue Fassung')).rejects.toThrow('nicht vollständig gespeichert');
  isBroken = false;
  // `UnstoredError` has handed over what was found there, such as "neu" of "neue Fassung", and the
  // handle counts it among its own contents. The next save can therefore replace it without taking
  // it for someone else's work.
  await save('neuste Fassung');
  expect([handle.name, files.get('/dav/Akte.pdf')?.text]).toEqual(['Akte.pdf', 'neuste Fassung']);
});

test.each([
  ['the line breaks in the middle of a file', 0, 3],
  ['the server’s disk is full in the middle of a file', 507, 3],
  ['a gateway stops waiting for a server that takes the whole file', 504, 99],
])('when %s, the next save replaces what it has left there', async (_, status, kept) => {
  let isBroken = true;
  const broken: typeof fetch = async (address, init) => {
    if (!isBroken || init?.method !== 'PUT') return plainServer(address, init);
    await plainServer(address, { ...init, body: (init.body as Blob).slice(0, kept) });
    if (status === 0) throw new TypeError('no answer');
    return new Response('', { status });
  };
  const client = cloudClient({ url: 'https://cloud.test/dav', ...LOGIN }, broken);
  const handle = cloudFileHandle(client, { path: '/Akte.pdf', name: 'Akte.pdf' }, '"1"', bytesOf('alt'));
  await expect(writeToHandle(handle, bytesOf('neue Fassung'))).rejects.toThrow();
  isBroken = false;
  // The first two rows leave "neu", the beginning of what was sent. `versionOf` waits two real
  // seconds to see whether it still grows, then lets it be replaced. In the last row 99 exceeds
  // the 12 bytes, so the whole text is there and is recognised at once.
  await writeToHandle(handle, bytesOf('spätere Fassung'));
  expect([...files].map(([path, { text }]) => [path, text])).toEqual([['/dav/Akte.pdf', 'spätere Fassung']]);
});

/** Keeps the first half of the next file of this name, then the line is gone. */
function breakingServer(name: RegExp, isSentAgain: boolean): typeof fetch {
  let isBroken = true;
  return async (address, init) => {
    if (!isBroken || init?.method !== 'PUT' || !name.test(decodeURIComponent(String(address)))) {
      return plainServer(address, init);
    }
    // Set before the half goes out, so that one file alone is cut and later ones pass whole.
    isBroken = false;
    const body = init.body as Blob;
    await plainServer(address, { ...init, body: body.slice(0, body.size / 2) });
    if (!isSentAgain) throw new TypeError('no answer');
    // The same request goes out again with its old condition. The half has already raised the
    // version from 1 to 2, so the server answers 412 to the sender's own file.
    return plainServer(address, init);
  };
}

test('a file that the browser sends anew by itself after the line broke isn’t taken for someone else’s', async () => {
  const client = cloudClient({ url: 'https://cloud.test/dav', ...LOGIN }, breakingServer(/Akte/, true));
  const handle = cloudFileHandle(client, { path: '/Akte.pdf', name: 'Akte.pdf' }, '"1"', bytesOf('alt'));
  // The handle compares contents after the 412, finds "neue F" to be the beginning of what it is
  // writing, waits to see that it stays so, and writes over version 2.
  await writeToHandle(handle, bytesOf('neue Fassung'));
  expect([...files].map(([path, { text }]) => [path, text])).toEqual([['/dav/Akte.pdf', 'neue Fassung']]);
});

test('a copy that broke off is named, and finished by the next save', async () => {
  const client = cloudClient({ url: 'https://cloud.test/dav', ...LOGIN }, breakingServer(/Kopie/, false));
  const handle = cloudFileHandle(client, { path: '/Akte.pdf', name: 'Akte.pdf' }, '"1"', bytesOf('alt'));
  files.set('/dav/Akte.pdf', { text: 'von anderen', version: 2 });
  await expect(writeToHandle(handle, bytesOf('neue Fassung'))).rejects.toThrow(/unvollständige Kopie.*Akte \(Kopie/);
  // The original still holds the stranger's text, so the save goes beside it again. `finishCopy`
  // recognises the half of "neue Fassung" in the copy begun before and fills that one, instead of
  // leaving it and starting another.
  await writeToHandle(handle, bytesOf('spätere Fassung'));
  expect([...files].map(([path, { text }]) => [path, text])).toEqual([
    ['/dav/Akte.pdf', 'von anderen'],
    [`/dav${handle.cloudPath}`, 'spätere Fassung'],
  ]);
  expect(handle.name).toContain('Kopie');
});

test('a window that was closed while it saved leaves neither a conflict nor a lock in the way of the next', async () => {
  const { handle, save } = await openAkte('"1"');
  // The state a closed window leaves: its text has arrived, while this handle still expects
  // version 1 with "alt". As the contents equal what is about to be written, there is no conflict
  // and no toast.
  files.set('/dav/Akte.pdf', { text: 'neu', version: 2 });
  await save('neu');
  expect([handle.name, toastStore.getState().toasts]).toEqual(['Akte.pdf', []]);

  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  const freeAt = Date.now() + 90_000;
  const lockOf = (owner: string) =>
    multistatus(
      response(
        '/dav/a.pdf',
        `<x:activelock><x:owner>${owner}</x:owner><x:locktoken><x:href>t</x:href></x:locktoken></x:activelock>`,
      ),
    );
  const locked: typeof fetch = async (_, init) => {
    // The listing stops showing the lock 2.5 seconds before LOCK succeeds. A client that took the
    // listing for the end of its wait would still meet a 423 and has to ask again.
    if (init?.method === 'PROPFIND' && Date.now() < freeAt - 2500)
      return new Response(lockOf('parvela-0'), { status: 207 });
    if (init?.method !== 'LOCK') return new Response(null, { status: 204, headers: { etag: '"2"' } });
    return Date.now() < freeAt ? new Response('', { status: 423 }) : new Response(lockOf('parvela-1'));
  };
  const writing = cloudClient({ url: 'https://locks.test/dav', ...LOGIN }, locked).write('/a.pdf', bytesOf('neu'));
  let written: string | undefined;
  void writing.then((version) => {
    written = version;
  });
  // In short steps: reading an answer takes real time, in which the clock would run out.
  const goOn = async () => {
    await vi.advanceTimersByTimeAsync(400);
    return written;
  };
  await expect.poll(goOn, { interval: 1 }).toBe('"2"');
  vi.useRealTimers();
});

test.each([
  ['answers other questions', true, '"2"'],
  ['has fallen silent', false, 'Der Server unter cloud.test antwortet nicht.'],
])('a file on a slow line is waited for as long as the server answers: it %s', async (_, isThere, outcome) => {
  const seconds = 150;
  const slow: typeof fetch = (_, init) =>
    new Promise((resolve, reject) => {
      init!.signal!.addEventListener('abort', () => reject(new Error()));
      const answer = () => resolve(new Response(null, { status: 204, headers: { etag: '"2"' } }));
      // The file takes 150 seconds in both rows. They differ in whether other questions get an
      // answer meanwhile, and that alone decides between waiting on and giving up.
      if (init?.method === 'PUT') setTimeout(answer, seconds * 1000);
      else if (init?.method === 'LOCK') resolve(new Response('', { status: 501 }));
      else if (isThere) answer();
    });
  const client = cloudClient({ url: 'https://cloud.test/dav', ...LOGIN }, slow);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  let found: string | undefined;
  // Success and failure both end up in `found`, so one poll can wait for either outcome.
  client.write('/a.pdf', new Uint8Array(1_000_000), '"1"').then(
    (version) => {
      found = version;
    },
    (error: Error) => {
      found = error.message;
    },
  );
  // In short steps: reading an answer takes real time, in which the clock would run out.
  const goOn = async () => {
    await vi.advanceTimersByTimeAsync(1000);
    return found;
  };
  await expect.poll(goOn, { interval: 1 }).toBe(outcome);
  vi.useRealTimers();
});

test('a server that takes questions and answers none is given up, and not asked again and again', async () => {
  let count = 0;
  const silent: typeof fetch = (_, init) => {
    count++;
    return new Promise((_resolve, reject) => init!.signal!.addEventListener('abort', () => reject(new Error())));
  };
  const client = cloudClient({ url: 'https://cloud.test/dav', ...LOGIN }, silent);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // The failure is caught here, before the clock moves. Otherwise it would count as an unhandled
  // rejection while the timers advance.
  const writing = client.write('/a.pdf', bytesOf('neu'), '"1"').catch((error: Error) => error.message);
  await vi.advanceTimersByTimeAsync(40_000);
  vi.useRealTimers();
  expect(await writing).toBe('Der Server unter cloud.test antwortet nicht.');
  // One request in 40 seconds: the silent one was neither repeated nor followed by another
  // question.
  expect(count).toBe(1);

  const leaving = new AbortController();
  // `until` ties the client to a signal. When the caller gives up, the message is that of an
  // unreachable server, not that of a silent one.
  const reading = client.until(leaving.signal).read('/a.pdf');
  leaving.abort();
  await expect(reading).rejects.toThrow('nicht erreichbar');
});
