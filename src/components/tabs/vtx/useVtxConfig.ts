import { ref } from 'vue'
import { defaultFileName } from '@/msp/board/defaultFileName'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { holdsHalfSave, isSaveBlocked, noteChange } from '@/msp/board/memory'
import { MspCode } from '@/msp/protocol/codes'
import { EVENT_CATEGORIES, getAnalytics } from '@/shell/analytics'
import { fileAccess, unlessClosed } from '@/shell/files'
import { i18n, t } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { useFeaturePort } from '../shared/featurePort'
import { read } from '../shared/saveRoad'
import { useSettingsTab } from '../shared/useSettingsTab'
import { loadVtxConfig, sendVtxConfig } from './vtxData'
import {
  applyVtxConfigJson,
  buildVtxLuaTable,
  createVtxConfigJson,
  validateVtxConfig,
} from './vtxFile'
import { followRadio, readSettings, shownSettings, writeSettings } from './vtxTable'
import type { VtxSettings, VtxTable } from './vtxTable'

/** One folder is remembered for all of the tab's pickers. */
const pickerId = 'vtx-file'

/** For the usage statistics. */
interface Changes {
  VtxTableEdit?: 'modificationOnly' | 'fromTemplate'
  VtxTableLoadFromFile?: string
  VtxTableLoadFromClipboard?: number
}

/** As last read or saved. The demo board cannot tell it again. */
let table: VtxTable = { bandList: [], powerLevelList: [] }

/** The transmitter's settings, its table, its port, and the files that tables travel in. */
export function useVtxConfig() {
  const board = useFlightControllerStore()
  const port = useFeaturePort({ setting: 'vtx_uart', protocol: { setting: 'vtx_type' } })
  const osdPort = useFeaturePort({ setting: 'osd_uart' })

  /** A table came from somewhere else, and the board does not have it yet. */
  const savePending = ref(false)
  let changes: Changes = {}
  /** As the board was last read. After half a save, nobody knows what it has. */
  let loaded: VtxSettings | undefined

  const { frame, settings } = useSettingsTab({
    content: 'the VTX settings',
    async load() {
      // The board has emptied its table for half a save, and the rest of that was on the screen.
      if (holdsHalfSave() && !isSaveBlocked('vtx')) noteChange('mixed')
      table = await loadVtxConfig(table)
      loaded = readSettings(board, table)
      await osdPort.load()
    },
    parts: [port],
    copy: () => readSettings(board, table),
    edits: (): unknown => shownSettings(settings.value),
    async settle() {
      if (!loaded) return
      await read([MspCode.MSP_VTX_CONFIG])
      followRadio(settings.value, loaded, readSettings(board, table))
    },
    async send(edited) {
      loaded = undefined
      await sendVtxConfig(edited)
      const { bandList, powerLevelList } = edited
      table = { bandList, powerLevelList }
    },
    // The board opens ports only when it starts.
    restarts: () => port.changed,
    kept() {
      const { FLIGHT_CONTROLLER } = EVENT_CATEGORIES
      getAnalytics()?.sendSaveAndChangeEvents(FLIGHT_CONTROLLER, { ...changes }, 'vtx')
      savePending.value = false
    },
    readBack: true,
  })

  function onVtxTableChange() {
    const isFromElsewhere = changes.VtxTableLoadFromFile ?? changes.VtxTableLoadFromClipboard
    changes.VtxTableEdit = isFromElsewhere === undefined ? 'modificationOnly' : 'fromTemplate'
  }

  async function takeTable(text: string, source: Changes) {
    const file = await validateVtxConfig(JSON.parse(text))
    settings.value = applyVtxConfigJson(board, file)
    savePending.value = true
    changes = { VtxTableEdit: changes.VtxTableEdit, ...source }
  }

  const fileType = (type: string) => t('fileSystemPickerFiles', { typeof: type })

  async function loadJsonFile() {
    try {
      const file = await unlessClosed(fileAccess.pickOpenFile(fileType('JSON'), '.json', pickerId))
      if (!file) return
      console.log('Reading VTX config from:', file.name)
      await takeTable(await fileAccess.readFile(file), { VtxTableLoadFromFile: file.name })
      console.log('Load VTX file end')
      writeAppLog(i18n.getMessage('vtxLoadFileOk'))
    } catch (error) {
      tellFailure('Failed loading VTX file config', 'vtxLoadFileKo', error)
    }
  }

  async function loadClipboardJson() {
    try {
      const text = await navigator.clipboard.readText()
      // What pilots have in their clipboards is not for a log.
      console.log('Pasted content: ', text.length)
      await takeTable(text, { VtxTableLoadFromClipboard: text.length })
      console.log('Load VTX clipboard end')
      writeAppLog(i18n.getMessage('vtxLoadClipboardOk'))
    } catch (error) {
      tellFailure('Failed loading VTX clipboard config:', 'vtxLoadClipboardKo', error)
    }
  }

  /** Writing a file takes the edits over into the store, as a save does. */
  function currentFile() {
    writeSettings(board, settings.value)
    return createVtxConfigJson(settings.value)
  }

  async function saveJsonFile() {
    try {
      const name = defaultFileName('vtxtable', 'json')
      const file = await unlessClosed(
        fileAccess.pickSaveFile(name, fileType('JSON'), '.json', pickerId),
      )
      if (!file) return
      console.log('Saving VTX to:', file.name)
      await fileAccess.writeFile(file, JSON.stringify(currentFile(), null, 4))
    } catch (error) {
      tellFailure('Failed to write VTX file:', 'vtxSavedFileKo', error)
    }
  }

  async function saveLuaFile() {
    try {
      // Scripts on the radio find the table by the board's number.
      const number = board.config.uid.map((word) => word.toString(16).padStart(8, '0')).join('')
      const file = await unlessClosed(
        fileAccess.pickSaveFile(`${number}.lua`, fileType('LUA'), '.lua', pickerId),
      )
      if (!file) return
      console.log('Saving lua to:', file.name)
      await fileAccess.writeFile(file, buildVtxLuaTable(currentFile()))
    } catch (error) {
      tellFailure('Failed to write lua file:', 'vtxSavedLuaFileKo', error)
    }
  }

  return {
    frame,
    settings,
    savePending,
    port,
    osdPort,
    onVtxTableChange,
    loadJsonFile,
    loadClipboardJson,
    saveJsonFile,
    saveLuaFile,
  }
}

function tellFailure(what: string, text: TextKeyWith, error: unknown) {
  console.error(what, error)
  writeAppLog(i18n.getMessage(text), { failure: true })
}
