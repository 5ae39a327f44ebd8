/*
 * Builds, from API 1.49 on, one reply that holds a byte per setting, the settings that point into
 * it, and a text command that lists what uses each port. One table feeds both reply and settings,
 * so a row's position is also its byte. The text command reads those bytes back by the position of
 * each feature. Sensor names are listed from 1.48 on, and below that nothing is added.
 */
import type { Setting, Subject } from '../state'

// Since API 1.49 each feature has a setting for its port, and the board tells what hangs where.

const ports = 'NONE VCP UART1 UART2 UART3 UART4 UART6 SOFT1 SOFT2'.split(' ')
/**
 * The reply holds a word's position, so 57600 is 4. Longer lists append their extras: for the
 * blackbox 500000 is 8, and the shared positions stay.
 */
const speeds = 'AUTO 9600 19200 38400 57600 115200 230400 460800'.split(' ')
const languages = 'NONE FRSKY HOTT SMARTPORT LTM MAVLINK IBUS'.split(' ')

/** By what the port lists call them. */
const features: Record<string, string> = {
  rx: 'UART1',
  gps: 'UART2',
  vtx: 'UART3',
  esc_sensor: 'UART4',
  telemetry_1: 'UART4',
  telemetry_2: 'NONE',
  telemetry_3: 'NONE',
  blackbox: 'UART6',
  osd: 'NONE',
  osd_custom_text: 'NONE',
  rcdevice: 'NONE',
  rangefinder: 'NONE',
  opticalflow: 'NONE',
}

/**
 * The features must stay first and in their own order, because the peripherals command looks up
 * byte n for feature n. For example, gps is byte 1 and holds 3, the position of UART2 among the
 * ports.
 */
const settings: [name: string, allowed: Setting['allowed'], value: string | number][] = [
  ...Object.entries(features).map(([name, port]): [string, string[], string] => [
    `${name}_uart`,
    ports,
    port,
  ]),
  ['gps_baud', speeds, '57600'],
  ['blackbox_baud', [...speeds, '500000', '1500000'], '115200'],
  ['osd_custom_text_baud', speeds, '115200'],
  ...[1, 2, 3].flatMap((number): [string, string[], string][] => [
    [`telemetry_${number}_baud`, speeds, 'AUTO'],
    [`telemetry_${number}_protocol`, languages, number === 1 ? 'LTM' : 'NONE'],
  ]),
  ['vtx_type', ['NONE', 'SMARTAUDIO', 'TRAMP', 'MSP'], 'SMARTAUDIO'],
  ['osd_displayport_device', ['NONE', 'AUTO', 'MAX7456', 'MSP', 'FRSKYOSD'], 'AUTO'],
  ['dronecan_device', [1, 2], 1],
  ['dronecan_enabled', ['OFF', 'ON'], 'ON'],
]

const memory = 'peripherals'

/** What each of these numbers of a sensor's setting stands for. */
// prettier-ignore
const hardware = {
  acc: 'AUTO, NONE, MPU6050, MPU6000, MPU6500, MPU9250, ICM20601, ICM20602, ICM20608G, ICM20649, ICM20689, ICM42605, ICM42688P, BMI160, BMI270, LSM6DSO, LSM6DSV16X, VIRTUAL',
  gyro: 'AUTO, NONE, MPU6050, L3GD20, MPU6000, MPU6500, MPU9250, ICM20601, ICM20602, ICM20608G, ICM20649, ICM20689, ICM42605, ICM42688P, BMI160, BMI270, LSM6DSO, LSM6DSV16X, VIRTUAL',
  baro: 'DEFAULT, NONE, BMP085, MS5611, BMP280, LPS, QMP6988, BMP388, DPS310, 2SMPB_02B, VIRTUAL',
  mag: 'DEFAULT, NONE, HMC5883, AK8975, AK8963, QMC5883, LIS2MDL, LIS3MDL, MPU925X_AK8963, IST8310',
  rangefinder: 'NONE, HCSR04, TFMINI, TF02, MTF01',
  opticalflow: 'NONE, MT',
}

export const subject = (api: number): Subject => ({
  commands: {
    ...(api >= 48 && {
      sensor_hardware: () => [
        ...Object.entries(hardware).map((entry) => entry.join(': ')),
        ...(api >= 49 ? ['pitot: DEFAULT, NONE, MS4525, DRONECAN'] : []),
      ],
    }),
    ...(api >= 49 && {
      peripherals(_, { settings: { live, stored } }) {
        // A star needs the live byte to equal the stored one. With gps moved from UART2 to UART4
        // but not stored, it is listed under UART4 without a star.
        const claims = Object.keys(features).map((name, at) => {
          const port = live[memory]?.[at] ?? 0
          // The log goes to the flash chip. A new port is opened at the next start only.
          const active = name !== 'blackbox' && port === stored[memory]?.[at]
          return { port: ports[port], text: active ? `${name}*` : name }
        })
        const serial = (port: string, reason = '', ...fixed: string[]) => {
          const own = claims.filter((claim) => claim.port === port).map(({ text }) => text)
          // Several claims share a line, as in "serial UART4: esc_sensor*, telemetry_1*". With no
          // claims, trimming drops the space after the colon.
          return `serial ${port}${reason}: ${[...fixed, ...own].join(', ')}`.trimEnd()
        }
        // The slice leaves out NONE, so unassigned features appear nowhere, and the three ports
        // that get lines of their own.
        return [
          serial('VCP', '', 'msp*'),
          ...ports.slice(2, -2).map((port) => serial(port)),
          serial('SOFT1', ' (feature SOFTSERIAL off)'),
          serial('SOFT2', ' (no pins)'),
          'can node 42: Wren GPS (OK, OPERATIONAL) GPS, MAG',
          'can node 43: Pitot tube (WARNING, INITIALIZATION) AIRSPEED',
          'gyro 1: ICM42688P* on SPI1',
          'gyro 2: BMI270 on SPI4',
          'acc: ICM42688P* on SPI1',
          'baro: DPS310* on I2C1',
          'mag: IST8310 configured, not detected',
        ]
      },
    }),
  },
  ...(api >= 49 && {
    messages: {
      [memory]: settings.map(([, allowed, value]) =>
        typeof value === 'number' ? value : allowed.findIndex((word) => word === value),
      ),
    },
    settings: Object.fromEntries(
      settings.map(([name, allowed], at) => [name, { in: memory, at, allowed }]),
    ),
  }),
})
