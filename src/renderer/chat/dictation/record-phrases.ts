import { encodeWav } from '../composer/attachments/wav.ts'
import { closeMicrophone, openMicrophone } from './microphone.ts'
import { createPhraseDetector, SAMPLE_RATE } from './phrase-detector.ts'

export interface Recording {
  deviceId?: string
  /** Ends it, also while it is still beginning. What was being said is the last phrase. */
  signal: AbortSignal
  /** A phrase as a WAV file. */
  onPhrase: (wav: Blob) => void
  /** The microphone has gone. */
  onLost: () => void
}

/** Listens until the signal comes. Answers once it listens, or rejects with the reason; its owner ends it then too. */
export async function recordPhrases({ deviceId, signal, onPhrase, onLost }: Recording): Promise<void> {
  const atEnd = (end: () => void) => (signal.aborted ? end() : signal.addEventListener('abort', end))
  if (signal.aborted) return
  const context = new AudioContext({ sampleRate: SAMPLE_RATE })
  atEnd(() => void context.close())
  await context.audioWorklet.addModule(new URL('audio-capture-worklet.js', location.href))
  if (signal.aborted) return

  // The last thing to wait for, so that it is never open before its owner can show that.
  const stream = await openMicrophone(deviceId)
  atEnd(() => closeMicrophone(stream))
  if (signal.aborted) return
  for (const track of stream.getTracks()) track.onended = onLost

  const detector = createPhraseDetector((samples) => onPhrase(encodeWav(samples, SAMPLE_RATE)))
  const capture = new AudioWorkletNode(context, 'audio-capture')
  capture.port.onmessage = ({ data }) => detector.hear(data)
  // Only what leads to the output is run, so it leads there, unheard.
  const silence = new GainNode(context, { gain: 0 })
  context.createMediaStreamSource(stream).connect(capture).connect(silence).connect(context.destination)
  atEnd(() => {
    capture.port.onmessage = null
    detector.endPhrase()
  })
}
