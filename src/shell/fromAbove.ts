/**
 * What the shell asks of the rooms above it, which it does not know. Each of them puts its own
 * function here when it loads; until then there is no board to ask anything of.
 */
export const fromAbove = {
  /** Ends all requests that wait for the board. */
  cancelRequests: () => {},
  /** Closes the link, or gives up opening it; `pendingTab` shows then. */
  leaveLink: () => {},
}
