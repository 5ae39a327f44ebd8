import { watch } from 'vue'
import { randomUuid } from '@/shell/utilities'

/** A board that goes away and comes back appears in every open window. It belongs to one of them. */

const claim = 'dravolinex-board-on-its-way'
const ownClaim = `${claim} ${randomUuid()}`

// Pages served over plain http have no locks, but then they have no devices that appear, either.
const locks = () => globalThis.navigator.locks as LockManager | undefined

/** Tells the other windows while this one wants the board that appears, until it does not or its caller ends. */
export function claimBoardsWhile(isWanted: () => boolean): void {
  watch(
    isWanted,
    (isClaimed, _, onCleanup) => {
      if (!isClaimed) return
      const end = new Promise<void>((resolve) => onCleanup(resolve))
      void locks()?.request(ownClaim, { mode: 'shared' }, () => end)
    },
    { flush: 'sync' },
  )
}

/** Whether another window has claimed the board that appears now. */
export async function isClaimed(): Promise<boolean> {
  const { held = [] } = (await locks()?.query()) ?? {}
  return held.some(({ name }) => name?.startsWith(claim) && name !== ownClaim)
}
