/** The kinds of steps that an action is made of. What each does is in `step-work.ts`, loaded with the first run. */

import {
  PAGE_NUMBER_TEXT,
  type StepConfig,
  type StepId,
  type StepOptions,
  type StepWork,
  WATERMARK_TEXT,
} from './step-config.ts';

interface ActionStep {
  id: StepId;
  label: string;
  describe(options: StepOptions): string;
  defaults: StepOptions;
  run: StepWork;
}

/** Importing again for every step of every file would take longer than stamping a letter does. */
let stepWork: Record<StepId, StepWork> | undefined;

function step(id: StepId, label: string, describe: ActionStep['describe'], defaults: StepOptions = {}): ActionStep {
  const run: StepWork = async (...input) => {
    stepWork ??= (await import('./step-work.ts')).STEP_WORK;
    return stepWork[id](...input);
  };
  return { id, label, describe, defaults, run };
}

const describeStamp =
  (place: string) =>
  ({ text }: StepOptions) =>
    text?.trim() ? `${place}: „${text}“` : 'Ohne Text bleiben die Seiten, wie sie sind';

export const ACTION_STEPS: readonly ActionStep[] = [
  step('ocr', 'Texterkennung', () => 'Macht Scans durchsuchbar, Deutsch und Englisch'),
  step('blankPages', 'Leere Seiten entfernen', () => 'Löscht Seiten ohne Text und ohne sichtbaren Inhalt'),
  step('bookmarks', 'Lesezeichen aus Überschriften', () => 'Nur wenn das Dokument noch keine hat'),
  step('links', 'Adressen verlinken', () => 'Web- und E-Mail-Adressen im Text werden anklickbar'),
  step('pageNumbers', 'Seitenzahlen', describeStamp('Unten in der Mitte'), { text: PAGE_NUMBER_TEXT }),
  step('watermark', 'Wasserzeichen', describeStamp('Schräg über jede Seite'), { text: WATERMARK_TEXT }),
  step('sanitize', 'Bereinigen', () => 'Entfernt Metadaten, Skripte, versteckte Ebenen und Vorschaubilder'),
  step(
    'compress',
    'Komprimieren',
    ({ level }) => (level === 'small' ? 'Möglichst klein, Bilder mit 110 dpi' : 'Ausgewogen, Bilder mit 150 dpi'),
    { level: 'balanced' },
  ),
  step('pdfa', 'PDF/A-2b', () => 'Für die Archivierung; am besten als letzter Schritt'),
];

export const KNOWN_STEP_IDS: ReadonlySet<unknown> = new Set(ACTION_STEPS.map(({ id }) => id));

export function stepKind(id: string): ActionStep | undefined {
  return ACTION_STEPS.find((kind) => kind.id === id);
}

/** A fresh step from what a file or the storage holds, without foreign fields; `undefined` when it is no known step. */
export function readStep(entry: unknown): StepConfig | undefined {
  const { id, text, level } = (entry ?? {}) as Record<string, unknown>;
  if (!KNOWN_STEP_IDS.has(id)) return undefined;
  return {
    id: id as StepId,
    ...(typeof text === 'string' && { text }),
    ...((level === 'balanced' || level === 'small') && { level }),
  };
}
