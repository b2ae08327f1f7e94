import { needs, Refusal, signedIn, text, type Call, type Routes } from '../core/api'
import {
  books,
  booksOf,
  changeBookState,
  currentBook,
  leaveBook,
  membership,
  parameters,
  permissionsOf,
  type Book,
  type Company,
} from './books'
import { createUsableBook } from '../records/newBook'
import { discardOpening, enteredParts, openBook, takeOpeningBack } from '../records/openings'
import { users } from './users'
import { withinBook } from '../core/database'

/** Account books and their opening. */

const nameTaken = (companyName: string, except?: string) =>
  books.find({ companyName }).some((book) => book.id !== except)

function freeName(value: unknown, except?: string): string {
  const name = text(value).trim()
  if (!name) throw new Refusal('请输入公司名称')
  if (nameTaken(name, except)) throw new Refusal('公司名称已存在')
  return name
}

const editable = [
  'avatar',
  'taxpayerIdentificationNumber',
  'phoneNumber',
  'address',
  'bankOfDeposit',
  'accountNumber',
  'accountName',
  'fax',
] as const satisfies (keyof Company)[]

/** The book that the record itself names, which need not be the one in use. */
function namedBook({ user, data }: Call) {
  const member = membership(user.id, data.id)
  if (!member) throw new Refusal('您不在该账套中')
  return { member, book: withinBook(member.hmxAccountBookId, currentBook) }
}

const openingState = ({ opened, openingWay }: Book) => (opened ? 3 : openingWay === 1 ? 1 : 0)
const openingWay = (value: unknown) => (text(value) === '1' ? 1 : 2)

const account = '/accountbookinfo/hmxAccountBook'
const using = '/accountbookusing/hmxAccountBookUserUsing'
const canOpen = '期初开账/反开账'

export default {
  [`GET ${account}/getAccountBookByUserId/:userId`]: signedIn(({ user }) => booksOf(user.id)),
  [`GET ${account}/queryById`]: signedIn((call) => namedBook(call).book),
  [`POST ${account}/companyNameExists`]: signedIn(({ data }) => !nameTaken(text(data.companyName).trim())),
  [`POST ${account}/add`]: signedIn(({ user, data }) => createUsableBook(freeName(data.companyName), user)),

  [`PUT ${account}/edit`]: signedIn((call) => {
    const { member, book } = namedBook(call)
    if (member.isLeader !== 1) throw new Refusal('账套持有人才能修改!')
    const changes = editable.filter((field) => field in call.data).map((field) => [field, text(call.data[field])])
    books.change(book.id, { ...Object.fromEntries(changes), companyName: freeName(call.data.companyName, book.id) })
  }),

  [`POST ${account}/exitAccountBook`]: ({ book, member }) => leaveBook(book, member),

  [`GET ${using}/getByUserId/:userId`]: signedIn(({ user }) => ({ accountBookId: user.accountBookId ?? '' })),
  [`GET ${using}/getUserPerms`]: ({ member }) => permissionsOf(member),
  [`GET ${using}/getUserIsLeader`]: ({ member }) => member.isLeader,
  [`POST ${using}/updateByUserId`]: ({ user, book, member }) => {
    users.change(user.id, { accountBookId: book.id })
    return permissionsOf(member)
  },

  'GET /openAccount/getOpenAccountType': ({ book }) => ({ value: openingState(book) }),
  'GET /openAccount/setOpenAccountType': needs(canOpen, 'edit', ({ book, data }) => {
    if (book.opened) throw new Refusal('账套已经开账')
    changeBookState({ openingWay: openingWay(data.openAccountType) })
  }),
  'GET /openAccount/openAccount': needs(canOpen, 'edit', ({ book, data }) => {
    const enableDate = text(data.enableDate)
    if (!/^\d{4}-\d\d-\d\d$/.test(enableDate) || isNaN(Date.parse(enableDate))) throw new Refusal('请选择启用时间')
    openBook(book, openingWay(data.openAccountType), enableDate)
  }),
  'GET /openAccount/reverseAccountOpening': needs(canOpen, 'edit', ({ book }) => takeOpeningBack(book)),
  'GET /openAccount/reopenAccount': needs(canOpen, 'edit', ({ book, data }) => {
    if (book.opened) throw new Refusal('账套已经开账，请先反开账')
    if (text(data.dataExistFlag) === '-1') discardOpening(book.id)
    changeBookState({ openingWay: undefined })
  }),
  'GET /openAccount/getEnterDataMarkers': ({ book }) =>
    Object.entries(enteredParts(book.id)).map(([code, entered]) => ({ code, value: Number(entered) })),

  'GET /accountsCheckout/hmxFinalSettlementRecord/queryVDate': ({ book }) => ({ enableDate: book.enableDate ?? '' }),

  'GET /sysConfig/systemConfig/queryByHmxAccountBookId': () => ({
    sysConfigList: parameters.find(),
  }),
} satisfies Routes
