/*
 * Compares message ids, attribute names and variables of the German file with the English texts
 * embedded in the engine's bundle, so that a missing and a surplus message both fail.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';

/** Every message with its attributes, and the variables it uses. */
function messagesOf(text: string): Map<string, string> {
  const messages = new Map<string, string>();
  // The lookahead splits before an id at the start of a line, so indented attributes stay with
  // their message.
  for (const part of text.split(/^(?=[\w-]+ =)/m)) {
    const id = part.match(/^[\w-]+(?= =)/)?.[0];
    if (!id) continue;
    const attributes = [...part.matchAll(/^\s+\.([\w-]+) =/gm)].map(([, name]) => name);
    const variables = [...new Set([...part.matchAll(/\$\w+/g)].map(([name]) => name))];
    messages.set(id, JSON.stringify([attributes.sort(), variables.sort()]));
  }
  return messages;
}

test('every control of the rendering engine has its German text', () => {
  const engine = readFileSync('node_modules/pdfjs-dist/web/pdf_viewer.mjs', 'utf8');
  const [, english] = engine.match(/const text = ("pdfjs-(?:[^"\\]|\\.)*");/)!;
  const german = readFileSync('data/l10n/de/viewer.ftl', 'utf8');
  expect(messagesOf(german)).toEqual(messagesOf(JSON.parse(english)));
});
