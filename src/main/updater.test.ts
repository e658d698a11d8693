/*
 * Drives the updater through a whole update without a network or an installer. `Service` is an
 * event emitter with recorded methods, so a test emits what the update library would report and
 * then looks at the state, the announced phases and the calls made. `start` builds a fresh updater
 * each time and returns once its first check has been made.
 */
import { EventEmitter } from 'node:events';
import { afterEach, expect, test, vi } from 'vitest';
import type { UpdateService } from './platform.ts';
import { setupUpdater, updateFeedUrl } from './updater.ts';

const FEED = 'https://updates.example/download/';

class Service extends EventEmitter {
  /**
   * Reports only that a check began. Its outcome is left to the test, which emits the next event
   * itself.
   */
  checkForUpdates = vi.fn(async () => this.emit('checking-for-update'));
  downloadUpdate = vi.fn(async () => []);
  quitAndInstall = vi.fn();
  setFeedURL = vi.fn();
}

afterEach(() => void vi.useRealTimers());

/**
 * `closes` is what the window answers when asked to close; false stands for a page that wants to
 * stay.
 */
async function start({ feed = FEED, packaged = true, closes = true } = {}) {
  const service = new Service();
  const window = { close: vi.fn(async () => closes), reopen: vi.fn() };
  const announced: string[] = [];
  const updater = setupUpdater({
    feed,
    packaged,
    window,
    log: () => {},
    announce: ({ phase }) => void announced.push(phase),
    load: async () => service as unknown as UpdateService,
  });
  // With no feed or unpackaged, no check will come, so the condition holds at once instead of
  // running into the timeout.
  await expect.poll(() => service.checkForUpdates.mock.calls.length > 0 || !feed || !packaged).toBe(true);
  return { service, window, announced, updater };
}

test('"load and restart" loads, then restarts a moment after the end', async () => {
  vi.useFakeTimers();
  const { service, updater, announced } = await start();
  updater.install();
  // Before an update is known, `install` has nothing to load and does nothing.
  expect(service.downloadUpdate).not.toHaveBeenCalled();
  service.emit('update-available', { version: '2.0' });
  updater.install();
  service.emit('download-progress', { percent: 37.6 });
  expect(updater.state()).toEqual({ phase: 'downloading', version: '2.0', percent: 37.6 });
  // A check during the download is ignored: the count stays at the one from the start.
  updater.check();
  expect(service.checkForUpdates).toHaveBeenCalledTimes(1);
  service.emit('update-downloaded', { version: '2.0' });
  expect(service.quitAndInstall).not.toHaveBeenCalled();
  // The restart waits on a timer, so the fake clock has to move before it can happen.
  await vi.advanceTimersByTimeAsync(1200);
  expect(service.quitAndInstall).toHaveBeenCalledTimes(1);
  // `downloading` appears once, although both the second `install` and the progress event belong
  // to that phase.
  expect(announced).toEqual(['idle', 'checking', 'available', 'downloading', 'ready']);
});

test('unsaved work that keeps the window open keeps the installer away', async () => {
  const { service, updater, window } = await start({ closes: false });
  service.emit('update-downloaded', { version: '2.0' });
  updater.install();
  await expect.poll(() => window.close).toHaveBeenCalled();
  expect(service.quitAndInstall).not.toHaveBeenCalled();
  // Still `ready`, so the loaded update isn't lost when the window stays open.
  expect(updater.state().phase).toBe('ready');
});

test('an installer that fails to start gives the window back; an error is no sign of being up to date', async () => {
  const { service, updater, window } = await start();
  service.emit('update-downloaded', { version: '2.0' });
  updater.install();
  await expect.poll(() => service.quitAndInstall).toHaveBeenCalled();
  service.emit('error', new Error('no signature'));
  expect(window.reopen).toHaveBeenCalled();
  expect(updater.state()).toEqual({ phase: 'idle' });
});

test('without a safe address, or run from its sources, the program never looks', async () => {
  expect(updateFeedUrl(' https://updates.example/ ')).toBe('https://updates.example/');
  // Anything but HTTPS gives an empty address, which switches updates off like the empty feed
  // below.
  expect(updateFeedUrl('http://updates.example/')).toBe('');
  for (const off of [await start({ feed: '' }), await start({ packaged: false })]) {
    off.updater.check();
    expect(off.updater.state()).toEqual({ phase: 'off' });
    expect(off.service.checkForUpdates).not.toHaveBeenCalled();
  }
});
