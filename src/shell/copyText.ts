/** Pages served over plain http have no clipboard. What is selected can be copied all the same. */
function copySelected(text: string): boolean {
  const { activeElement } = document
  const field = document.createElement('textarea')
  field.value = text
  field.style.cssText = 'position: fixed; opacity: 0'
  // An open menu takes the focus back from whatever lies outside of it.
  const around = activeElement?.closest('[role=menu], [role=dialog]') ?? document.body
  around.append(field)
  field.select()
  const isCopied = document.execCommand('copy')
  field.remove()
  if (activeElement instanceof HTMLElement) activeElement.focus({ preventScroll: true })
  return isCopied
}

/** Gives whether the pilot can paste the text now. */
export async function copyText(text: string): Promise<boolean> {
  const clipboard = navigator.clipboard as Clipboard | undefined
  const copying = clipboard?.writeText(text).then(() => true)
  return (await copying?.catch(console.warn)) || copySelected(text)
}
