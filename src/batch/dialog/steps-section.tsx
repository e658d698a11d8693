/** The dialog's left column: choosing, composing, keeping and exchanging an action. */

import { FileJson, Plus, Trash2 } from 'lucide-react';
import { type FormEvent, useId, useState } from 'react';
import { closeAfterAsking } from '../../ui/close-after-asking.ts';
import { Button } from '../../ui/controls/button.tsx';
import { Field } from '../../ui/controls/field.tsx';
import { firstPress } from '../../ui/controls/first-press.ts';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { Menu, MenuContent, MenuItem, MenuTrigger } from '../../ui/controls/menu.tsx';
import { Select } from '../../ui/controls/select.tsx';
import { TextInput } from '../../ui/controls/text-input.tsx';
import { notify } from '../../ui/notify.ts';
import { hasFolderPicker } from '../../workspace/files/pick-files.ts';
import { ACTION_STEPS } from '../action-steps.ts';
import type { BatchAction } from '../stored-actions.ts';
import { downloadAction, pickAction } from './file-commands.ts';
import { StepList, stepRow } from './step-list.tsx';
import type { EditedAction } from './use-edited-action.ts';
import { WatchSection } from './watch-section.tsx';

/**
 * The options are rendered in the order of `actions`, which is why `selectedIndex` can be used to
 * look the action up. Sorting or filtering one without the other would select the wrong one.
 */
function ActionChoice({ actions, selected, current, select, loss, keep, removeSelected }: EditedAction) {
  const id = useId();
  // The file is picked before the question about unsaved steps, so giving up in the picker asks
  // nothing. `keep` both stores and selects the action, and the message uses the name it returns,
  // not the one in the file.
  const load = async () => {
    const action = await pickAction();
    if (action) await closeAfterAsking(loss, () => notify.ok(`Aktion „${keep(action)}“ geladen.`));
  };
  // The select is bound to `selected.name`, so it goes on showing the old action until `select`
  // has run.
  const choose = (action: BatchAction) => closeAfterAsking(loss, () => select(action));
  return (
    <div className="flex items-end gap-1">
      <Field label="Aktion" controlId={id} styleClass="mr-1 flex-1">
        <Select id={id} value={selected.name} onChange={({ target }) => choose(actions[target.selectedIndex])}>
          {actions.map(({ name }) => (
            <option key={name} value={name}>
              {name}
            </option>
          ))}
        </Select>
      </Field>
      <Menu>
        <MenuTrigger>
          <IconButton label="Aktion als Datei">
            <FileJson aria-hidden />
          </IconButton>
        </MenuTrigger>
        <MenuContent align="end">
          <MenuItem disabled={current.steps.length === 0} onSelect={() => downloadAction(current)}>
            Als Datei speichern
          </MenuItem>
          <MenuItem onSelect={load}>Aus Datei laden</MenuItem>
        </MenuContent>
      </Menu>
      {!selected.builtIn && (
        <IconButton label={`Aktion „${selected.name}“ löschen`} onClick={firstPress(removeSelected)}>
          <Trash2 aria-hidden />
        </IconButton>
      )}
    </div>
  );
}

/**
 * `rows` and `current.steps` are the same steps in two forms: with keys for editing, without them
 * for saving, downloading and watching. The watch therefore gets the steps as they stand, saved or
 * not. A step from the menu is added at the end with a copy of its defaults, so editing it leaves
 * `ACTION_STEPS` alone.
 */
export function StepsSection({ edited }: { edited: EditedAction }) {
  const { selected, current, rows, setRows, keep } = edited;
  // `undefined` hides the form, while any string shows it, even an empty one. For a custom action
  // it starts with that action's name, for a built-in one with an empty field.
  const [saveName, setSaveName] = useState<string>();
  // `keep` selects what it has stored and rebuilds the rows from it, so afterwards rows and stored
  // steps agree and `loss` is false.
  const save = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page again, and the
    // edited steps would be gone.
    event.preventDefault();
    const name = saveName?.trim();
    // A name of spaces alone trims to nothing: the form stays open and nothing is stored.
    if (!name) return;
    notify.ok(`Aktion „${keep({ name, steps: current.steps })}“ gespeichert.`);
    setSaveName(undefined);
  };
  return (
    <section aria-label="Schritte" className="flex min-w-0 flex-col gap-3">
      <ActionChoice {...edited} />
      <StepList rows={rows} onChange={setRows} />
      <div className="flex flex-wrap gap-2">
        <Menu>
          <MenuTrigger>
            <Button size="sm" icon={<Plus aria-hidden />}>
              Schritt hinzufügen
            </Button>
          </MenuTrigger>
          <MenuContent>
            {ACTION_STEPS.map(({ id, label, defaults }) => (
              <MenuItem key={id} onSelect={() => setRows([...rows, stepRow({ id, ...defaults })])}>
                {label}
              </MenuItem>
            ))}
          </MenuContent>
        </Menu>
        <Button
          size="sm"
          disabled={rows.length === 0}
          onClick={() => setSaveName(selected.builtIn ? '' : selected.name)}
        >
          Als Aktion speichern
        </Button>
      </div>
      {saveName !== undefined && (
        <form className="flex items-center gap-2" onSubmit={save}>
          <TextInput
            autoFocus
            aria-label="Name der Aktion"
            placeholder="Name der Aktion"
            value={saveName}
            onChange={({ target }) => setSaveName(target.value)}
          />
          <Button type="submit" disabled={!saveName.trim()}>
            Speichern
          </Button>
        </form>
      )}
      {hasFolderPicker() && <WatchSection action={current} />}
    </section>
  );
}
