/** The cipher of Type 1 fonts. Its keys are part of the format and known to all. */

/** For everything behind the readable beginning. */
export const WHOLE_KEY = 55665;
export const GLYPH_KEY = 4330;

export function type1Cipher(bytes: Uint8Array, firstKey: number, direction: 'encrypt' | 'decrypt'): Uint8Array {
  let key = firstKey;
  return bytes.map((byte) => {
    const value = byte ^ (key >> 8);
    const secret = direction === 'encrypt' ? value & 255 : byte;
    key = ((secret + key) * 52845 + 22719) & 0xffff;
    return value;
  });
}
