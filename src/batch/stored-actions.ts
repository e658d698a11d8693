/** The actions that come with the program, and the person's own in local storage. */

import { readStoredJson, writeStoredJson } from '../formats/stored-json.ts';
import { readStep } from './action-steps.ts';
import type { StepConfig } from './step-config.ts';
import { PAGE_NUMBER_TEXT, WATERMARK_TEXT } from './step-config.ts';

export interface BatchAction {
  name: string;
  steps: readonly StepConfig[];
  builtIn?: boolean;
}

const STORAGE_KEY = 'parvela.actions';

export const BUILT_IN_ACTIONS: readonly BatchAction[] = [
  {
    name: 'Scans archivieren',
    steps: [{ id: 'ocr' }, { id: 'blankPages' }, { id: 'compress', level: 'balanced' }, { id: 'pdfa' }],
    builtIn: true,
  },
  {
    name: 'Zum Versenden vorbereiten',
    steps: [{ id: 'sanitize' }, { id: 'links' }, { id: 'compress', level: 'balanced' }],
    builtIn: true,
  },
  {
    name: 'Als Entwurf kennzeichnen',
    steps: [
      { id: 'watermark', text: WATERMARK_TEXT },
      { id: 'pageNumbers', text: PAGE_NUMBER_TEXT },
    ],
    builtIn: true,
  },
];

/** Their steps stay unchecked, so that those of a newer version survive the next saving. Use `knownSteps`. */
export function loadCustomActions(): BatchAction[] {
  const stored = readStoredJson(STORAGE_KEY);
  if (!Array.isArray(stored)) return [];
  return stored
    .filter((entry) => typeof entry?.name === 'string' && Array.isArray(entry.steps))
    .map(({ name, steps }) => ({ name, steps }));
}

export function saveCustomActions(actions: readonly BatchAction[]): void {
  writeStoredJson(
    STORAGE_KEY,
    actions.map(({ name, steps }) => ({ name, steps })),
  );
}

/** Copies of the steps that this version can show and run. */
export function knownSteps({ steps }: BatchAction): StepConfig[] {
  return steps.flatMap((entry) => readStep(entry) ?? []);
}

/** The own actions with this one at the end, in place of one of its name. Built-in names stay reserved. */
export function withCustomAction(actions: readonly BatchAction[], { name, steps }: BatchAction): BatchAction[] {
  const ownName = BUILT_IN_ACTIONS.some((action) => action.name === name) ? `${name} (eigene)` : name;
  return [...actions.filter((action) => action.name !== ownName), { name: ownName, steps }];
}
