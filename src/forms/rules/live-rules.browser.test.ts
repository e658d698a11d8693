/*
 * Runs the field rules in a real browser, mostly by typing and clicking in a shown form and
 * looking at its inputs, notices and saved bytes. Each test builds its own PDF; most open it
 * through show, which waits until the rules are attached, as an entry made earlier would test
 * something else. Some work without it: on drafts from before the rules, on the engine alone, or
 * on the written scripts in the sandbox of pdf.js. The notices live in a store that outlasts a
 * test, so tests that compare the whole list empty it first.
 */
import { PDFName, PDFString } from '@cantoo/pdf-lib';
import { afterEach, beforeAll, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { loadPdf, modifyPdf } from '../../pdf/document.ts';
import { RENDER_ASSETS_PATH } from '../../pdf/engine-worker.ts';
import { toastStore } from '../../ui/notify.ts';
import { undoLast } from '../../viewer/undo-commands.ts';
import { openTestDocument, type ShownView, showDocument, until } from '../../viewer/view-fixture.tsx';
import { currentBytes } from '../../workspace/documents/edit-document.ts';
import { writeDrafts } from '../../workspace/documents/open-drafts.ts';
import { hasFormInput } from '../../workspace/documents/pending-input.ts';
import { contribute } from '../../workspace/tools/contributed.ts';
import { writeFieldProps } from '../fields/field-props.ts';
import { setActionScript } from '../fields/field-scripts.ts';
import { fieldValueText } from '../fields/field-value.ts';
import { fieldNamed, fill, foreignForm, formula, makeForm } from '../fields/fields-fixture.ts';
import { LiveRules } from './live-rules.ts';
import { FieldRulesEngine } from './rules-engine.ts';
import { recalculateForm, writeFieldRules } from './stored-rules.ts';

/**
 * The view of the running test. It is kept here so that it is closed after the test even when an
 * expectation fails.
 */
let shown: ShownView | undefined;
beforeAll(() => contribute({ everyViewParts: [async () => LiveRules] }));
afterEach(() => {
  shown?.close();
  shown = undefined;
});

/**
 * Radio buttons of a group share their name, so the index picks one of them: for "Art", 0 is "Ja"
 * and 1 is "Nein".
 */
const input = (name: string, index = 0) => document.querySelectorAll<HTMLInputElement>(`input[name="${name}"]`)[index];
/**
 * Without the option, an element hidden by the CSS property visibility would still count as
 * visible.
 */
const isVisible = (name: string) => input(name).checkVisibility({ visibilityProperty: true });

/** The form needs a calculated "Summe": once that is locked, the rules are attached. */
async function show(bytes: Uint8Array) {
  const doc = await openTestDocument(bytes);
  shown = await showDocument(doc);
  await until(() => input('Summe')?.readOnly);
  return doc;
}

/**
 * "Summe" multiplies a by b, and "Grund" shows only while "Art" is "Ja". The range on a starts at
 * 1.5, so tests can fail it with 1.
 */
const order = () =>
  makeForm([
    { name: 'Art', kind: 'radio', options: ['Ja'] },
    { name: 'Art', kind: 'radio', options: ['Nein'], value: 'Ja' },
    { name: 'a', kind: 'number', label: 'Menge', rules: { check: { kind: 'range', min: 1.5, max: 1000 } } },
    { name: 'b' },
    { name: 'Grund', value: 'Umzug', rules: { showWhen: { field: 'Art', value: 'Ja' } } },
    { name: 'Summe', kind: 'number', rules: formula('a * b') },
    { name: 'Leeren', kind: 'button' },
  ]);

test('totals and visibility follow what is typed, and reach the saved file', async () => {
  const doc = await show(await order());
  expect(hasFormInput(doc)).toBe(false);
  await userEvent.fill(input('a'), '3');
  await userEvent.fill(input('b'), '1,5');
  // 3 times 1.5, shown with two decimals because "Summe" is a number field.
  expect([input('Summe').value, isVisible('Grund')]).toEqual(['4,50', true]);
  await userEvent.click(input('Summe'));
  await userEvent.click(input('Art', 1));
  expect([input('Summe').value, isVisible('Grund')]).toEqual(['4,50', false]);
  // The person sees "Umzug" no longer, but whoever gets the form can read it.
  await until(() =>
    toastStore.getState().toasts.some(({ text }) => text.startsWith('Ausgeblendet, aber noch im Formular: Grund.')),
  );

  const bytes = await currentBytes(doc);
  const saved = await loadPdf(bytes);
  // The file holds the plain value with a point, not the text that was shown.
  expect(fieldValueText(saved, fieldNamed(saved, 'Summe'))).toBe('4.5');
  // An empty list means that calculating the saved form again finds nothing to put right.
  expect(await recalculateForm(saved)).toEqual([]);
  await userEvent.click(input('Art', 0));
  expect(isVisible('Grund')).toBe(true);
  // "Umzug" isn't among the drawn text, although its field still holds it. The amount in a has the
  // format of its field, while b stays as typed.
  expect((await popplerText(bytes)).split(/\s+/)).toEqual(['3,00', '1,5', '4,50', 'Leeren', '']);
});

test('a total without entries stays empty, and undo gives back the form as it was', async () => {
  const fields = ['Fahrt', 'Bahn', 'Preis'];
  const doc = await show(
    await makeForm([
      { name: 'Fahrt', kind: 'number' },
      { name: 'Auto', kind: 'checkbox' },
      { name: 'Bahn', kind: 'dropdown', options: ['Bitte wählen', 'Ja'], value: 'Bitte wählen' },
      { name: 'Preis', rules: { showWhen: { field: 'Auto', value: 'Off' } } },
      { name: 'Summe', kind: 'number', rules: { calculation: { kind: 'aggregate', op: 'SUM', fields } } },
    ]),
  );
  await userEvent.click(input('Auto'));
  await until(() => !isVisible('Preis'));
  // Ticking the box hides "Preis" but enters no amount, so the total has nothing to add up.
  expect(input('Summe').value).toBe('');
  await userEvent.type(input('Fahrt'), '1.234,5');
  await until(() => input('Summe').value === '1.234,50');
  // The first undo takes back the amount, the second the tick.
  await undoLast(doc.id);
  expect(input('Summe').value).toBe('');
  await undoLast(doc.id);
  await until(() => isVisible('Preis'));
  // The comparison is by identity: after both undos the document gives its original bytes, not an
  // equal copy.
  expect(await currentBytes(doc)).toBe(doc.bytes);
});

test('chosen entries count the price in them, and one without a clear price is named', async () => {
  const courses = ['Turnen 12,50 €', 'Reise 1.200 €', 'Gruppe 3'];
  const doc = await show(
    await makeForm([
      { name: 'Kurs', kind: 'dropdown', options: courses },
      { name: 'Summe', kind: 'number', rules: { calculation: { kind: 'aggregate', op: 'SUM', fields: ['Kurs'] } } },
    ]),
  );
  const list = document.querySelector<HTMLSelectElement>('select[name="Kurs"]')!;
  const totals: string[] = [];
  for (const course of courses) {
    await userEvent.selectOptions(list, course);
    totals.push(input('Summe').value);
  }
  // The first two options carry an amount in euros. The 3 in "Gruppe 3" could be anything, so it
  // counts as zero.
  expect(totals).toEqual(['12,50', '1.200,00', '0,00']);
  expect(await recalculateForm(await loadPdf(await currentBytes(doc)))).toEqual([]);
  // The hint is looked for once the person has left the list, hence the focus and the tab key.
  list.focus();
  await userEvent.tab();
  await until(() => list.title.includes('„Gruppe 3“ zählt in der Berechnung als 0'));
});

// The fields stand in the reverse order of their calculation, so going through them once as listed
// would give old values.
test('each key reaches what follows from it, over any number of steps', async () => {
  await show(
    await makeForm([
      { name: 'Hinweis', rules: { showWhen: { field: 'Summe', value: '25' } } },
      { name: 'Summe', rules: formula('Doppelt + 1') },
      { name: 'Doppelt', rules: formula('a * 2') },
      { name: 'a' },
    ]),
  );
  await userEvent.type(input('a'), '12');
  // 12 * 2 + 1 gives 25, which is also the text that "Hinweis" waits for.
  expect([input('Summe').value, isVisible('Hinweis')]).toEqual(['25', true]);
});

test('a typed "1.000" is a thousand, also once it is saved; a reset button takes the total back', async () => {
  const doc = await show(await order());
  await userEvent.fill(input('a'), '1.000');
  await userEvent.fill(input('b'), '2');
  await until(() => input('a').value === '1.000,00');
  // Read as 1, the entry would fail the minimum of 1.5. As a thousand it just meets the maximum,
  // and twice that is 2.000,00.
  expect([input('a').ariaInvalid, input('Summe').value]).toEqual([null, '2.000,00']);
  expect(await recalculateForm(await loadPdf(await currentBytes(doc)))).toEqual([]);
  await userEvent.click(document.querySelector('.pushButton a')!);
  expect(input('Summe').value).toBe('');
  // Apart from the caption of the button, no text is left on the saved page.
  expect((await popplerText(await currentBytes(doc))).split(/\s+/)).toEqual(['Leeren', '']);
});

test('numbers of a form without rules are stored and shown as they were meant, also those typed before the rules are there', async () => {
  const doc = await openTestDocument(
    await makeForm([{ name: 'Euro', kind: 'number' }, { name: 'Satz' }, { name: 'Ort' }], (pdf) =>
      setActionScript(fieldNamed(pdf, 'Satz').dict, 'F', 'AFPercent_Format(1, 2);'),
    ),
  );
  const objects = (await doc.proxy.getFieldObjects()) as Map<string, { id: string }[]>;
  // Puts an entry into the storage of pdf.js before the view exists, as if it had been typed
  // before the rules were attached.
  doc.proxy.annotationStorage.setValue(objects.get('Euro')![0].id, { value: '12.500' });
  shown = await showDocument(doc);
  await until(() => input('Satz'));
  await userEvent.fill(input('Satz'), '12,5%');
  // The click moves the focus away, which completes the entry in "Satz".
  await userEvent.click(input('Ort'));
  expect(await writeDrafts(doc.id)).toBe(true);
  expect(input('Satz').value).toBe('12,5%');
  const saved = await loadPdf(await currentBytes(doc));
  // "12.500" was meant as twelve and a half thousand, and the percentage is stored as the fraction
  // it stands for.
  expect(['Euro', 'Satz'].map((name) => fieldValueText(saved, fieldNamed(saved, name)))).toEqual(['12500', '0.125']);
});

// The last column says whether "Grund" and "Mail" are visible. "Nein" hides "Grund", and ticking
// "Post" hides "Mail", which needs "Off".
test.each([
  ['Art', 'Nein', [false, true]],
  ['Post', 'Yes', [true, false]],
])('what was chosen in "%s" before the rules are there counts at once', async (name, option, visible) => {
  const doc = await openTestDocument(
    await makeForm([
      { name: 'Art', kind: 'radio', options: ['Ja'] },
      { name: 'Art', kind: 'radio', options: ['Nein'], value: 'Ja' },
      { name: 'Post', kind: 'checkbox' },
      { name: 'Grund', rules: { showWhen: { field: 'Art', value: 'Ja' } } },
      { name: 'Mail', rules: { showWhen: { field: 'Post', value: 'Off' } } },
    ]),
  );
  const objects = (await doc.proxy.getFieldObjects()) as Map<string, { id: string; exportValues?: string }[]>;
  // A click also takes the choice from the group's other options.
  for (const { id, exportValues } of objects.get(name)!.filter((widget) => widget.exportValues)) {
    doc.proxy.annotationStorage.setValue(id, { value: exportValues === option });
  }
  shown = await showDocument(doc);
  // The two states are joined into a text because arrays compare by identity.
  await until(() => input('Mail') && [isVisible('Grund'), isVisible('Mail')].join() === visible.join());
});

// Marks are looked up only after the tab key, since the check belongs to leaving the field and not
// to each key.
test('a value that fails its check is marked on leaving, until it is right', async () => {
  await show(await order());
  const leaveWith = async (text: string) => {
    await userEvent.fill(input('a'), text);
    await userEvent.tab();
    return input('a').ariaInvalid;
  };
  expect(await leaveWith('1')).toBe('true');
  // The notice uses the label "Menge" and not the field name a, and it writes the limits in the
  // German way.
  expect(toastStore.getState().toasts.at(-1)?.text).toBe('Menge: Der Wert muss zwischen 1,5 und 1.000 sein.');
  expect(await leaveWith('2')).toBeNull();
  expect(await leaveWith('zwei')).toBe('true');
});

test('a required field that was emptied is marked until it is filled again, one that was passed is not', async () => {
  shown = await showDocument(
    await openTestDocument(
      await makeForm([
        { name: 'Ort', required: true, value: 'Köln' },
        { name: 'Weg', required: true },
      ]),
    ),
  );
  await until(() => input('Weg'));
  // The rows build on each other: "Weg" was empty from the start and is merely passed, while "Ort"
  // loses its entry and then gets a new one.
  for (const [name, text, isMarked] of [
    ['Weg', '', false],
    ['Ort', '', true],
    ['Ort', 'Bonn', false],
  ] as const) {
    await userEvent.click(input(name));
    await userEvent.fill(input(name), text);
    await userEvent.tab();
    expect([name, input(name).ariaInvalid === 'true']).toEqual([name, isMarked]);
  }
});

test('words that a total would count as nothing are marked, and "500,-" is a number', async () => {
  await show(await makeForm([{ name: 'Preis' }, { name: 'Summe', rules: formula('Preis * 2') }]));
  // "fünfzig" counts as 0, so the total is 0 and the field must be marked. "500,-" gives 500 * 2.
  for (const [text, isMarked, total] of [
    ['fünfzig', true, '0'],
    ['500,-', false, '1000'],
  ] as const) {
    await userEvent.fill(input('Preis'), text);
    await userEvent.tab();
    await until(() => input('Summe').value === total);
    expect(input('Preis').ariaInvalid === 'true').toBe(isMarked);
    const notices = toastStore.getState().toasts.map((toast) => toast.text);
    // In the second row this also demands that the notice from the first one is gone.
    expect(notices.includes('Preis: Bitte eine Zahl eingeben.')).toBe(isMarked);
  }
});

test('a typed date that doesn’t exist is marked; with points the day comes first in any form', async () => {
  await show(
    await makeForm([{ name: 'am', kind: 'date' }, { name: 'on' }, { name: 'Summe', rules: formula('1 + 1') }], (doc) =>
      setActionScript(fieldNamed(doc, 'on').dict, 'F', 'AFDate_FormatEx("mm/dd/yy");'),
    ),
  );
  const isMarked = async (name: string, text: string) => {
    await userEvent.fill(input(name), text);
    await userEvent.tab();
    return input(name).ariaInvalid === 'true';
  };
  expect(await isMarked('am', '31.02.2026')).toBe(true);
  expect(toastStore.getState().toasts.at(-1)?.text).toBe('am: Bitte ein gültiges Datum eingeben (TT.MM.JJJJ).');
  // The format puts the month first, yet "31.12.2026" passes because points mean that the day
  // leads. With slashes the format decides, and there is no month 31.
  expect([
    await isMarked('am', '1.3.26'),
    await isMarked('on', '31.12.2026'),
    await isMarked('on', '31/12/26'),
  ]).toEqual([false, false, true]);
});

test('what only a script of another program would calculate is named once, with the totals that read it', async () => {
  const fields = [
    { name: 'Tage' },
    { name: 'Name' },
    { name: 'Fahrt' },
    { name: 'Summe', rules: formula('Fahrt + 1') },
    { name: 'Nacht' },
    { name: 'Hotel' },
  ];
  const script = (name: string) => `event.value = 0.3 * this.getField("${name}").value;`;
  const form = await makeForm(fields, (doc) => {
    setActionScript(fieldNamed(doc, 'Fahrt').dict, 'C', script('Tage'));
    setActionScript(fieldNamed(doc, 'Hotel').dict, 'C', script('Nacht'));
  });
  await show(form);
  const told = () => toastStore.getState().toasts.filter(({ text }) => text.includes('eigenen Skripten'));
  // "Name" is read by no script and leads to no notice. "Tage" is entered twice to show that the
  // notice isn't repeated.
  for (const name of ['Name', 'Tage', 'Tage']) {
    await userEvent.type(input(name), '2');
    await userEvent.tab();
    if (name === 'Name') expect(told()).toEqual([]);
  }
  // "Summe" has a rule of its own but reads "Fahrt", which only a script gives. "Hotel" is named
  // too, although its source "Nacht" got no entry, so one notice covers them all.
  expect(told().map(({ text }) => text.split('prüfen: ')[1])).toEqual(['Fahrt, Summe, Hotel.']);
});

test('a total lacks no part that a script would give: it waits for that part, or takes what the person types', async () => {
  // Notices of earlier tests would spoil the comparison with the whole list below.
  toastStore.setState({ toasts: [] });
  const rules = { calculation: { kind: 'aggregate' as const, op: 'SUM' as const, fields: ['Netto', 'Steuer'] } };
  const form = await makeForm([{ name: 'Netto' }, { name: 'Steuer' }, { name: 'Summe', rules }], async (pdf) => {
    setActionScript(fieldNamed(pdf, 'Steuer').dict, 'C', 'event.value = this.getField("Netto").value * 0.19;');
    // This is the zero that other programs store while a form is still empty. It has to go, since
    // it would be a false total beside a net amount of 235.
    await fill(pdf, 'Summe', '0');
  });
  await show(form);
  await userEvent.fill(input('Netto'), '235');
  expect(input('Summe').value).toBe('');
  await userEvent.tab();
  // While the tax is unknown the person may type the total, so the field has to lose its lock.
  await until(() => !input('Summe').readOnly);
  expect(toastStore.getState().toasts.map(({ text }) => text.split('prüfen: ')[1])).toEqual(['Steuer, Summe.']);
  await userEvent.fill(input('Steuer'), '44,65');
  await userEvent.tab();
  // 235 + 44.65 gives 279.65. With both parts known the rule calculates again and locks the field.
  expect([input('Summe').value, input('Summe').readOnly]).toEqual(['279,65', true]);
});

test('a total that another program has left as it was is named once; it follows with the next entry', async () => {
  toastStore.setState({ toasts: [] });
  // The 3 is written into the file without calculating the total, so "Summe" doesn't fit it when
  // the form opens.
  const form = await makeForm(
    [{ name: 'a', kind: 'number' }, { name: 'Ort' }, { name: 'Summe', kind: 'number', rules: formula('a * 2') }],
    (pdf) => fill(pdf, 'a', '3'),
  );
  const doc = await show(form);
  const notices = () => toastStore.getState().toasts.map(({ text }) => text);
  await until(() => notices().length > 0);
  expect(notices()).toEqual([expect.stringContaining('Nicht neu berechnet: Summe.')]);
  // The notice alone changes nothing: a form that was only opened must not count as edited.
  expect(hasFormInput(doc)).toBe(false);
  // "Ort" isn't part of the formula, so any entry is enough to bring the total up to date.
  await userEvent.fill(input('Ort'), 'Ulm');
  await until(() => input('Summe').value === '6,00');
});

test('a total that a signature locks stays as it was signed, and is named', async () => {
  toastStore.setState({ toasts: [] });
  const fields = [
    { name: 'a', value: '3' },
    { name: 'Hinweis', rules: { showWhen: { field: 'a', value: '3' } } },
    { name: 'Doppelt', rules: formula('a * 2') },
    { name: 'Summe', rules: formula('a * 3') },
    { name: 'Amt', kind: 'signature' as const },
  ];
  const form = await loadPdf(await makeForm(fields));
  // The lock names "Summe" and "Hinweis" but not "Doppelt", so the form has a field that may still
  // follow beside two that may not. V gives the signature field a value, which makes it count as
  // signed.
  const Lock = { Action: 'Include', Fields: ['Summe', 'Hinweis'].map((name) => PDFString.of(name)) };
  const V = { Type: 'Sig', ByteRange: [0, 10, 20, 30] };
  const { dict } = fieldNamed(form, 'Amt');
  for (const [key, entry] of Object.entries({ Lock, V })) dict.set(PDFName.of(key), form.context.obj(entry));
  await show(await form.save({ useObjectStreams: false }));
  await userEvent.fill(input('a'), '4');
  await userEvent.tab();
  // With a = 4, "Doppelt" becomes 8. "Summe" keeps 3 * 3 = 9, and "Hinweis" stays visible although
  // its condition no longer holds.
  expect([input('Doppelt').value, input('Summe').value, isVisible('Hinweis')]).toEqual(['8', '9', true]);
  const notices = () => toastStore.getState().toasts.map(({ text }) => text);
  await until(() => notices().length > 0);
  expect(notices()).toEqual([expect.stringMatching(/^Nicht neu berechnet: Summe\..*Signatur sperrt/)]);
});

test('a read-only total shows its new value, and a percent field is checked by what it holds', async () => {
  const fields = [
    { name: 'Satz', value: '0.125', rules: { check: { kind: 'range' as const, max: 1 } } },
    { name: 'Summe', rules: formula('Satz * 200') },
  ];
  await show(
    await makeForm(fields, async (doc) => {
      setActionScript(fieldNamed(doc, 'Satz').dict, 'F', 'AFPercent_Format(1, 2);');
      for (const { name } of fields) await writeFieldProps(doc, name, { fontSize: 9, readOnly: name === 'Summe' });
    }),
  );
  await userEvent.click(input('Satz'));
  await userEvent.tab();
  // The field shows 12,5% but holds 0.125, which is within the maximum of 1. Checked by the shown
  // 12.5 it would be marked.
  expect([input('Satz').value, input('Satz').ariaInvalid]).toEqual(['12,5%', null]);
  await userEvent.fill(input('Satz'), '20%');
  // 20% is 0.2, and 0.2 * 200 gives 40.
  expect([input('Summe').value, isVisible('Summe')]).toEqual(['40', true]);
});

test('a group that lists its values is read as in the stored form', async () => {
  const rules = { showWhen: { field: 'Art', value: 'Nein' } };
  const { proxy } = await openTestDocument(
    await modifyPdf(await foreignForm(), (doc) => writeFieldRules(doc, 'Land', rules)),
  );
  const engine = (await FieldRulesEngine.load(proxy))!;
  // A storage without entries, so the engine has to take each value from the document itself.
  const storage = { getRawValue: () => undefined, setValue: () => {} };
  // An empty run means that the stored form already fits its rules.
  expect([engine.value(storage, 'Art'), engine.run(storage).size]).toEqual(['Nein', 0]);
});

test('the written scripts do the same in the rendering engine’s scripting sandbox', async () => {
  const { proxy } = await openTestDocument(
    await makeForm([
      { name: 'Mittel', rules: { calculation: { kind: 'aggregate', op: 'AVG', fields: ['Summe', 'Menge'] } } },
      { name: 'Summe', rules: formula('-(1 - Menge) * Preis\\ netto / 2') },
      { name: 'Menge' },
      { name: 'Preis netto', value: '823' },
      { name: 'Hinweis', rules: { showWhen: { field: 'Menge', value: null } } },
      { name: 'Konto', rules: { check: { kind: 'iban' } } },
    ]),
  );
  const objects = (await proxy.getFieldObjects()) as Map<string, { id: string }[]>;
  const idOf = (name: string) => objects.get(name)![0].id;
  const updates = new Map<string, object>();
  // A field can be updated by several events, each with some of its properties, so they are merged
  // by id. A later value replaces an earlier one.
  const listen = ({ detail }: CustomEventInit) => updates.set(detail.id, { ...updates.get(detail.id), ...detail });
  window.addEventListener('updatefromsandbox', listen);
  const alerts: string[] = [];
  // The check script reports through an alert, which would otherwise open a dialog in the browser.
  window.alert = (text) => alerts.push(text);

  const { default: source } = await import('pdfjs-dist/build/pdf.sandbox.mjs?url');
  const { QuickJSSandbox } = await import(/* @vite-ignore */ source);
  const sandbox = await QuickJSSandbox(new URL(`${RENDER_ASSETS_PATH}wasm/`, location.href).href);
  // The sandbox calculates in the order it is given, so that order has to come from the file and
  // not from the test.
  const calculationOrder = await proxy.getCalculationOrderIds();
  sandbox.create({ objects, calculationOrder, appInfo: { platform: 'Linux', language: 'de' }, docInfo: {} });
  // A committed keystroke stands for leaving the field with this value, which sets off its check
  // and the calculations.
  const enter = (name: string, value: string) =>
    sandbox.dispatchEvent({ id: idOf(name), name: 'Keystroke', value, willCommit: true, commitKey: 1 });
  enter('Menge', '4');
  enter('Konto', 'DE89 3704 0044 0532 0130 00');
  enter('Konto', 'DE89 3704 0044 0532 0130 01');
  sandbox.nukeSandbox();
  window.removeEventListener('updatefromsandbox', listen);

  // -(1 - 4) * 823 / 2 gives 1234.5, and the average of that and 4 is 619.25. A display of 0 means
  // visible, as "Menge" is no longer empty.
  expect(['Summe', 'Mittel', 'Hinweis'].map((name) => updates.get(idOf(name)))).toMatchObject([
    { value: 1234.5 },
    { value: 619.25 },
    { display: 0 },
  ]);
  // Of the two entries only the second fails: its last digit differs, so the check digits no
  // longer fit.
  expect(alerts).toEqual(['Bitte eine gültige IBAN eingeben.']);
});
