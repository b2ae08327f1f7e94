import { anyMember, Refusal, text, type Call, type Routes } from '../core/api'
import { collection } from '../core/collection'
import { writeUnnoticed } from '../core/database'
import { field, read } from '../core/input'
import { keepThroughReset } from '../core/reset'
import { refuseOutdated, withNextRevision, type Version } from '../records/masters'
import { permissionsOf } from './books'
import { noteOperation } from './operations'

/** Display settings of an account book or user, such as column layouts and home shortcuts, stored by key. */

/** Accepts arrays and objects without null entries. Anything else would break the pages of all members who load it. */
const isReadable = (value: unknown) =>
  typeof value === 'object' && value !== null && !Object.values(value).includes(null)

const fields = {
  api: field.text('设置名称', 100),
  fieldSetting: field.json('设置内容', 200_000, isReadable),
}

const settings = collection<{ api: string; fieldSetting: string } & Version>('field_show', ['api'])
keepThroughReset('field_show')

/** Only the user whose id is in the key may save a personal setting. Shared ones need a role with any permission. */
function mayStore({ book, user, member }: Call, api: string): boolean {
  const [, owner] = new RegExp(`^${book.id}-(\\d+)-`).exec(api) ?? []
  return owner ? owner === user.id : Object.keys(permissionsOf(member)).length > 0
}

const store = anyMember((call) => {
  const { api: sentKey, fieldSetting } = read(fields, call.data)
  const existing = settings.get(call.data.id) ?? settings.first({ api: sentKey })
  const api = existing?.api ?? sentKey
  if (!api) throw new Refusal('缺少设置名称')
  if (!mayStore(call, api)) throw new Refusal('没有权限！')
  // When a page is first opened, it stores its default settings. The operation log would fill with these.
  if (!existing) return writeUnnoticed(() => settings.add(withNextRevision({}, { api, fieldSetting }, call.data))).id
  // Several phones may store the same defaults at once.
  if (fieldSetting !== existing.fieldSetting) refuseOutdated(existing, call.data)
  noteOperation(call, { object: '显示设置', subject: api.endsWith('-app') ? '首页应用' : api })
  return settings.change(existing.id, withNextRevision(existing, { fieldSetting }, call.data)).id
})

const path = '/fieldshowsetting/hmxAccountBookFieldShowSetting'

export default {
  [`GET ${path}/getByApiAndAccountBookId`]: anyMember(({ data }) => settings.first({ api: text(data.api) })),
  [`POST ${path}/add`]: store,
  [`PUT ${path}/edit`]: store,
} satisfies Routes
