/** What is wrong with an address and login before anything is sent, or null. */

import type { CloudConnection } from './webdav-client.ts';

export const EXAMPLE_ADDRESS = 'https://cloud.example.org';

export function connectionProblem({ url, user, password }: CloudConnection): string | null {
  if (!URL.canParse(url)) return `Die Adresse beginnt mit https://, etwa ${EXAMPLE_ADDRESS}.`;
  const { protocol, hostname } = new URL(url);
  if (protocol !== 'https:' && hostname !== 'localhost') {
    return 'Bitte eine Adresse mit https:// angeben; sonst gingen Passwort und Dateien unverschlüsselt durchs Netz.';
  }
  return user && password ? null : 'Benutzername und App-Passwort fehlen.';
}
