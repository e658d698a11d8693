/** The design tokens: colours on their grounds, text styles, status marks. */

import { Hint } from '../controls/hint.tsx';
import { Section } from './section.tsx';

/**
 * The class names are written out in full because Tailwind finds them by reading the source text;
 * one put together as `bg-` plus the name would get no style.
 */
const GROUNDS = [
  ['canvas', 'bg-canvas'],
  ['surface', 'bg-surface'],
  ['sunken', 'bg-sunken'],
  ['viewer', 'bg-viewer'],
  ['hover', 'bg-hover'],
];

/**
 * Each entry sets a ground together with the text colour to be read on it, so the contrast of the
 * pair can be judged in each scheme.
 */
const TINTS = [
  ['Ausgewählt', 'bg-select text-select-ink'],
  ['Akzent', 'bg-accent-soft text-accent-ink'],
  ['Gültig', 'bg-ok-soft text-ok'],
  ['Hinweis', 'bg-warn-soft text-warn'],
  ['Ungültig', 'bg-danger-soft text-danger'],
];

/**
 * Returns two cards in a fragment, so they become separate cells of the gallery's grid: the first
 * spans both columns, the second takes one. Each ground repeats the same three texts, since a
 * colour that reads well on one may fail on another.
 */
export function Tokens() {
  return (
    <>
      <Section title="Flächen und Schrift" wide>
        <ul className="grid grid-cols-[repeat(auto-fit,minmax(9rem,1fr))] gap-3">
          {GROUNDS.map(([name, ground]) => (
            <li key={name} className={`rounded-panel border border-line p-4 ${ground}`}>
              <p className="text-label font-semibold">{name}</p>
              <Hint>Nebentext</Hint>
              <p className="text-caption text-faint">Blasser Text</p>
            </li>
          ))}
        </ul>
        <ul className="mt-4 flex flex-wrap gap-2">
          {TINTS.map(([name, tint]) => (
            <li key={name} className={`rounded-full px-3 py-1 text-caption font-semibold ${tint}`}>
              {name}
            </li>
          ))}
        </ul>
      </Section>
      <Section title="Textstile">
        <p className="text-h2">Vertrag über die Nutzung</p>
        <p className="mt-2 text-body">
          Fließtext: Alles geschieht auf deinem Gerät. Franz jagt im komplett verwahrlosten Taxi quer durch Bayern.
        </p>
        <p className="mt-2 text-label font-semibold">Beschriftung</p>
        <Hint>Kleiner Hinweis unter einem Feld</Hint>
      </Section>
    </>
  );
}
