/** Reads FormCalc and a small part of JavaScript. There are no loops and no functions of a script's own, so every run ends. */

import { FORMCALC_FUNCTIONS, JS_FUNCTION_MAP, type ScriptValue } from './script-functions.ts';

export type Path = { name: string; index?: number | '*' }[];

export type ScriptNode =
  | { kind: 'value'; value: ScriptValue }
  | { kind: 'ref'; path: Path }
  | { kind: 'var'; name: string; value?: ScriptNode }
  | { kind: 'set'; path: Path; value: ScriptNode }
  | { kind: 'if'; condition: ScriptNode; body: ScriptNode[]; otherwise: ScriptNode[] }
  | { kind: 'bin'; operator: string; left: ScriptNode; right: ScriptNode }
  | { kind: 'un'; operator: string; operand: ScriptNode }
  | { kind: 'call'; name: string; args: ScriptNode[] }
  | { kind: 'rows'; change: RowChangeKind; path: Path; args: ScriptNode[] };

/** `path` names the group that is repeated. */
export type RowChangeKind = 'add' | 'remove';

export interface CompiledXfaScript {
  body: ScriptNode[];
  js: boolean;
}

interface Token {
  kind: 'number' | 'text' | 'name' | 'operator' | 'end';
  text: string;
}

const NUMBER_OR_OPERATOR = String.raw`(?<number>(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?)|(?<operator>[=!]==|[=<>!]=|<>|&&|\|\||\S|\n)`;
const FORMCALC_TOKENS = new RegExp(
  String.raw`(?://|;)[^\n]*|(?<quote>")(?<text>(?:""|[^"])*)"?|(?<name>[A-Za-z_$!][\w$!]*)|${NUMBER_OR_OPERATOR}`,
  'g',
);
const JS_TOKENS = new RegExp(
  String.raw`//[^\n]*|/\*.*?(?:\*/|$)|(?<quote>["'])(?<text>(?:\\.|(?!\k<quote>).)*)\k<quote>?|(?<name>[A-Za-z_$][\w$]*)|${NUMBER_OR_OPERATOR}`,
  'gs',
);
const KEYWORDS = /^(if|then|elseif|else|endif|and|or|not|eq|ne|lt|gt|le|ge|null|var)$/i;
/** These would pass for names of fields, and what they guard would run regardless. */
const JS_KEYWORDS = /^(return|throw|while|for|do|try|function|switch|new|break)$/;
const FORMCALC_JUMPS = /^(return|throw|exit|break|continue|endfor|endwhile|endfunc)$/i;

/** The view does what these ask for by itself. */
const NEEDLESS_CALLS = /^xfa\.(form\.recalculate|layout\.relayout|host\.setFocus)$/;

/** From the loosest binding to the tightest; the first spelling names the operator. */
const LEVELS = [
  ['or | ||'],
  ['and & &&'],
  ['eq == ===', 'ne <> != !=='],
  ['le <=', 'ge >=', 'lt <', 'gt >'],
  ['+', '-'],
  ['*', '/', '%'],
].map((level) => level.map((spellings) => spellings.split(' ')));

/** Other characters behind a backslash mean themselves. */
const ESCAPES: Record<string, string> = { n: '\n', r: '\r', t: '\t' };

function tokenize(source: string, js: boolean): Token[] {
  return [...source.matchAll(js ? JS_TOKENS : FORMCALC_TOKENS)].flatMap(({ 0: text, groups }): Token[] => {
    const { quote, text: inner } = groups!;
    if (quote)
      return [
        {
          kind: 'text',
          text: js
            ? inner.replace(/\\(.)/gs, (_, letter: string) => ESCAPES[letter] ?? letter)
            : inner.replaceAll('""', '"'),
        },
      ];
    const kind = (['name', 'number', 'operator'] as const).find((one) => groups![one]);
    return kind ? [{ kind, text: text === '\n' ? ';' : text }] : [];
  });
}

