import { createPinia, setActivePinia } from 'pinia'

/** What a page without the application needs to flash over a serial port. */
setActivePinia(createPinia())
export { flashOverUart } from '@/flasher/flashOverUart'
