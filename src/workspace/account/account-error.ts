/** What a form of the account dialog says when something failed. */

import { AccountError } from './account-api.ts';

export function accountMessage(error: unknown): string {
  return error instanceof AccountError ? error.message : 'Das hat nicht geklappt.';
}
