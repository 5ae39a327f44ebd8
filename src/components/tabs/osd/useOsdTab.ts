import { computed, ref } from 'vue'
import { EVENT_CATEGORIES, getAnalytics } from '@/shell/analytics'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { useFeaturePort } from '../shared/featurePort'
import { sendAll, useSaveAndReboot } from '../shared/saveRoad'
import type { Message } from '../shared/saveRoad'
import { useSettingsTab } from '../shared/useSettingsTab'
import { requiresFbSmallFont } from './osdConfig'
import { FONT } from './osdFont'
import { useOsdStore } from './osdStore'

export type OsdPorts = ReturnType<typeof useOsdTab>['ports']

/** Loads and saves the OSD, and the ports of the devices around it. */
export function useOsdTab() {
  const osd = useOsdStore()
  const { saveToEeprom, reboot } = useSaveAndReboot()

  const ports = {
    display: useFeaturePort({
      setting: 'osd_uart',
      protocol: { setting: 'osd_displayport_device' },
    }),
    customText: useFeaturePort({
      setting: 'osd_custom_text_uart',
      baud: { setting: 'osd_custom_text_baud' },
    }),
  }
  const bothPorts = Object.values(ports)
  /** The board was told of another port, perhaps in a save that failed. */
  const hasSentPort = ref(false)
  /** A port takes its new use at the next start. */
  const needsRestart = computed(() => hasSentPort.value || bothPorts.some(({ changed }) => changed))
  let restarts = false
  /** Made when the save begins: the pilot edits the store itself, and may go on. */
  let messages: Message[] = []
  let noteSaved = () => {}

  const { frame, save, reload } = useSettingsTab({
    content: 'OSD configuration',
    async load() {
      await osd.fetchOsdConfig()
      await FONT.loadFitting(requiresFbSmallFont(osd))
    },
    parts: bothPorts,
    edits: osd.edits,
    async settle() {
      noteSaved = await osd.followRadio()
    },
    prepare() {
      messages = osd.encode()
    },
    async send() {
      hasSentPort.value = needsRestart.value
      await sendAll(messages)
    },
    async keep() {
      await saveToEeprom()
      noteSaved()
      if (Object.keys(osd.changes).length > 0) {
        getAnalytics()?.sendSaveAndChangeEvents(
          EVENT_CATEGORIES.FLIGHT_CONTROLLER,
          osd.changes,
          'osd',
        )
        osd.forgetChanges()
      }
      writeAppLog(i18n.getMessage('osdSettingsSaved'))
      if (restarts) reboot()
    },
  })

  function saveOsd(withRestart: boolean) {
    restarts = withRestart
    return save()
  }
  frame.onSave = () => saveOsd(needsRestart.value)

  return { osd, frame, ports, needsRestart, saveOsd, reload }
}
