import { getAction, postAction } from '@/common/http/interface'
import type { Template } from './template'

export interface TemplateRecord {
  id: string
  orderType: string
  /** The template as JSON text. */
  value: string
  /** Only cloud templates have a name. */
  name?: string
  /** 1 if the server draws this cloud template itself. */
  isNew?: number
}

const path = '/hmxprinttemplate/hmxPrintTemplate'
const receipts = { systemType: '2' }

type TemplateList = TemplateRecord[] | null

export const listReceiptTemplates = () => getAction<TemplateList>(`${path}/list`, receipts)
export const listCloudTemplates = (orderType: string) => getAction<TemplateList>(`${path}/list`, { orderType })

export const findReceiptTemplate = (orderType: string) =>
  getAction<TemplateList>(`${path}/queryByOrderTypeAndSystemType`, { ...receipts, orderType })

/** Changes the stored template with this id, or adds one if the id is empty. */
export const saveReceiptTemplate = (template: Template, id: string) =>
  postAction<TemplateRecord | null>(`${path}/${id ? 'edit' : 'add'}`, {
    ...receipts,
    orderType: template[0].type,
    value: JSON.stringify(template),
    id,
  })
