/** Which addresses of a foreign file may become links in a PDF. */

const ALLOWED = /^(https?|mailto):/i;

/** Undefined for paths, places inside the file, scripts and every other scheme. */
export function webLink(address: string | null | undefined): string | undefined {
  const trimmed = address?.trim();
  return trimmed && ALLOWED.test(trimmed) ? trimmed : undefined;
}
