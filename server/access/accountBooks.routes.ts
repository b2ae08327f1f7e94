import { refusalCodes } from '@rules/bill/numbers'
import { nature } from '@rules/goods/choices'
import { openingStates, openingWays } from '@rules/openingStates'
import { anyMember, memberOnly, needs, Refusal, signedIn, text, type Call, type Routes } from '../core/api'
import { withinBook } from '../core/database'
import { copyPictureToBook } from '../core/files'
import { field, read, readSent } from '../core/input'
import { now } from '../core/time'
import { checkOpeningDate, firstGoodsNames } from '../bills/bill/checks'
import { withdrawPreAudits } from '../bills/stock/counts'
import { goods } from '../records/goods'
import { refuseOutdated, textFields, withNextRevision } from '../records/masters'
import { createFirstRecords } from '../records/newBook'
import { openedWithoutCost } from '../records/openingStock'
import { discardOpening, enteredParts, openBook, takeOpeningBack } from '../records/openings'
import {
  belongsToSomeBook,
  books,
  booksOf,
  changeBookState,
  createBook,
  currentBook,
  leaveBook,
  members,
  membership,
  membershipInUse,
  permissionsOf,
  setParameter,
  type Book,
} from './books'
import { noteOperation } from './operations'
import { removeUser, useBook, users } from './users'

/** Requests to create, change, select, open and leave account books. */

const isNameTaken = (companyName: string, except?: string) =>
  books.find({ companyName }).some((book) => book.id !== except)

function readNewName(sent: unknown, except?: string): string {
  const name = field.required(field.text('公司名称'), '请输入公司名称')(sent)
  if (isNameTaken(name, except)) throw new Refusal('公司名称已存在')
  return name
}

const companyFields = {
  ...textFields({ avatar: '图标', taxpayerIdentificationNumber: '纳税人识别号', phoneNumber: '电话', fax: '传真' }),
  ...textFields({ address: '地址', bankOfDeposit: '开户银行', accountNumber: '账号', accountName: '账户名称' }),
}

/** The membership in the account book with the id in the request, which may differ from the current one. */
function requestedMembership({ user, data }: Call) {
  const member = membership(user.id, data.id)
  if (!member) throw new Refusal('您不在该账套中')
  return member
}

const bookWithOwner = () => ({
  revision: 0,
  ...currentBook(),
  draft: undefined,
  createBy: users.get(members.find().find(({ isLeader }) => isLeader)?.userId)?.phone,
})

function add(call: Call) {
  const { user, data } = call
  if (user.madeIn) throw new Refusal('请先通过“忘记密码”验证手机号，再创建自己的账套')
  const book = createBook(readNewName(data.companyName), user)
  withinBook(book.id, () => {
    createFirstRecords(user.phone)
    // Without price tracking, no purchase starts with the price at which the goods were last bought.
    setParameter('enable_price_tracking', '1')
  })
  call.member = membership(user.id, book.id)!
  noteOperation(call, { object: '账套', type: '新增', subject: book.companyName })
  return book
}

function edit(call: Call): void {
  const { isLeader, hmxAccountBookId: id } = (call.member = requestedMembership(call))
  if (isLeader !== 1) throw new Refusal('账套持有人才能修改!')
  const companyName = readNewName(call.data.companyName, id)
  const company = readSent(companyFields, call.data)
  if (company.avatar) company.avatar = copyPictureToBook(company.avatar, id)
  const stored = books.get(id)!
  refuseOutdated(stored, call.data)
  books.change(id, withNextRevision(stored, { ...company, companyName }, call.data))
  noteOperation(call, { object: '账套', subject: companyName })
}

/** Leaves the account book. On request, the account of the user is deleted, too, if he is in no other book. */
function exit(call: Call): void {
  const { user, member, data } = call
  leaveBook(member)
  if (text(data.isAllowLogin) === '0' && !belongsToSomeBook(user.id)) removeUser(user.id)
  noteOperation(call, { object: '账套', type: '退出' })
}

