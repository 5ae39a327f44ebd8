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
import { baudOptionItems, buildPortOptions } from './portOptions'

/** A setting whose values the board tells, unless they are given. */
interface ListSetting {
  setting: string
  rates?: readonly string[]
}

/** What the pilot has chosen, beside what the board has. */
function useChoice<Value>(none: Value) {
  const loaded = shallowRef(none)
  const selected = shallowRef(none)
  return {
    selected,
    changed: computed(() => selected.value !== loaded.value),
    take(value = none) {
      loaded.value = selected.value = value
    },
    async write(command: (value: Value) => string) {
      // The pilot may choose again before the board has answered.
      const value = selected.value
      await runCliCommand(command(value))
      loaded.value = value
    },
  }
}

/** One that a feature may lack, or the board. */
function useListChoice(description?: ListSetting) {
  const choice = useChoice('')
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
    async write() {
      if (!description || !choice.changed.value) return
      await choice.write((value) => `set ${description.setting} = ${value}`)
    },
  }
}

export type FeaturePort = ReturnType<typeof useFeaturePort>

/**
 * The choice of the serial port that carries a feature. A tab that embeds it calls `load` after its
 * own loads; when it saves, it calls `confirmPortConflicts` first, and `write` after its own
 * commands.
 */
export function useFeaturePort(feature: {
  /** Ends in "_uart". */
  setting: string
  baud?: ListSetting
  protocol?: ListSetting
}) {
  const { setting } = feature
  const ownClaim = setting.replace(/_uart$/, '')
  const board = useFlightControllerStore()

  /** False once the board has said that it has no such setting. */
  const supported = shallowRef(true)
  const available = computed(() => isPortsTilesApi(board.apiVersion) && supported.value)

  const port = useChoice(-1)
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

  /** Ends at the first command that the board refuses. */
  async function write() {
    if (!available.value) return
    await protocol.write()
    if (port.changed.value) {
      await port.write((identifier) => portAssignCommand(setting, identifier))
      await loadPortClaims({ refresh: true })
    }
    await baud.write()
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
    load,
    write,
  })
}
