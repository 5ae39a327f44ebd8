import { defineStore } from 'pinia'
import { shallowReactive, shallowRef } from 'vue'
import type { dialogTypes } from '@/window/dialogs/dialogTypes'

type DialogTypes = typeof dialogTypes
export type DialogType = keyof DialogTypes

type Members<T extends DialogType> = InstanceType<DialogTypes[T]>['$props']

/** What a dialog is told. */
export type DialogProps<T extends DialogType> = Omit<Members<T>, `on${string}`>

/** A handler for each of its events: a dialog that nobody hears can never be closed. */
export type DialogListeners<T extends DialogType> = {
  [
    K in Exclude<keyof Members<T>, `onVnode${string}`> as K extends `on${infer Event}`
      ? Uncapitalize<Event>
      : never
  ]-?: Members<T>[K]
}

export interface ActiveDialog {
  /** When it was opened, in milliseconds since the epoch. */
  id: number
  type: DialogType
  props: object
  listeners: object
}

/** The one dialog that the window shows. The last one opened wins. */
export const useDialogStore = defineStore('dialog', () => {
  const activeDialog = shallowRef<ActiveDialog | null>(null)

  /** Shows a dialog in place of any other, whose handlers are then never called. */
  function open<T extends DialogType>(
    type: T,
    ...[props, listeners]: object extends DialogListeners<T>
      ? []
      : [props: DialogProps<T>, listeners: DialogListeners<T>]
  ): ActiveDialog {
    const dialog = shallowReactive({
      id: Date.now(),
      type,
      props: props ?? {},
      listeners: listeners ?? {},
    })
    activeDialog.value = dialog
    return dialog
  }

  function close() {
    activeDialog.value = null
  }

  /** Changes what the shown dialog says, without showing it anew. */
  function updateProps(props: object) {
    if (activeDialog.value) activeDialog.value.props = { ...activeDialog.value.props, ...props }
  }

  return { activeDialog, open, close, updateProps }
})
