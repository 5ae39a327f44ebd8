/*
 * Checks that a mixer number and a motor count lead to the same model name whether they are passed
 * in or read from the store.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { resolveModelName } from './modelName'

// Mixer numbers count from one, so 0 finds no type and falls back. Mixer 23 depends on its motors:
// 6 have a model, 8 have none.
test.each([
  { mixer: 3, motors: 4, model: 'quad_x' },
  { mixer: 17, motors: 4, model: 'quad_vtail' },
  { mixer: 23, motors: 6, model: 'hex_x' },
  { mixer: 23, motors: 8, model: 'fallback' },
  { mixer: 24, motors: 0, model: 'airplane' },
  { mixer: 25, motors: 4, model: 'tricopter' },
  { mixer: 8, motors: 1, model: 'fallback' },
  { mixer: 0, motors: 4, model: 'fallback' },
  { mixer: 28, motors: 4, model: 'fallback' },
])('mixer $mixer with $motors motors is shown as $model', ({ mixer, motors, model }) => {
  // A fresh store keeps values of the previous row out.
  setActivePinia(createPinia())
  expect(resolveModelName(mixer, motors)).toBe(model)

  const board = useFlightControllerStore()
  board.mixerConfig.mixer = mixer
  board.motorConfig.motor_count = motors
  expect(resolveModelName()).toBe(model)
})
