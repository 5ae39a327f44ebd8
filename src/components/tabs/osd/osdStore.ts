import { defineStore } from 'pinia'
import { computed, reactive, ref, toRefs } from 'vue'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { API_VERSION_1_45 } from '@/msp/board/versions'
import { MspCode } from '@/msp/protocol/codes'
import { repeatIfDamaged } from '@/msp/protocol/errors'
import { MSP } from '@/msp/protocol/MSP'
import { setupVirtualOSD } from '@/msp/session/virtualFC'
import { useConnectionStore } from '@/shell/connection'
import { read, sendAll } from '../shared/saveRoad'
import type { Message } from '../shared/saveRoad'
import {
  demoOsd,
  emptyOsd,
  encodeOsdConfig,
  readOsdConfig,
  refitItem,
  screenSize,
} from './osdConfig'
import type { DisplayItem, OsdConfig } from './osdConfig'
import { drawScreen } from './previewLayout'
import type { Preview } from './previews'
import { withSymbols } from './symbols'

type Change = 'position' | 'displayItem' | 'variant'

/** The OSD as the pilot edits it. */
export const useOsdStore = defineStore('osd', () => {
  const board = useFlightControllerStore()
  const osd: OsdConfig = reactive(emptyOsd(board))
  const displaySize = computed(() => screenSize(osd))

  /** The profile that the preview shows. */
  const selectedPreviewProfile = ref(0)
  /** For the usage statistics: the elements that were edited, by what was changed. */
  const changes = ref<Partial<Record<Change, Record<string, true>>>>({})
  const note = (change: Change, { name }: DisplayItem) =>
    ((changes.value[change] ??= {})[name] = true)
  const forgetChanges = () => (changes.value = {})

  function previewOf({ draw, variant }: DisplayItem): Preview | undefined {
    const preview = typeof draw === 'function' ? draw(osd, variant) : draw
    return typeof preview === 'string' ? withSymbols(preview, osd.unitMode) : preview
  }

  /** Beside the items, so that moving one leaves all of them as they are. */
  const previews = computed(() => osd.displayItems.map(previewOf))

  /** Firmware that was built without an OSD refuses. */
  async function askBoard(): Promise<OsdConfig> {
    const reply = await repeatIfDamaged(() => MSP.promise(MspCode.MSP_OSD_CONFIG))
    return reply && !reply.unsupported ? readOsdConfig(reply.data, board) : emptyOsd(board)
  }
  /** The OSD profile that the board was last seen with. */
  let profileOnBoard: number | undefined

  const encode = () =>
    encodeOsdConfig(osd, board).map((payload): Message => [MspCode.MSP_SET_OSD_CONFIG, payload])

  /** Where each battery profile has a capacity of its own, the alarm belongs to that. */
  const hasCapacityAlarm = computed(() => board.config.numberOfBatteryProfiles === 0)

  return {
    ...toRefs(osd),
    hasCapacityAlarm,
    displaySize,
    selectedPreviewProfile,
    changes,
    forgetChanges,
    isSupported: computed(() => osd.state.haveSomeOsd),
    numberOfProfiles: computed(() => osd.osdProfiles.number || 1),
    previews,
    /** What the goggles show in that profile. */
    previewBuffer: computed(() =>
      drawScreen(osd.displayItems, previews.value, selectedPreviewProfile.value, displaySize.value),
    ),

    /** What a save would change. */
    edits: () => ({
      ...osd,
      state: undefined,
      displayItems: osd.displayItems.map(({ position, variant, isVisible }) => [
        position,
        variant,
        ...isVisible,
      ]),
    }),

    /** Reads everything anew. */
    async fetchOsdConfig() {
      if (useConnectionStore().virtualMode) Object.assign(osd, demoOsd(board, setupVirtualOSD()))
      else {
        board.osdCanvas = null
        if (board.isApiVersionSupported(API_VERSION_1_45)) await read([MspCode.MSP_OSD_CANVAS])
        // The receiver decides which variants of the link quality there are.
        await read([MspCode.MSP_RX_CONFIG])
        Object.assign(osd, await askBoard())
      }
      selectedPreviewProfile.value = profileOnBoard = osd.osdProfiles.selected
      forgetChanges()
    },

    /**
     * All goes back to the board together, also what a switch of the radio has changed meanwhile. From
     * then until the save is through, nobody knows what the board has.
     */
    async followRadio(): Promise<void> {
      if (!useConnectionStore().virtualMode) {
        const { osdProfiles, alarms } = await askBoard()
        if (osd.osdProfiles.selected === profileOnBoard) {
          osd.osdProfiles.selected = selectedPreviewProfile.value = osdProfiles.selected
        }
        if (!hasCapacityAlarm.value && alarms.cap) osd.alarms.cap = alarms.cap
      }
      profileOnBoard = undefined
    },
    /** It was saved. */
    noteProfile: (profile: number) => (profileOnBoard = profile),

    /** What tells the board the OSD as it is now. */
    encode,
    /** The board keeps it only once it is told to. */
    sendOsdConfig: () => sendAll(encode()),

    /** Elements keep their row and column, and come back to them when the format does. */
    setVideoSystem(videoSystem: number) {
      const before = displaySize.value
      osd.videoSystem = videoSystem
      for (const item of osd.displayItems) refitItem(item, before, displaySize.value)
    },

    setVisible(item: DisplayItem, profile: number, isVisible: boolean) {
      item.isVisible[profile] = isVisible
      note('displayItem', item)
    },
    setVariant(item: DisplayItem, variant: number) {
      item.variant = variant
      note('variant', item)
    },
    moveItem(item: DisplayItem, position: number) {
      item.position = position
      note('position', item)
    },
  }
})
