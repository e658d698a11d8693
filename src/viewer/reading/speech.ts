/** The platform's speech: voices, and one sentence at a time. */

import { settingsStore } from '../../workspace/settings/settings.ts';

/** Some platforms list their voices only a while after they were first asked. */
const VOICES_WAIT_MS = 1500;

/** Without any voice, some browsers keep a sentence for ever and report neither its end nor a failure. */
const START_WAIT_MS = 2000;

export function canSpeak(): boolean {
  return 'speechSynthesis' in window && 'SpeechSynthesisUtterance' in window;
}

async function platformVoices(): Promise<SpeechSynthesisVoice[]> {
  const voices = speechSynthesis.getVoices();
  if (voices.length > 0) return voices;
  await new Promise<void>((resolve) => {
    const finish = () => {
      speechSynthesis.removeEventListener('voiceschanged', finish);
      clearTimeout(timer);
      resolve();
    };
    speechSynthesis.addEventListener('voiceschanged', finish);
    const timer = setTimeout(finish, VOICES_WAIT_MS);
  });
  return speechSynthesis.getVoices();
}

/** Voices that speak on this device come first. Undefined leaves the choice to the platform. */
export async function pickVoice(language: string): Promise<SpeechSynthesisVoice | undefined> {
  const wanted = language.toLowerCase();
  const voices = (await platformVoices()).filter(({ lang }) => lang.toLowerCase().startsWith(wanted.slice(0, 2)));
  const local = voices.filter(({ localService }) => localService);
  return local.find(({ lang }) => lang.toLowerCase() === wanted) ?? local[0] ?? voices[0];
}

/** Some browsers have their voices on a server. Without a chosen voice, the platform takes its default one. */
export function speaksOverNetwork(voice: SpeechSynthesisVoice | undefined): boolean {
  const voices = speechSynthesis.getVoices();
  return (voice ?? voices.find((other) => other.default) ?? voices[0])?.localService === false;
}

/** Held until it has ended: the browser may drop an utterance that nobody knows, and with it the news of its end. */
let current: SpeechSynthesisUtterance | null = null;

/** False when the platform couldn't speak the sentence. One that was cut off counts as spoken. */
export function speakSentence(text: string, language: string, voice?: SpeechSynthesisVoice): Promise<boolean> {
  return new Promise((resolve) => {
    const utterance = new SpeechSynthesisUtterance(text);
    utterance.lang = language;
    if (voice) utterance.voice = voice;
    utterance.rate = settingsStore.getState().speechRate;
    const finish = (spoken: boolean) => {
      clearTimeout(startWait);
      if (current === utterance) current = null;
      resolve(spoken);
    };
    const startWait = setTimeout(() => {
      if (speechSynthesis.getVoices().length === 0) finish(false);
    }, START_WAIT_MS);
    utterance.onstart = () => clearTimeout(startWait);
    utterance.onend = () => finish(true);
    utterance.onerror = ({ error }) => finish(error === 'canceled' || error === 'interrupted');
    current = utterance;
    speechSynthesis.speak(utterance);
  });
}
