/** Answers the interface, and only the interface: a frame with any other address gets nothing. */

import type { Answer } from '../preload/bridge.ts';
import { messageOf } from './log.ts';
import { isAppUrl } from './page/links.ts';
import type { Platform } from './platform.ts';

/** Content comes from the page unchecked. */
type RequestTable = Record<string, (...content: unknown[]) => unknown>;

export function answerRequests(platform: Platform, requests: RequestTable): void {
  for (const [channel, answer] of Object.entries(requests)) {
    platform.handle(channel, async (sender, ...content): Promise<Answer> => {
      try {
        if (!isAppUrl(sender)) throw new Error('Nicht erlaubt.');
        return { value: await answer(...content) };
      } catch (error) {
        return { error: messageOf(error) };
      }
    });
  }
}

export function takeMessages(platform: Platform, messages: Record<string, () => void>): void {
  for (const [channel, take] of Object.entries(messages)) {
    platform.listen(channel, (sender) => {
      if (isAppUrl(sender)) take();
    });
  }
}
