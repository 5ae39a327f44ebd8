/** A moment that a service names, as the pilot's own clock shows it. */
export const dateText = (moment?: string) => (moment ? new Date(moment).toLocaleString() : '')