function use(call: Call) {
  useBook(call.user.id, call.token, call.book.id)
  noteOperation(call, { object: '账套', type: '进入' })
  return permissionsOf(call.member)
}

function openingState({ opened, openingWay }: Book): number {
  if (opened) return openingStates.opened
  return openingWay === openingWays.withData ? openingStates.entering : openingStates.notChosen
}

const consentFields = { canAsk: field.flag('可以提问'), compulsory: field.flag('操作确认') }

const openingWay = (sent: unknown) =>
  Number(text(sent)) === openingWays.withData ? openingWays.withData : openingWays.atOnce

/** The first audited bill locks the opening stock, so its cost could not be entered any more. */
function askAboutMissingCosts(): void {
  const found = openedWithoutCost().filter((id) => goods.get(id)?.goodsNatureId === nature.goods)
  if (found.length) throw new Refusal(`${firstGoodsNames(found)}的期初库存将按成本0入账。`, refusalCodes.question)
}

const account = '/accountbookinfo/hmxAccountBook'
const using = '/accountbookusing/hmxAccountBookUserUsing'
const canOpen = '期初开账/反开账'

export default {
  [`GET ${account}/getAccountBookByUserId/:userId`]: signedIn(({ user }) => booksOf(user.id)),
  [`GET ${account}/queryById`]: signedIn((call) =>
    withinBook(requestedMembership(call).hmxAccountBookId, bookWithOwner),
  ),
  [`POST ${account}/companyNameExists`]: signedIn(({ data }) => !isNameTaken(text(data.companyName).trim())),
  [`POST ${account}/add`]: signedIn(add),
  [`PUT ${account}/edit`]: signedIn(edit),
  [`POST ${account}/exitAccountBook`]: memberOnly(exit),

  [`GET ${using}/getByUserId/:userId`]: signedIn(({ user }) => ({
    accountBookId: membershipInUse(user)?.hmxAccountBookId ?? '',
  })),
  [`GET ${using}/getUserPerms`]: anyMember(({ member }) => permissionsOf(member)),
  [`GET ${using}/getUserIsLeader`]: anyMember(({ member }) => member.isLeader),
  [`POST ${using}/updateByUserId`]: anyMember(use),

  'GET /openAccount/getOpenAccountType': anyMember(({ book }) => ({ value: openingState(book) })),
  'GET /openAccount/setOpenAccountType': needs(canOpen, 'edit', ({ book, data }) => {
    if (book.opened) throw new Refusal('账套已经开账')
    changeBookState({ openingWay: openingWay(data.openAccountType) })
  }),
  'GET /openAccount/openAccount': needs(canOpen, 'edit', (call) => {
    const { book, data } = call
    const enableDate = field.required(field.day('启用时间'), '请选择启用时间')(data.enableDate)
    checkOpeningDate(enableDate)
    const { canAsk, compulsory } = read(consentFields, data)
    if (canAsk && !compulsory) askAboutMissingCosts()
    openBook(book, openingWay(data.openAccountType), enableDate)
    noteOperation(call, { object: '账套', type: '启用', subject: enableDate })
  }),
  'GET /openAccount/reverseAccountOpening': needs(canOpen, 'edit', (call) => {
    takeOpeningBack(call.book)
    withdrawPreAudits({ call, consent: {}, time: now() })
  }),
  'GET /openAccount/reopenAccount': needs(canOpen, 'edit', ({ book, data }) => {
    if (book.opened) throw new Refusal('账套已经开账，请先反开账')
    if (text(data.dataExistFlag) === '-1') discardOpening()
    changeBookState({ openingWay: undefined })
  }),
  'GET /openAccount/getEnterDataMarkers': anyMember(() =>
    Object.entries(enteredParts()).map(([code, entered]) => ({ code, value: Number(entered) })),
  ),

  'GET /accountsCheckout/hmxFinalSettlementRecord/queryVDate': anyMember(({ book }) => ({
    enableDate: book.enableDate ?? '',
  })),
} satisfies Routes
