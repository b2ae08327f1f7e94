/*
 * Turns a nested literal of folders and page names into one flat map from path to title and
 * display options, and names the two paths at which the application can open. The map is filled
 * while the module loads, so main.ts can hand it to registerPages before the first reLaunch. The
 * same path also leads to the code of a page: filesOf derives the possible file names from it, and
 * pageFiles.ts picks the one that exists. Folder, name and file must therefore agree. The only
 * import is a type, so loading this table brings in no page code.
 */
import type { PageStyle } from './platform/stack'

/** The pages by folder and name. Each has a title or, if it has options besides, a pair of title and options. */
const folders: Record<string, Record<string, string | [title: string, style: Omit<PageStyle, 'title'>]>> = {
  'pages/home': {
    home: ['首页', { tab: true, whiteText: true }],
    yingyong: '应用',
    promoteShare: '',
    visitStatist: ['访问统计', { whiteText: true, barColor: '#0090FF' }],
  },
  'pages/login': {
    login: ['登录', { whiteText: true }],
    register: '新用户注册',
    forgetPwd: '忘记密码',
    newAccount: '创建账套',
    chooseBillWay: '选择开账方式',
    openAccountTime: '开账操作',
    billProcess: '开账操作',
    secretPolicy: '隐私政策',
    useAgreement: '用户协议',
    webView: '网页查看',
  },
  'pages/opening': {
    qichukucun: '期初库存',
    qichuyingshouyingfu: '期初应收应付',
    qichuzhanghuyue: '期初账户余额',
    openingStockList: '期初库存录入',
  },
  'pages/account_manage': {
    account_manage: '账套管理',
    account_manage_add: '创建账套',
    account_manage_edit: '编辑账套',
  },
  'pages/operation_log': {
    operation_log: '操作日志',
    operation_log_info: '操作日志详情',
  },
  'pages/message': {
    message: '消息公告',
    message_info: '消息公告',
  },
  'pages/warehouse': {
    warehouse: '查看仓库',
    warehouse_infos: '仓库详情',
    warehouse_add: '新增仓库',
    warehouse_edit: '编辑仓库',
    warehouse_manage: '管理仓库',
    warehouse_select: '',
    warehouse_type: '仓库类别',
    warehouse_infos_colseting: '仓库详情列配置',
  },
  'pages/express': {
    express: '查看物流快递',
    express_infos: '快递物流详情',
    express_info_add: '新增物流快递',
    express_select: '',
  },
  'pages/zhanghuxinxi': {
    account_list: '账户信息',
    account_add: '新增账户',
    account_detail: '账户详情',
    account_type: '账户类别',
  },
  'pages/baobiao': {
    baobiao: ['报表', { tab: true }],
    SummaryOfSalesOrders: '销售单汇总表',
    DocumentQuery: '单据查询',
    ListDetails: '销售单汇总表详情',
    Agency: '今日要办',
    AgencyDateils: ['今日待办跳转/查询单据跳转', { whiteText: true, bottomDistance: 50 }],
    ProductionDetails: ['生产单据', { whiteText: true, bottomDistance: 50 }],
    ProductionPickingOrderDetails: '生产领料详情',
    ProductionReturnOrderDetails: '生产退料详情',
    AgencyDateilsToDo: ['今日待办跳转', { whiteText: true, bottomDistance: 50 }],
    collectAndPayDateils: ['财务单据', { whiteText: true, bottomDistance: 50 }],
    controlOverInvoices: ['财务单据', { whiteText: true, bottomDistance: 50 }],
    SalesOrderDetails: '销售订单详情',
    SalesDeliveryOrderDetails: '销售出库单详情',
    SalesReturnOrderDetails: '销售退货单详情',
    SalesReplacementOrderDetails: '销售换货单详情',
    PurchaseOrderDetails: '采购订单详情',
    PurchaseReceiptDocDetails: '采购入库单详情',
    PurchaseReturnOrderDetails: '采购退货单详情',
    PurchaseReplacementOrderDetails: '采购换货单详情',
    CostAdjustmentDocument: '成本调整单',
    detailsOfOtherInboundOrders: '其他入库单详情',
    detailsOfOtherOutboundOrders: '其他出库单详情',
    TransferOrderDetails: '调拨单详情',
    DetailsOfLossReport: '报损单详情',
    DetailsOfOverflowStatement: '报溢单详情',
    CollectionRecordDetails: '收款记录详情',
    PaymentRecordDetails: '付款记录详情',
    InventoryAdjustmentDocumentDetails: '库存调整单详情',
    DetailsOfFundIncrease: '资金增加详情',
    DetailsOfFundReduction: '资金减少详情',
    DetailsOfIncreaseInReceivables: '应收款增加详情',
    DetailsOfDecreaseInReceivables: '应收款减少详情',
    DetailsOfIncreaseInAccountsPayable: '应付款增加详情',
    DetailsOfDecreaseInAccountsPayable: '应付款减少详情',
    DateilsCollectAndPay: '详情',
    BaoBiaoLiePeiZhi: '报表列配置',
    WarehouseInventoryQueryDetailsBaoBiaoLiePeiZhis: '报表列配置2',
    'CommodityPurchaseSalesAndInventoryStatement-DetailsBaoBiaoLiePeiZhis': '报表列配置3',
    productRelated: '商品相关',
    outStorageStatisticsDetails: '',
    intoStorageStatisticsDetails: '',
    importAndExportStatisticsDetails: '',
    DisassembleDetail: '拆装单记录',
    ProductionPlanOrderDetails: '生产计划单查询详情',
    FinishedProductWarehousingOrderDetails: '生产计划单查询详情',
  },
  'pages/baobiao/documentInquiry': {
    salesDocuments: ['销售单据', { whiteText: true, bottomDistance: 50 }],
  },
  'pages/baobiao/ReportClassification/SalesOrderStatistics': {
    SalesOrderStatistics: '销售订单统计',
    SalesOrderStatisticsDetails: '销售订单统计详情',
  },
  'pages/baobiao/ReportClassification/SalesStatistics': {
    SalesStatistics: '销售统计',
    'SalesStatisticsDetails-ByCommodity': '销售统计-按商品-详情',
    'SalesStatisticsDetails-ByCustomer': '销售统计-按客户-详情',
    'SalesStatisticsDetails-BySalesman': '销售统计-按业务员-详情',
  },
  'pages/baobiao/ReportClassification/SalesOrderDetailsQuery': {
    SalesOrderDetailsQuery: '销售订单明细查询',
    SalesOrderDetailsQueryDetails: '销售订单明细查询详情',
  },
  'pages/baobiao/ReportClassification/SalesDetailsQuery': {
    SalesDetailsQuery: '销售明细查询',
    SalesDetailsQueryDetails: '销售明细查询详情',
  },
  'pages/baobiao/ReportClassification/SalesOrderExecution': {
    SalesOrderExecution: '销售订单执行情况',
    ViewSalesOrderExecution: '查看订单执行明细',
    SalesOrderExecutionDetails: '销售订单执行情况详情',
    SalesOrderCreate: '生成销售出库单',
    SalesOrderCreateDone: '生成销售出库单',
  },
  'pages/baobiao/ReportClassification/SalesGrossProfitStatement': {
    SalesGrossProfitStatement: '销售毛利明细表',
    SalesGrossProfitStatementDetails: '销售毛利明细表详情',
  },
  'pages/baobiao/ReportClassification/SummaryOfSalesDiscounts': {
    SummaryOfSalesDiscounts: '销售优惠汇总表',
    SummaryOfSalesDiscountsDetails: '销售优惠汇总表详情',
  },
  'pages/baobiao/ReportClassification/otherOutboundStatistics': {
    otherOutboundStatistics: '',
  },
  'pages/baobiao/ReportClassification/PurchaseStatistics': {
    PurchaseStatistics: '采购统计',
    'PurchaseStatisticsDetails-ByCommodity': '采购统计-按商品-详情',
    'PurchaseStatisticsDetails-BySupplier': '采购统计-按供应商-详情',
  },
  'pages/baobiao/ReportClassification/PurchaseDetailsQuery': {
    PurchaseDetailsQuery: '采购明细查询',
    PurchaseDetailsQueryDetails: '采购明细查询详情',
  },
  'pages/baobiao/ReportClassification/PurchaseOrderStatistics': {
    PurchaseOrderStatistics: '采购订单统计',
    PurchaseOrderStatisticsDetails: '采购订单统计详情',
  },
  'pages/baobiao/ReportClassification/PurchaseOrderDetailsQuery': {
    PurchaseOrderDetailsQuery: '采购订单明细查询',
    PurchaseOrderDetailsQueryDetails: '采购订单明细查询详情',
  },
  'pages/baobiao/ReportClassification/PurchaseOrderExecution': {
    PurchaseOrderExecution: '采购订单执行情况',
    PurchaseOrderExecutionDetails: '采购订单执行情况详情',
    PurchaseOrderCreate: '生成采购入库单',
    PurchaseOrderCreateDone: '生成采购入库单',
  },
  'pages/baobiao/ReportClassification/otherInboundStatistics': {
    otherInboundStatistics: '',
  },
  'pages/baobiao/ReportClassification/WarehouseInventoryQuery': {
    WarehouseInventoryQuery: '仓库库存查询',
    WarehouseInventoryQueryDetails: '仓库库存查询详情',
    InventoryDistributionQuery: '库存分布查询',
    InventoryChangeDetails: '库存变动明细',
    InventoryChangeDetailss: '库存变动明细详情',
    SeparateWarehouseInventoryQuery: '分仓库存',
  },
  'pages/baobiao/ReportClassification/CommodityPurchaseSalesAndInventoryStatement': {
    CommodityPurchaseSalesAndInventoryStatement: '商品进销存表',
    'CommodityPurchaseSalesAndInventoryStatement-Details': '商品进销存表-详情',
  },
  'pages/baobiao/ReportClassification/StockInAndstockOutDetails': {
    StockInAndstockOutDetails: '出入库明细查询',
    StockInAndstockOutDetailss: '出入库明细查询-详情',
  },
  'pages/baobiao/ReportClassification/CommoditySerialNumberTrackingQuery': {
    CommoditySerialNumberTrackingQuery: '商品序列号跟踪查询',
    CommoditySerialNumberTrackingQueryDetail: '商品序列号跟踪查询-详情',
  },
  'pages/baobiao/ReportClassification/StatementOfOperatingConditions': {
    StatementOfOperatingConditions: '经营状况报表',
  },
  'pages/baobiao/ReportClassification/CashBankStatistics': {
    CashBankStatistics: ['现金银行统计表', { whiteText: true }],
    DetailsOfCashBankStatistics: '现金银行统计表明细',
    DetailsOfCashBankStatisticss: '现金银行统计表明细详情',
    CollectionSettlementDocumentDetails: '收款结算单详情',
  },
  'pages/baobiao/ReportClassification/CustomerProfitGeneratingStatistics': {
    CustomerProfitGeneratingStatistics: '客户创利统计表',
    CustomerProfitabilityStatisticsDetails: '客户创利统计详情',
  },
  'pages/baobiao/ReportClassification/ReconciliationbyInvoice': {
    ReconciliationbyInvoice: '往来对账(按单据)',
    ReconciliationbyInvoiceDetails: '往来对账(按单据)详情',
  },
  'pages/baobiao/ReportClassification/LogisticsCompanyReconciliation': {
    LogisticsCompanyReconciliation: '物流公司往来对账',
    LogisticsCompanyReconciliationDetails: '物流公司往来对账详情',
  },
  'pages/baobiao/ReportClassification/SummaryOfAccountsReceivableAndPayable': {
    SummaryOfAccountsReceivableAndPayable: '应收应付款汇总表',
    SummaryOfAccountsReceivableAndPayableDetails: '应收应付款汇总表详情',
  },
  'pages/baobiao/ReportClassification/AccountsReceivableSummary': {
    AccountsReceivableSummary: '应收款汇总表',
    AccountsReceivableSummaryDetails: '应收款汇总详情',
  },
  'pages/baobiao/ReportClassification/AccountsPayableSummary': {
    AccountsPayableSummary: '应付款汇总表',
    AccountsPayableSummaryDetails: '应付款汇总详情',
  },
  'pages/baobiao/ReportClassification/EarlyWarningInformation': {
    EarlyWarningInformation: '预警信息',
  },
  'pages/baobiao/ReportClassification/reconciliationDetails': {
    list: '往来对账(按明细)',
    detail: '往来对账(按明细)详情',
  },
  'pages/baobiao/ReportClassification/logisticsReconciliation': {
    list: '物流公司往来对账',
    detail: '物流公司往来对账详情',
  },
  'pages/baobiao/ReportClassification/logisticsSettlementOrder': {
    list: '物流按单结算查询',
    detail: '物流按单结算查询详情',
  },
  'pages/baobiao/ReportClassification/logisticsCollectAndPay': {
    list: '物流公司应收应付汇总表',
    detail: '物流公司应收应付汇总表详情',
  },
  'pages/baobiao/ReportClassification/logisticsFreightStatistics': {
    logisticsFreightStatistics: '物流运费统计表',
    logisticsFreightStatisticsDetails: '详情',
  },
  'pages/baobiao/ReportClassification/logisticsHandlingFees': {
    logisticsHandlingFees: '物流手续费统计表',
    logisticsHandlingFeesDetails: '详情',
  },
  'pages/baobiao/ReportClassification/collectAndPayStatistics': {
    collectAndPayStatistics: '收支统计表',
    collectDetailed: '收入明细表',
    payDetailed: '支出明细表',
  },
  'pages/baobiao/ReportClassification/InvoiceDetailsQuery': {
    InvoiceDetailsQuery: '发票明细查询',
    InvoiceDetailsQueryDetail: '单据详情',
  },
  'pages/baobiao/ReportClassification/productionPlanDetails': {
    list: '生产计划单明细',
    detail: '生产计划单明细详情',
  },
  'pages/baobiao/ReportClassification/productionPlanQuery': {
    productionPlanQuery: '生产计划单查询',
  },
  'pages/baobiao/ReportClassification/productionPickingStatistics': {
    productionPickingStatistics: '生产领料出库统计',
    productionPickingStatisticsDetails: '详情',
  },
  'pages/baobiao/ReportClassification/productionPickingDetails': {
    productionPickingDetails: '生产领料出库明细',
    productionPickingDetailsDetail: '生产领料出库明细详情',
  },
  'pages/baobiao/ReportClassification/productionReturnStatistics': {
    productionReturnStatistics: '生产退料入库统计',
    productionReturnStatisticsDetails: '详情',
  },
  'pages/baobiao/ReportClassification/finishedProductStatistics': {
    list: '生产成品入库统计',
    detail: '生产成品入库统计详情',
  },
  'pages/baobiao/ReportClassification/finishedProductDetails': {
    list: '生产成品入库明细',
    detail: '生产成品入库明细详情',
  },
  'pages/baobiao/ReportClassification/ColorSizeSalesQuery': {
    ColorSizeSalesQuery: '颜色尺码销售统计',
    ColorSizeSalesQueryDetails: '颜色尺码销售统计详情',
  },
  'pages/baobiao/ReportClassification/ColorSizePurchaseQuery': {
    ColorSizePurchaseQuery: '颜色尺码采购统计',
    ColorSizePurchaseQueryDetails: '颜色尺码采购统计详情',
  },
  'pages/baobiao/ReportClassification/ColorSizeStoreQuery': {
    ColorSizeStoreQuery: '颜色尺码库存查询',
    ColorSizeStoreQueryDetails: '颜色尺码库存查询详情',
  },
  'pages/kefu': {
    kefu: '客服',
  },
  'pages/wode': {
    wode: ['我的', { tab: true }],
    personalData: '个人信息',
    personalDataEdit: '个人信息编辑',
    setting: '设置',
    changePwd: '密码修改',
    studyCenter: '学习中心',
    studyCenterContent: '学习中心',
    dongTaiContent: '产品动态',
    dongTai: '产品动态',
    contactUs: '联系我们',
    feedback: '意见反馈',
    versionUpdate: '版本更新',
    littleHelper: 'AI售后客服',
    pdaSetting: 'PDA设置',
    barcodeSetting: '条码扫描设置',
  },
  'pages/system_config': {
    system_config: '系统配置',
  },
  'pages/system_reset': {
    system_reset: '系统重置',
  },
  'pages/system_return': {
    system_return: '系统恢复',
  },
  'pages/doc_rules': {
    doc_rules: '单据编号规则',
  },
  'pages/power_sets': {
    power_sets: '角色权限设置',
    select_role: '选择角色',
    power_sets_add: '新增角色',
    power_sets_detail: '',
  },
  'pages/goods_info': {
    goods_list_manage: ['管理商品', { tab: true }],
    goods_list_manage_view: '商品管理',
    goods_list_select: '管理商品',
    goods_infos: '商品详情',
    goods_extend: '商品扩展属性设置',
    goods_adjust: '批量调价',
    goods_add: '新增商品',
    goods_type: '商品类别',
    goods_select: '选择商品',
    goods_warehouse: '仓库',
    color_size_select: '请选择',
    goods_color_choose: '选择颜色属性',
  },
  'pages/wanglai_company': {
    wanglai_company: '查看往来单位',
    wanglai_company_tabbar: '客户',
    wanglai_company_infos: '往来单位详情',
    wanglai_company_info_add: '新增往来单位',
    wanglai_company_select: '选择往来单位',
    wanglai_company_type: '往来单位类别',
  },
  'pages/staff': {
    staff: '员工',
    staff_infos: '员工详情',
    staff_info_add: '新增员工详情',
    staff_info_edit: '编辑员工详情',
    staff_infos_colseting: '员工详情列配置',
    staff_select: '选择部门员工',
    staff_manage: '管理部门员工',
    position_select: '选择职务岗位',
    department_select: '选择部门',
    rule_select: '选择角色',
  },
  'pages/pricePriority': {
    pricePriority: '价格/折扣优先级设置',
  },
  'components/share': {
    shareDetails: '复制分享链接',
  },
  'components/print-manager': {
    'print-manager': '',
  },
  'components/barcode-hint': {
    'barcode-hint': '',
  },
  'pages/shouKuanJieSuanDan': {
    shouKuanJieSuanDan: '收款结算单',
    shouKuanJieSuanDanLiePeiZhi: '收款结算单列配置',
  },
  'pages/fuKuanJieSuanDan': {
    fuKuanJieSuanDan: '付款结算单',
    fuKuanJieSuanDanLiePeiZhi: '付款结算单列配置',
  },
  'pages/kuCunTiaoZhengDan': {
    kuCunTiaoZhengDan: '库存调整单',
    kuCunTiaoZhengDanLiePeiZhi: '库存调整单列配置',
  },
  'pages/ziJinZengJia': {
    ziJinZengJia: '资金增加',
  },
  'pages/ziJinJianShao': {
    ziJinJianShao: '资金减少',
  },
  'pages/yingShouKuanZengJia': {
    yingShouKuanZengJia: '应收款增加',
  },
  'pages/yingShouKuanJianShao': {
    yingShouKuanJianShao: '应收款减少',
  },
  'pages/yingFuKuanZengJia': {
    yingFuKuanZengJia: '应付款增加',
  },
  'pages/yingFuKuanJianShao': {
    yingFuKuanJianShao: '应付款减少',
  },
  'pages/purchaseBills/purchaseOrder': {
    purchaseOrder: '采购订单',
    ViewPurchchaseOrder: '查看订单执行明细',
  },
  'pages/purchaseBills/purchasePreview': {
    purchasePreview: '打印预览',
  },
  'pages/purchaseBills/purchaseWarehousing': {
    purchaseWarehousing: '采购入库单',
  },
  'pages/purchaseBills/purchaseReturn': {
    purchaseReturn: '采购退货单',
  },
  'pages/purchaseBills/purchaseExchange': {
    purchaseExchange: '采购换货单',
  },
  'pages/purchaseBills/public': {
    billOperationList: '单据办理过程',
    moreAccountPay: '多账户支付',
    billContrast: '单据核对',
    shareImagePreview: '分享图片',
  },
  'pages/salesBills/salesOrder': {
    salesOrder: '销售订单',
  },
  'pages/salesBills/salesDelivery': {
    salesDelivery: '销售出库单',
  },
  'pages/salesBills/salesReturn': {
    salesReturn: '销售退货单',
  },
  'pages/salesBills/salesExchange': {
    salesExchange: '销售换货单',
  },
  'pages/salesBills/printPreview': {
    index: '销售单打印预览',
  },
  'pages/salesBills/components': {
    customSetting: '自定义计算公式',
    formulaCustom: '自定义计算公式',
  },
  'pages/paymentBills': {
    billPaymentSettlement: '付款结算单',
    billCollectionSettlement: '收款结算单',
    billGeneralSettlement: '一般费用单',
    billOtherSettlement: '其他收入单',
    logisticsCollection: '物流代收结算单',
    logisticsPaymentAgency: '物流代付结算单',
    logisticsFreightSettlement: '物流运费结算单',
    billTransferSettlement: '转账单',
  },
  'pages/stockManage/stockBill': {
    billInventoryOrder: '盘点单',
    billFrmLossOrder: '报损单',
    billOverflowOrder: '报溢单',
    billCostAdjustment: '成本调整单',
    billTransferOrder: '调拨单',
    billStockSettings: '库存上下限设置',
    billOtherWarehousing: '其他入库单',
    billOtherDelivary: '其他出库单',
    billDisassemble: '拆装单',
  },
  'pages/stockManage': {
    otherInType: '其他入库类型',
    dialogProductionTemplate: '选择生产模板',
  },
  'pages/printSet': {
    printSet: '',
    bluetoothConnect: '打印机设置',
  },
  'pages/printSettlement': {
    index: '',
  },
  'pages/tiaozhengPrintTemplate': {
    tiaozhengPrintTemplate: '打印模板',
  },
  'pages/kuCunDanPrintTemplate': {
    kuCunDanPrintTemplate: '打印预览',
  },
  'pages/AIInvoice': {
    index: '',
  },
  'pages/AIInvoice/result': {
    result: '',
  },
  'pages/AIInvoice/identify': {
    identify: '',
  },
  'pages/AIInvoice/goodsChange': {
    goodsChange: '',
  },
  'pages/documentExtension': {
    docExtAttr: '单据扩展属性设置',
    setDetail: '',
  },
  'pages/smartReplenish': {
    smart: '智能补货',
    smartDetail: '智能补货商品详情',
  },
  'pages/materialCode': {
    materialCode: '客户物料编码',
    materialCodeAdd: '新增',
    materialCode_infos: '详情',
  },
  'pages/sharingSettings': {
    sharingSettings: '分享设置',
  },
  'pages/invoice': {
    InputInvoice: '进项发票信息',
    outputInvoice: '销项发票信息',
    selectProduct: '选择商品',
    inputInvoiceDetails: '发票明细详情',
    selectProductDocumentDetails: '单据详情',
  },
  'pages/productionManage/productionPlan': {
    productionPlan: '生产计划',
  },
  'pages/productionManage/productionPicking': {
    productionPicking: '生产领料',
  },
  'pages/productionManage/productionReturn': {
    productionReturn: '生产退料',
  },
  'pages/productionManage/finishedProductWarehousing': {
    finishedProductWarehousing: '成品入库',
  },
  'pages/productionManage/productionPlanAdjustment': {
    productionPlanAdjustment: '生产管理调单',
  },
  'pages/productionManage/goodsEdit': {
    goodsEdit: '商品编辑',
  },
  'pages/productionManage/productionTemplate': {
    productionTemplate: '生产模板',
    productionTemplateType: '生产模板类别',
    productionTemplateAdd: '生产模板新增',
    productionTemplateDetail: '生产模板详情',
  },
  'pages/productionManage/printPreview': {
    index: '打印预览',
  },
  'pages/common': {
    CostPriceInput: '成本录入框',
  },
  'pages/serialNumber': {
    serialManagement: '录入序列号',
    serialChoose: '选择序列号',
  },
  'pages/selectSerial': {
    selectSerial: '选择序列号',
  },
  'pages/serial': {
    serial: '序列号调整单',
  },
}

