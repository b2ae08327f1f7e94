import { showToast } from '@/platform/dialogs'
import { removeSavedFile, savedPaths, saveFile, type SavedFile } from '@/platform/savedFiles'
import { storage } from '@/platform/storage'
import { dayLength, delays } from '@/platform/timing'

/** The exported files, of which the application keeps copies. */

export interface ExportedFile extends SavedFile {
  name: string
  daochuId: string
}

const key = 'saveExcelPath'

/** The list of exported files, newest first. */
export const exportedFiles = () => storage.get<ExportedFile[]>(key) ?? []

const savedAt = (path: string) => Number(path.split('/')[1])

/**
 * Deletes old copies that are no longer listed, because the list is lost when the session ends. Copies from the last
 * day are kept: another tab may list them for another user or account book.
 */
async function deleteUnlistedCopies() {
  // Reads the list again, because another tab may have changed it.
  storage.reload(key)
  const listed = new Set(exportedFiles().map(({ filePath }) => filePath))
  const isUnlisted = (path: string) => !listed.has(path) && savedAt(path) < Date.now() - dayLength
  for (const path of (await savedPaths()).filter(isUnlisted)) await removeSavedFile(path)
}

export async function recordExport(file: File): Promise<void> {
  try {
    await deleteUnlistedCopies()
    const entry = { ...(await saveFile(file)), name: file.name, daochuId: Date.now().toString(36) }
    storage.set(key, [entry, ...exportedFiles()])
  } catch (error) {
    showToast((error as Error | null)?.message || '文件保存失败', delays.exportToast)
  }
}

/** Removes a file from the list, even if its copy no longer exists. */
export async function removeExport({ filePath }: ExportedFile): Promise<void> {
  await removeSavedFile(filePath).catch(() => undefined)
  storage.reload(key)
  const others = exportedFiles().filter((entry) => entry.filePath !== filePath)
  storage.set(key, others)
}
