/*
 * Plays through one document's way through the protection panel: what is typed stays through a
 * repeated showChoice and after the tool is closed.
 */
import { expect, test } from 'vitest';
import { documentStore, type OpenDocument } from '../../../workspace/documents/document-store.ts';
import { changeChoice, passwordChoiceStore, showChoice } from './typed-password.ts';

test('a typed password outlasts a look at another document, and ends when the panel is opened anew', () => {
  const chooseTool = (tool: OpenDocument['tool']) =>
    documentStore.setState({ docs: [{ id: 'lease', tool } as OpenDocument] });
  const typed = () => passwordChoiceStore.getState().lease?.password;
  chooseTool('protect');
  showChoice('lease');
  changeChoice('lease', { password: 'Straßenbahn' });
  showChoice('lease');
  expect(typed()).toBe('Straßenbahn');
  chooseTool(null);
  expect(typed()).toBe('Straßenbahn');
  chooseTool('protect');
  // This call finds no open panel any more, unlike the second one, so it empties the fields.
  showChoice('lease');
  expect(typed()).toBeUndefined();
});
