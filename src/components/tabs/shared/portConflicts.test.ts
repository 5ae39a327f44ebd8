import '@/shell/storeRoot'
import { expect, it } from 'vitest'
import { connectMsp } from '../../../../test/board/connectMsp'
import { useDialogStore } from '@/shell/dialogs/store'
import { i18n } from '@/shell/i18n'
import { vm } from '@/shell/vm'
import { useFeaturePort } from './featurePort'
import { usePortConflicts } from './portConflicts'

i18n.addResources({
  portsClaimRx: 'Receiver',
  portsClaimGps: 'GPS',
  portsClaimTelemetry: 'Telemetry',
  portsConflictItem: '{{port}}: {{features}}',
})

async function loadPorts(...features: string[]) {
  const board = await connectMsp({ api: '1.49' })
  board.firmware.commands.peripherals = () => [
    'serial UART1: rx*',
    'serial UART2: gps*, <img src=x onerror=alert(1)>',
    'serial UART6:',
  ]
  const ports = features.map((name) => useFeaturePort({ setting: `${name}_uart` }))
  for (const port of ports) await port.load()
  return ports
}

it.each([
  { what: 'nothing changed', chosen: {}, conflicts: [] },
  { what: 'no port', chosen: { rx: -1, gps: -1 }, conflicts: [] },
  { what: 'a free port', chosen: { gps: 5 }, conflicts: [] },
  { what: 'the port of another', chosen: { gps: 0 }, conflicts: ['UART1: Receiver'] },
  {
    what: 'the same free port',
    chosen: { rx: 5, telemetry_1: 5, telemetry_2: 5 },
    conflicts: ['UART6: Receiver, Telemetry 1, Telemetry 2'],
  },
  {
    what: 'the same port of another',
    chosen: { telemetry_1: 0, telemetry_2: 0 },
    conflicts: ['UART1: Receiver'],
  },
])('finds conflicts with $what', async ({ chosen, conflicts }) => {
  const names = ['rx', 'gps', 'telemetry_1', 'telemetry_2']
  const ports = await loadPorts(...names)
  for (const [name, identifier] of Object.entries(chosen)) {
    const port = ports[names.indexOf(name)]
    if (port) port.selectedIdentifier = identifier
  }
  const found = usePortConflicts(ports).collectConflicts()
  expect(found.map(({ port, heldBy }) => `${port}: ${heldBy.join(', ')}`)).toEqual(conflicts)
})

it('asks before it lets a port be taken, and shows what the board says as text', async () => {
  const ports = await loadPorts('rx')
  const { confirmPortConflicts } = usePortConflicts(ports)
  const dialogs = useDialogStore()
  expect(await confirmPortConflicts()).toBe(true)
  for (const port of ports) port.selectedIdentifier = 1

  for (const answer of ['no', 'yes'] as const) {
    const saving = confirmPortConflicts()
    const { props, listeners } = dialogs.activeDialog ?? {}
    expect(props).toMatchObject({
      destructive: true,
      text: expect.stringContaining(
        '<li>UART2: GPS, &lt;img src=x onerror=alert(1)&gt;</li>',
      ) as string,
    })
    ;(listeners as Record<string, () => void>)[answer]?.()
    expect(await saving).toBe(answer === 'yes')
  }

  vm.expertMode = true
  expect(await confirmPortConflicts()).toBe(true)
  expect(dialogs.activeDialog).toBeNull()
})
