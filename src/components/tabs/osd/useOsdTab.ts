/*
 * Joins the OSD store, the two device ports and the shared settings tab into what the OSD page
 * works with. The shared tab gets callbacks that load, compare, encode and send, while the OSD
 * settings themselves stay in the store, where the pilot edits them directly.
 */
import { EVENT_CATEGORIES, getAnalytics } from '@/shell/analytics'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { useFeaturePort } from '../shared/featurePort'
import { sendAll } from '../shared/saveRoad'
import { useSettingsTab } from '../shared/useSettingsTab'
import { requiresFbSmallFont } from './osdConfig'
import { FONT } from './osdFont'
import { useOsdStore } from './osdStore'

export type OsdPorts = ReturnType<typeof useOsdTab>['ports']

/** Loads and saves the OSD, and the ports of the devices around it. */
export function useOsdTab() {
  const osd = useOsdStore()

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

  const { frame, save, reload } = useSettingsTab({
    content: 'OSD configuration',
    // The order matters: which font fits is decided from the configuration just read.
    async load() {
      await osd.fetchOsdConfig()
      await FONT.loadFitting(requiresFbSmallFont(osd))
    },
    parts: bothPorts,
    edits: osd.edits,
    settle: osd.followRadio,
    // The pilot edits the store itself, and may go on.
    prepare: () => ({ messages: osd.encode(), profile: osd.osdProfiles.selected }),
    send: ({ messages }) => sendAll(messages),
    // A port takes its new use at the next start.
    restarts: () => bothPorts.some(({ changed }) => changed),
    // Notes the profile that was encoded, not the one selected by now, since the pilot may have
    // chosen another during the save. The edits are cleared once reported, so that the next save
    // does not count them again.
    kept({ profile }) {
      osd.noteProfile(profile)
      if (Object.keys(osd.changes).length > 0) {
        getAnalytics()?.sendSaveAndChangeEvents(
          EVENT_CATEGORIES.FLIGHT_CONTROLLER,
          osd.changes,
          'osd',
        )
        osd.forgetChanges()
      }
      writeAppLog(i18n.getMessage('osdSettingsSaved'))
    },
  })

  return { osd, frame, ports, save, reload }
}
