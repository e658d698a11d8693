/** Talks to a service that holds signing keys (Cloud Signature Consortium, versions 1 and 2). */

export interface SigningService {
  url: string;
  /** Stays in memory only. */
  token: string;
}

/** Its message is shown as it stands. */
export class SigningServiceError extends Error {
  override name = 'SigningServiceError';
}

export async function callSigningService<Answer extends object>(
  { url, token }: SigningService,
  path: string,
  body: object,
  withAuthorization = true,
): Promise<Partial<Answer>> {
  let response: Response;
  let text: string;
  try {
    response = await fetch(`${url.replace(/\/+$/, '')}/${path}`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', ...(withAuthorization && { authorization: `Bearer ${token}` }) },
      body: JSON.stringify(body),
    });
    text = await response.text();
  } catch (cause) {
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
  const detail = [answer.error, answer.error_description].filter(Boolean).join(': ');
  throw new SigningServiceError(
    status === 401
      ? `Der Signaturdienst lehnt den Zugang ab${detail && ` (${detail})`}. Ist das Token noch gültig?`
      : `Der Signaturdienst meldet bei ${path} einen Fehler (HTTP ${status}${detail && `, ${detail}`}).`,
  );
}

export async function probeServiceVersion(service: SigningService): Promise<1 | 2> {
  const info = await callSigningService<{ specs: string }>(service, 'info', {}, false).catch(() => undefined);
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
    ? `${error.message} Lässt der Dienst Anfragen aus dem Browser zu (CORS)? Sonst geht es mit der Kommandozeile: parvela sign --csc.`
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
