import { showToast } from '@/platform/dialogs'
import { removeSavedFile, savedPaths, saveFile, type SavedFile } from '@/platform/savedFiles'
import { storage } from '@/platform/storage'
import { delays } from '@/platform/timing'

/** The copies that the application keeps of what it has exported. */

export interface ExportedFile extends SavedFile {
  name: string
  daochuId: string
}

const key = 'saveExcelPath'

/** The newest first. */
export const exportedFiles = () => storage.get<ExportedFile[]>(key) ?? []

const day = 24 * 3600_000
const savedAt = (path: string) => Number(path.split('/')[1])

/**
 * The list ends with the session; the copies that it named must not pile up. Young ones stay: they may be listed in
 * another tab, which works for another user or in another account book.
 */
async function dropForgotten() {
  // Another tab may have listed one of its own.
  storage.renew(key)
  const listed = new Set(exportedFiles().map(({ filePath }) => filePath))
  const forgotten = (path: string) => !listed.has(path) && savedAt(path) < Date.now() - day
  for (const path of (await savedPaths()).filter(forgotten)) await removeSavedFile(path)
}

export async function recordExport(file: File): Promise<void> {
  try {
    await dropForgotten()
    const entry = { ...(await saveFile(file)), name: file.name, daochuId: Date.now().toString(36) }
    storage.set(key, [entry, ...exportedFiles()])
  } catch (error) {
    showToast((error as Error | null)?.message || '文件保存失败', delays.exportToast)
  }
}

/** A file that is already gone leaves the list all the same. */
export async function removeExport({ filePath }: ExportedFile): Promise<void> {
  await removeSavedFile(filePath).catch(() => undefined)
  storage.renew(key)
  const others = exportedFiles().filter((entry) => entry.filePath !== filePath)
  storage.set(key, others)
}
