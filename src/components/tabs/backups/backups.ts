import type { Backup } from '@/account/userApi'
import { isDump, ontoDefaults } from '@/msp/cli/cliCommands'

export interface BackupGroup {
  key: string
  backups: Backup[]
}

/** The backups of each key, in the order of the list. */
export function groupByKey(backups: readonly Backup[]): BackupGroup[] {
  const groups = new Map<string, Backup[]>()
  for (const backup of backups) {
    const key = backup.key || 'Unknown'
    groups.set(key, [...(groups.get(key) ?? []), backup])
  }
  return Array.from(groups, ([key, backups]) => ({ key, backups }))
}

/** The commands that bring a backup back; none if the file holds no settings. */
export function restoreCommands(file: string): readonly string[] {
  const lines = file.split(/\r?\n/)
  return isDump(lines) ? ontoDefaults(lines) : []
}
