/** Talks to a service that holds signing keys (Cloud Signature Consortium, versions 1 and 2). */

export interface SigningService {
  url: string;
  /** Stays in memory only. */
  token: string;
  /** Ends the requests. */
  signal?: AbortSignal;
}

/** Its message is shown as it stands. */
export class SigningServiceError extends Error {
  override name = 'SigningServiceError';
}

/** The line stands, but no answer comes. */
class SilentServiceError extends SigningServiceError {
  override name = 'SilentServiceError';
}

/** The service refuses a PIN or a one-time password. */
export class WrongSecretError extends SigningServiceError {
  override name = 'WrongSecretError';

  constructor(readonly secret: 'pin' | 'otp') {
    super(secret === 'pin' ? 'Die PIN stimmt nicht.' : 'Das Einmalkennwort stimmt nicht oder ist abgelaufen.');
  }
}

const WRONG_SECRETS: Readonly<Record<string, 'pin' | 'otp' | undefined>> = { invalid_pin: 'pin', invalid_otp: 'otp' };

/** In milliseconds. Some services let the person confirm a signature on their phone before they answer. */
const PATIENCE = 20_000;
const PATIENCE_WHILE_CONFIRMING = 180_000;
const CONFIRMED = ['credentials/authorize', 'signatures/signHash'];

export async function callSigningService<Answer extends object>(
  { url, token, signal }: SigningService,
  path: string,
  body: object,
  withAuthorization = true,
): Promise<Partial<Answer>> {
  const tooLong = AbortSignal.timeout(CONFIRMED.includes(path) ? PATIENCE_WHILE_CONFIRMING : PATIENCE);
  let response: Response;
  let text: string;
  try {
    response = await fetch(`${url.replace(/\/+$/, '')}/${path}`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', ...(withAuthorization && { authorization: `Bearer ${token}` }) },
      body: JSON.stringify(body),
      signal: signal ? AbortSignal.any([signal, tooLong]) : tooLong,
    });
    text = await response.text();
  } catch (cause) {
    if (tooLong.aborted) throw new SilentServiceError(`Der Signaturdienst unter ${url} antwortet nicht.`, { cause });
    throw new SigningServiceError(`Der Signaturdienst unter ${url} ist nicht erreichbar.`, { cause });
  }
  const { ok, status } = response;
  let answer: Partial<Answer> & { error?: string; error_description?: string };
  try {
    answer = (text && JSON.parse(text)) || {};
  } catch {
    throw new SigningServiceError(`Der Signaturdienst antwortet auf ${path} nicht mit JSON (HTTP ${status}).`);
  }
  if (ok) return answer;
  const wrong = WRONG_SECRETS[answer.error ?? ''];
  if (wrong) throw new WrongSecretError(wrong);
  const detail = [answer.error, answer.error_description].filter(Boolean).join(': ');
  throw new SigningServiceError(
    status === 401
      ? `Der Signaturdienst lehnt den Zugang ab${detail && ` (${detail})`}. Ist das Token noch gültig?`
      : `Der Signaturdienst meldet bei ${path} einen Fehler (HTTP ${status}${detail && `, ${detail}`}).`,
  );
}

export async function probeServiceVersion(service: SigningService): Promise<1 | 2> {
  const info = await callSigningService<{ specs: string }>(service, 'info', {}, false).catch((error) => {
    // A service that keeps silent here won't answer the next question either.
    if (service.signal?.aborted || error instanceof SilentServiceError) throw error;
    return undefined;
  });
  const major = String(info?.specs)[0];
  return major === '2' || (major !== '1' && /\/v2\/?$/.test(service.url)) ? 2 : 1;
}

/** What the person typed, or a sentence about what is wrong with it. */
export function serviceFromInput(url: string, token: string): SigningService {
  const service = { url: url.trim(), token: token.trim() };
  if (!/^https:\/\//i.test(service.url)) {
    throw new SigningServiceError('Die Adresse beginnt mit https:// und endet meist auf /csc/v2.');
  }
  if (!service.token) throw new SigningServiceError('Das Zugangstoken fehlt; du bekommst es vom Vertrauensdienst.');
  return service;
}

export function signingErrorText(error: unknown): string {
  if (!(error instanceof SigningServiceError)) return 'Der Signaturdienst antwortet nicht wie erwartet.';
  return error.message.includes('nicht erreichbar')
    ? `${error.message} Lässt der Dienst Anfragen aus dem Browser zu (CORS)?`
    : error.message;
}

/** For a dialog, which shows the message of whatever fails. */
export async function withServiceErrorText<Result>(work: () => Promise<Result>): Promise<Result> {
  try {
    return await work();
  } catch (cause) {
    throw new Error(signingErrorText(cause), { cause });
  }
}
