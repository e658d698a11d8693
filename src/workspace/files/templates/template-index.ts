/** The catalogue of PDFs that an organisation hands its people, and the fetching of one of them. */

const FOLDER = '/vorlagen/';

const TEMPLATE_KINDS = ['briefpapier', 'formular', 'dokument'] as const;
type TemplateKind = (typeof TEMPLATE_KINDS)[number];

export interface TemplateEntry {
  titel: string;
  /** File name inside the folder. */
  datei: string;
  art: TemplateKind;
  beschreibung?: string;
}

export interface TemplateIndex {
  /** The organisation, when the file names it. */
  name?: string;
  vorlagen: TemplateEntry[];
}

export class TemplateError extends Error {}

const PLAIN_PDF_NAME = /^[^/\\]+\.pdf$/i;

const trimmedText = (value: unknown) => (typeof value === 'string' && value.trim() ? value.trim() : undefined);

function parseEntry(value: unknown, position: number): TemplateEntry {
  const { titel, datei, art, beschreibung } = (value ?? {}) as Record<string, unknown>;
  const title = trimmedText(titel);
  if (!title) throw new TemplateError(`Vorlage ${position}: Der Titel fehlt.`);
  const where = `Vorlage ${position} („${titel}“)`;
  if (typeof datei !== 'string' || !PLAIN_PDF_NAME.test(datei)) {
    throw new TemplateError(`${where}: „datei“ muss ein PDF im Ordner vorlagen sein, ohne Pfad.`);
  }
  const kind = TEMPLATE_KINDS.find((known) => known === (art ?? 'dokument'));
  if (!kind) throw new TemplateError(`${where}: „art“ muss briefpapier, formular oder dokument sein.`);
  const description = trimmedText(beschreibung);
  return { titel: title, datei, art: kind, ...(description && { beschreibung: description }) };
}

/** Takes the parsed JSON. One faulty entry rejects the whole catalogue, so that the fault is found. */
export function parseTemplateIndex(value: unknown): TemplateIndex {
  if (typeof value !== 'object' || value === null) throw new TemplateError('vorlagen.json ist kein JSON-Objekt.');
  const { name, vorlagen } = value as Record<string, unknown>;
  if (!Array.isArray(vorlagen)) throw new TemplateError('In vorlagen.json fehlt die Liste „vorlagen“.');
  return { name: trimmedText(name), vorlagen: vorlagen.map((entry, index) => parseEntry(entry, index + 1)) };
}

/** None when no catalogue is served: hosts answer a missing file with the start page. */
export async function fetchTemplateIndex(): Promise<TemplateIndex | null> {
  const response = await fetch(`${FOLDER}vorlagen.json`, { cache: 'no-cache' });
  if (!response.ok || response.headers.get('content-type')?.includes('text/html')) return null;
  return parseTemplateIndex(await response.json());
}

export async function fetchTemplate({ titel, datei }: TemplateEntry): Promise<Uint8Array> {
  const response = await fetch(FOLDER + encodeURIComponent(datei), { cache: 'no-cache' }).catch(() => null);
  const bytes = response?.ok ? new Uint8Array(await response.arrayBuffer()) : null;
  if (!bytes || new TextDecoder('latin1').decode(bytes.subarray(0, 5)) !== '%PDF-') {
    throw new TemplateError(`Die Vorlage „${titel}“ ist gerade nicht erreichbar.`);
  }
  return bytes;
}
