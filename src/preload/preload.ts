/** Runs before the interface, in a context of its own, and gives the page the bridge. The page sees nothing else of the host. */

import { contextBridge, ipcRenderer } from 'electron';
import {
  type Answer,
  BRIDGE_NAME,
  CHANNELS,
  CONTEXT_ARGUMENT,
  type DesktopBridge,
  type DesktopContext,
} from './bridge.ts';

function readContext(): DesktopContext {
  const fallback: DesktopContext = { platform: process.platform, version: '', language: 'en' };
  const argument = process.argv.find((text) => text.startsWith(CONTEXT_ARGUMENT));
  try {
    return { ...fallback, ...JSON.parse(argument?.slice(CONTEXT_ARGUMENT.length) ?? '{}') };
  } catch {
    return fallback;
  }
}

function subscribe<Content>(channel: string, callback: (content: Content) => void): () => void {
  const listener = (_event: unknown, content: Content) => callback(content);
  ipcRenderer.on(channel, listener);
  return () => void ipcRenderer.off(channel, listener);
}

/** The interface subscribes some time after the page has loaded. What the host sends before that waits here. */
function subscribeWithBacklog<Content>(channel: string): (callback: (content: Content) => void) => () => void {
  const backlog: Content[] = [];
  let stopKeeping: (() => void) | null = subscribe<Content>(channel, (content) => backlog.push(content));
  return (callback) => {
    stopKeeping?.();
    stopKeeping = null;
    const end = subscribe(channel, callback);
    for (const content of backlog.splice(0)) callback(content);
    return end;
  };
}

async function request<Value>(channel: string, ...content: unknown[]): Promise<Value> {
  const answer: Answer = await ipcRenderer.invoke(channel, ...content);
  if ('error' in answer) throw new Error(answer.error);
  return answer.value as Value;
}

function createBridge(): DesktopBridge {
  return {
    ...readContext(),
    onOpenFiles: subscribeWithBacklog(CHANNELS.openFiles),
    onOpenRequest: subscribeWithBacklog(CHANNELS.openRequest),
    chooseFiles: (options) => request(CHANNELS.chooseFiles, options),
    choosePlace: (options) => request(CHANNELS.choosePlace, options),
    reread: ({ path, ticket }) => request(CHANNELS.reread, path, ticket),
    look: ({ path, ticket }) => request(CHANNELS.look, path, ticket),
    save: (path, bytes) => request(CHANNELS.save, path, bytes),
    reportProtectedChanges: (exist) => void request(CHANNELS.protectedChanges, exist),
    pdfService: {
      status: () => request(CHANNELS.serviceStatus),
      install: () => request(CHANNELS.serviceInstall),
      remove: () => request(CHANNELS.serviceRemove),
    },
    defaults: {
      status: () => request(CHANNELS.defaultStatus),
      choose: () => request(CHANNELS.defaultChoose),
    },
    updates: {
      onState: (callback) => {
        const end = subscribe(CHANNELS.updateState, callback);
        request<Parameters<typeof callback>[0]>(CHANNELS.currentUpdate).then(callback, () => {});
        return end;
      },
      check: () => ipcRenderer.send(CHANNELS.updateCheck),
      install: () => ipcRenderer.send(CHANNELS.updateInstall),
    },
  };
}

if (location.protocol === 'app:') contextBridge.exposeInMainWorld(BRIDGE_NAME, createBridge());
