/*
 * Describes the number fields of the receiver settings as data: which field each one edits, its
 * text keys, its range and, where it has one, its unit. The field names are typed against the
 * working copy in receiverData, so a name that does not exist there fails to compile.
 */
import type { NumberSetting } from '../shared/numberSetting'
import type { ReceiverSettings } from './receiverData'

type RxNumber = NumberSetting<keyof ReceiverSettings['rx']>

/**
 * The ranges do not overlap, so values within them stay in order: the center is at least 1401,
 * above any minimum, and at most 1599, below any maximum.
 */
export const stickRange: RxNumber[] = [
  {
    field: 'stick_min',
    label: 'receiverStickMin',
    help: 'receiverHelpStickMin',
    unit: 'µs',
    range: [1000, 1200],
  },
  {
    field: 'stick_center',
    label: 'receiverStickCenter',
    help: 'receiverHelpStickCenter',
    unit: 'µs',
    range: [1401, 1599],
  },
  {
    field: 'stick_max',
    label: 'receiverStickMax',
    help: 'receiverHelpStickMax',
    unit: 'µs',
    range: [1800, 2000],
  },
]

/**
 * Typed by the deadbands part of the working copy, which is written to another config of the board
 * than the rx part.
 */
export const deadbands: NumberSetting<keyof ReceiverSettings['deadbands']>[] = [
  {
    field: 'deadband',
    label: 'receiverDeadband',
    help: 'receiverHelpDeadband',
    unit: 'µs',
    range: [0, 32],
  },
  {
    field: 'yaw_deadband',
    label: 'receiverYawDeadband',
    help: 'receiverHelpYawDeadband',
    unit: 'µs',
    range: [0, 100],
  },
  {
    field: 'deadband3d_throttle',
    label: 'recevier3dDeadbandThrottle',
    help: 'receiverHelp3dDeadbandThrottle',
    unit: 'µs',
    range: [0, 100],
  },
]

export const modelId: RxNumber = {
  field: 'elrsModelId',
  label: 'receiverModelId',
  help: 'receiverHelpModelId',
  range: [0, 255],
}

/**
 * A 0 is in the range but is no cutoff of the pilot's: readSettings takes it as not set by hand.
 */
export const setpointCutoff: RxNumber = {
  field: 'rcSmoothingSetpointCutoff',
  label: 'receiverRcSmoothingSetpointHz',
  help: 'rcSmoothingSetpointCutoffHelp',
  unit: 'Hz',
  range: [0, 255],
}
export const autoFactor: RxNumber = {
  field: 'rcSmoothingAutoFactor',
  label: 'receiverRcSmoothingAutoFactor',
  help: 'receiverRcSmoothingAutoFactorHelp2',
  range: [0, 250],
}
/**
 * Here, too, a 0 reads back as not set by hand.
 */
export const throttleCutoff: RxNumber = {
  field: 'rcSmoothingThrottleCutoff',
  label: 'receiverRcSmoothingThrottleCutoffHz',
  help: 'rcSmoothingThrottleCutoffHelp',
  unit: 'Hz',
  range: [0, 255],
}
export const throttleAutoFactor: RxNumber = {
  field: 'rcSmoothingAutoFactorThrottle',
  label: 'receiverRcSmoothingAutoFactorThrottle',
  help: 'receiverRcSmoothingAutoFactorThrottleHelp',
  range: [0, 250],
}
/**
 * Starts at 1, unlike the other cutoffs, so no value in the range can be mistaken for the 0 that
 * marks a cutoff not set by hand.
 */
export const feedforwardCutoff: RxNumber = {
  field: 'rcSmoothingFeedforwardCutoff',
  label: 'receiverRcSmoothingFeedforwardCutoff',
  help: 'rcSmoothingFeedforwardCutoffHelp',
  unit: 'Hz',
  range: [1, 255],
}
