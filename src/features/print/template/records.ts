import { getAction, postAction } from '@/common/http/interface'
import type { Template } from './template'

export interface TemplateRecord {
  id: string
  orderType: string
  /** The template as JSON text. */
  value: string
  /** Cloud templates have a name; with `isNew` 1 the server draws them itself. */
  name?: string
  isNew?: number
}

const path = '/hmxprinttemplate/hmxPrintTemplate'
const receipts = { systemType: '2' }

type Found = TemplateRecord[] | null

export const listReceiptTemplates = () => getAction<Found>(`${path}/list`, receipts)
export const listCloudTemplates = (orderType: string) => getAction<Found>(`${path}/list`, { orderType })

export const findReceiptTemplate = (orderType: string) =>
  getAction<Found>(`${path}/queryByOrderTypeAndSystemType`, { ...receipts, orderType })

/** Without an id it is added. */
export const saveReceiptTemplate = (template: Template, id: string) =>
  postAction<TemplateRecord | null>(`${path}/${id ? 'edit' : 'add'}`, {
    ...receipts,
    orderType: template[0].type,
    value: JSON.stringify(template),
    id,
  })
