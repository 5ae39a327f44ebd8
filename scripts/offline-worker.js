/**
 * A version of the application: each built file with its checksum, and of each page the files that it
 * names. The start page has no name.
 * @typedef {{ version: string, files: Record<string, string>, pages: Record<string, string[]> }} Build
 *
 * What TypeScript does not know, since its globals are those of a page.
 * @typedef {Event & { waitUntil(work: Promise<unknown>): void }} Step
 * @typedef {Step & { request: Request, respondWith(answer: Promise<Response>): void }} Question
 * @typedef {object} Worker
 * @property {{ scope: string }} registration
 * @property {{ matchAll(options: object): Promise<{ url: string }[]>, claim(): Promise<void> }} clients
 * @property {() => Promise<void>} skipWaiting
 * @property {(event: Step) => void} oninstall
 * @property {(event: Step) => void} onactivate
 * @property {(event: Question) => void} onfetch
 */

/**
 * The service worker. Its text is copied out of here, so it has to say everything itself.
 *
 * It replaces the worker before it as soon as it has kept its whole version. That changes nothing for
 * the pages that are open, nor for those that open beside them: it goes on with the version that they
 * have, whose files stay, until a page starts alone. Nothing in that page has to work for it: a version
 * that no longer starts, as one of its files was lost, must not be there for good.
 *
 * Other copies of the application and other pages may be on the same host. So it knows its own pages,
 * files and cache by their full addresses, and leaves the rest alone.
 *
 * @param {Build} newest
 */
export function offlineWorker(newest) {
  const worker = /** @type {Worker} */ (/** @type {unknown} */ (self))
  const base = worker.registration.scope
  const cache = caches.open(`dravolinex ${base}`)

  const keyOf = (/** @type {Build} */ { files, pages }, /** @type {string} */ name) =>
    `${base}${name}?${files[name] ?? pages[name]}`

  /** Which version pages start with. */
  const note = `${base}started-build`
  /** @type {Promise<Build> | undefined} */
  let started
  const getStarted = () => (started ??= readNote().then((build) => build ?? newest))
  /** @returns {Promise<Build | undefined>} */
  const readNote = async () => {
    const answer = await (await cache).match(note)
    return answer?.json().catch(() => undefined)
  }
  async function startNewest() {
    await (await cache).put(note, new Response(JSON.stringify(newest)))
    started = Promise.resolve(newest)
  }

  /** While a new version is copied to a server, it may answer with anything, also with status 200. */
  async function keepFile(/** @type {Build} */ build, /** @type {string} */ name) {
    const answer = await fetch(base + name, { cache: 'no-cache', integrity: build.files[name] })
    await (await cache).put(keyOf(build, name), answer.clone())
    return answer
  }

  /** Pages have no checksum, for the server may have written its addresses there. */
  async function keepPage(/** @type {Build} */ build, /** @type {string} */ name) {
    const answer = await fetch(base + name, { cache: 'no-cache' })
    const text = await answer.clone().text()
    if (!build.pages[name]?.every((file) => text.includes(file))) {
      throw new Error(`The server has another version of ${base}${name}`)
    }
    // No page starts from an answer that says it was redirected.
    await (await cache).put(keyOf(build, name), new Response(answer.body, answer))
  }

  /** Other languages and fonts than the first are kept once they have been used, in any version. */
  const isOptional = (/** @type {string} */ name) =>
    /^(locales\/(?!en\/)|resources\/osd\/2\/(?!default\.))/.test(name)

  async function install() {
    for (const name of Object.keys(newest.pages)) await keepPage(newest, name)
    const kept = (await (await cache).keys()).map(({ url }) => url)
    const isFirst = !(await readNote())
    for (const name of Object.keys(newest.files)) {
      if (kept.includes(keyOf(newest, name))) continue
      if (isOptional(name) && !(await caches.match(base + name, { ignoreSearch: true }))) continue
      // One after the other: the page that is open has its own files to load.
      const keeping = keepFile(newest, name)
      // Better a start in English than none.
      await (isFirst && isOptional(name) ? keeping.catch(console.debug) : keeping)
    }
    if (isFirst) await startNewest()
    await worker.skipWaiting()
  }

  /** Only now: what a download has kept that was cut short was there for its next try. */
  async function forgetOthers() {
    const build = await getStarted()
    const keysOf = (/** @type {Build} */ build) =>
      Object.keys({ ...build.files, ...build.pages }).map((name) => keyOf(build, name))
    const own = new Set([note, ...keysOf(build), ...keysOf(newest)])
    const kept = await (await cache).keys()
    await Promise.all(kept.map(async ({ url }) => own.has(url) || (await cache).delete(url)))
  }

  const nameOf = (/** @type {string} */ url) => {
    const address = url.replace(/[?#].*/, '')
    return address.startsWith(base) ? address.slice(base.length) : undefined
  }
  /** The page at an address, if it is one of this copy. The start page has several. */
  const pageAt = (/** @type {string} */ url) => {
    const name = nameOf(url)?.replace(/^(index\.html|delete\/?)$/, '')
    return name !== undefined && name in newest.pages ? name : undefined
  }

  /** The version for a page that starts. */
  async function choose(/** @type {Request} */ request) {
    const build = await getStarted()
    if (build.version === newest.version) return build
    const open = await worker.clients.matchAll({ includeUncontrolled: true })
    const own = open.filter(({ url }) => pageAt(url) !== undefined)
    // A page that is loaded anew is still there itself. Browsers tell it by how they ask for it.
    if (own.length <= (request.cache === 'no-cache' ? 1 : 0)) {
      await startNewest()
      // Of a former worker, which kept whatever a server answered. None of its pages is open any more.
      await caches.delete(`workbox-precache-v2-${base}`)
    }
    return getStarted()
  }

  async function keptFile(/** @type {string} */ name) {
    const build = await getStarted()
    // A page that is still open may be of an older version.
    if (!(name in build.files)) return caches.match(base + name, { ignoreSearch: true })
    return (await (await cache).match(keyOf(build, name))) ?? keepFile(build, name)
  }

  worker.oninstall = (event) => event.waitUntil(install())
  worker.onactivate = (event) =>
    event.waitUntil(forgetOthers().finally(() => worker.clients.claim()))
  worker.onfetch = (event) => {
    const { request } = event
    const page = request.mode === 'navigate' ? pageAt(request.url) : undefined
    const name = nameOf(request.url)
    /** @param {unknown} kept */
    const orServer = (kept) => (kept instanceof Response ? kept : fetch(request))
    if (page !== undefined) {
      const chosen = choose(request).catch(getStarted)
      const kept = chosen.then(async (build) => (await cache).match(keyOf(build, page)))
      event.respondWith(kept.then(orServer, orServer))
      // What the server has written there since holds from the next start.
      event.waitUntil(chosen.then((build) => keepPage(build, page)).catch(console.debug))
    } else if (name && (name in newest.files || name.startsWith('assets/'))) {
      event.respondWith(keptFile(name).then(orServer, orServer))
    }
  }
}
