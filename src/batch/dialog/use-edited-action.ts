/** The action that the dialog shows. Its steps are copies: a stored action changes only when it is saved. */

import { useState } from 'react';
import {
  type BatchAction,
  BUILT_IN_ACTIONS,
  knownSteps,
  loadCustomActions,
  saveCustomActions,
  withCustomAction,
} from '../stored-actions.ts';
import { stepRow } from './step-list.tsx';

export function useEditedAction() {
  const [customActions, setCustomActions] = useState(loadCustomActions);
  const [selected, setSelected] = useState(BUILT_IN_ACTIONS[0]);
  const [rows, setRows] = useState(() => knownSteps(selected).map(stepRow));

  function select(action: BatchAction): void {
    setSelected(action);
    setRows(knownSteps(action).map(stepRow));
  }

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
    /** Gives the name that it is kept under. */
    keep(action: BatchAction): string {
      const actions = withCustomAction(customActions, action);
      store(actions, actions.at(-1)!);
      return actions.at(-1)!.name;
    },
    removeSelected: () =>
      store(
        customActions.filter(({ name }) => name !== selected.name),
        BUILT_IN_ACTIONS[0],
      ),
  };
}

export type EditedAction = ReturnType<typeof useEditedAction>;
