/** The dialog for a field's calculation, check and visibility. */

import { memo, useCallback, useMemo, useState } from 'react';
import { listWithMore } from '../../formats/list-text.ts';
import { Button } from '../../ui/controls/button.tsx';
import { Checkbox } from '../../ui/controls/checkbox.tsx';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { GroupLabel } from '../../ui/controls/field.tsx';
import { FormDialog } from '../../ui/controls/form-dialog.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { SelectField } from '../../ui/controls/labelled-choice.tsx';
import { VirtualList } from '../../ui/controls/lists/virtual-list.tsx';
import { SegmentedControl } from '../../ui/controls/segmented-control.tsx';
import { TextField } from '../../ui/controls/text-input.tsx';
import { notify } from '../../ui/notify.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { writeFieldSettings } from '../field-settings.ts';
import type { FieldInfo } from '../fields/field-info.ts';
import { conditionChoices, fieldTitle, otherFieldName } from '../fields/field-tables.ts';
import { orderRules } from './apply-rules.ts';
import { AGGREGATE_LABELS, CHECK_LABELS, type FieldRules } from './field-rules.ts';
import {
  appendToFormula,
  calculatedDates,
  draftToRules,
  formulaProblem,
  parseBound,
  type RulesDraft,
  rulesToDraft,
  uncountedEntries,
} from './rules-draft.ts';

/**
 * The choices appear in the order in which the keys stand in the object.
 */
const optionsOf = <Key extends string>(labels: Record<Key, string>) =>
  (Object.keys(labels) as Key[]).map((value) => ({ value, label: labels[value] }));

/**
 * The value "none" exists only in the draft; draftToRules turns it into a missing calculation.
 */
const CALCULATIONS = optionsOf({ none: 'Nein', aggregate: 'Aus Feldern', formula: 'Formel' });
const CHECKS = optionsOf({ none: 'Nicht prüfen', ...CHECK_LABELS });

const SECTION = 'flex flex-col gap-3 border-line not-first:border-t not-first:pt-4';

/**
 * With a function for `change`, a section can build on the latest draft without being given it, as
 * NameButtons does.
 */
interface SectionProps {
  draft: RulesDraft;
  change: (changes: Partial<RulesDraft> | ((before: RulesDraft) => Partial<RulesDraft>)) => void;
  /** The fields that this section can refer to. */
  others: FieldInfo[];
}

/**
 * The rows are fixed when this section first appears. So the row of a missing field also stays
 * after unticking and can be ticked again, until the section is opened anew.
 */
function AggregateInputs({ draft, change, others }: SectionProps) {
  // A deleted field stays in the list for as long as the rule names it; it could not be unticked otherwise.
  const [rows] = useState((): Pick<FieldInfo, 'name' | 'label'>[] => {
    // With the fields A and B on offer and a rule that names A and C, the rows are A, B and C; C
    // has a name but no label.
    const known = new Set(others.map(({ name }) => name));
    return [...others, ...draft.fields.filter((name) => !known.has(name)).map((name) => ({ name }))];
  });
  // A newly ticked field goes to the end, and this order is the one in the script. Unticking
  // removes the name wherever it occurs, so a rule that names a field twice loses both.
  const tick = (name: string, isTicked: boolean) =>
    change({ fields: isTicked ? [...draft.fields, name] : draft.fields.filter((other) => other !== name) });
  return (
    <>
      <SelectField
        label="Rechnung"
        value={draft.op}
        options={optionsOf(AGGREGATE_LABELS)}
        onChange={(op) => change({ op })}
      />
      <GroupLabel label="Aus diesen Feldern">
        {rows.length === 0 ? (
          <Hint>Es gibt keine anderen Felder mit Werten.</Hint>
        ) : (
          <div className="max-h-44 overflow-y-auto rounded-panel border border-line px-3 py-1.5 wrap-anywhere">
            <VirtualList label="Aus diesen Feldern" items={rows} keyOf={(_, index) => index} rowHeight={28}>
              {(field) => (
                <Checkbox
                  checked={draft.fields.includes(field.name)}
                  onChange={(isTicked) => tick(field.name, isTicked)}
                >
                  {fieldTitle(field)}
                  {otherFieldName(field) && ` (${otherFieldName(field)})`}
                </Checkbox>
              )}
            </VirtualList>
          </div>
        )}
      </GroupLabel>
    </>
  );
}

/** Thousands in a large form, so a key in the formula doesn't draw them again. */
const NameButtons = memo(function NameButtons({ others, change }: Omit<SectionProps, 'draft'>) {
  // The memo holds only while both props stay the same objects: `change` comes from a useCallback
  // without dependencies, `others` from a useMemo. The click reads the formula from the draft at
  // that moment, because this component isn't drawn again when the formula changes.
  return (
    <div className="-m-1 flex max-h-32 flex-wrap gap-1.5 overflow-y-auto p-1">
      {others.map(({ name }, index) => (
        <Button
          key={index}
          size="sm"
          styleClass="max-w-full"
          aria-label={`${name} einfügen`}
          onClick={() => change(({ formula }) => ({ formula: appendToFormula(formula, name) }))}
        >
          <span className="truncate">{name}</span>
        </Button>
      ))}
    </div>
  );
});

