const SAMPLE_RATE = 16_000

/** Creates a WAV file of a few soft tones, one after the other. */
export function createTonesWav(frequencies: readonly number[], secondsEach = 0.25): Buffer {
  const each = Math.round(SAMPLE_RATE * secondsEach)
  const samples = Buffer.alloc(each * frequencies.length * 2)
  frequencies.forEach((frequency, n) => {
    for (let i = 0; i < each; i++) {
      const loudness = 0.3 * Math.sin((Math.PI * i) / each)
      const value = Math.round(32_767 * loudness * Math.sin((2 * Math.PI * frequency * i) / SAMPLE_RATE))
      samples.writeInt16LE(value, (n * each + i) * 2)
    }
  })
  const header = Buffer.alloc(44)
  header.write('RIFF', 0)
  header.writeUInt32LE(36 + samples.length, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(1, 22)
  header.writeUInt32LE(SAMPLE_RATE, 24)
  header.writeUInt32LE(SAMPLE_RATE * 2, 28)
  header.writeUInt16LE(2, 32)
  header.writeUInt16LE(16, 34)
  header.write('data', 36)
  header.writeUInt32LE(samples.length, 40)
  return Buffer.concat([header, samples])
}
