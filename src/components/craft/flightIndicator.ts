import { clamp } from '@/shell/utilities'

/** An image, or a group that a setter moves. */
type Layer = string | { group: string; layers: Layer[] }

const group = (name: string, ...layers: Layer[]): Layer => ({ group: name, layers })

// From the bottom up, between the box and the rim that all of them have.
const attitude = [
  group('roll', 'horizon_back', group('pitch', 'horizon_ball'), 'horizon_circle'),
  'horizon_mechanics',
]
const otherInstruments: Partial<Record<string, Layer[]>> = {
  heading: [group('heading', 'heading_yaw'), 'heading_mechanics'],
  variometer: ['vertical_mechanics', group('vario', 'fi_needle')],
  turn_coordinator: ['turn_coordinator', group('turn', 'fi_tc_airplane')],
  airspeed: ['speed_mechanics', group('speed', 'fi_needle')],
  altimeter: [
    group('pressure', 'altitude_pressure'),
    'altitude_ticks',
    group('small needle', 'fi_needle_small'),
    group('needle', 'fi_needle'),
  ],
}

const defaults = {
  /** Width and height in pixels. */
  size: 200,
  roll: 0,
  pitch: 0,
  turn: 0,
  heading: 0,
  vario: 0,
  airspeed: 0,
  altitude: 0,
  pressure: 1000,
  showBox: true,
  img_directory: 'img/',
}
export type FlightIndicatorSettings = typeof defaults

/**
 * A round instrument drawn into an element of the page. It keeps no values: each setter moves its
 * layer at once, and does nothing on an instrument without that layer.
 */
export class FlightIndicator {
  readonly settings: FlightIndicatorSettings
  readonly #instrument = document.createElement('div')
  readonly #groups = new Map<string, HTMLElement>()

  /** Without an element to draw into, nothing is drawn and every setter does nothing. */
  constructor(
    target: Element | string,
    readonly type: string,
    settings: Partial<FlightIndicatorSettings> = {},
  ) {
    this.settings = { ...defaults, ...settings }
    const element = typeof target === 'string' ? document.querySelector(target) : target
    if (!element) return

    const layers = ['fi_box', ...(otherInstruments[type] ?? attitude), 'fi_circle']
    this.#instrument.className = 'relative overflow-hidden'
    this.#instrument.append(...layers.map((layer) => this.#draw(layer)))
    element.replaceChildren(this.#instrument)

    const { size, showBox, roll, pitch, heading, vario, turn, airspeed, altitude, pressure } =
      this.settings
    this.resize(size)
    if (!showBox) this.hideBox()
    this.setRoll(roll)
    this.setPitch(pitch)
    this.setHeading(heading)
    this.setVario(vario)
    this.setTurn(turn)
    this.setAirSpeed(airspeed)
    this.setAltitude(altitude)
    this.setPressure(pressure)
  }

  #draw(layer: Layer): HTMLElement {
    if (typeof layer === 'string') {
      const image = new Image()
      image.className = 'absolute inset-0 size-full'
      image.alt = ''
      image.src = `${this.settings.img_directory}${layer}.svg`
      return image
    }
    const element = document.createElement('div')
    // The horizon shifts inside a round window.
    element.className = `absolute inset-0 ${layer.group === 'roll' ? '[clip-path:circle(48%)]' : ''}`
    element.append(...layer.layers.map((inner) => this.#draw(inner)))
    this.#groups.set(layer.group, element)
    return element
  }

  #move(group: string, transform: string): void {
    const element = this.#groups.get(group)
    if (element) element.style.transform = transform
  }

  #turn(group: string, degrees: number): void {
    this.#move(group, `rotate(${degrees}deg)`)
  }

  /** Degrees; positive to the right. */
  setRoll(degrees: number): void {
    this.#turn('roll', -degrees)
  }

  /** Degrees as boards report them: positive with the nose down. */
  setPitch(degrees: number): void {
    this.#move('pitch', `translateY(${clamp(degrees, -30, 30) * -0.7}%)`)
  }

  setHeading(degrees: number): void {
    this.#turn('heading', -degrees)
  }

  setTurn(degrees: number): void {
    this.#turn('turn', degrees)
  }

  setVario(speed: number): void {
    this.#turn('vario', clamp(speed, -1.95, 1.95) * 90)
  }

  setAirSpeed(speed: number): void {
    this.#turn('speed', 90 + clamp(speed, 0, 160) * 2)
  }

  /** One turn of the long needle is 1000, one of the short needle 10000. */
  setAltitude(altitude: number): void {
    this.#turn('needle', 90 + ((altitude % 1000) / 1000) * 360)
    this.#turn('small needle', (altitude / 10000) * 360)
  }

  setPressure(pressure: number): void {
    this.#turn('pressure', 2 * pressure - 1980)
  }

  resize(pixels: number): void {
    this.#instrument.style.width = this.#instrument.style.height = `${pixels}px`
  }

  showBox(): void {
    this.#setBox(true)
  }

  hideBox(): void {
    this.#setBox(false)
  }

  #setBox(shown: boolean): void {
    const box = this.#instrument.firstElementChild
    if (box instanceof HTMLElement) box.hidden = !shown
  }
}

export const createFlightIndicator = (
  ...settings: ConstructorParameters<typeof FlightIndicator>
): FlightIndicator => new FlightIndicator(...settings)
