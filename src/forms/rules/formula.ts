/** The formulas of calculated fields: numbers and field names with + - * / and brackets. Read, written and evaluated. */

import { decimalText } from './numbers.ts';
import { jsLiteral } from './script-strings.ts';

type Operator = '+' | '-' | '*' | '/';

/**
 * Brackets have no node of their own, as the nesting holds them: in 2 * (a + b) the sum is the
 * right side of the product.
 */
export type FormulaNode =
  | { kind: 'number'; value: number }
  | { kind: 'field'; name: string }
  | { kind: 'negation'; operand: FormulaNode }
  | { kind: 'binary'; operator: Operator; left: FormulaNode; right: FormulaNode };

/** `at` is the offset of its first character; a name has lost its backslashes. */
type FormulaToken = { at: number } & ({ kind: 'operator' | 'name'; value: string } | { kind: 'number'; value: number });

export class FormulaError extends Error {
  /** The offset of the fault in the formula. */
  readonly at: number;

  constructor(message: string, at: number) {
    super(message);
    this.at = at;
  }
}

/**
 * Used for writing only. The parser has the same order in the nesting of its chains, so a change
 * here needs one there.
 */
const OPERATOR_PRECEDENCE: Record<Operator, number> = { '+': 1, '-': 1, '*': 2, '/': 2 };
/**
 * What a name may hold without a backslash. The tokenizer and escapeFieldName share it, so that a
 * written name is read back as one.
 */
const FORMULA_NAME_CHAR = String.raw`\p{L}\p{N}_.`;
/**
 * The lookahead refuses a number that a name character or a backslash follows, so "3a" and "1.5.2"
 * become names as a whole.
 */
const NUMBER = String.raw`\d+(?:[.,]\d+)?(?![${FORMULA_NAME_CHAR}\\])`;
/**
 * Numbers are tried before names, because digits fit both. A character that fits no group is
 * caught by the last alternative and refused, while white space between tokens matches nothing and
 * is skipped.
 */
const TOKEN = new RegExp(String.raw`([-+*/()])|(${NUMBER})|((?:[${FORMULA_NAME_CHAR}]|\\.)+)|\S`, 'gsu');

function tokenizeFormula(text: string): FormulaToken[] {
  return [...text.matchAll(TOKEN)].map(({ 0: whole, 1: operator, 2: number, 3: name, index: at }) => {
    if (operator) return { kind: 'operator', value: operator, at };
    if (number) return { kind: 'number', value: Number(number.replace(',', '.')), at };
    if (name) return { kind: 'name', value: name.replace(/\\(.)/gsu, '$1'), at };
    // A backslash gets here only at the very end of the text, since anywhere else it forms a name
    // with the character after it.
    if (whole === '\\') throw new FormulaError('Nach „\\“ fehlt ein Zeichen.', at);
    throw new FormulaError(`„${whole}“ ist in einer Formel nicht erlaubt.`, at);
  });
}

/**
 * Descends from sums through products to operands, all moving the one position through the tokens.
 * It gives a whole tree or throws a FormulaError.
 */
export function parseFormula(text: string): FormulaNode {
  const tokens = tokenizeFormula(text);
  if (tokens.length === 0) throw new FormulaError('Die Formel ist leer.', 0);
  let position = 0;

  const misplaced = ({ value, at }: FormulaToken) => new FormulaError(`„${value}“ steht an der falschen Stelle.`, at);
  const peek = (): FormulaToken => {
    if (position === tokens.length) throw new FormulaError('Die Formel ist unvollständig.', text.length);
    return tokens[position];
  };
  // Moves on only when the next token is one of the signs. At the end of the tokens it gives
  // undefined instead of throwing, so a chain can simply stop there.
  const take = <Sign extends string>(...signs: Sign[]): Sign | undefined => {
    const token = tokens[position];
    const sign = token?.kind === 'operator' ? signs.find((one) => one === token.value) : undefined;
    if (sign) position++;
    return sign;
  };
  // Each result becomes the left side of the next, so a - b - c is (a - b) - c. With a = 10, b = 3
  // and c = 2 that is 5.
  const chain = (next: () => FormulaNode, ...operators: Operator[]): FormulaNode => {
    let left = next();
    for (let operator = take(...operators); operator; operator = take(...operators)) {
      left = { kind: 'binary', operator, left, right: next() };
    }
    return left;
  };
  const sum = (): FormulaNode => chain(() => chain(operand, '*', '/'), '+', '-');
  const operand = (): FormulaNode => {
    // The minus takes a single operand, so -a * b is (-a) * b. It may also follow another
    // operator, as in 2,5*-c.
    if (take('-')) return { kind: 'negation', operand: operand() };
    if (take('(')) {
      const inner = sum();
      // When the text ends here, peek throws first, so "(a + b" is reported as incomplete and not
      // as lacking a bracket.
      if (!take(')')) throw new FormulaError('Hier fehlt „)“.', peek().at);
      return inner;
    }
    const token = peek();
    if (token.kind === 'operator') throw misplaced(token);
    position++;
    return token.kind === 'number' ? { kind: 'number', value: token.value } : { kind: 'field', name: token.value };
  };

  const formula = sum();
  // A complete formula followed by more, such as "a 2,50", would otherwise lose its rest silently.
  if (position < tokens.length) throw misplaced(tokens[position]);
  return formula;
}