/**
 * An empty formula shows no error here, yet `problem` still counts for whether the dialog can be
 * saved.
 */
function FormulaInputs({ draft: { formula }, change, others, problem }: SectionProps & { problem?: string }) {
  return (
    <>
      <TextField
        label="Formel"
        styleClass="[&_input]:font-mono"
        spellCheck={false}
        placeholder="Menge * Preis"
        hint="Mit + - * / und Klammern, Dezimalzahlen mit Komma. Leerzeichen in Feldnamen mit \ davor."
        error={formula.trim() && problem}
        value={formula}
        onChange={({ target }) => change({ formula: target.value })}
      />
      <NameButtons others={others} change={change} />
    </>
  );
}

/**
 * The first entries are keys of RulesDraft; they both read the text and name what `change` sets.
 */
const BOUNDS = [
  ['min', 'Mindestens'],
  ['max', 'Höchstens'],
] as const;

/**
 * Empty text is fine: it means that there is no bound on this side.
 */
const isBadBound = (text: string) => text.trim() !== '' && parseBound(text) === undefined;

/**
 * A lone minus shows no error, as it may be the start of a negative number. Saving makes no such
 * exception, since isIncomplete goes by isBadBound alone.
 */
function CheckSection({ draft, change, hasForeign }: Omit<SectionProps, 'others'> & { hasForeign?: boolean }) {
  return (
    <div className={SECTION}>
      <SelectField
        label="Eingabe prüfen"
        value={draft.check}
        options={CHECKS}
        onChange={(check) => change({ check })}
      />
      {draft.check === 'range' && (
        <div className="grid grid-cols-2 gap-3">
          {BOUNDS.map(([bound, label]) => (
            <TextField
              key={bound}
              label={label}
              inputMode="decimal"
              placeholder="beliebig"
              error={isBadBound(draft[bound]) && draft[bound] !== '-' && 'Das ist keine Zahl.'}
              value={draft[bound]}
              onChange={({ target }) => change({ [bound]: target.value })}
            />
          ))}
        </div>
      )}
      {draft.check === 'range' && !(draft.min + draft.max).trim() && <Hint>Ohne Grenzen wird nichts geprüft.</Hint>}
      {draft.check === 'none' && hasForeign && (
        <Hint>Das Feld hat ein eigenes Prüfskript. Es bleibt erhalten; Parvela führt es nicht aus.</Hint>
      )}
    </div>
  );
}

/**
 * Two texts instead of the whole draft: they stay equal while a formula is typed, so the memo
 * spares drawing a list of all fields at each key.
 */
type VisibilityProps = Omit<SectionProps, 'draft'> & Pick<RulesDraft, 'showField' | 'condition'>;

const VisibilitySection = memo(function VisibilitySection({ showField, condition, change, others }: VisibilityProps) {
  // Undefined when the field is always visible, and also when the rule names a field that is not
  // on offer.
  const deciding = others.find(({ name }) => name === showField);
  // A rule may name a field or an option that is gone; the selections still show what it says.
  const fields = deciding || !showField ? others : [...others, { name: showField }];
  // The push below changes this array, so conditionChoices has to give a new one on each call.
  const choices = conditionChoices(deciding);
  // The condition is written as in the draft: empty for filled in, "=Ja" for the value Ja. Only
  // the first equals sign is taken off for the label, so "=Ja" reads „Ja“ ist.
  if (!choices.some(({ value }) => value === condition)) {
    choices.push({ value: condition, label: condition ? `„${condition.replace(/^=/, '')}“ ist` : 'ausgefüllt ist' });
  }
  // Choosing another field sets the condition back to filled in, because the old value belonged to
  // the options of the field before.
  return (
    <div className={SECTION}>
      <SelectField
        label="Sichtbarkeit"
        value={showField}
        options={[
          { value: '', label: 'Immer sichtbar' },
          ...fields.map((field) => ({ value: field.name, label: `Nur sichtbar, wenn „${fieldTitle(field)}“ …` })),
        ]}
        onChange={(name) => change({ showField: name, condition: '' })}
      />
      {showField && (
        <SelectField
          label={`… wenn „${deciding ? fieldTitle(deciding) : showField}“`}
          value={condition}
          options={choices}
          onChange={(value) => change({ condition: value })}
        />
      )}
    </div>
  );
});

/**
 * `logic` holds the rules of the form by the name of their field; a field without rules may be
 * missing from it.
 */
interface FieldRulesDialogProps {
  doc: OpenDocument;
  field: FieldInfo;
  fields: FieldInfo[];
  logic: ReadonlyMap<string, FieldRules>;
  onClose: () => void;
}

/**
 * The draft is the only state. The rules, the problems and the hints are worked out from it at
 * each drawing, and nothing reaches the document before `save`.
 */
