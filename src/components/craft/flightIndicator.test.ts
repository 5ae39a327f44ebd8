// @vitest-environment jsdom
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { createFlightIndicator } from './flightIndicator'
import type { FlightIndicator } from './flightIndicator'

const target = document.createElement('div')

/** How the layers are moved that differ from a new instrument of the type. */
function moves(type: string, set: (instrument: FlightIndicator) => void) {
  const instrument = createFlightIndicator(target, type)
  const transforms = () => [...target.querySelectorAll('div')].map(({ style }) => style.transform)
  const before = transforms()
  set(instrument)
  return transforms().filter((transform, i) => transform !== before[i])
}

test.each<[type: string, what: string, (instrument: FlightIndicator) => void, string[]]>([
  ['attitude', 'roll 20', (i) => i.setRoll(20), ['rotate(-20deg)']],
  ['attitude', 'pitch 10', (i) => i.setPitch(10), ['translateY(-7%)']],
  ['attitude', 'pitch -45', (i) => i.setPitch(-45), ['translateY(21%)']],
  ['attitude', 'heading 90', (i) => i.setHeading(90), []],
  ['none of them', 'roll 20', (i) => i.setRoll(20), ['rotate(-20deg)']],
  ['heading', 'heading 90', (i) => i.setHeading(90), ['rotate(-90deg)']],
  ['turn_coordinator', 'turn 20', (i) => i.setTurn(20), ['rotate(20deg)']],
  ['variometer', 'vario 3', (i) => i.setVario(3), ['rotate(175.5deg)']],
  ['airspeed', 'airspeed 200', (i) => i.setAirSpeed(200), ['rotate(410deg)']],
  ['altimeter', 'altitude 1250', (i) => i.setAltitude(1250), ['rotate(45deg)', 'rotate(180deg)']],
  ['altimeter', 'altitude -250', (i) => i.setAltitude(-250), ['rotate(-9deg)', 'rotate(0deg)']],
  ['altimeter', 'pressure 1013', (i) => i.setPressure(1013), ['rotate(46deg)']],
])('%s instrument, %s', (type, _, set, expected) => {
  expect(moves(type, set)).toEqual(expected)
})

test.each<[type: string, dial: string, set: (instrument: FlightIndicator, mark: number) => void]>([
  ['airspeed', 'speed_mechanics', (i, mark) => i.setAirSpeed(mark)],
  ['altimeter', 'altitude_ticks', (i, mark) => i.setAltitude(mark * 100)],
])('the needle of the %s points to the figures of its dial', (type, dial, set) => {
  const drawing = readFileSync(`public/images/flightindicators/${dial}.svg`, 'utf8')
  const figures = [...drawing.matchAll(/<text x="(\S+)" y="(\S+)"[^>]*>(\d+)</g)]
  expect(figures.length).toBeGreaterThan(8)
  const instrument = createFlightIndicator(target, type)
  const needle = target.querySelector<HTMLElement>('div:has(> [src$="fi_needle.svg"])')
  for (const [, x, y, mark] of figures) {
    set(instrument, Number(mark))
    const turned = parseFloat(needle?.style.transform.replace('rotate(', '') ?? '')
    // Unturned, the needle points to the left.
    const direction = (Math.atan2(-Number(y), -Number(x)) * 180) / Math.PI
    expect((direction + 360) % 360).toBeCloseTo(turned % 360, 0)
  }
})

test('without its element, an instrument does nothing', () => {
  const instrument = createFlightIndicator('#missing', 'attitude')
  expect(() => {
    instrument.setRoll(20)
    instrument.hideBox()
    instrument.resize(90)
  }).not.toThrow()
})
