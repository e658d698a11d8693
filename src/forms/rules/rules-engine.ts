/** The rules of a form while it is being filled in. What is typed lies in the rendering engine's store, not yet in the bytes. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { applyRules, orderRules, type RuleStep, stepsAfter } from './apply-rules.ts';
import { type DateCheck, dateCheck } from './date-check.ts';
import { entryAmount } from './entry-amount.ts';
import { checkValue, type FieldRules, hasRules } from './field-rules.ts';
import { outdatedFields } from './foreign-calculations.ts';
import { foreignCalculation, holdsNothing, totalsWithoutPart, withoutCalculating } from './foreign-scripts.ts';
import { hiddenEntries } from './hidden-entries.ts';
import {
  isNumberText,
  type NumberFormat,
  parseNumberFormat,
  shownResult,
  shownValue,
  typedToValue,
} from './numbers.ts';
import { parseFieldRules } from './rule-scripts.ts';
import { uncalculated } from './uncalculated.ts';

interface StoredInput {
  /** True or false for boxes and options. */
  value?: boolean | string | string[] | null;
  /** What is drawn in place of the value. */
  formattedValue?: string | null;
  noView?: boolean;
  noPrint?: boolean;
}

/** By widget id. */
export interface InputStorage {
  getRawValue(id: string): StoredInput | undefined;
  /** Merges into what is there. */
  setValue(id: string, input: StoredInput): void;
}

/** A widget as the rendering engine describes it. */
interface EngineWidget {
  id: string;
  /** Negative when it stands on no page. */
  page?: number;
  type: string;
  value?: string | string[] | null;
  exportValues?: string | null;
  hidden?: boolean;
  /** False for a text that its form has locked. */
  editable?: boolean;
  actions?: Map<string, string[]> | null;
}

interface RuleField {
  type: string;
  widgets: EngineWidget[];
  /** The value in the file. */
  initial: string;
  format: NumberFormat | null;
  logic: FieldRules;
  wrongDate?: DateCheck;
  /** The script by which another program calculates it. */
  foreign?: string;
}

const firstText = (value: unknown) => String((Array.isArray(value) ? value[0] : value) ?? '');

function readRuleField(widgets: EngineWidget[]): RuleField {
  const [{ type, actions }] = widgets;
  // Where only the drawings tell which option is chosen, the others hold nothing.
  const { value } = widgets.find((widget) => widget.exportValues && widget.value === widget.exportValues) ?? widgets[0];
  const script = (event: string) => actions?.get(event)?.join('\n');
  return {
    type,
    widgets,
    initial: firstText(value),
    format: parseNumberFormat(script('Format')),
    logic: parseFieldRules(script('Calculate'), script('Validate')),
    wrongDate: dateCheck(script('Format')),
    foreign: foreignCalculation(script('Calculate')),
  };
}

/** Whether a box, an option or a list was changed. Drawing a preset group stores false for its other options. */
function isChosenAnew(storage: InputStorage, { type, widgets, initial }: RuleField): boolean {
  return widgets.some(({ id, exportValues }) => {
    const value = storage.getRawValue(id)?.value;
    if (value === undefined || type === 'text') return false;
    if (typeof value !== 'boolean') return firstText(value) !== initial;
    return value ? exportValues !== initial : type === 'checkbox' && exportValues === initial;
  });
}

const isPreset = ({ widgets, logic }: RuleField) => widgets[0].editable === false && !logic.calculation;

const isHidden = (storage: InputStorage, { id, hidden }: EngineWidget) =>
  storage.getRawValue(id)?.noView ?? Boolean(hidden);

export class FieldRulesEngine {
  private readonly fields: Map<string, RuleField>;
  /** Empty when the rules go in a circle; checks work all the same. */
  private readonly steps: RuleStep[];
  /** Names of the fields whose text counts as a number. */
  private readonly numbers: Set<string>;
  /** By the name of the field. */
  private readonly scripts: ReadonlyMap<string, string>;
  /** By widget id: those that a step shows, hides or fills. */
  private readonly ruled = new Map<string, { step: RuleStep; widget: EngineWidget }>();

