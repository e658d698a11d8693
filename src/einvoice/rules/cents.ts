/** Amounts are compared and added in whole cents: as floating-point numbers 0.1 + 0.2 isn't 0.3. */

type Amount = number | undefined;

/**
 * The small shift makes 0.285, which is stored a little below that, 29 cents. Large amounts are stored less exactly, so
 * it grows with them.
 */
export function toCents(amount: Amount): number {
  if (amount === undefined) return 0;
  const cents = Math.abs(amount) * 100;
  return Math.sign(amount) * Math.round(cents + 1e-9 + cents * 1e-15) + 0;
}

/** What isn't stated is equal to nothing; a missing second amount counts as 0. */
export function sameCents(stated: Amount, other: Amount): boolean {
  return stated !== undefined && toCents(stated) === toCents(other);
}

export function sumCents(amounts: readonly Amount[]): number {
  return amounts.reduce((sum: number, amount) => sum + toCents(amount), 0) / 100;
}

export function roundCents(amount: number): number {
  return toCents(amount) / 100;
}
