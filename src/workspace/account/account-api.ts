/** The calls of the optional account service. It keeps the account and a few settings, never documents. */

export interface AccountUser {
  name: string;
  email: string;
}

export interface AccountSession {
  token: string;
  user: AccountUser;
}

export class AccountError extends Error {
  /** The service's own code; "offline" when it can't be reached, "server" when it gave none. */
  readonly code: string;
  /** The HTTP status; 0 when no answer came. */
  readonly status: number;

  constructor(message: string, code: string, status: number) {
    super(message);
    this.code = code;
    this.status = status;
  }
}

/** Set when the program is built; without it the service is asked where the program came from. */
const BASE = (import.meta.env.PARVELA_ACCOUNT_URL ?? '').replace(/\/+$/, '');

/** Longer than any of these small answers takes. */
const PATIENCE = 30_000;

const LOOPBACK = /^(localhost|127\.0\.0\.1|\[::1\])$/;

/** Passwords and tokens go over HTTPS only; what stays on this machine needs none. */
function isPrivate(address: string): boolean {
  const { protocol, hostname } = new URL(address);
  return protocol === 'https:' || (protocol === 'http:' && LOOPBACK.test(hostname));
}

/** False in the desktop program when none is set, because nothing answers at its own address. */
export function accountAvailable(base = BASE, page = location.href): boolean {
  return isPrivate(base || page);
}

type Answer = Record<string, unknown>;

const unreachable = () =>
  new AccountError(
    'Der Kontodienst ist gerade nicht erreichbar. Parvela funktioniert auch ohne Anmeldung.',
    'offline',
    0,
  );

const isRecord = (value: unknown): value is Answer => typeof value === 'object' && value !== null;
const textIn = (value: unknown): string | undefined => (typeof value === 'string' && value) || undefined;

function parseAnswer(text: string): Answer | null {
  try {
    const answer: unknown = text === '' ? {} : JSON.parse(text);
    return isRecord(answer) ? answer : null;
  } catch {
    return null;
  }
}

async function call(method: string, path: string, body?: object, token?: string): Promise<Answer> {
  if (!accountAvailable()) throw unreachable();
  let status: number;
  let ok: boolean;
  let answer: Answer | null;
  try {
    const response = await fetch(`${BASE}/api${path}`, {
      method,
      headers: {
        ...(body && { 'content-type': 'application/json' }),
        ...(token && { authorization: `Bearer ${token}` }),
      },
      body: body && JSON.stringify(body),
      signal: AbortSignal.timeout(PATIENCE),
      // What is sent goes to this address only.
      redirect: 'error',
    });
    ({ status, ok } = response);
    answer = parseAnswer(await response.text());
  } catch {
    throw unreachable();
  }
  if (!ok) {
    const message = textIn(answer?.message) ?? `Der Kontodienst meldet einen Fehler (HTTP ${status}).`;
    throw new AccountError(message, textIn(answer?.error) ?? 'server', status);
  }
  // A web server that shows its start page for every address has done nothing of what was asked.
  if (!answer) throw unreachable();
  return answer;
}

function readUser(answer: Answer): AccountUser {
  const user = isRecord(answer.user) ? answer.user : answer;
  const email = textIn(user.email);
  if (!email) throw unreachable();
  return { email, name: textIn(user.name) ?? '' };
}

function readSession(answer: Answer): AccountSession {
  const token = textIn(answer.token);
  if (!token) throw unreachable();
  return { token, user: readUser(answer) };
}

const readMessage = ({ message }: Answer): string => textIn(message) ?? '';

/** `link` is the token from a mail, `token` the one that signs in. */
export const accountApi = {
  /** Gives what the service has to say about it, like the other calls that give a text. */
  register: (email: string, name: string, password: string) =>
    call('POST', '/auth/register', { email, name, password }).then(readMessage),
  confirm: (link: string) => call('POST', '/auth/confirm', { token: link }).then(readSession),
  resend: (email: string) => call('POST', '/auth/resend', { email }).then(readMessage),
  login: (email: string, password: string) => call('POST', '/auth/login', { email, password }).then(readSession),
  logout: (token: string) => call('POST', '/auth/logout', undefined, token),
  forgot: (email: string) => call('POST', '/auth/forgot', { email }).then(readMessage),
  reset: (link: string, password: string) => call('POST', '/auth/reset', { token: link, password }).then(readSession),
  me: (token: string) => call('GET', '/auth/me', undefined, token).then(readUser),
  rename: (token: string, name: string) => call('PUT', '/auth/me', { name }, token).then(readUser),
  remove: (token: string, password: string) => call('DELETE', '/auth/me', { password }, token),
  /** Nothing when the account has none yet. */
  settings: (token: string) =>
    call('GET', '/settings', undefined, token).then(({ settings }) => (isRecord(settings) ? settings : undefined)),
  saveSettings: (token: string, settings: object) => call('PUT', '/settings', { settings }, token),
};