  /** Until then, what the file holds may be out of date anywhere. */
  private hasRun = false;

  /** By widget id: whether a signature ends when the field gets another value, or is shown or hidden. */
  private readonly isLocked: (id: string) => boolean;

  private constructor(fields: Map<string, RuleField>, givenOrder: string[], isLocked: (id: string) => boolean) {
    this.fields = fields;
    this.isLocked = isLocked;
    const rules = new Map([...fields].map(([name, { logic }]) => [name, logic]));
    this.steps = orderRules(rules, new Set(fields.keys()), givenOrder) ?? [];
    this.scripts = new Map([...fields].flatMap(([name, { foreign }]) => (foreign ? [[name, foreign]] : [])));
    this.numbers = new Set(this.steps.flatMap(({ calculation }) => calculation?.inputs ?? []));
    for (const [name, { logic, format }] of fields) if (format || logic.check?.kind === 'range') this.numbers.add(name);
    for (const step of this.steps) {
      for (const widget of fields.get(step.name)!.widgets) this.ruled.set(widget.id, { step, widget });
    }
  }

  /** Null for a document where nothing is calculated, checked, or shown in another way than it is typed. */
  static async load(
    proxy: PDFDocumentProxy,
    isLocked: (id: string) => boolean = () => false,
  ): Promise<FieldRulesEngine | null> {
    const objects = (await proxy.getFieldObjects()) as Map<string, EngineWidget[]> | null;
    const fields = new Map<string, RuleField>();
    const nameOfId = new Map<string, string>();
    for (const [name, all] of objects ?? []) {
      for (const { id } of all) nameOfId.set(id, name);
      const widgets = all.filter(({ page = -1, type }) => page >= 0 && type);
      if (widgets.length > 0) fields.set(name, readRuleField(widgets));
    }
    const isRuled = ({ logic, format, wrongDate, foreign }: RuleField) =>
      format || wrongDate || foreign || hasRules(logic);
    if (![...fields.values()].some(isRuled)) return null;
    const givenOrder = ((await proxy.getCalculationOrderIds()) ?? []).flatMap((id) => nameOfId.get(id) ?? []);
    return new FieldRulesEngine(fields, givenOrder, isLocked);
  }

  value(storage: InputStorage, name: string): string {
    const field = this.fields.get(name);
    if (!field) return '';
    const { type, widgets, initial } = field;
    const stored = ({ id }: EngineWidget) => storage.getRawValue(id)?.value;
    if (type !== 'checkbox' && type !== 'radiobutton') {
      const value = stored(widgets[0]);
      return value === undefined ? initial : firstText(value);
    }
    // Drawing a preset group stores false for its other options, and nothing for the chosen one.
    const on =
      widgets.find((widget) => stored(widget) === true) ??
      widgets.find((widget) => stored(widget) === undefined && widget.exportValues === initial);
    return on ? on.exportValues || 'Yes' : 'Off';
  }

  display(storage: InputStorage, name: string): string {
    return this.shown(name, this.value(storage, name));
  }

  private shown(name: string, value: string): string {
    const { format = null, logic } = this.fields.get(name) ?? {};
    return !format && logic?.calculation ? shownResult(value) : shownValue(value, format);
  }

  /** Call it for each text that the person has typed, before `run`: a number is stored so that it can't be misread. */
  takeTyped(storage: InputStorage, name: string, typed: string): void {
    const field = this.fields.get(name);
    if (field?.type !== 'text' || !this.numbers.has(name)) return;
    const value = typedToValue(typed, field.format);
    for (const { id } of field.widgets) {
      if (value !== typed) storage.setValue(id, { value, formattedValue: typed });
      else if (storage.getRawValue(id)?.formattedValue) storage.setValue(id, { formattedValue: undefined });
    }
  }

