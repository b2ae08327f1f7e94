import { Refusal, text, type Call, type Routes } from '../core/api'
import { collection } from '../core/collection'

/** What a book or a user has set for a screen: column layouts, home shortcuts and the like, one record for each key. */

interface FieldShow {
  hmxAccountBookId: string
  api: string
  /** JSON text. */
  fieldSetting: string
}

const settings = collection<FieldShow>('field_show', ['hmxAccountBookId,api'])

function keep({ book, data }: Call): string {
  const [api, fieldSetting] = [text(data.api), text(data.fieldSetting)]
  const named = data.id ? settings.get(data.id) : undefined
  if (named && named.hmxAccountBookId !== book.id) throw new Refusal('没有权限！')
  const known = named ?? settings.first({ hmxAccountBookId: book.id, api })
  if (known) return settings.change(known.id, { fieldSetting }).id
  if (!api) throw new Refusal('缺少设置名称')
  return settings.add({ hmxAccountBookId: book.id, api, fieldSetting }).id
}

const path = '/fieldshowsetting/hmxAccountBookFieldShowSetting'

export default {
  [`GET ${path}/getByApiAndAccountBookId`]: ({ book, data }) =>
    settings.first({ hmxAccountBookId: book.id, api: text(data.api) }),
  [`POST ${path}/add`]: keep,
  [`PUT ${path}/edit`]: keep,
} satisfies Routes
