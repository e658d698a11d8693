/** The action that the dialog shows. Its steps are copies: a stored action changes only when it is saved. */

import { useState } from 'react';
import type { Loss } from '../../ui/close-after-asking.ts';
import { stepKind } from '../action-steps.ts';
import type { StepConfig } from '../step-config.ts';
import {
  type BatchAction,
  BUILT_IN_ACTIONS,
  knownSteps,
  loadCustomActions,
  saveCustomActions,
  withCustomAction,
} from '../stored-actions.ts';
import { stepRow } from './step-list.tsx';

/** A single step without a text of one's own is chosen again as quickly as a question is answered. */
function unsavedLoss(stored: readonly StepConfig[], steps: readonly StepConfig[]): Loss | false {
  const known = new Set(stored.map((step) => JSON.stringify(step)));
  const added = steps.filter((step) => !known.has(JSON.stringify(step)));
  const isTyped = added.some(({ id, text }) => text?.trim() && text !== stepKind(id)?.defaults.text);
  if (added.length < 2 && !isTyped) return false;
  return { title: 'Schritte verwerfen?', text: 'Die Schritte sind noch nicht als Aktion gespeichert.' };
}

export function useEditedAction() {
  const [customActions, setCustomActions] = useState(loadCustomActions);
  const [selected, setSelected] = useState(BUILT_IN_ACTIONS[0]);
  const [rows, setRows] = useState(() => knownSteps(selected).map(stepRow));

  function select(action: BatchAction): void {
    setSelected(action);
    setRows(knownSteps(action).map(stepRow));
  }

  /** `actions` start from what is stored now: another window may have added some since this dialog was opened. */
  function store(actions: BatchAction[], next: BatchAction): void {
    setCustomActions(actions);
    saveCustomActions(actions);
    select(next);
  }

  return {
    actions: [...BUILT_IN_ACTIONS, ...customActions],
    selected,
    /** The selected one with the steps as they stand. */
    current: { name: selected.name, steps: rows.map(({ step }) => step) },
    rows,
    setRows,
    select,
    /** What choosing another action or closing the dialog would throw away. */
    loss: unsavedLoss(
      knownSteps(selected),
      rows.map(({ step }) => step),
    ),
    /** Gives the name that it is kept under. */
    keep(action: BatchAction): string {
      const actions = withCustomAction(loadCustomActions(), action);
      store(actions, actions.at(-1)!);
      return actions.at(-1)!.name;
    },
    removeSelected: () =>
      store(
        loadCustomActions().filter(({ name }) => name !== selected.name),
        BUILT_IN_ACTIONS[0],
      ),
  };
}

export type EditedAction = ReturnType<typeof useEditedAction>;
