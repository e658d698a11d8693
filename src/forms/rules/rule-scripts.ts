/**
 * Rules as the scripts that other viewers run, and back. Saved forms depend on these texts character for character:
 * a script in any other form counts as foreign.
 */

import {
  type Aggregate,
  type Calculation,
  CHECK_MESSAGES,
  type Check,
  type FieldRules,
  type FormatCheck,
  type ShowWhen,
} from './field-rules.ts';
import { formulaToScript, formulaToText, parseFormula } from './formula.ts';
import { decimalText } from './numbers.ts';
import { jsLiteral, JS_STRING_PATTERN as STRING, unquoteJsString } from './script-strings.ts';

/**
 * The message goes into the script between double quotes as it is, so a text in CHECK_MESSAGES can
 * hold no double quote, backslash or line break. It is also part of what parseValidateScript
 * compares: with other wording, scripts saved before count as foreign.
 */
const refusal = (check: FormatCheck) => `{ app.alert("${CHECK_MESSAGES[check]}"); event.rc = false; }`;
/**
 * An empty value passes, so a check never makes a field mandatory. The pattern stands between
 * slashes; a slash in it has to be escaped or inside a character class, as in the one for phone.
 */
const patternScript = (check: FormatCheck, pattern: string) =>
  `if (event.value !== "" && !/${pattern}/.test(event.value)) ${refusal(check)}`;

/**
 * These texts are written by checkToScript and compared whole by parseValidateScript. The one for
 * iban moves the first four characters to the end and takes the remainder by 97 character by
 * character, so the number never outgrows what a script can count exactly. A digit adds one place;
 * a letter adds two, because its code less 55 gives 10 for A up to 35 for Z.
 */
const CHECK_SCRIPTS: Record<FormatCheck, string> = {
  email: patternScript('email', String.raw`^[^\s@]+@[^\s@]+\.[^\s@]+$`),
  postcode: patternScript('postcode', String.raw`^\d{4,5}$`),
  phone: patternScript('phone', String.raw`^\+?[\d\s/()-]{6,}$`),
  iban: String.raw`if (event.value !== "") { var s = event.value.replace(/\s+/g, "").toUpperCase(); var ok = /^[A-Z]{2}\d{2}[A-Z0-9]{11,30}$/.test(s); if (ok) { var r = s.slice(4) + s.slice(0, 4), m = 0; for (var i = 0; i < r.length; i++) { var c = r.charCodeAt(i); m = (c > 64 ? m * 100 + c - 55 : m * 10 + c - 48) % 97; } ok = m == 1; } if (!ok) ${refusal('iban')} }`,
};

/**
 * A null value asks only whether the other field is filled in, and "Off", the value of an unticked
 * box, counts as empty. Both texts have their counterpart in SHOW_FILLED and SHOW_EQUAL; change
 * them only together.
 */
function showWhenScript({ field, value }: ShowWhen): string {
  const held = `this.getField(${jsLiteral(field)}).valueAsString`;
  return value === null
    ? `var v = ${held}; event.target.display = v !== "" && v !== "Off" ? display.visible : display.hidden;`
    : `event.target.display = ${held} == ${jsLiteral(value)} ? display.visible : display.hidden;`;
}

/**
 * The formula is written twice from one parsed tree: as text within the comment, which is all that
 * parseCalculation reads back, and as code, which other viewers run. An aggregate without fields
 * gives no script.
 */
function calculationScript(calculation: Calculation): string | undefined {
  if (calculation.kind === 'formula') {
    const formula = parseFormula(calculation.formula);
    return `/*** BVCALC ${formulaToText(formula)} EVCALC ***/ event.value = ${formulaToScript(formula)};`;
  }
  const { op, fields } = calculation;
  if (fields.length === 0) return undefined;
  return `AFSimple_Calculate(${jsLiteral(op)}, new Array(${fields.map(jsLiteral).join(', ')}));`;
}

/** `foreignCode` stands in place of a calculation. Throws for a formula that can't be read. */
export function rulesToCalculateScript({ showWhen, calculation }: FieldRules, foreignCode?: string): string | null {
  // The visibility comes first, because parseCalculateScript looks for it only at the start of the
  // text. A calculation wins over foreignCode.
  const lines = [showWhen && showWhenScript(showWhen), calculation ? calculationScript(calculation) : foreignCode];
  return lines.filter(Boolean).join('\n') || null;
}

export function checkToScript(check: Check | undefined): string | null {
  if (check?.kind !== 'range') return check ? CHECK_SCRIPTS[check.kind] : null;
  if (check.min === undefined && check.max === undefined) return null;
  // A missing bound is written as false with a 0, which parseValidateScript then ignores.
  const bound = (limit?: number) => `${limit !== undefined}, ${decimalText(limit ?? 0)}`;
  return `AFRange_Validate(${bound(check.min)}, ${bound(check.max)});`;
}

