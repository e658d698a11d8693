/** How an organisation lets documents of each protection level go outside, as "richtlinien.json" says it. */

export const PROTECTION_LEVELS = [
  { id: 'oeffentlich', label: 'Öffentlich' },
  { id: 'intern', label: 'Intern' },
  { id: 'vertraulich', label: 'Vertraulich' },
  { id: 'streng', label: 'Streng vertraulich' },
] as const;

/**
 * Taken from the list above, whose order runs from the loosest level to the strictest.
 * `stricterLevel` ranks by that order, so a new level has to be put in its proper place.
 */
export type LevelId = (typeof PROTECTION_LEVELS)[number]['id'];

const WAYS = ['frei', 'verschluesselt', 'nein'] as const;

/** The fields are named as in the file. */
export interface LevelRule {
  /**
   * "verschluesselt" makes a password compulsory, and "nein" forbids the copy whatever else the
   * rule says.
   */
  weitergeben: (typeof WAYS)[number];
  bereinigen: boolean;
  /** May hold {empfänger} and {datum}. */
  wasserzeichen: string | null;
}

export interface SharingPolicy {
  /** Of the organisation. */
  name: string | null;
  /** The level of documents without one. */
  standard: LevelId;
  /** Copies carry their level in the header. */
  kennzeichnen: boolean;
  stufen: Record<LevelId, LevelRule>;
}

/**
 * Applies as it stands without a policy of the organisation's own, and fills the gaps of one that
 * is incomplete. `validatePolicy` must not change it, because later calls start from it again.
 */
export const DEFAULT_POLICY: SharingPolicy = {
  name: null,
  standard: 'intern',
  kennzeichnen: true,
  stufen: {
    oeffentlich: { weitergeben: 'frei', bereinigen: false, wasserzeichen: null },
    intern: { weitergeben: 'frei', bereinigen: true, wasserzeichen: null },
    vertraulich: {
      weitergeben: 'verschluesselt',
      bereinigen: true,
      wasserzeichen: 'Vertraulich – für {empfänger}, {datum}',
    },
    streng: { weitergeben: 'nein', bereinigen: true, wasserzeichen: null },
  },
};

/** The policy can't be read, or it forbids something. */
export class PolicyError extends Error {
  /**
   * `shareDocument` tells these errors apart with `instanceof` and returns them to the dialog as a
   * value, so the message is written for the person reading it.
   */
  override name = 'PolicyError';
}

export function levelLabel(level: LevelId): string {
  // The assertion holds because `LevelId` is made from the ids in this very list.
  return PROTECTION_LEVELS.find(({ id }) => id === level)!.label;
}

/** Undefined where a document without a level counts, whose level the organisation sets. */
export function stricterLevel(a: LevelId | undefined, b: LevelId | undefined): LevelId | undefined {
  // A missing level ranks as the default "intern", at index 1. Against "oeffentlich" at 0 the
  // missing one wins and undefined is returned; against "vertraulich" at 2 it loses.
  const rank = (level = DEFAULT_POLICY.standard) => PROTECTION_LEVELS.findIndex(({ id }) => id === level);
  // With equal ranks, "intern" and undefined give undefined, and two equal levels give that level.
  if (rank(a) === rank(b)) return a && b;
  return rank(a) > rank(b) ? a : b;
}

const LEVEL_IDS = PROTECTION_LEVELS.map(({ id }) => id).join(', ');
const isLevelId = (value: unknown): value is LevelId => PROTECTION_LEVELS.some(({ id }) => id === value);
/**
 * `Object` turns null and undefined into an empty object, so a missing section reads like one
 * without fields, and destructuring it doesn't throw.
 */
const fieldsOf = (value: unknown) => Object(value) as Record<string, unknown>;
const flagOr = (value: unknown, otherwise: boolean) => (typeof value === 'boolean' ? value : otherwise);
/**
 * Returns the text untrimmed; anything else, blank strings included, becomes null.
 */
const textOf = (value: unknown) => (typeof value === 'string' && value.trim() ? value : null);

function validateRule(level: LevelId, given: unknown): LevelRule {
  const standard = DEFAULT_POLICY.stufen[level];
  // Defaults in destructuring replace undefined alone. A watermark of null therefore switches the
  // default one off, while null for `weitergeben` is kept and refused below.
  const { weitergeben = standard.weitergeben, bereinigen, wasserzeichen = standard.wasserzeichen } = fieldsOf(given);
  const way = WAYS.find((known) => known === weitergeben);
  if (!way) throw new PolicyError(`„weitergeben“ bei „${level}“ muss frei, verschluesselt oder nein sein.`);
  return {
    weitergeben: way,
    bereinigen: flagOr(bereinigen, standard.bereinigen),
    wasserzeichen: textOf(wasserzeichen),
  };
}

/** What the file leaves out keeps its default. */
export function validatePolicy(json: unknown): SharingPolicy {
  if (typeof json !== 'object' || json === null) throw new PolicyError('Die Richtlinie ist kein JSON-Objekt.');
  const { name, standard = DEFAULT_POLICY.standard, kennzeichnen, stufen: rules } = fieldsOf(json);
  if (!isLevelId(standard)) throw new PolicyError(`„standard“ muss eine der Stufen sein: ${LEVEL_IDS}.`);
  // A shallow copy is enough, since the loop replaces whole rules and never changes one in place.
  const stufen = { ...DEFAULT_POLICY.stufen };
  for (const [level, rule] of Object.entries(fieldsOf(rules))) {
    // An unknown level is an error and isn't skipped, so a misspelt id can't quietly leave the
    // default rule in force.
    if (!isLevelId(level)) throw new PolicyError(`Die Stufe „${level}“ gibt es nicht. Erlaubt sind ${LEVEL_IDS}.`);
    stufen[level] = validateRule(level, rule);
  }
  return { name: textOf(name)?.trim() ?? null, standard, kennzeichnen: flagOr(kennzeichnen, true), stufen };
}

export function namesRecipient({ wasserzeichen }: LevelRule): boolean {
  // Both spellings count, in upper or lower case. A watermark with {datum} alone needs no
  // recipient.
  return /\{empf(ä|ae)nger\}/i.test(wasserzeichen ?? '');
}

/**
 * Puts a rule into one sentence for the dialog. The default for "intern" gives "Darf nach außen,
 * bereinigt."; a ban returns at once, because cleaning and watermark mean nothing without a copy.
 */
export function describeLevelRule({ weitergeben, bereinigen, wasserzeichen }: LevelRule): string {
  if (weitergeben === 'nein') return 'Darf nicht nach außen weitergegeben werden.';
  const way = weitergeben === 'verschluesselt' ? 'Nach außen nur mit Kennwort' : 'Darf nach außen';
  const parts = [
    bereinigen && 'bereinigt',
    wasserzeichen && 'mit Wasserzeichen für die Empfängerin oder den Empfänger',
  ];
  const also = parts.filter(Boolean).join(' und ');
  return also ? `${way}, ${also}.` : `${way}.`;
}
