// Runs on the audio thread, and hands what the microphone hears to chat/dictation/record-phrases.ts.
class AudioCaptureProcessor extends AudioWorkletProcessor {
  process(inputs) {
    const samples = inputs[0]?.[0]
    if (samples?.length) {
      const copy = samples.slice()
      this.port.postMessage(copy, [copy.buffer])
    }
    return true
  }
}

registerProcessor('audio-capture', AudioCaptureProcessor)
