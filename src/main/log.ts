/** The host's only log: lines on the standard output. */

export function log(message: string): void {
  process.stdout.write(`[parvela] ${message}\n`);
}

export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));
