import { watch } from 'vue'
import { t } from '../i18n'
import { useDialogStore } from './store'
import type { DialogProps, DialogType } from './store'

type Options<T extends DialogType> = Partial<DialogProps<T>>
type Choices = DialogProps<'ProfileSelectionDialog'>['options']
type CopySelection = { profile: number | null; rateProfile: number | null }

/** Questions, notices and waits. A dialog closes first, so that its handler may open the next. */
export function useDialog() {
  const dialogs = useDialogStore()
  const { open, close } = dialogs

  const closeThen =
    <V extends unknown[]>(next?: (...values: V) => unknown) =>
    (...values: V) => {
      close()
      return next?.(...values)
    }

  const openYesNo = (
    title: string,
    text: string,
    onYes?: () => unknown,
    onNo?: () => unknown,
    options?: Options<'YesNoDialog'>,
  ) =>
    open('YesNoDialog', { title, text, ...options }, { yes: closeThen(onYes), no: closeThen(onNo) })

  const openInfo = (
    title: string,
    text: string,
    onConfirm?: () => unknown,
    options?: Options<'InformationDialog'>,
  ) => open('InformationDialog', { title, text, ...options }, { confirm: closeThen(onConfirm) })

  /** Without `onCancel` the pilot can only wait. */
  const openWait = (title: string, onCancel?: () => unknown, options?: Options<'WaitDialog'>) =>
    open(
      'WaitDialog',
      { title, showCancel: onCancel !== undefined, ...options },
      { cancel: closeThen(onCancel) },
    )

  return {
    open,
    close,
    openYesNo,
    openInfo,
    openWait,

    openProfileSelection: (
      title: string,
      message: string,
      options: Choices,
      onConfirm?: (profile: number) => unknown,
      onCancel?: () => unknown,
      confirmText?: string,
      cancelText?: string,
    ) =>
      open(
        'ProfileSelectionDialog',
        { title, message, options, confirmText, cancelText },
        { confirm: closeThen(onConfirm), cancel: closeThen(onCancel) },
      ),

    openCopyProfile: (
      title: string,
      note: string,
      profileOptions: Choices,
      rateOptions: Choices,
      onConfirm?: (selection: CopySelection) => unknown,
      onCancel?: () => unknown,
      options?: Options<'CopyProfileDialog'>,
    ) =>
      open(
        'CopyProfileDialog',
        { title, note, profileOptions, rateOptions, ...options },
        { confirm: closeThen(onConfirm), cancel: closeThen(onCancel) },
      ),

    /** Gives the answer; no, if another dialog takes the place of the question. */
    showYesNo: (title: string, text: string, options?: Options<'YesNoDialog'>) =>
      new Promise<boolean>((answer) => {
        openYesNo(
          title,
          text,
          () => answer(true),
          () => answer(false),
          options,
        )
        // An answer closes it, too, and has been given by the time that this runs.
        watch(
          () => dialogs.activeDialog,
          () => answer(false),
          { once: true },
        )
      }),

    showInfo: (title: string, text: string, options?: Options<'InformationDialog'>) =>
      new Promise<void>((confirmed) => openInfo(title, text, confirmed, options)),

    /** Gives what ends the wait. A dialog that has taken its place, perhaps to say why, stays. */
    showWait(...wait: Parameters<typeof openWait>) {
      const opened = openWait(...wait)
      return {
        close() {
          if (dialogs.activeDialog === opened) close()
        },
      }
    },
  }
}

/** Tells the pilot that something failed. The text may hold HTML. */
export function showErrorDialog(text: string): void {
  useDialog().openInfo(t('errorTitle'), text, undefined, { confirmText: t('close') })
}