/**
 * Keys are whole paths without a leading slash or a file ending, such as 'pages/kefu/kefu', and
 * they are case-sensitive. The loop below fills the map as part of loading the module, so
 * importers find it complete. A path that is not listed gives undefined, and so do names like
 * 'constructor', which a plain object would inherit. The const fixes only the variable: the map is
 * shared by its importers, and a change made by one of them is seen by the others.
 */
export const pages = new Map<string, PageStyle>()
// Folder keys are plain text, and their slashes create no hierarchy. 'pages/baobiao' and
// 'pages/baobiao/documentInquiry' are two independent entries, and the deeper one inherits neither
// pages nor options from the other. Their order in the literal has no effect on which path a page
// gets. A folder must be written once with all its pages: if the same key stood in the literal
// twice, the later value would replace the earlier one before this loop ran, and the pages of the
// first would be lost.
for (const [folder, entries] of Object.entries(folders)) {
  // A name has to be unique only within its folder. 'index', 'list' and 'detail' occur in several
  // folders and stay apart because the folder becomes part of the key. Titles are no substitute
  // for the path, as many repeat: '单据详情' belongs to a page in InvoiceDetailsQuery and to another
  // in 'pages/invoice'. Names are taken over unchanged, including hyphens, as in
  // 'SalesStatisticsDetails-ByCommodity', and odd spellings. Correcting a spelling here changes
  // the path, so the file and each place that opens the page must change with it.
  for (const [name, entry] of Object.entries(entries)) {
    // Both forms of an entry are brought to a pair here. The test for a string is needed because a
    // string can be destructured too, character by character: '应用' would give the title '应' and
    // the style '用' without any error at run time. A bare title gets an empty object, which adds
    // nothing when it is spread below. An empty title is a string like any other, so
    // 'pages/home/promoteShare' is registered with the title ''.
    const [title, style] = typeof entry === 'string' ? [entry, {}] : entry
    // For the folder 'pages/home' and the name home this stores 'pages/home/home' with the title
    // '首页' and tab and whiteText set to true; yingyong beside it gets a title and nothing else.
    // Options that an entry omits stay absent instead of becoming false or 0, so readers of a
    // style must allow for undefined. The type of the literal keeps a title out of the options,
    // since one there would replace the real title in this spread. Nothing here checks that a file
    // exists: a path without one is registered all the same and fails only when its code is
    // loaded.
    pages.set(`${folder}/${name}`, { title, ...style })
  }
}

/**
 * Opened at the start if a userToken is stored. loadPage.ts uses this constant as a key beside a
 * direct import of './pages/home/home.vue', whose path is written out there. Pointing the constant
 * at another page without changing that import would register the new path but still show the old
 * component. The value must also match an entry of the table above, here home in 'pages/home',
 * because it is an independent string that is not derived from the folders.
 */
export const firstPage = 'pages/home/home'
/**
 * Opened at the start if no userToken is stored. The presence of a token is all that main.ts looks
 * at; whether the session still holds shows only in the request that launch sends afterwards. As
 * with the first page, loadPage.ts pairs this path with a fixed import, so both have to be changed
 * together. The two constants must also differ: they are keys of the same object there, and with
 * equal values the later import would replace the earlier one.
 */
export const signInPage = 'pages/login/login'

/** The files that can contain a page, relative to this folder: a component or a module that exports one. */
export const filesOf = (path: string) =>
  ['vue', 'ts'].map((ending) => `./pages/${path.replace(/^pages\//, '')}.${ending}`)
