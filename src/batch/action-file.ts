/** An action as a JSON file, to hand to others. */

import { KNOWN_STEP_IDS, readStep } from './action-steps.ts';
import type { BatchAction } from './stored-actions.ts';

/** Its message is for the person. */
export class ActionFileError extends Error {}

export function serializeActionFile({ name, steps }: BatchAction): string {
  const written = steps.map(({ id, text, level }) => ({ id, text, level: level || undefined }));
  return `${JSON.stringify({ format: 'parvela-aktion', version: 1, name, steps: written }, null, 2)}\n`;
}

function parse(text: string): { name?: unknown; steps?: unknown } {
  try {
    const value = JSON.parse(text);
    return Array.isArray(value) ? { steps: value } : (value ?? {});
  } catch (cause) {
    throw new ActionFileError('Die Datei ist keine gültige Aktionsdatei.', { cause });
  }
}

/** One unknown step refuses the whole file: the action would not do what its author meant. */
export function readActionFile(text: string, fallbackName: string): BatchAction {
  const { name, steps: entries } = parse(text);
  const steps = Array.isArray(entries) ? entries.map(readStep) : [];
  if (steps.length === 0 || !steps.every((step) => step !== undefined)) {
    const ids = [...KNOWN_STEP_IDS].join(', ');
    throw new ActionFileError(`Die Datei enthält keine Schritte, die Parvela kennt. Schritte: ${ids}`);
  }
  return { name: (typeof name === 'string' && name.trim()) || fallbackName, steps };
}
