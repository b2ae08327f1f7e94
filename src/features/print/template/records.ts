import { getAction, postAction } from '@/common/http/interface'
import type { Template } from './template'

export interface TemplateRecord {
  id: string
  orderType: string
  /** The template as JSON text. */
  value: string
  revision?: number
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

/**
 * Changes the stored template, or adds one if there is none. The server refuses to overwrite changes that somebody else
 * has made since it was read.
 */
export const saveReceiptTemplate = (template: Template, stored?: TemplateRecord) =>
  postAction<TemplateRecord | null>(`${path}/${stored?.id ? 'edit' : 'add'}`, {
    ...receipts,
    orderType: template[0].type,
    value: JSON.stringify(template),
    id: stored?.id ?? '',
    revision: stored?.revision ?? 0,
  })