export function FieldRulesDialog({ doc, field, fields, logic, onClose }: FieldRulesDialogProps) {
  const present = logic.get(field.name) ?? {};
  const [draft, setDraft] = useState(() => rulesToDraft(present));
  // It merges into the draft as it is when the update runs, so it needs no dependencies and keeps
  // its identity. The memoised sections rely on that.
  const change = useCallback<SectionProps['change']>(
    (changes) => setDraft((before) => ({ ...before, ...(typeof changes === 'function' ? changes(before) : changes) })),
    [],
  );
  // Visibility may depend on any of these, boxes included. The field itself is left out, as are
  // those without a name, which no script could refer to.
  const others = useMemo(
    () => fields.filter(({ name, type }) => name && name !== field.name && type !== 'signature' && type !== 'button'),
    [fields, field.name],
  );
  // Boxes are not offered for calculations. A formula that names one by hand is still accepted,
  // since formulaProblem below is given `others`.
  const withValues = useMemo(() => others.filter(({ type }) => type !== 'checkbox'), [others]);
  const isText = field.type === 'text';

  // An unfinished draft gives rules too, with the unfinished part left out: an aggregate without
  // fields becomes no calculation at all.
  const rules = draftToRules(draft);
  const problem =
    isText && draft.calculation === 'formula'
      ? formulaProblem(draft.formula, field.name, new Set(others.map(({ name }) => name)))
      : undefined;
  const names = useMemo(() => new Set(fields.map(({ name }) => name)), [fields]);
  // These entries and the dates below only lead to hints; they don't keep the rules from being
  // saved.
  const uncounted = isText && rules.calculation ? uncountedEntries(rules.calculation, withValues) : [];
  const dates = isText && rules.calculation ? calculatedDates(rules.calculation, withValues) : [];
  // The draft's rules take the place of the field's stored ones in a copy, so `logic` stays as it
  // is. If A is already calculated from B, then giving B the formula A * 2 closes a circle, though
  // formulaProblem finds nothing wrong with it.
  const isCircle = !orderRules(new Map(logic).set(field.name, rules), names);
  // Without this, saving would silently drop what was begun: a lower bound that can't be read,
  // next to an upper one of 10, would become a range with the upper bound alone.
  const isIncomplete =
    (isText && draft.calculation === 'aggregate' && draft.fields.length === 0) ||
    (draft.check === 'range' && [draft.min, draft.max].some(isBadBound));

  // The dialog closes before the writing is done, so a failure can't be shown in it; here only
  // success is reported. The rules written are those of the drawing in which the button was
  // pressed.
  const save = async () => {
    onClose();
    const isSaved = await writeFieldSettings(doc.id, { field: field.name, rules });
    if (isSaved) notify.ok(`Regeln für „${fieldTitle(field)}“ gespeichert.`);
  };

  // Calculation and check appear for text fields only, visibility for every field that gets this
  // dialog.
  return (
    <FormDialog
      title={`Regeln für „${fieldTitle(field)}“`}
      description="Gilt beim Ausfüllen in Parvela und in anderen Programmen wie Acrobat."
      submitLabel="Speichern"
      canSubmit={!problem && !isCircle && !isIncomplete}
      onSubmit={() => void save()}
      onClose={onClose}
    >
      {isText && (
        <div className={SECTION}>
          <GroupLabel label="Wert berechnen">
            <SegmentedControl
              label="Berechnung"
              value={draft.calculation}
              options={CALCULATIONS}
              onChange={(calculation) => change({ calculation })}
            />
          </GroupLabel>
          {draft.calculation === 'aggregate' && <AggregateInputs draft={draft} change={change} others={withValues} />}
          {draft.calculation === 'formula' && (
            <FormulaInputs draft={draft} change={change} others={withValues} problem={problem} />
          )}
        </div>
      )}
      {uncounted.length > 0 && (
        <Hint>Zählt als 0, weil darin kein eindeutiger Betrag steht: {listWithMore(uncounted)}.</Hint>
      )}
      {dates.length > 0 && (
        <Hint>
          Mit einem Datum lässt sich nicht rechnen: {listWithMore(dates.map((one) => `„${fieldTitle(one)}“`))}.
        </Hint>
      )}
      <ErrorLine>
        {isCircle && 'So hinge die Berechnung im Kreis: Ein Feld würde sich über andere aus sich selbst berechnen.'}
      </ErrorLine>
      {present.foreign?.includes('calculate') && (
        <Hint>
          Das Feld hat ein eigenes Skript für Berechnung oder Sichtbarkeit. Es bleibt erhalten, solange du hier nichts
          festlegst; Parvela führt es nicht aus.
        </Hint>
      )}
      {isText && <CheckSection draft={draft} change={change} hasForeign={present.foreign?.includes('validate')} />}
      <VisibilitySection showField={draft.showField} condition={draft.condition} change={change} others={others} />
      {isText && (
        <Hint>
          Berechnete Felder lassen sich beim Ausfüllen nicht überschreiben. Geprüft wird, sobald man das Feld verlässt.
        </Hint>
      )}
    </FormDialog>
  );
}
