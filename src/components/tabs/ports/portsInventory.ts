/*
 * Asks the board over its command line what is connected to it, and joins the answer with the
 * serial ports in the store. `load` runs the reading and keeps the outcome in two refs; an old
 * firmware or a refused command gives `undefined` without a warning.
 */
import { ref, shallowRef } from 'vue'
import { firstCliError, isMspCliSupported, sendCliCommand } from '@/msp/cli/cliCommands'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { parsePeripherals, portIdentifierByName } from '@/msp/cli/peripherals'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { runIgnoringCancel } from '../shared/saveRoad'

/** What is connected to the board, or nothing when it does not tell. */
async function readInventory() {
  // Must come first: the names in the answer are looked up among these ports, which also set the
  // order of the result.
  await mspHelper.loadSerialConfig()
  if (!isMspCliSupported()) return undefined
  const lines = await sendCliCommand('peripherals')
  if (firstCliError(lines) !== null) return undefined

  const { serial, canNodes, sensors } = parsePeripherals(lines)
  const { ports } = useFlightControllerStore().serialConfig
  const described = serial
    .map((entry) => ({ ...entry, identifier: portIdentifierByName(ports, entry.portName) }))
    .filter(({ identifier }) => identifier !== -1)
  const listed = ports.map(
    ({ identifier }) =>
      described.find((entry) => entry.identifier === identifier) ?? {
        identifier,
        inactiveReason: null,
        claims: [],
      },
  )
  // Soft serial ports, for one, are not listed while they are off.
  const others = described.filter((entry) => !listed.includes(entry))
  // `listed` holds the very objects of `described`, so `includes` can compare by identity. A
  // second entry for the same port ends up in `others`.
  return { serialPorts: [...listed, ...others], canNodes, sensors }
}

export function usePortsInventory() {
  // Starts as true, so that a missing inventory does not look like an answer before the first
  // `load`.
  const isLoading = ref(true)
  const inventory = shallowRef<Awaited<ReturnType<typeof readInventory>>>()
  return {
    isLoading,
    inventory,
    async load() {
      isLoading.value = true
      inventory.value = await runIgnoringCancel(readInventory, (error) =>
        console.warn('What is connected to the board could not be read:', error),
      )
      isLoading.value = false
    },
  }
}
