import { errorText } from '../../../shared/error-text.ts'

const FOR_SPEECH = { echoCancellation: true, noiseSuppression: true, autoGainControl: true }

const nameOf = (error: unknown) => (error as { name?: string } | null)?.name
const isMissing = (error: unknown) => nameOf(error) === 'NotFoundError' || nameOf(error) === 'OverconstrainedError'

/** The microphone with this id. Without one, or when it is not plugged in, the system's own. */
export async function openMicrophone(deviceId?: string): Promise<MediaStream> {
  if (!deviceId) return navigator.mediaDevices.getUserMedia({ audio: FOR_SPEECH })
  try {
    return await navigator.mediaDevices.getUserMedia({ audio: { ...FOR_SPEECH, deviceId: { exact: deviceId } } })
  } catch (error) {
    if (!isMissing(error)) throw error
    return openMicrophone()
  }
}

export function closeMicrophone(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop()
}

/** The browser says only "Permission denied", and not of what. */
export function microphoneFailureText(error: unknown): string {
  const text = errorText(error)
  if (nameOf(error) === 'NotAllowedError')
    return `Vesk may not use the microphone (${text}). Allow it in the system’s privacy settings, then try again.`
  if (nameOf(error) === 'NotFoundError') return `No microphone was found (${text}). Connect one, then try again.`
  if (nameOf(error) === 'NotReadableError')
    return `The microphone could not be opened (${text}). Another program may be using it.`
  return text
}

/** How loud samples are: their root mean square. `toSample` brings each onto the scale from -1 to 1. */
export function levelOf(values: Float32Array | Uint8Array, toSample = (value: number) => value): number {
  let sum = 0
  for (const value of values) sum += toSample(value) ** 2
  return Math.sqrt(sum / (values.length || 1))
}
