/** Validates an invoice against its official XML schema, in a worker of its own. */

import { withoutXmlDeclaration } from '../../formats/xml.ts';
import type { InvoiceRuleResult } from '../rules/rule-values.ts';
import { loadSchemaSet } from './schema-files.ts';
import { detectSchemaSet } from './schema-set.ts';

interface SchemaValidation {
  label: string;
  valid: boolean;
  /** The first ones, each with its line. */
  errors: string[];
}

const MOST_ERRORS = 20;

/** In pages of 64 KiB. */
const MEMORY = { initialMemoryPages: 512, maxMemoryPages: 4096 };

const FILE_NAME = 'rechnung.xml';

/** The validator repeats file and kind of the error in front, and writes the namespace into every name. */
function readableError(message: string, line: number | undefined): string {
  const text = message
    .replace(/^.*rechnung\.xml:\d+:\s*/, '')
    .replace(/^(element \S+: )?Schemas validity error : /, '')
    .replace(/\{[^{}]*\}/g, '');
  return (line ? `Zeile ${line}: ` : '') + text.trim();
}

/**
 * The validator takes a date with blanks or line breaks around it for a wrong one, though the schema allows them. They
 * move into the tags, so that errors still name the right line.
 */
function withBareDates(text: string): string {
  return text.replace(/>(\s*)(\d{4}-\d\d-\d\d[\dT:.Z+-]*)(\s*)(<\/[\w:.-]+)/g, '$1>$2$4$3');
}

async function validateInvoiceSchema(text: string): Promise<SchemaValidation | undefined> {
  const choice = detectSchemaSet(text);
  if (!choice) return undefined;
  const [set, { validateXML }] = await Promise.all([loadSchemaSet(choice.key), import('xmllint-wasm')]);
  const main = choice.main ?? set.main;
  const schema = set.files.filter(({ fileName }) => fileName === main);
  const { valid, errors } = await validateXML({
    xml: [{ fileName: FILE_NAME, contents: withBareDates(withoutXmlDeclaration(text)) }],
    schema,
    preload: set.files.filter((file) => !schema.includes(file)),
    ...MEMORY,
    // Attached documents make single texts of more than ten million letters.
    modifyArguments: (args) => ['--huge', ...args],
  });
  return {
    label: choice.label,
    valid,
    errors: errors.slice(0, MOST_ERRORS).map(({ message, loc }) => readableError(message, loc?.lineNumber)),
  };
}

/** Nothing when no schema applies. Never fails: a schema that can't be checked is no error of the invoice. */
export async function checkInvoiceSchema(text: string): Promise<InvoiceRuleResult | undefined> {
  try {
    const validation = await validateInvoiceSchema(text);
    if (!validation) return undefined;
    const { label, valid, errors } = validation;
    return {
      id: 'XSD',
      ok: valid,
      text: valid
        ? `Aufbau nach dem Schema ${label}.`
        : `Der Aufbau weicht vom Schema ${label} ab. ${errors.join(' · ')}`,
      level: 'error',
    };
  } catch (error) {
    const reason = (error as Partial<Error> | undefined)?.message || 'unbekannter Fehler';
    return { id: 'XSD', ok: false, text: `Das Schema ließ sich nicht prüfen: ${reason}`, level: 'warning' };
  }
}
