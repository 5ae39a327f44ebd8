/*
 * Connects the open log to a 3D scene: it reads the flight, hands the track to the scene and keeps
 * a line of text in step with the current time. The scene exists only from mounting on, and only
 * where WebGL works, so the functions return early or skip it without one. One log is shown at a
 * time; starting another aborts the reading before it, and a late result is dropped. The caller
 * passes on later logs and changes of time through the returned functions.
 */
import {
  onActivated,
  onBeforeUnmount,
  onDeactivated,
  onMounted,
  ref,
  shallowRef,
  watch,
  type ShallowRef,
} from 'vue'
import { decodeCorrectAltitude, decodeFieldToFriendly } from '@/logviewer/fields/fieldPresenter'
import type { FlightLog } from '@/logviewer/model/flightLog'
import { getFrameValue } from '@/logviewer/model/frame'
import { useBlackboxLogStore } from '@/logviewer/stores/blackboxLog'
import { useSettingsStore } from '@/logviewer/stores/settings'
import { Flight3DScene, type GroundSource } from './Flight3DScene'
import { readFlight, type Flight } from './readFlight'

/** The open log's flight on a canvas, as long as the component lives. */
export function useFlight3D(canvas: Readonly<ShallowRef<HTMLCanvasElement | null>>) {
  const store = useBlackboxLogStore()
  const { userSettings } = useSettingsStore()

  // Shallow, so that Vue does not wrap the scene's and the track's many objects in proxies.
  const scene = shallowRef<Flight3DScene>()
  const flight = shallowRef<Flight>({})
  /** The log that is read, or has been. */
  let shown: FlightLog | undefined
  /** What is there in place of a flight. */
  const message = ref('')
  const readout = ref('')
  const follow = ref(false)
  const ground = ref<GroundSource>('map')
  // Belongs to the latest reading alone; each new log gets its own, as an aborted one cannot be
  // used again.
  let reading = new AbortController()

  // `height` is in metres above the ground of the track, not above the sea.
  function describe(log: FlightLog, time: number, height?: number): string {
    const frame = log.getCurrentFrameAtTime(time)?.current
    const field = (name: string) =>
      frame &&
      decodeFieldToFriendly(log, name, getFrameValue(frame, log.getMainFieldIndexByName(name)))
    // Compared with undefined, because a height of 0 is a real one and must still be shown.
    const altitude =
      height !== undefined && decodeCorrectAltitude(height, userSettings.altitudeUnits)
    const distance = field('gpsDistance')
    const parts = [
      altitude && `Alt ${altitude}`,
      field('GPS_speed'),
      distance && `Home ${distance}`,
    ]
    // Fields that yield no text drop out, together with their separator.
    return parts.filter(Boolean).join(' · ')
  }

  function setCurrentTime(time: number) {
    const { track, attitude } = flight.value
    if (!scene.value || !shown || !track) return
    const position = scene.value.setTime(time, attitude?.at(time))
    readout.value = describe(shown, time, position && position.u - track.groundU)
  }

  function show(read: Flight, text: string) {
    flight.value = read
    message.value = text
    scene.value?.setTrack(read.track)
    setCurrentTime(store.currentBlackboxTime)
  }

  async function setFlightLog(log: FlightLog) {
    if (!scene.value || shown === log) return
    // Set before the first wait, so that a second call with the same log does not start another
    // reading.
    shown = log
    reading.abort()
    // Kept in a local constant, since `reading` may belong to another log by the time this one
    // ends.
    const { signal } = (reading = new AbortController())
    const tell = (share: number) => {
      message.value = `Reading the flight… ${Math.floor(100 * share)} %`
    }
    // Takes the previous flight off the scene first. It also empties the message, so the progress
    // has to be told afterwards.
    show({}, '')
    tell(0)
    try {
      const read = await readFlight(log, signal, tell)
      // The panel has closed, or shows another log by now.
      if (signal.aborted) return
      const hasGps = log.getMainFieldIndexByName('GPS_coord[0]') !== undefined
      show(read, hasGps ? 'No usable GPS fix in this log' : 'No GPS data in this log')
    } catch (error) {
      // An aborted reading ends up here by throwing, which is no failure to report.
      if (signal.aborted) return
      console.error('The flight could not be read:', error)
      show({}, 'This flight could not be read')
    }
  }

  onMounted(() => {
    if (!canvas.value) return
    try {
      scene.value = new Flight3DScene(canvas.value)
    } catch (error) {
      console.warn('There is no 3D flight:', error)
      message.value = 'A flight in 3D needs WebGL, which this browser does not have'
      // Without a scene no log is read, so this message stays.
      return
    }
    // A log may have been opened before the panel was.
    if (store.flightLog) void setFlightLog(store.flightLog)
  })
  // These two hooks run when a kept-alive component is shown or hidden without being unmounted.
  onActivated(() => scene.value?.setActive(true))
  onDeactivated(() => scene.value?.setActive(false))
  onBeforeUnmount(() => {
    // Stops a reading that is under way at its next chunk.
    reading.abort()
    scene.value?.dispose()
  })
  watch(ground, (source) => scene.value?.setGroundSource(source))
  watch(follow, (on) => {
    scene.value?.setFollow(on)
    // Applies the change at the current time, without waiting for the time to move.
    setCurrentTime(store.currentBlackboxTime)
  })

  return { scene, flight, message, readout, follow, ground, setFlightLog, setCurrentTime }
}
