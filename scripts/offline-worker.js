/**
 * A version of the application: each built file with its checksum, and of each page the files that it
 * names. The start page has no name.
 * @typedef {{ version: string, files: Record<string, string>, pages: Record<string, string[]> }} Build
 *
 * What TypeScript does not know, since its globals are those of a page.
 * @typedef {Event & { waitUntil(work: Promise<unknown>): void }} Step
 * @typedef {Step & { request: Request, respondWith(answer: Promise<Response>): void }} Question
 * @typedef {Step & { source: Page, ports: MessagePort[] }} Message
 * @typedef {{ id: string, url: string }} Page
 * @typedef {object} Worker
 * @property {{ scope: string, installing: unknown, waiting: unknown }} registration
 * @property {{ matchAll(options: object): Promise<Page[]>, claim(): Promise<void> }} clients
 * @property {() => Promise<void>} skipWaiting
 * @property {(event: Step) => void} oninstall
 * @property {(event: Step) => void} onactivate
 * @property {(event: Question) => void} onfetch
 * @property {(event: Message) => void} onmessage
 */

/**
 * The service worker. Its text is copied out of here, so it has to say everything itself.
 *
 * It replaces the worker before it as soon as it has kept its whole version. That changes nothing for
 * the pages that are open, nor for those that open beside them: it goes on with the version that they
 * have, whose files stay, until a page starts alone.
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
  const readNote = async () => (await (await cache).match(note))?.json()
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
    for (const name of Object.keys(newest.files)) {
      const isUsed = !isOptional(name) || kept.some((key) => key.startsWith(`${base}${name}?`))
      // One after the other: the page that is open has its own files to load.
      if (isUsed && !kept.includes(keyOf(newest, name))) await keepFile(newest, name)
    }
    if (!(await readNote())) await startNewest()
    await worker.skipWaiting()
  }

  async function forgetOthers() {
    const names = Object.keys({ ...newest.files, ...newest.pages })
    const own = new Set([note, ...names.map((name) => keyOf(newest, name))])
    const kept = await (await cache).keys()
    await Promise.all(kept.map(async ({ url }) => own.has(url) || (await cache).delete(url)))
    // Of a former worker, which kept whatever a server answered.
    await caches.delete(`workbox-precache-v2-${base}`)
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

  const keptPage = async (/** @type {string} */ name) =>
    (await cache).match(keyOf(await getStarted(), name))

  async function keptFile(/** @type {string} */ name) {
    const build = await getStarted()
    // A page that is still open may be of an older version.
    if (!(name in build.files)) return caches.match(base + name, { ignoreSearch: true })
    return (await (await cache).match(keyOf(build, name))) ?? keepFile(build, name)
  }

  /** Whether no other page of this copy is open, and no newer version about to come. */
  async function isAlone(/** @type {Page} */ page) {
    const { installing, waiting } = worker.registration
    const open = await worker.clients.matchAll({ includeUncontrolled: true })
    const own = open.filter(({ url }) => pageAt(url) !== undefined)
    return !installing && !waiting && own.length === 1 && own[0]?.id === page.id
  }

  /** A page that starts asks whether it has to start anew, with a newer version. */
  async function greet(/** @type {Message} */ { source, ports }) {
    const isOld = (await getStarted()).version !== newest.version && (await isAlone(source))
    if (isOld) await startNewest()
    ports[0]?.postMessage(isOld)
    // Not sooner: what a download has kept that was cut short is there for its next try.
    if (isOld) await forgetOthers()
  }

  worker.oninstall = (event) => event.waitUntil(install())
  worker.onactivate = (event) => event.waitUntil(worker.clients.claim())
  worker.onmessage = (event) => event.waitUntil(greet(event))
  worker.onfetch = (event) => {
    const { request } = event
    const page = request.mode === 'navigate' ? pageAt(request.url) : undefined
    const name = nameOf(request.url)
    /** @param {unknown} kept */
    const orServer = (kept) => (kept instanceof Response ? kept : fetch(request))
    if (page !== undefined) {
      event.respondWith(keptPage(page).then(orServer, orServer))
      // What the server has written there since holds from the next start.
      event.waitUntil(
        getStarted()
          .then((build) => keepPage(build, page))
          .catch(console.debug),
      )
    } else if (name && (name in newest.files || name.startsWith('assets/'))) {
      event.respondWith(keptFile(name).then(orServer, orServer))
    }
  }
}
