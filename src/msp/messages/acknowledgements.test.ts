import { expect, test } from 'vitest'
import { connectedBoard, receive } from '../../../test/payloads'
import { useDialogStore } from '@/shell/dialogs/store'

test.each([
  { bytes: '0200', ready: false },
  { bytes: '0300', ready: false },
  { bytes: '0201', ready: true },
  { bytes: '03', ready: true },
  { bytes: '0000', ready: true },
])('a reboot answered with $bytes: storage ready $ready', ({ bytes, ready }) => {
  connectedBoard('1.48.0')
  receive('MSP_REBOOT', bytes)
  expect(useDialogStore().activeDialog?.type).toBe(ready ? undefined : 'InformationDialog')
})
