/**
 * Takes out of the engine's worker what hardly a first page needs: all that reads and lays out XFA forms, which also reads
 * comments with formatted text. It lies in a file beside the worker, which fetches it when the first document asks for it.
 *
 * The engine can already start a task again when a piece of a large file is missing. A missing part of the program is met
 * in the same way.
 */

import { createHash } from 'node:crypto';
import { parseSync } from 'vite';
import { find, pattern } from './engine-patterns.mjs';

/** What the files with these parts are called. */
export const LATE_PARTS = /^forms-\w+\.mjs$/;

/** The ways from the rest of the worker into these parts. */
const ENTRIES = ['XFAFactory', 'getXfaFontName', 'getXfaFontDict'];

/** Calls `visit` for each name that isn't one of a member. Local names are among them. */
function visitNames(node, visit) {
  if (Array.isArray(node)) for (const part of node) visitNames(part, visit);
  if (!node || typeof node !== 'object' || typeof node.type !== 'string') return;
  if (node.type === 'Identifier') visit(node.name);
  for (const [key, part] of Object.entries(node)) {
    const isMember = (key === 'property' || key === 'key') && !node.computed && !node.shorthand;
    if (!isMember || part?.type !== 'Identifier') visitNames(part, visit);
  }
}

const namesIn = (node) => {
  const names = new Set();
  visitNames(node, (name) => names.add(name));
  return names;
};

/** The declarations and other statements of the script, in their order. */
function listParts(script) {
  const { program, errors } = parseSync('worker.mjs', script);
  if (errors.length) throw new Error(`The rendering engine's worker can't be read: ${errors[0].message}`);
  return program.body.flatMap((statement) => {
    const textOf = ({ start, end }) => script.slice(start, end);
    if (statement.type === 'VariableDeclaration') {
      return statement.declarations.map((one) => ({
        text: `${statement.kind} ${textOf(one)};`,
        declared: namesIn(one.id),
        used: namesIn(one),
        isFixed: statement.kind === 'const',
      }));
    }
    const isNamed = /^(Class|Function)Declaration$/.test(statement.type);
    const declared = new Set(isNamed ? [statement.id.name] : []);
    return [{ text: textOf(statement), declared, used: namesIn(statement), isFixed: true }];
  });
}

/** All that is needed to run these. A local name that is also one of the script's counts as that: this errs on the safe side. */
function withNeeded(parts, first) {
  const declaring = new Map(parts.flatMap((part) => [...part.declared].map((name) => [name, part])));
  const needed = new Set(first);
  for (const { used } of needed) {
    for (const name of used) if (declaring.has(name)) needed.add(declaring.get(name));
  }
  return needed;
}

/** What the engine says of a form when these parts can't be fetched. `src/pdf/render-document.ts` looks for it. */
const MISSING = 'late parts are missing';

/** Milliseconds that a page waits for the formats of its comments. A broken line may never answer. */
const PATIENCE = 3000;

/**
 * Who asks for these parts before they are there ends with an error, waits for them, and starts again. A comment has its
 * text without formats, too, and those read later may get them.
 */
const WAITING = `
  class MissingPart extends MissingDataException {
    constructor(isNeeded) {
      super(0, 0);
      this.isNeeded = isNeeded;
    }
  }
  let lateParts;
  let isPlain = false;
  let XFAFactory = class {
    constructor() {
      throw new MissingPart(true);
    }
    static getRichTextAsHtml(text) {
      if (!isPlain) throw new MissingPart(false);
      loadLateParts().catch(() => {});
      return typeof text === 'string' ? { str: text.replace(/<[^>]*>/g, ' ').trim() } : null;
    }
  };
  let getXfaFontName, getXfaFontDict;
  function loadLateParts() {
    lateParts ??= import('./FILE').then(
      (file) => {
        [XFAFactory, getXfaFontName, getXfaFontDict] = file.default(SHARED);
      },
      () => {
        lateParts = null;
        throw new Error('${MISSING}');
      },
    );
    return lateParts;
  }
  async function waitForPart(error) {
    if (!(error instanceof MissingPart)) throw error;
    if (error.isNeeded) return loadLateParts();
    const patience = new Promise((resolve) => setTimeout(resolve, ${PATIENCE}));
    await Promise.race([loadLateParts(), patience]).catch(() => {});
    isPlain = true;
  }
`;

function withWaiting(worker) {
  const changes = [
    [
      'async ensure(e,t,a){const n=e[t];return"function"==typeof n?n.apply(e,a):n}',
      () =>
        'async ensure(e,t,a){try{const n=e[t];return"function"==typeof n?await n.apply(e,a):n}catch(n){await waitForPart(n);return this.ensure(e,t,a)}}',
    ],
    [
      'if(!(n instanceof MissingDataException))throw n;await this.requestRange(',
      (found) => `if(n instanceof MissingPart){await waitForPart(n);return this.ensure(e,t,a)}${found}`,
    ],
    // The only one that makes annotations without such a way back.
    [
      'static async createNewPrintAnnotation(e,t,a,n){',
      (found) => `${found}if(a.oldAnnotation?.has("RC"))await waitForPart(new MissingPart(false));`,
    ],
  ];
  return changes.reduce((code, [place, change]) => code.replace(find(code, pattern(place))[0], change), worker);
}

/** The program moves pages itself. */
const withoutPageEditor = (worker) =>
  worker.replace(find(worker, /[\w$]+\.on\("ExtractPages",.*?(?=[\w$]+\.on\(")/s)[0], '');

export function withoutLateParts(worker) {
  const parts = listParts(withWaiting(withoutPageEditor(worker)));
  const isEntry = ({ declared }) => ENTRIES.some((name) => declared.has(name));
  const entries = parts.filter(isEntry);
  if (entries.length !== ENTRIES.length) throw new Error(`The rendering engine no longer has all of ${ENTRIES}`);
  const others = parts.filter((part) => !isEntry(part));
  const forOthers = withNeeded(
    others,
    others.filter(({ declared }) => !declared.size),
  );
  const forEntries = withNeeded(parts, entries);

  const textOf = (chosen) => chosen.map(({ text }) => text).join('\n');
  const lateOnly = parts.filter((part) => forEntries.has(part) && !forOthers.has(part));
  const usedLate = new Set(lateOnly.flatMap(({ used }) => [...used]));
  const shared = [...forOthers].flatMap(({ declared, isFixed }) => {
    const names = [...declared].filter((name) => usedLate.has(name));
    if (names.length && !isFixed) throw new Error(`The rendering engine changes ${names}, which its late parts use`);
    return names;
  });
  const late = `export default (${shared}) => {\n${textOf(lateOnly)}\nreturn [${ENTRIES}];\n};`;
  const rest = textOf(parts.filter((part) => forOthers.has(part))) + WAITING;
  // Only with its own worker do its names fit.
  const digest = createHash('sha256').update(rest).update(late).digest('hex').slice(0, 10);
  const lateName = `forms-${digest}.mjs`;
  const early = rest.replace(/FILE(?='\))/, () => lateName).replace('default(SHARED)', () => `default(${shared})`);
  return { early, late, lateName };
}
