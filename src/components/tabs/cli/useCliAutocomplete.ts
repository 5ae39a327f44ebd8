import { nextTick, reactive } from 'vue'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { cliAutocomplete } from '@/msp/cli/cliAutocomplete'
import { isAtLeast } from '@/shell/versions'
import { completionStrategies, type Strategy } from './completionStrategies'

/** A candidate, and where in it the term stands. */
export interface Completion {
  text: string
  start: number
  end: number
}

interface Input {
  get: () => string
  set: (text: string) => void
  element: () => HTMLTextAreaElement | null
}

/** Where the caret stands in the input, in pixels from its left edge. */
function measureCaret(input: HTMLTextAreaElement | null): number {
  const context = document.createElement('canvas').getContext('2d')
  if (!input || !context) return 0
  const style = getComputedStyle(input)
  context.font = style.font
  const { width } = context.measureText(input.value.slice(0, input.selectionStart ?? undefined))
  return width + (parseFloat(style.paddingLeft) || 0)
}

/** Offers what the input may go on with, and puts in what the pilot chooses. */
export function useCliAutocomplete() {
  const state = reactive({
    visible: false,
    items: [] as Completion[],
    /** The one that Enter puts in; -1 for none. */
    activeIndex: 0,
    caretLeft: 0,
  })
  let strategies: Strategy[] = []
  let chosen: { strategy: Strategy; groups: string[] } | undefined
  let input: Input | undefined

  function initStrategies() {
    const { cache } = cliAutocomplete
    const { flightControllerVersion } = useFlightControllerStore().config
    const resourceList = isAtLeast(flightControllerVersion, '4.0.0') ? 'show' : 'list'
    strategies = cache ? completionStrategies(cache, resourceList) : []
  }

  function hide() {
    Object.assign(state, { visible: false, items: [] })
    chosen = undefined
  }

  function findCandidates(strategy: Strategy, groups: string[], isForced: boolean): Completion[] {
    const { index, minLength = Infinity, fromStart, isHint } = strategy
    const term = groups[index] ?? ''
    const candidates = strategy.candidates(term, groups)
    if (isHint) return candidates.map((text) => ({ text, start: 0, end: 0 }))
    if (term.length < minLength && !isForced && !state.visible) return []
    return candidates.flatMap((text) => {
      const start = text.toLowerCase().indexOf(term.toLowerCase())
      const fits = fromStart ? start === 0 : start >= 0
      return fits ? [{ text, start, end: start + term.length }] : []
    })
  }

  function update(text: string, caret = text.length, isForced = false) {
    if (!cliAutocomplete.isEnabled() || cliAutocomplete.isBuilding()) return hide()
    if (strategies.length === 0) initStrategies()
    const isWordEnd = caret >= text.length || /\s/.test(text.charAt(caret))
    if (!isWordEnd) return hide()
    for (const strategy of strategies) {
      const match = strategy.match.exec(text)
      if (!match) continue
      const groups = Array.from(match, (group) => group ?? '')
      const items = findCandidates(strategy, groups, isForced)
      if (items.length === 0) continue
      chosen = { strategy, groups }
      const caretLeft = measureCaret(input?.element() ?? null)
      // What is typed whole must not give way to a longer word that holds it.
      const typed = groups[strategy.index]?.toLowerCase()
      const whole = items.findIndex((item) => item.text.toLowerCase() === typed)
      // Enter takes the first one, unless that changes a setting to what nobody has typed.
      const isRisky = strategy.changesSettings && strategy.choose(items[0]?.text ?? '', groups)
      const activeIndex = whole < 0 && !isRisky ? 0 : whole
      Object.assign(state, { items, activeIndex, caretLeft, visible: true })
      return
    }
    hide()
  }

  /** Gives whether Enter may send the input now: the command is whole, or as the pilot typed it. */
  function selectItem(index: number): boolean {
    const item = state.items[index]
    const choice = item && chosen?.strategy.choose(item.text, chosen.groups)
    // A hint such as "<pin>" stands for what the command still lacks.
    const isMissing = item && !chosen?.groups[chosen.strategy.index]
    hide()
    if (!choice) return !isMissing
    input?.set(choice.text)
    if (choice.reopen) void nextTick(() => update(choice.text, undefined, true))
    return choice.send ?? false
  }

  return {
    state,
    connect: (connected: Input) => (input = connected),
    initStrategies,
    update,
    selectItem,
    hide,
    /** For the Tab key: a single candidate is taken at once. */
    openForced(text: string) {
      update(text, undefined, true)
      if (state.items.length === 1) selectItem(0)
    },
    move(by: 1 | -1) {
      state.activeIndex = Math.min(state.items.length - 1, Math.max(0, state.activeIndex + by))
    },
  }
}
