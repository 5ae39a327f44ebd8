/*
 * Checks annotation texts against their parsed form or the exact error. The table goes through the
 * reader for log headers, which takes one field at a time; the last test calls the fuller parser
 * directly, since only that accepts an index spec and a group of labels.
 */
import { describe, expect, it } from 'vitest'
import { parseAnnotationText, parseDebugFieldAnnotation } from './debugAnnotations'

const shapeError = (shape: string) => ({ error: `"${shape}" is not a unit, enum or flags shape` })
/**
 * Sixteen names, one more than the reader of flags takes.
 */
const seventeenFlags = `[flags:${Array(16).fill('A').join('|')}]`

describe('debug field annotations', () => {
  // Words such as toString and constructor, which plain objects inherit, must not pass for a unit
  // or a key. A trailing comma in an index list leaves an empty item, which is refused like a
  // range that runs backwards.
  it.each([
    ['Motor temperature [unit:degC]', { label: 'Motor temperature', unit: 'degC', scale: 1 }],
    ['Voltage [unit:0.01 V]', { label: 'Voltage', unit: 'V', scale: 0.01 }],
    ['Voltage [unit:0.01V]', { label: 'Voltage', unit: 'V', scale: 0.01 }],
    ['Count [unit: -0.5 ]', { label: 'Count', unit: null, scale: -0.5 }],
    ['Plain', { label: 'Plain', unit: null, scale: 1 }],
    [
      'State [enum:flightModeFlags]',
      { label: 'State', unit: null, scale: 1, enumTag: 'flightModeFlags' },
    ],
    [
      'Status [flags:ARMED|-|ERROR]',
      { label: 'Status', unit: null, scale: 1, flags: ['ARMED', null, 'ERROR'] },
    ],
    ['Speed [unit:furlongs]', shapeError('[unit:furlongs]')],
    ['Speed [unit:toString]', shapeError('[unit:toString]')],
    ['Speed [unit:0 m]', shapeError('[unit:0 m]')],
    ['Speed [unit:]', shapeError('[unit:]')],
    ['Speed [constructor:m]', shapeError('[constructor:m]')],
    ['State [enum:3x]', shapeError('[enum:3x]')],
    [`Status ${seventeenFlags}`, shapeError(seventeenFlags)],
    ['Status [flags:A||B]', shapeError('[flags:A||B]')],
    ['Gyro [deg]', { error: 'bracket "[deg]" needs a key: unit:, enum: or flags:' }],
    ['[unit:dps]', { error: 'no label' }],
    [
      'Gyro [x] rate',
      {
        error:
          'label "Gyro [x] rate" contains a bracket, which delimits the index spec and the shape',
      },
    ],
    [
      'Motor {a|b}',
      { error: '"{a|b}" spells out 2 labels, but the annotation covers one implicit index' },
    ],
    [
      'Motor {a',
      { error: 'label "Motor {a" needs exactly one {a|b|c} group or none, with both braces' },
    ],
    ['[index:1..9] X', { error: 'index spec "1..9" is not 0..7' }],
    ['[index:3..1] X', { error: 'index spec "3..1" is not 0..7' }],
    ['[index:1,] X', { error: 'index spec "1," is not 0..7' }],
    ['[index:2] X', { error: 'a logged annotation must not carry an [index:...] spec' }],
  ])('%s', (text, result) => {
    expect(parseDebugFieldAnnotation(text)).toEqual(result)
  })

  it('of the firmware sources label several fields', () => {
    // The repeated 1 counts once, so three indices meet three alternatives. "$&" would insert the
    // matched group if it were used as a replacement string, so it must come through literally.
    // Runs of spaces shrink in the labels but stay in the label.
    expect(parseAnnotationText('[index:0..1, 4, 1] Gyro  {roll| $& |yaw} rate [unit:dps]')).toEqual(
      {
        indices: [0, 1, 4],
        labels: ['Gyro roll rate', 'Gyro $& rate', 'Gyro yaw rate'],
        label: 'Gyro  {roll| $& |yaw} rate',
        unit: 'dps',
        scale: 1,
      },
    )
    // Two alternatives do match two indices here, so the error has to come from the empty one.
    expect(parseAnnotationText('[index:0..1] Gyro {roll|}')).toEqual({
      error: '"{roll|}" has an empty alternative',
    })
    expect(parseAnnotationText('[index:0..1] Gyro {roll}')).toEqual({
      error: '"{roll}" spells out 1 labels, but the annotation covers 2 indices',
    })
  })
})
