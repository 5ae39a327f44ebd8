import { ref } from 'vue'

/** Whether the comma is the browser's own decimal point. */
const isNative = (1.5).toLocaleString().includes(',')

/**
 * Most browsers in English know no decimal comma. They would drop it from a field of numbers, and make 85
 * of 8,5. Here it becomes a point.
 */
export function useDecimalComma() {
  /** What the comma was in the number that is being entered. */
  const comma = ref<'point' | 'unclear'>()
  let isOwnInput = false

  function onBeforeinput(event: InputEvent) {
    const text = event.data ?? ''
    if (isNative || isOwnInput || !/[.,]/.test(text)) return
    // What was there gives way to what is pasted, and to what is typed over a selection.
    const isFirst =
      text.length > 1 ||
      !(event.target as HTMLInputElement).value.includes('.') ||
      String(getSelection()).includes('.')
    if (isFirst) comma.value = undefined
    else if (comma.value || text === ',') comma.value = 'unclear'
    if (!text.includes(',')) return

    event.preventDefault()
    // Two numbers, as maps give them, don't become one.
    if (!/^[^.,]*,[^.,]*$/.test(text)) return
    comma.value ??= 'point'
    isOwnInput = true
    // Nothing else can write at the cursor of such a field.
    document.execCommand('insertText', false, text.replace(',', '.'))
    isOwnInput = false
  }

  /** NaN while there is no number, and nothing where a point and a comma were both typed. */
  function parse(text: string, isWhole: boolean): number | undefined {
    if (comma.value === 'unclear' && text.includes('.')) return undefined
    // In a field without decimals, 1,300 and 1.300 are 1300 in every language.
    const isInThousands = isWhole && /^-?[1-9]\d{0,2}\.\d{3}$/.test(text)
    return parseFloat(isInThousands ? text.replace('.', '') : text)
  }

  return { onBeforeinput, parse }
}