  /** What was entered before this engine was there. True when there is some, and the other fields have to follow. */
  takeEarlier(storage: InputStorage): boolean {
    const early = [...this.fields].flatMap(([name, { type, widgets, initial }]) => {
      const { value, formattedValue } = storage.getRawValue(widgets[0].id) ?? {};
      const isTyped = type === 'text' && typeof value === 'string' && value !== initial && !formattedValue;
      return isTyped ? [{ name, value }] : [];
    });
    for (const { name, value } of early) this.takeTyped(storage, name, value);
    return early.length > 0 || [...this.fields.values()].some((field) => isChosenAnew(storage, field));
  }

  /** Gives the text that a number typed into the field shows from now on: the one that will stand on paper. */
  formatTyped(storage: InputStorage, name: string): string | null {
    const { type, widgets = [], format, initial } = this.fields.get(name) ?? {};
    const value = widgets[0] && storage.getRawValue(widgets[0].id)?.value;
    if (type !== 'text' || !format || value === undefined) return null;
    const formattedValue = this.display(storage, name);
    // A value that is back to what the file says is no input.
    if (value !== initial) for (const { id } of widgets) storage.setValue(id, { formattedValue });
    return formattedValue;
  }

  /** A reset button sets values only; the old texts would still be printed and saved. */
  forgetDrawnTexts(storage: InputStorage): void {
    for (const [name, { widgets, format }] of this.fields) {
      for (const { id } of widgets) {
        if (!storage.getRawValue(id)?.formattedValue) continue;
        storage.setValue(id, { formattedValue: format && this.display(storage, name) });
      }
    }
  }

  /** The names of the totals that can't be calculated, because a script of another program would give a part of them. */
  withoutPart(storage: InputStorage): Set<string> {
    return totalsWithoutPart(this.scripts, this.steps, {
      names: this.fields.keys(),
      value: (name) => this.value(storage, name),
      isEntered: (name) => {
        const field = this.fields.get(name)!;
        const isTyped = field.type === 'text' && storage.getRawValue(field.widgets[0].id)?.value !== undefined;
        return isTyped || isChosenAnew(storage, field);
      },
    });
  }

  private calculable(storage: InputStorage, steps: readonly RuleStep[]): RuleStep[] {
    return withoutCalculating(steps, this.withoutPart(storage), (name) => this.value(storage, name));
  }

  /** For the steps, the form as it is now. */
  private filled(storage: InputStorage) {
    const initial = (name: string) => this.fields.get(name)!.initial;
    return {
      exists: (name: string) => this.fields.has(name),
      value: (name: string) => this.value(storage, name),
      isText: (name: string) => this.fields.get(name)?.type === 'text',
      isPreset: (name: string) => this.fields.has(name) && isPreset(this.fields.get(name)!),
      emptyTotal: (name: string) => (holdsNothing(initial(name)) ? initial(name) : ''),
    };
  }

  /** Gives the ids of the widgets that it changed. `typedInto` names the one field that is new since the last run. */
  run(storage: InputStorage, typedInto?: string): Set<string> {
    const changed = new Set<string>();
    const store = ({ id }: EngineWidget, input: StoredInput) => {
      if (this.isLocked(id)) return;
      storage.setValue(id, input);
      changed.add(id);
    };
    const following = new Set(typedInto ? stepsAfter(this.steps, typedInto) : []);
    // Of a sum whose other fields are gone, the old total stays until one of those that are left changes.
    const isWhole = ({ calculation }: RuleStep) => calculation?.inputs.every((name) => this.fields.has(name)) ?? true;
    const steps = this.steps.filter((step) => following.has(step) || (!(this.hasRun && typedInto) && isWhole(step)));
    this.hasRun = true;
    applyRules(this.calculable(storage, steps), {
      ...this.filled(storage),
      setShown: (name, shown) => {
        for (const widget of this.fields.get(name)!.widgets) {
          if (isHidden(storage, widget) !== shown) continue;
          // What is back to what the file says is no input.
          const noView = Boolean(widget.hidden) === shown ? !shown : undefined;
          store(widget, { noView, noPrint: noView });
        }
      },
      setValue: (name, value) => {
        const { widgets, format, initial } = this.fields.get(name)!;
        const shown = this.shown(name, value);
        const formattedValue = value && value !== initial && (format || shown !== value) ? shown : undefined;
        for (const widget of widgets) store(widget, { value, formattedValue });
      },
    });
    return changed;
  }

