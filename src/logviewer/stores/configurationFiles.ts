/*
 * Splits a text file into lines and hands them to the graph store for display or to the
 * preferences for keeping. Either way a failed read ends in a console warning, and the returned
 * promise still resolves.
 */
import { useGraphStore } from './graph'
import type { PreferenceStorage } from './preferenceStorage'

const readLines = async (file: Blob) => (await file.text()).split('\n')

/** Shows a configuration dump beside the graphs. */
export async function loadConfigFile(file: File) {
  const graph = useGraphStore()
  try {
    graph.configLines = await readLines(file)
    graph.configFileName = file.name
  } catch (error) {
    console.warn(`${file.name} cannot be read:`, error)
    graph.configLines = []
    graph.configFileName = ''
  }
}

/** Keeps a dump of a firmware's default settings. */
export class ConfigDefaultsLoader {
  constructor(private readonly preferences: PreferenceStorage) {}

  async loadFile(file: File) {
    try {
      // The read comes first: if it fails, the stored defaults stay untouched.
      this.preferences.set('configurationDefaults', await readLines(file))
    } catch (error) {
      console.warn(`${file.name} cannot be read:`, error)
    }
  }
}
