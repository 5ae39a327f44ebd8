import { computed, reactive, shallowRef } from 'vue'
import { isMspCliSupported } from '@/msp/cli/cliCommands'
import { readCliSetting, runCliCommand } from '@/msp/cli/cliSettings'
import { useFlightControllerStore } from '@/msp/board/flightController'
import {
  claimLabel,
  isPortsTilesApi,
  portAssignCommand,
  portDisplayName,
  portIdentifierByName,
} from '@/msp/cli/peripherals'
import { claimsOfPort, loadPortClaims } from '@/msp/cli/portClaims'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { i18n } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import { useBoardChoice } from './boardChoice'
import { baudOptionItems, buildPortOptions } from './portOptions'
import { withSaveFailureMessage } from './saveFailure'

/** A setting whose values the board tells, unless they are given. */
interface ListSetting {
  setting: string
  rates?: readonly string[]
}

/** One that a feature may lack, or the board. */
function useListChoice(description?: ListSetting) {
  const choice = useBoardChoice('', (value) =>
    runCliCommand(`set ${description?.setting} = ${value}`),
  )
  const values = shallowRef<readonly string[]>([])
  return {
    ...choice,
    options: computed(() => baudOptionItems(values.value, choice.selected.value)),
    async load() {
      const reading = description && (await readCliSetting(description.setting))
      if (!reading) return
      values.value = description.rates ?? reading.allowed ?? []
      choice.take(reading.value)
    },
  }
}

export type FeaturePort = ReturnType<typeof useFeaturePort>

/** The choice of the serial port that carries a feature: one of the `parts` of a settings tab. */
export function useFeaturePort(feature: {
  /** Ends in "_uart". */
  setting: string
  baud?: ListSetting
  protocol?: ListSetting
  /** Says that the port was not saved; the general text does, if there is none. */
  failure?: TextKeyWith
}) {
  const { setting } = feature
  const ownClaim = setting.replace(/_uart$/, '')
  const board = useFlightControllerStore()

  /** False once the board has said that it has no such setting. */
  const supported = shallowRef(true)
  const available = computed(() => isPortsTilesApi(board.apiVersion) && supported.value)

  const port = useBoardChoice(-1, (identifier) =>
    runCliCommand(portAssignCommand(setting, identifier)),
  )
  const baud = useListChoice(feature.baud)
  const protocol = useListChoice(feature.protocol)
  const choices = [port, baud, protocol]

  /** What the newly chosen port carries besides this feature. */
  const conflict = computed(() => {
    const { claims } = board.serialConfig
    const identifier = port.selected.value
    if (!port.changed.value || identifier === -1 || !claims) return null
    const others = claimsOfPort(claims, identifier).filter((name) => name !== ownClaim)
    if (others.length === 0) return null
    const heldBy = others.map((name) => claimLabel(name).label)
    return { port: portDisplayName(identifier), heldBy }
  })

  async function load() {
    supported.value = true
    for (const choice of choices) choice.take()
    if (!available.value) return
    await mspHelper.loadSerialConfig()
    if (!isMspCliSupported()) return
    const assigned = await readCliSetting(setting)
    supported.value = assigned !== null
    if (!assigned) return
    await loadPortClaims()
    port.take(portIdentifierByName(board.serialConfig.ports, assigned.value))
    await baud.load()
    await protocol.load()
  }

  function hold() {
    const writes = { protocol: protocol.hold(), port: port.hold(), baud: baud.hold() }
    /** Ends at the first command that the board refuses. */
    return async () => {
      if (!available.value) return
      try {
        await writes.protocol()
        if (await writes.port()) await loadPortClaims({ refresh: true })
        await writes.baud()
      } catch (error) {
        throw feature.failure
          ? withSaveFailureMessage(error, i18n.getMessage(feature.failure))
          : error
      }
    }
  }

  return reactive({
    /** The board has the setting: the control is shown. */
    available,
    /** It also takes changes: the control is enabled. */
    writable: computed(() => available.value && isMspCliSupported()),
    options: computed(() => buildPortOptions(board, port.selected.value)),
    selectedIdentifier: port.selected,
    baudOptions: baud.options,
    selectedBaud: baud.selected,
    protocolOptions: protocol.options,
    selectedProtocol: protocol.selected,
    changed: computed(() => choices.some(({ changed }) => changed.value)),
    conflict,
    selection: computed(() => ({
      identifier: port.selected.value,
      changed: port.changed.value,
      label: claimLabel(ownClaim).label,
    })),
    edits: computed(() => choices.map(({ selected }) => selected.value)),
    load,
    hold,
    write: () => hold()(),
  })
}
