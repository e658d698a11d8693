/** Sends a message at the interval it is given: a hidden page's own timers run only once a minute. */

self.onmessage = ({ data: every }: MessageEvent<number>) => {
  setInterval(() => self.postMessage(null), every);
};
