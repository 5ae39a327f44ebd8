/*
 * Turns the function mask of a serial port into names and back by one table of bit numbers, and
 * lists baud rates by their number. A bit without a name, such as 8, does not survive the way
 * through names.
 */
import { bitCheck } from './bits'

/** The place of a rate is the number by which serial-port messages carry it. */
export const BAUD_RATES = [
  'AUTO',
  '9600',
  '19200',
  '38400',
  '57600',
  '115200',
  '230400',
  '250000',
  '400000',
  '460800',
  '500000',
  '921600',
  '1000000',
  '1500000',
  '2000000',
  '2470000',
]

/** Bits of a port's function mask. */
export const SERIAL_PORT_FUNCTIONS = {
  MSP: 0,
  GPS: 1,
  TELEMETRY_FRSKY: 2,
  TELEMETRY_HOTT: 3,
  TELEMETRY_LTM: 4,
  TELEMETRY_SMARTPORT: 5,
  RX_SERIAL: 6,
  BLACKBOX: 7,
  TELEMETRY_MAVLINK: 9,
  ESC_SENSOR: 10,
  TBS_SMARTAUDIO: 11,
  TELEMETRY_IBUS: 12,
  IRC_TRAMP: 13,
  RUNCAM_DEVICE_CONTROL: 14,
  LIDAR_TF: 15,
  FRSKY_OSD: 16,
  VTX_MSP: 17,
  GIMBAL: 18,
  OSD_CUSTOM_TEXT: 19,
} as const

export type SerialPortFunction = keyof typeof SERIAL_PORT_FUNCTIONS

const functionNames = Object.keys(SERIAL_PORT_FUNCTIONS) as SerialPortFunction[]

/**
 * The names come in table order: 66 is 64 + 2, bits 6 and 1, and gives GPS, then RX_SERIAL.
 */
export const serialPortFunctionMaskToFunctions = (mask: number): SerialPortFunction[] =>
  functionNames.filter((name) => bitCheck(mask, SERIAL_PORT_FUNCTIONS[name]))

/**
 * Unknown names add nothing, and a repeated name sets its bit once.
 */
export const serialPortFunctionsToMask = (functions: readonly string[]): number =>
  functionNames
    .filter((name) => functions.includes(name))
    .reduce((mask, name) => mask | (1 << SERIAL_PORT_FUNCTIONS[name]), 0)
