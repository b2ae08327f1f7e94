import { showToast, withLoading } from '@/platform/dialogs'
import { download } from '@/platform/files'
import { delays, wait } from '@/platform/timing'
import { getTime } from './dateFormatter'
import { writeSpreadsheet, type Cell } from './spreadsheet'

const folder = '导出的Excel'

/** Replaces slashes in a file name, because they would create folders. */
export const cleanFileName = (name: string) => name.replace(/[\\/]/g, '|')

export const exportName = (tableName: string) => `${getTime().replace(/\D/g, '')}_${cleanFileName(tableName) || folder}`

/** Exports a table as a spreadsheet into the downloads. The first row contains the titles. */
export async function exportExcel(tableName: string, rows: Cell[][], done?: (path: string, file: File) => unknown) {
  const name = exportName(tableName)
  const write = async () => {
    const content = await writeSpreadsheet(rows).catch(() => undefined)
    if (!content) return
    const file = new File([content], `${name}.xlsx`, { type: content.type })
    download(file, file.name)
    await wait(delays.second)
    return file
  }
  const file = await withLoading(write(), '正在导出')
  if (!file) return showToast('导出失败,请确认是否授权文件权限')
  showToast('导出成功', delays.exportToast)
  await done?.(`${folder}/${name}/${file.name}`, file)
}