/** A form names the manager of a group's rows "_Zeile" or "Zeile.instanceManager". */
export function groupOfRows(path: Path): Path | undefined {
  const last = path.at(-1);
  if (last?.name === 'instanceManager') return path.length > 1 ? path.slice(0, -1) : undefined;
  return last?.name.startsWith('_') ? [...path.slice(0, -1), { ...last, name: last.name.slice(1) }] : undefined;
}

class XfaScriptParser {
  at = 0;
  tokens: Token[];
  js: boolean;

  constructor(source: string, js: boolean) {
    this.tokens = tokenize(source, js);
    this.js = js;
  }

  peek(offset = 0): Token {
    return this.tokens[this.at + offset] ?? { kind: 'end', text: 'Ende' };
  }

  is(...texts: string[]): boolean {
    const { kind, text } = this.peek();
    return (kind === 'operator' || kind === 'name') && texts.includes(text.toLowerCase());
  }

  accept(...texts: string[]): boolean {
    const isThere = this.is(...texts);
    if (isThere) this.at++;
    return isThere;
  }

  take(expected?: string): Token {
    const token = this.peek();
    if (expected && !this.is(expected)) throw new Error(`„${expected}“ erwartet, „${token.text}“ gefunden.`);
    this.at++;
    return token;
  }

  separators(): void {
    while (this.is(';')) this.at++;
  }

  statements(...stops: string[]): ScriptNode[] {
    const nodes: ScriptNode[] = [];
    for (this.separators(); !this.is(...stops) && this.peek().kind !== 'end'; this.separators())
      nodes.push(this.statement());
    return nodes;
  }

  statement(): ScriptNode {
    if (this.accept('var'))
      return { kind: 'var', name: this.take().text, value: this.accept('=') ? this.expression() : undefined };
    if (this.accept('if')) return this.js ? this.jsIf() : this.formCalcIf();
    const node = this.expression();
    return node.kind === 'ref' && this.accept('=') ? { kind: 'set', path: node.path, value: this.expression() } : node;
  }

  formCalcIf(): ScriptNode {
    const condition = this.expression();
    this.separators();
    this.take('then');
    const body = this.statements('elseif', 'else', 'endif');
    if (this.accept('elseif')) return { kind: 'if', condition, body, otherwise: [this.formCalcIf()] };
    const otherwise = this.accept('else') ? this.statements('endif') : [];
    this.take('endif');
    return { kind: 'if', condition, body, otherwise };
  }

  jsIf(): ScriptNode {
    this.take('(');
    const condition = this.expression();
    this.take(')');
    const body = this.block();
    this.separators();
    return { kind: 'if', condition, body, otherwise: this.accept('else') ? this.block() : [] };
  }

  block(): ScriptNode[] {
    this.separators();
    if (!this.accept('{')) return [this.statement()];
    const nodes = this.statements('}');
    this.take('}');
    return nodes;
  }

  expression(): ScriptNode {
    const condition = this.binary(0);
    if (!this.js || !this.accept('?')) return condition;
    const body = [this.expression()];
    this.take(':');
    return { kind: 'if', condition, body, otherwise: [this.expression()] };
  }

  binary(level: number): ScriptNode {
    if (level === LEVELS.length) return this.unary();
    let left = this.binary(level + 1);
    for (;;) {
      const operator = LEVELS[level].find(
        (spellings) => (this.js || spellings[0] !== '%') && this.accept(...spellings),
      )?.[0];
      if (!operator) return left;
      left = { kind: 'bin', operator, left, right: this.binary(level + 1) };
    }
  }

  unary(): ScriptNode {
    this.separators();
    if (this.is('-', '+', 'not', '!')) return { kind: 'un', operator: this.take().text, operand: this.unary() };
    if (this.accept('null')) return { kind: 'value', value: null };
    if (this.accept('(')) {
      const inner = this.expression();
      this.take(')');
      return inner;
    }
    const { kind, text } = this.peek();
    if (kind === 'name') return this.reference();
    if (kind !== 'number' && kind !== 'text') throw new Error(`Unerwartet: „${text}“.`);
    this.at++;
    return { kind: 'value', value: kind === 'number' ? Number(text) : text };
  }