  /** Makes the fields that are drawn in `container` show what the store holds: all, or the widgets with these ids. */
  sync(storage: InputStorage, container: HTMLElement, ids?: ReadonlySet<string>): void {
    if (ids?.size === 0) return;
    const open = this.withoutPart(storage);
    for (const frame of container.querySelectorAll<HTMLElement>('.annotationLayer [data-annotation-id]')) {
      const id = frame.getAttribute('data-annotation-id')!;
      const ruled = this.ruled.get(id);
      if (!ruled || (ids && !ids.has(id))) continue;
      const { step, widget } = ruled;
      if (step.showWhen) frame.style.visibility = isHidden(storage, widget) ? 'hidden' : 'visible';
      const input =
        step.calculation && widget.type === 'text' && frame.querySelector<HTMLInputElement>('input, textarea');
      if (!input) continue;
      const text = this.display(storage, step.name);
      if (input !== document.activeElement && input.value !== text) input.value = text;
      // Nobody else could fill in a total that isn't calculated here.
      const isLocked = !open.has(step.name) || widget.editable === false;
      if (input.readOnly !== isLocked) input.readOnly = isLocked;
      // A read-only field is shown as the picture from the file until it carries this class.
      if (storage.getRawValue(widget.id)?.value !== undefined) frame.classList.toggle('sandboxModified', true);
    }
  }

  /** What is wrong with the field's value, or null. Not with the drawn text: a field that shows "12,5%" holds 0.125. */
  check(storage: InputStorage, name: string): string | null {
    const field = this.fields.get(name);
    const { type, logic, wrongDate } = field ?? {};
    const value = this.value(storage, name);
    const wrong = (logic?.check && checkValue(logic.check, value)) ?? wrongDate?.(value);
    if (wrong) return wrong;
    // A total would count it as nothing.
    if (!this.numbers.has(name) || !value.trim()) return null;
    if (type === 'text' && isNumberText(value)) return null;
    if (type === 'text' && !isPreset(field!)) return 'Bitte eine Zahl eingeben.';
    if (type === 'checkbox' || entryAmount(value) !== undefined) return null;
    return `„${value}“ zählt in der Berechnung als 0, weil darin kein eindeutiger Betrag steht.`;
  }

  /** The fields that a rule hides although something is entered in them. */
  hiddenEntries(storage: InputStorage): string[] {
    return hiddenEntries(this.steps, {
      value: (name) => this.value(storage, name),
      isHidden: (name) => this.fields.get(name)!.widgets.every((widget) => isHidden(storage, widget)),
    });
  }

  /** The fields whose stored result doesn't fit the other entries: those that a signature locks, or all others. */
  uncalculated(storage: InputStorage, locked: boolean): string[] {
    const names = uncalculated(this.calculable(storage, this.steps), this.filled(storage));
    return names.filter((name) => this.fields.get(name)!.widgets.some(({ id }) => this.isLocked(id)) === locked);
  }

  /**
   * The fields that other programs would calculate anew now that `name` has changed. Once there are some, also those that
   * will follow other entries: the person hears of it only once.
   */
  outdated(name: string): string[] {
    const { scripts } = this;
    const after = (names: string[]) => (scripts.size > 0 ? outdatedFields(scripts, this.steps, names) : []);
    const first = after([name]);
    const others = [...this.fields.keys()].filter((one) => !scripts.has(one) && !first.includes(one));
    return first.length > 0 ? [...new Set([...first, ...after(others)])] : [];
  }
}
