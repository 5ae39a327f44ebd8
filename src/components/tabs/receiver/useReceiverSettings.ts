/*
 * Builds the state behind the receiver form: settings loaded from the board, the serial ports
 * edited beside them, and the hooks that useSettingsTab calls around a save. Edits live in
 * tab.settings, while the board store keeps the last known values, and several hooks work by
 * comparing the two. Ports and features are handed over as parts, the rest through
 * sendReceiverSettings.
 */
import { useFlightControllerStore } from '@/msp/board/flightController'
import { useDialog } from '@/shell/dialogs/useDialog'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { useFeaturePort } from '../shared/featurePort'
import { sendFeatures } from '../shared/saveRoad'
import { useSettingsTab } from '../shared/useSettingsTab'
import { phraseOfUid } from './bindingPhrase'
import { channelMapText, readChannelMap } from './channelMap'
import { isExpressLrs, loadReceiverData, readSettings, sendReceiverSettings } from './receiverData'
import type { ReceiverSettings } from './receiverData'

/** The serial ports of the radio link, the camera and the telemetry. */
function useReceiverPorts() {
  const failure = 'receiverSerialPortSaveFailed'
  const rx = useFeaturePort({ setting: 'rx_uart', failure })
  const camera = useFeaturePort({ setting: 'rcdevice_uart', failure })
  const telemetry = [1, 2, 3].map((instance) =>
    useFeaturePort({
      setting: `telemetry_${instance}_uart`,
      baud: { setting: `telemetry_${instance}_baud` },
      protocol: { setting: `telemetry_${instance}_protocol` },
      failure,
    }),
  )
  // Both the saving and the restart check go through `all`; a port left out of it would be neither
  // sent nor noticed as changed.
  return { rx, camera, telemetry, all: [rx, camera, ...telemetry] }
}

const protocols = ['serialrx_provider', 'rxSpiProtocol'] as const

/** Unbinds the receiver: a cleared field could mean anything. */
const confirmUnbinding = () =>
  useDialog().showYesNo(t('receiverUnbindTitle'), t('receiverUnbindQuestion'), {
    yesText: t('receiverUnbind'),
    noText: t('cancel'),
    destructive: true,
  })

/** Everything that the receiver tab edits, and how it is saved. */
export function useReceiverSettings() {
  const board = useFlightControllerStore()
  const ports = useReceiverPorts()

  // The hooks read `tab` themselves, so they may run only after useSettingsTab has returned; an
  // earlier call would throw.
  const tab = useSettingsTab<ReceiverSettings>({
    content: 'Receiver configuration',
    load: loadReceiverData,
    parts: [...ports.all, { hold: holdFeatures }],
    copy: () => readSettings(board),
    confirm(): boolean | Promise<boolean> {
      const { value: settings } = tab.settings
      const isUnbound = settings.phrase === '' && phraseOfUid(board.rxConfig.elrsUid) !== ''
      // The order spares the question: the dialog opens only if a phrase was cleared and the
      // receiver is ExpressLRS. Otherwise this is a plain true, without a promise.
      return !isUnbound || !isExpressLrs(board, settings) || confirmUnbinding()
    },
    prepare() {
      const { value: settings } = tab.settings
      if (!readChannelMap(settings.channelMap)) settings.channelMap = channelMapText(board.rcMap)
    },
    send: sendReceiverSettings,
    // The board takes up receivers and ports only when it starts.
    restarts: (): boolean =>
      tab.settings.value.features?.peekMask() !== board.features.features?.peekMask() ||
      protocols.some((name) => tab.settings.value.rx[name] !== board.rxConfig[name]) ||
      ports.all.some(({ changed }) => changed),
    kept(_, isRestarting) {
      if (!isRestarting) writeAppLog(i18n.getMessage('receiverConfigSaved'))
    },
  })

  /** They go to the board after the ports. */
  function holdFeatures() {
    // Copied at the call and not in the returned function, so later edits do not slip into a save
    // under way.
    const features = tab.settings.value.features?.copy()
    return async () => {
      if (features) await sendFeatures(features)
    }
  }

  async function refresh() {
    if (await tab.reload()) writeAppLog(i18n.getMessage('receiverDataRefreshed'))
  }

  return { ...tab, ports, refresh }
}