/**
 * The callers read the matches by number, so STRING must bring no capturing group of its own.
 */
const HELD = String.raw`this\.getField\((${STRING})\)\.valueAsString`;
const DISPLAY = String.raw`\? display\.visible : display\.hidden;`;
/**
 * Fixed to the start but not to the end, since a calculation may follow.
 */
const SHOW_FILLED = new RegExp(
  String.raw`^var v = ${HELD}; event\.target\.display = v !== "" && v !== "Off" ${DISPLAY}`,
);
const SHOW_EQUAL = new RegExp(String.raw`^event\.target\.display = ${HELD} == (${STRING}) ${DISPLAY}`);
const FORMULA = /^\/\*+\s*BVCALC\s([\s\S]*?)\sEVCALC\s*\*+\//;
const ANY_STRING = `${STRING}|'[^']*'`;
const LIST = String.raw`\s*((?:(?:${ANY_STRING})\s*(?:,\s*)?)*)`;
/**
 * Group 3 is the list of a new Array, 4 that of brackets, 5 a single text. Anything after the
 * closing semicolon makes the script foreign.
 */
const AGGREGATE = new RegExp(
  String.raw`^AFSimple_Calculate\(\s*(["'])(SUM|PRD|AVG|MIN|MAX)\1\s*,\s*(?:new Array\s*\(${LIST}\)|\[${LIST}\]|(${ANY_STRING}))\s*\)\s*;?$`,
);

function parseCalculation(script: string): Calculation | undefined {
  const formula = FORMULA.exec(script);
  if (formula) return { kind: 'formula', formula: formula[1].trim() };
  const aggregate = AGGREGATE.exec(script);
  if (!aggregate) return undefined;
  const [, , op, list, brackets, joined] = aggregate;
  // An empty list matches as an empty text, not as undefined, so it is kept here and ends as no
  // fields.
  const names = (list ?? brackets ?? joined).match(new RegExp(ANY_STRING, 'g')) ?? [];
  const fields = names.map(unquoteJsString);
  // One text may name them all.
  return { kind: 'aggregate', op: op as Aggregate, fields: joined ? fields[0].split(/\s*,\s*/) : fields };
}

interface CalculateScript extends Pick<FieldRules, 'calculation' | 'showWhen'> {
  /** What follows the show-when line and is no calculation of ours. */
  foreignCode?: string;
}

export function parseCalculateScript(script = ''): CalculateScript {
  const text = script.trim();
  const line = SHOW_FILLED.exec(text) ?? SHOW_EQUAL.exec(text);
  const showWhen = line
    ? { field: unquoteJsString(line[1]), value: line[2] ? unquoteJsString(line[2]) : null }
    : undefined;
  // Without a visibility line this slices from undefined, which leaves the whole text.
  const rest = text.slice(line?.[0].length).trim();
  const calculation = parseCalculation(rest);
  return { showWhen, calculation, foreignCode: (!calculation && rest) || undefined };
}

/**
 * Two groups for each bound: the lower one fills 1 and 2, the upper one 3 and 4.
 */
const BOUND = String.raw`\s*(true|false)\s*,\s*(-?[\d.]+)\s*`;
const RANGE = new RegExp(String.raw`^AFRange_Validate\(${BOUND},${BOUND}\)\s*;?$`);

function parseValidateScript(script = ''): { check?: Check; foreign: boolean } {
  const text = script.trim();
  if (!text) return { foreign: false };
  const range = RANGE.exec(text);
  if (range) {
    const bound = (at: number) => (range[at] === 'true' ? Number(range[at + 1]) : undefined);
    return { check: { kind: 'range', min: bound(1), max: bound(3) }, foreign: false };
  }
  const kind = (Object.keys(CHECK_SCRIPTS) as FormatCheck[]).find((one) => CHECK_SCRIPTS[one] === text);
  return { check: kind && { kind }, foreign: !kind };
}

/**
 * The foreign parts are only named here, not carried along: whoever writes the rules back has to
 * take the code itself from parseCalculateScript.
 */
export function parseFieldRules(calculateScript?: string, validateScript?: string): FieldRules {
  const { calculation, showWhen, foreignCode } = parseCalculateScript(calculateScript);
  const { check, foreign: hasForeignCheck } = parseValidateScript(validateScript);
  const foreign: FieldRules['foreign'] = [];
  if (foreignCode) foreign.push('calculate');
  if (hasForeignCheck) foreign.push('validate');
  return { calculation, check, showWhen, foreign: foreign.length > 0 ? foreign : undefined };
}
