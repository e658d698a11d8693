/** The rules of the pre-check that several files look for. */

/** What is required, by the id of the finding. */
export const OBJECT_RULES = {
  limits: 'Zahlen, Texte und Seiten in den Grenzen von PDF/A',
  profiles: 'Farbprofile in einer Fassung, die PDF/A kennt',
  colours: 'Beschreibung jeder Sonderfarbe',
  pictures: 'Bilder in einer Form, die PDF/A kennt',
  drawing: 'Nur Zeichenbefehle und Überblendungen, die PDF/A kennt',
  'font-entries': 'Schriften vollständig beschrieben',
  'annotation-looks': 'Anmerkungen mit genau einem Erscheinungsbild und erlaubten Merkmalen',
  'known-actions': 'Nur Aktionen, die PDF/A kennt, und keine selbsttätigen',
  'layer-lists': 'Ebenen benannt und vollständig aufgeführt',
  letters: 'Jedes Zeichen mit seiner Bedeutung',
  tags: 'Vollständig getaggt (Stufe A)',
  'further-entries': 'Keine Angaben, die PDF/A ausschließt',
} as const;

export type ObjectRule = keyof typeof OBJECT_RULES;

/** Gives the details of what breaks a rule. */
export type Report = (rule: ObjectRule, detail: string) => void;

export interface PdfaClaim {
  part: number;
  /** "A", "B" or "U"; in the fourth part "E" for technical drawings, "F" for files of any kind, else "B". */
  conformance: string;
}

/** Actions and comments that only the fourth part knows, at all of its levels and at single ones. */
const ADDED_LATER = {
  all: ['JavaScript', 'RichMediaExecute', 'GoToDp', 'Projection'],
  E: ['SetOCGState', 'GoTo3DView', '3D', 'RichMedia'],
  F: ['FileAttachment'],
};

export function isAddedLater({ part, conformance }: PdfaClaim, name: string): boolean {
  const ofLevel = conformance === 'E' || conformance === 'F' ? ADDED_LATER[conformance] : [];
  return part > 3 && [...ADDED_LATER.all, ...ofLevel].includes(name);
}
