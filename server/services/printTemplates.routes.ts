/*
 * Stores the receipt printer templates that members edit, one for each type of bill, and hands out
 * the ready cloud printer templates. All four requests meet in the templates collection: the
 * lookup by orderType finds what add replaces, while edit goes by the id. Both ways of writing
 * refuse outdated data first and then store the next revision.
 */
import { currentBook, may, mayPrint } from '../access/books'
import { allowedIf, anyMember, needs, Success, type Call, type Routes } from '../core/api'
import { collection } from '../core/collection'
import { field, read, type Read } from '../core/input'
import { refuseOutdated, withNextRevision, type Version } from '../records/masters'
import { cloudTemplatesOf } from './cloudTemplates'

const path = '/hmxprinttemplate/hmxPrintTemplate'

const sections = field.json('模板内容', 100_000, (value) => Array.isArray(value) && value.length === 9)

const orderType = field.required(field.text('模板类型', 50), '请选择模板类型！')
const templateFields = { systemType: field.oneOf('模板用途', ['2']), orderType, value: sections }

/** The templates for receipt printers, one for each type of bill. */
const templates = collection<Read<typeof templateFields> & Version>('printTemplates', ['orderType'])
/**
 * Reads nothing but the type from the request, which is also how add finds the template it would
 * replace.
 */
const ofType = ({ data }: Call) => templates.find(read({ orderType }, data))

/** A missing template may be added by all members who may print, since they could not print without it. */
const mayAdd = (call: Call) => may(call.member, '打印设置', 'edit') || (mayPrint(call.member) && !ofType(call).length)

export default {
  [`GET ${path}/list`]: anyMember(({ data }) =>
    data.systemType ? templates.find() : cloudTemplatesOf(orderType(data.orderType), currentBook().companyName),
  ),
  [`GET ${path}/queryByOrderTypeAndSystemType`]: anyMember(ofType),
  [`POST ${path}/add`]: allowedIf(mayAdd, (call) => {
    // existing is undefined for a type without a template. Otherwise the new one takes its place
    // under the same id, so a type never gets a second template.
    const [template, [existing]] = [read(templateFields, call.data), ofType(call)]
    if (existing) refuseOutdated(existing, call.data)
    const added = withNextRevision(existing ?? {}, template, call.data)
    return new Success('添加成功！', existing ? templates.change(existing.id, added) : templates.add(added))
  }),
  [`POST ${path}/edit`]: needs('打印设置', 'edit', ({ data }) => {
    // Only the value is read from the request, so an edit cannot move a template to another type
    // of bill.
    const stored = field.found('模板', templates)(data.id)
    refuseOutdated(stored, data)
    return new Success(
      '编辑成功！',
      templates.change(stored.id, withNextRevision(stored, read({ value: sections }, data), data)),
    )
  }),
} satisfies Routes
