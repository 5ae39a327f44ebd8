/** Two rising tones: the pilot looks at his craft, not at the screen. */
export function playDoneTones(): void {
  try {
    const sound = new AudioContext()
    const now = sound.currentTime
    const gain = sound.createGain()
    gain.connect(sound.destination)
    gain.gain.value = 0.1
    // Pins the start of the fade, which falls within the second tone. An exponential ramp cannot
    // reach 0, so it ends at 0.001.
    gain.gain.setValueAtTime(0.1, now + 0.22)
    gain.gain.exponentialRampToValueAtTime(0.001, now + 0.3)
    for (const [frequency, from, to] of [
      [660, 0, 0.1],
      [880, 0.12, 0.25],
    ] as const) {
      const tone = sound.createOscillator()
      tone.frequency.value = frequency
      tone.connect(gain)
      tone.start(now + from)
      tone.stop(now + to)
    }
    // Frees the audio device once both tones are over, the last at 0.25 s.
    setTimeout(() => void sound.close(), 500)
  } catch (error) {
    console.warn('No sound:', error)
  }
}
