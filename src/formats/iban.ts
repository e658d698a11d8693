/** Tells a mistyped bank account number from a plausible one. */

/** Accepts the number in groups and in small letters. */
export function ibanCheckDigitsOk(text: string): boolean {
  const iban = text.replace(/\s/g, '').toUpperCase();
  if (!/^[A-Z]{2}\d{2}[A-Z0-9]{11,30}$/.test(iban)) return false;
  let rest = 0;
  for (const character of iban.slice(4) + iban.slice(0, 4)) {
    for (const digit of String(Number.parseInt(character, 36))) rest = (rest * 10 + Number(digit)) % 97;
  }
  return rest === 1;
}

/** "DE89 3704 0044 0532 0130 00" */
export function groupIban(iban: string): string {
  return iban.replace(/\s/g, '').replace(/.{4}/g, '$& ').trimEnd();
}

/** The number of the account alone, as older letters name it, with its leading zeros and without. */
export function accountNumbersOf(iban: string): string[] {
  const [, german, austrian] = /^(?:DE\d{10}(\d{10})|AT\d{7}(\d{11}))$/i.exec(iban) ?? [];
  const number = german ?? austrian;
  return number ? [number, number.replace(/^0+/, '')] : [];
}