  segment(): Path[number] {
    const name = this.take().text;
    if (!this.accept('[')) return { name };
    const { kind, text } = this.take();
    if (kind !== 'number' && text !== '*') throw new Error(`Unerwartet: „${text}“.`);
    this.take(']');
    return { name, index: text === '*' ? text : Number(text) };
  }

  segments(): Path {
    const path = [this.segment()];
    while (this.peek(1).kind === 'name' && this.accept('.')) path.push(this.segment());
    return path;
  }

  path(): Path {
    const path = this.segments();
    if (path.at(-1)!.name !== 'resolveNode' || this.peek(1).kind !== 'text') return path;
    this.take('(');
    const named = new XfaScriptParser(this.take().text, this.js);
    const found = named.segments();
    if (named.peek().kind !== 'end') throw new Error(`Unerwartet: „${named.peek().text}“.`);
    this.take(')');
    return this.accept('.') ? [...found, ...this.segments()] : found;
  }

  reference(): ScriptNode {
    const path = this.path();
    const dotted = path.map(({ name }) => name).join('.');
    if (path[0].name === 'this') path[0].name = '$';
    if (/^xfa\.form(\.|$)/.test(dotted)) path.splice(0, 2);
    if (path[0]?.name === '$form') path.shift();
    if (this.accept('(')) return this.rows(path) ?? this.call(dotted);
    while (path.length > 1 && /^(rawValue|formattedValue|value)$/.test(path.at(-1)!.name)) path.pop();
    // What stands behind a value is something about it, such as its length.
    const isKeyword =
      path.some(({ name }) => /^(raw|formatted)Value$/.test(name)) ||
      path.some(({ name }) => KEYWORDS.test(name)) ||
      (this.js ? JS_KEYWORDS : FORMCALC_JUMPS).test(dotted);
    if (path.length === 0 || isKeyword) throw new Error(`„${dotted}“ ist kein Feld.`);
    return { kind: 'ref', path };
  }

  args(): ScriptNode[] {
    const args = this.is(')') ? [] : [this.expression()];
    while (this.accept(',')) args.push(this.expression());
    this.take(')');
    return args;
  }

  /** "_Zeile.addInstance(1)" or "Zeile.instanceManager.addInstance(1)" */
  rows(path: Path): ScriptNode | undefined {
    const change = /^(add|remove)Instance$/.exec(path.at(-1)?.name ?? '')?.[1] as RowChangeKind | undefined;
    const group = change && groupOfRows(path.slice(0, -1));
    return group && { kind: 'rows', change, path: group, args: this.args() };
  }

  call(written: string): ScriptNode {
    if (NEEDLESS_CALLS.test(written)) {
      this.args();
      return { kind: 'value', value: null };
    }
    const known = this.js
      ? JS_FUNCTION_MAP.get(written)
      : Object.keys(FORMCALC_FUNCTIONS).find((one) => one === written.toLowerCase());
    const name = written === 'xfa.host.messageBox' || written === 'app.alert' ? 'messagebox' : known;
    if (!name) {
      throw new Error(
        written.includes('.')
          ? `„${written}(…)“ führt Parvela nicht aus.`
          : `Die Funktion „${written}“ kennt Parvela nicht.`,
      );
    }
    const args = this.args();
    // JavaScript rounds to whole numbers, whatever else it is given.
    return { kind: 'call', name, args: written === 'Math.round' ? args.slice(0, 1) : args };
  }
}

/** Fails for everything beyond what is known here. */
export function compileXfaScript(source: string, contentType: string): CompiledXfaScript {
  const js = /javascript/i.test(contentType);
  return { body: new XfaScriptParser(source, js).statements(), js };
}
