import { showErrorDialog } from '@/shell/dialogs/useDialog'
import { i18n } from '@/shell/i18n'
import { MspCode } from '../protocol/codes'
import type { MspCodeName } from '../protocol/codes'
import { REBOOT_TYPES } from '../board/firmwareTables'
import type { Message } from './layout'

/** Replies that carry nothing into the state. */

/** What the console says when the board has taken a command. */
const acknowledgements: Partial<Record<MspCodeName, string>> = {
  MSP_SET_NAME: 'Name set',
  MSP_SET_BATTERY_CONFIG: 'Battery configuration saved',
  MSP_SET_MODE_RANGE: 'Mode range saved',
  MSP_SET_FEATURE_CONFIG: 'Features saved',
  MSP_SET_BOARD_ALIGNMENT_CONFIG: 'Board alignment saved',
  MSP_SET_CURRENT_METER_CONFIG: 'Amperage Settings saved',
  MSP_SET_MIXER_CONFIG: 'Mixer config saved',
  MSP_SET_RX_CONFIG: 'Rx config saved',
  MSP_SET_LED_COLORS: 'Led strip colors saved',
  MSP_SET_LED_STRIP_CONFIG: 'Led strip config saved',
  MSP_SET_RSSI_CONFIG: 'RSSI Configuration saved',
  MSP_SET_ADJUSTMENT_RANGE: 'Adjustment range saved',
  MSP_SET_TM_SERIAL_CONFIG: 'Serial config saved',
  MSP_SET_VOLTAGE_METER_CONFIG: 'Voltage config saved',
  MSP_SET_PID_CONTROLLER: 'PID controller changed',
  MSP_SET_ARMING_CONFIG: 'Arming config saved',
  MSP_SET_RX_MAP: 'RCMAP saved',
  MSP_DATAFLASH_ERASE: 'Data flash erase begun...',
  MSP_SET_FAILSAFE_CONFIG: 'Failsafe config saved',
  MSP_SET_RXFAIL_CONFIG: 'Rxfail config saved',
  MSP_SET_BLACKBOX_CONFIG: 'Blackbox config saved',
  MSP_SET_OSD_CONFIG: 'OSD config set',
  MSP_OSD_CHAR_WRITE: 'OSD char uploaded',
  MSP_SET_VTX_CONFIG: 'VTX config sent',
  MSP_SET_ADVANCED_CONFIG: 'Advanced config parameters set',
  MSP_SET_PID_ADVANCED: 'Advanced PID settings saved',
  MSP_SET_SENSOR_CONFIG: 'Sensor config parameters set',
  MSP_SET_COMPASS_CONFIG: 'Compass config saved',
  MSP_SET_ARMING_DISABLED: 'Arming disable',
  MSP_SET_SIMPLIFIED_TUNING: 'Tuning Sliders sent',
  MSP_COPY_PROFILE: 'Copy profile',
  MSP_SET_BEEPER_CONFIG: 'Beeper Configuration saved',
  MSP_SET_OSD_CANVAS: 'OSD Canvas config set',
  MSP_SET_PID: 'PID settings saved',
  MSP_SET_RC_TUNING: 'RC Tuning saved',
  MSP_ACC_CALIBRATION: 'Accel calibration executed',
  MSP_MAG_CALIBRATION: 'Mag calibration executed',
  MSP_RESET_CONF: 'Settings Reset',
  MSP_SELECT_SETTING: 'Profile selected',
  MSP_SET_SERVO_CONFIGURATION: 'Servo Configuration saved',
  MSP_SET_MOTOR_3D_CONFIG: '3D settings saved',
  MSP_SET_RC_DEADBAND: 'Rc controls settings saved',
  MSP_SET_RESET_CURR_PID: 'Current PID profile reset',
  MSP_SET_SENSOR_ALIGNMENT: 'Sensor alignment saved',
  MSP_SET_LED_STRIP_MODECOLOR: 'Led strip mode colors saved',
  MSP_SET_MOTOR_CONFIG: 'Motor Configuration saved',
  MSP_SET_GPS_CONFIG: 'GPS Configuration saved',
  MSP_SET_GPS_RESCUE: 'GPS Rescue Configuration saved',
  MSP_SET_VTXTABLE_BAND: 'VTX band sent',
  MSP_SET_VTXTABLE_POWERLEVEL: 'VTX powerlevel sent',
  MSP_SET_ACC_TRIM: 'Accelerometer trimms saved.',
  MSP_SET_RTC: 'Real time clock set',
  MSP_EEPROM_WRITE: 'Settings Saved in EEPROM',
  MSP2_COMMON_SET_SERIAL_CONFIG: 'Serial config saved (MSPv2)',
  MSP2_SET_MOTOR_OUTPUT_REORDERING: 'Motor output reordering set',
  MSP2_SEND_DSHOT_COMMAND: 'DSHOT command sent',
  MSP2_SET_TEXT: 'Text set',
}

/** Whoever asks for these reads the payload himself, or needs none. */
const silent: MspCodeName[] = [
  'MSP_DATAFLASH_READ',
  'MSP_OSD_CONFIG',
  'MSP_OSD_CHAR_READ',
  'MSP_SET_FILTER_CONFIG',
  'MSP_DISPLAYPORT',
  'MSP_SET_RAW_RC',
  'MSP_SET_WING',
  'MSP_SET_MOTOR',
  'MSP_SERVO_MIX_RULES',
  'MSP2_SET_LED_STRIP_CONFIG_VALUES',
  'MSP2_CLI_SETTING',
  'MSP2_CLI_SETTING_INFO',
]

export const acknowledgementMessages: Message[] = [
  ...Object.entries(acknowledgements).map(([name, line]) => ({
    reply: MspCode[name as MspCodeName],
    read: () => console.log(line),
  })),
  ...silent.map((name) => ({ reply: MspCode[name], read() {} })),
  {
    reply: MspCode.MSP_REBOOT,
    read(view) {
      const kind = view.read8()
      const asDrive = kind === REBOOT_TYPES.MSC || kind === REBOOT_TYPES.MSC_UTC
      // Firmware that does not say whether its drive is ready sends no second byte.
      if (asDrive && view.read8() === 0) {
        console.log('Storage device not ready.')
        showErrorDialog(i18n.getMessage('storageDeviceNotReady'))
      } else console.log('Reboot request accepted')
    },
  },
]
