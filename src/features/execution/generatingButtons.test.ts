/*
 * Stores a permission map, then builds the button that opens a delivery and the one that opens a
 * receipt, and reads from `disabled` which of them the user may press.
 */
import { storePermissions, type PermissionMap } from '@/common/utils/permissions'
import type { RecordPage } from '@/features/report/detail'
import { receiptButton } from '@/features/report/families/receiptButton'
import { expect, test } from 'vitest'
import { deliveryButton } from './delivery'

/**
 * `deliveryButton` uses the page only inside `run`, which this test does not call.
 */
const page = {} as RecordPage
const order = { performState_dictText: '未完成' }

test.each<[PermissionMap, deliver: boolean, receive: boolean]>([
  [{ 销售订单: ['view'], 销售出库: ['view', 'enter'] }, true, false],
  [{ 采购订单: ['view'], 采购入库: ['view', 'enter'] }, false, true],
  [{ 销售订单: ['view'], 销售出库: ['view'], 采购订单: ['view'], 采购入库: ['view'] }, false, false],
  [{ 销售出库: ['view', 'enter'], 采购入库: ['view', 'enter'] }, false, false],
])('who may view an order and enter the bill for its goods can generate it: %o', (permissions, deliver, receive) => {
  // This must come before the buttons are built, since `deliveryButton` computes `disabled` at
  // once and not when it is pressed.
  storePermissions(permissions)
  const delivery = deliveryButton(order, page, { billPage: '', billSaleOrderInfoId: '1', status: '已审核' })
  expect([delivery, receiptButton({}, page)]).toMatchObject([{ disabled: !deliver }, { disabled: !receive }])
})
