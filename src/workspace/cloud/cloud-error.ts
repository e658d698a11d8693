/** What can go wrong with a server, in the words the person reads. */

export class CloudError extends Error {
  /** The HTTP status; 0 when no answer came. */
  readonly status: number;

  constructor(message: string, status = 0) {
    super(message);
    this.status = status;
  }
}

/** The file isn't what it was when it was last read or written here. */
export class CloudConflictError extends CloudError {
  constructor() {
    super('Die Datei wurde inzwischen auf dem Server geändert.', 412);
  }
}

const MESSAGES: Record<number, string> = {
  401: 'Benutzername oder Passwort stimmen nicht. Für Nextcloud ein App-Passwort verwenden (Einstellungen → Sicherheit).',
  403: 'Darauf hat dieses Konto keinen Zugriff.',
  404: 'Das gibt es auf dem Server nicht (mehr).',
  409: 'Den Ordner gibt es auf dem Server nicht mehr: Er wurde umbenannt, verschoben oder gelöscht.',
  507: 'Auf dem Server ist kein Platz mehr.',
};

export function errorForStatus(status: number): CloudError {
  if (status === 412) return new CloudConflictError();
  return new CloudError(MESSAGES[status] ?? `Der Server meldet einen Fehler (HTTP ${status}).`, status);
}

export function unreachableError(host: string): CloudError {
  return new CloudError(
    `Der Server unter ${host} ist nicht erreichbar, oder er lässt Anfragen aus dem Browser nicht zu. Für Nextcloud: die App „WebAppPassword“ mit dieser Adresse von Parvela einrichten, oder Parvela als Programm nutzen.`,
  );
}

/** The line stands, but nothing comes. Asking again would only take as long again. */
export class SilentServerError extends CloudError {
  constructor(host: string) {
    super(`Der Server unter ${host} antwortet nicht.`);
  }
}

/** A web server that answers everything with some page is no file server. */
export class NotWebDavError extends CloudError {
  constructor() {
    super('Die Verbindung hat nicht geklappt.');
  }
}

/** The server agreed to a write, but the file isn't there as it was sent. */
export class UnstoredError extends CloudError {
  /** What lies there instead and is nobody's work: the old content, or a part of the new one. */
  readonly remains?: Uint8Array;

  constructor(remains?: Uint8Array) {
    super('Der Server hat die Datei angenommen, aber nicht vollständig gespeichert.');
    this.remains = remains;
  }
}

/** Nothing for an error that isn't about the server. */
export function statusOf(error: unknown): number | undefined {
  return error instanceof CloudError ? error.status : undefined;
}

export function cloudMessage(error: unknown, otherwise: string): string {
  return error instanceof CloudError ? error.message : otherwise;
}