/** The same formula over other names. */
export function mapFormulaFields(node: FormulaNode, change: (name: string) => string): FormulaNode {
  if (node.kind === 'number') return node;
  if (node.kind === 'field') return { ...node, name: change(node.name) };
  if (node.kind === 'negation') return { ...node, operand: mapFormulaFields(node.operand, change) };
  return { ...node, left: mapFormulaFields(node.left, change), right: mapFormulaFields(node.right, change) };
}

/**
 * Goes through the tree by way of the mapping and drops the copy it gives. A name used twice is
 * listed once.
 */
export function formulaFieldNames(node: FormulaNode): Set<string> {
  const names = new Set<string>();
  mapFormulaFields(node, (name) => {
    names.add(name);
    return name;
  });
  return names;
}

const NO_NAME_CHAR = new RegExp(`[^${FORMULA_NAME_CHAR}]`, 'gu');

export function escapeFieldName(name: string): string {
  // A field called "12" would be read as the number.
  return /^\d+(\.\d+)?$/.test(name) ? `\\${name}` : name.replace(NO_NAME_CHAR, '\\$&');
}

/** With the fewest brackets. `weakest` is the lowest precedence that needs none at this place. */
export function formulaToText(node: FormulaNode, weakest = 0): string {
  if (node.kind === 'number') return decimalText(node.value);
  if (node.kind === 'field') return escapeFieldName(node.name);
  // No operator reaches infinity, so a sum or product under a minus keeps its brackets, as in -(a
  // + b).
  if (node.kind === 'negation') return `-${formulaToText(node.operand, Number.POSITIVE_INFINITY)}`;
  const precedence = OPERATOR_PRECEDENCE[node.operator];
  // The right side needs a higher precedence than the left, because a - (b - c) differs from a - b
  // - c.
  const text = `${formulaToText(node.left, precedence)} ${node.operator} ${formulaToText(node.right, precedence + 1)}`;
  return precedence < weakest ? `(${text})` : text;
}

/** The expression that other viewers evaluate. */
export function formulaToScript(node: FormulaNode): string {
  if (node.kind === 'number') return decimalText(node.value);
  if (node.kind === 'field') return `AFMakeNumber(getField(${jsLiteral(node.name)}).value)`;
  if (node.kind === 'negation') return `-(${formulaToScript(node.operand)})`;
  // Brackets go around each nested operation, needed or not, so the script depends on no
  // precedence.
  const side = (part: FormulaNode) => (part.kind === 'binary' ? `(${formulaToScript(part)})` : formulaToScript(part));
  return `${side(node.left)} ${node.operator} ${side(node.right)}`;
}

export type NumberLookup = (name: string) => number;

export function evaluateFormula(node: FormulaNode, lookup: NumberLookup): number {
  if (node.kind === 'number') return node.value;
  if (node.kind === 'field') return lookup(node.name);
  if (node.kind === 'negation') return -evaluateFormula(node.operand, lookup);
  const left = evaluateFormula(node.left, lookup);
  const right = evaluateFormula(node.right, lookup);
  if (node.operator === '+') return left + right;
  if (node.operator === '-') return left - right;
  // Dividing by zero gives an infinite value or NaN and doesn't throw. Callers have to turn that
  // into an empty entry, as numberToValue does.
  return node.operator === '*' ? left * right : left / right;
}
