import type { VtxDeviceStatus } from '../../messages/vtxDeviceStatus'
import { zeros } from './zeros'

export interface VoltageMeter {
  id: number
  voltage: number
}

export interface CurrentMeter {
  id: number
  mAhDrawn: number
  amperage: number
}

interface BatteryState {
  cellCount: number
  capacity: number
  voltage: number
  mAhDrawn: number
  amperage: number
  /** 0 fine, 1 warning, 2 empty, 3 not connected, 4 just connected. */
  batteryState: number
}

export interface AirSpeed {
  airspeed: number
  diffPressure: number
}

export interface Quaternion {
  w: number
  x: number
  y: number
  z: number
}

const perMotor = () => Array<number>(8).fill(0)
const unread = (length: number) => Array<number | null>(length).fill(null)

/** What the board measures while it runs. */
export const liveData = () => ({
  analogData: {
    voltage: 0,
    mAhdrawn: 0,
    /** 0 to 1023. */
    rssi: 0,
    amperage: 0,
    /** `performance.now()` of the last reply: the link is alive. */
    last_received_timestamp: 0,
  },
  /** Empty until the board reports it; the state of the battery is then worked out from its voltage. */
  batteryState: {} as Partial<BatteryState>,
  voltageMeters: [] as VoltageMeter[],
  currentMeters: [] as CurrentMeter[],

  sensorData: {
    gyroscope: [0, 0, 0],
    accelerometer: [0, 0, 0],
    magnetometer: [0, 0, 0],
    altitude: 0,
    sonar: 0,
    pitot: null as AirSpeed | null,
    /** Roll, pitch, heading in degrees. */
    kinematics: [0, 0, 0],
    quaternion: null as Quaternion | null,
    debug: Array<number>(8).fill(0),
  },

  rc: { active_channels: 0, channels: unread(32) },
  motorData: unread(8),
  servoData: unread(8),
  motorTelemetryData: {
    rpm: perMotor(),
    invalidPercent: perMotor(),
    temperature: perMotor(),
    voltage: perMotor(),
    current: perMotor(),
    consumption: perMotor(),
  },

  gpsData: {
    ...zeros(
      'fix',
      'numSat',
      'latitude',
      'longitude',
      'alt',
      'speed',
      'ground_course',
      'positionalDop',
      'distanceToHome',
      'directionToHome',
      'update',
    ),
    // One entry per satellite.
    chn: [] as number[],
    svid: [] as number[],
    quality: [] as number[],
    cno: [] as number[],
  },

  vtxDeviceStatus: null as VtxDeviceStatus | null,
})
