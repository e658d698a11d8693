/** Texts written in digits, two for each byte. */

export const isSoundHex = (digits: string) => /^(\s*[\da-f]\s*[\da-f])*\s*$/i.test(digits);

/** Readers pass over all other signs and complete the last pair. */
export function soundHex(digits: string): string {
  const kept = digits.replace(/[^\da-f]/gi, '');
  return kept.length % 2 === 1 ? `${kept}0` : kept;
}
