-- The tables of an account book with version 1 of the schema.
CREATE TABLE cell (
  id INTEGER PRIMARY KEY, posting INTEGER NOT NULL, kind INTEGER NOT NULL,
  bill INTEGER NOT NULL, line INTEGER NOT NULL, date TEXT NOT NULL,
  goods TEXT NOT NULL, storehouse TEXT NOT NULL, color TEXT NOT NULL, size TEXT NOT NULL, number INTEGER NOT NULL
);
CREATE INDEX cell_posting ON cell (posting);
CREATE INDEX cell_goods ON cell (goods, storehouse, color, size, number);
CREATE TABLE cell_hold (
  bill TEXT NOT NULL, goods TEXT NOT NULL, storehouse TEXT NOT NULL, color TEXT NOT NULL, size TEXT NOT NULL,
  number INTEGER NOT NULL
);
CREATE INDEX cell_hold_bill ON cell_hold (bill);
CREATE INDEX cell_hold_goods ON cell_hold (goods, storehouse, color, size);
CREATE TABLE item (
  id INTEGER PRIMARY KEY AUTOINCREMENT, posting INTEGER NOT NULL, kind INTEGER NOT NULL, bill INTEGER NOT NULL,
  date TEXT NOT NULL, handler TEXT NOT NULL, ledger TEXT NOT NULL, subject TEXT NOT NULL, type INTEGER NOT NULL,
  amount INTEGER NOT NULL DEFAULT 0, rest INTEGER NOT NULL DEFAULT 0, live INTEGER NOT NULL DEFAULT 1
);
CREATE INDEX item_posting ON item (posting);
CREATE INDEX item_bill ON item (bill, subject);
CREATE INDEX item_open ON item (ledger, subject, date) WHERE rest <> 0;
CREATE TABLE entry (
  id INTEGER PRIMARY KEY, posting INTEGER NOT NULL, kind INTEGER NOT NULL, bill INTEGER NOT NULL,
  date TEXT NOT NULL, partner TEXT NOT NULL, handler TEXT NOT NULL,
  ledger TEXT NOT NULL, subject TEXT NOT NULL, reason TEXT NOT NULL, item INTEGER, amount INTEGER NOT NULL,
  live INTEGER NOT NULL DEFAULT 1
);
CREATE INDEX entry_posting ON entry (posting);
CREATE INDEX entry_item ON entry (item) WHERE item IS NOT NULL;
CREATE INDEX entry_date ON entry (ledger, date);
CREATE INDEX entry_subject ON entry (
  ledger, subject, date, live, reason, kind, partner, handler, amount
);
CREATE TABLE link (
  posting INTEGER NOT NULL, kind INTEGER NOT NULL, bill INTEGER NOT NULL, line INTEGER NOT NULL,
  sourceBill INTEGER NOT NULL, sourceLine INTEGER NOT NULL, number INTEGER NOT NULL
);
CREATE INDEX link_posting ON link (posting);
CREATE INDEX link_source ON link (sourceBill, sourceLine);
CREATE TABLE stock (
  goods TEXT NOT NULL, storehouse TEXT NOT NULL,
  number INTEGER NOT NULL, value INTEGER NOT NULL, cost REAL NOT NULL,
  PRIMARY KEY (goods, storehouse)
) WITHOUT ROWID;
CREATE TABLE hold (
  bill TEXT NOT NULL, goods TEXT NOT NULL, storehouse TEXT NOT NULL, number INTEGER NOT NULL
);
CREATE INDEX hold_goods ON hold (goods, storehouse, number);
CREATE INDEX hold_bill ON hold (bill);
CREATE TABLE movement (
  id INTEGER PRIMARY KEY, posting INTEGER NOT NULL, kind INTEGER NOT NULL,
  bill INTEGER NOT NULL DEFAULT 0, line INTEGER NOT NULL, date TEXT NOT NULL,
  goods TEXT NOT NULL, storehouse TEXT NOT NULL, number INTEGER NOT NULL, value INTEGER NOT NULL,
  -- Basis and cost are figures kept as text, which passes through JSON without losing a digit.
  rule TEXT NOT NULL DEFAULT 'typed', basis TEXT, cost TEXT,
  -- The entry that takes the other side of the value.
  entry INTEGER,
  live INTEGER NOT NULL DEFAULT 1
);
CREATE INDEX movement_posting ON movement (posting);
CREATE INDEX movement_order ON movement (goods, live);
CREATE INDEX movement_kind ON movement (goods, live, kind, date, storehouse, number, value);
CREATE TABLE serial (
  id INTEGER PRIMARY KEY AUTOINCREMENT, goods TEXT NOT NULL, storehouse TEXT NOT NULL,
  first TEXT NOT NULL, second TEXT NOT NULL, remark TEXT NOT NULL,
  came INTEGER NOT NULL, gone INTEGER
);
CREATE INDEX serial_number ON serial (goods, first);
CREATE INDEX serial_present ON serial (goods, storehouse, first) WHERE gone IS NULL;
CREATE INDEX serial_came ON serial (came);
CREATE INDEX serial_gone ON serial (gone);
CREATE TABLE serial_hold (
  goods TEXT NOT NULL, first TEXT NOT NULL, bill TEXT NOT NULL, PRIMARY KEY (goods, first)
) WITHOUT ROWID;
CREATE INDEX serial_hold_bill ON serial_hold (bill);
CREATE TABLE turnover (
  date TEXT NOT NULL, kind INTEGER NOT NULL, bill INTEGER NOT NULL, line INTEGER NOT NULL,
  goods TEXT NOT NULL, storehouse TEXT NOT NULL, partner TEXT NOT NULL, handler TEXT NOT NULL,
  number INTEGER NOT NULL, list INTEGER NOT NULL, net INTEGER NOT NULL, tax INTEGER NOT NULL,
  gross INTEGER NOT NULL, rebate INTEGER NOT NULL, worth INTEGER NOT NULL, freight INTEGER NOT NULL, cost INTEGER NOT NULL,
  given INTEGER NOT NULL, giftPrice INTEGER NOT NULL,
  PRIMARY KEY (date, kind, bill, line)
) WITHOUT ROWID;
CREATE INDEX turnover_goods ON turnover (goods, partner, kind, date, bill);
CREATE TABLE posting (
  id INTEGER PRIMARY KEY AUTOINCREMENT, kind INTEGER NOT NULL, bill INTEGER NOT NULL,
  number TEXT NOT NULL DEFAULT '', date TEXT NOT NULL, time TEXT NOT NULL,
  partner TEXT NOT NULL DEFAULT '', handler TEXT NOT NULL DEFAULT '',
  reverses INTEGER, live INTEGER NOT NULL DEFAULT 1
);
CREATE INDEX posting_bill ON posting (bill);
CREATE TABLE counter (name TEXT PRIMARY KEY, last INTEGER NOT NULL) WITHOUT ROWID;
CREATE TABLE bill (
  id INTEGER PRIMARY KEY, kind INTEGER NOT NULL, number TEXT NOT NULL,
  status INTEGER NOT NULL, execution INTEGER NOT NULL, closing TEXT NOT NULL,
  date TEXT NOT NULL, time TEXT NOT NULL, dueDate TEXT NOT NULL, finished TEXT NOT NULL,
  partner TEXT NOT NULL, carrier TEXT NOT NULL, storehouse TEXT NOT NULL, outStorehouse TEXT NOT NULL,
  handler TEXT NOT NULL, department TEXT NOT NULL, category TEXT NOT NULL,
  total INTEGER NOT NULL, rebate INTEGER NOT NULL, due INTEGER NOT NULL, paid INTEGER NOT NULL, owed INTEGER NOT NULL,
  search TEXT NOT NULL, draft TEXT NOT NULL
);
CREATE INDEX bill_list ON bill (
  kind, date, status, execution, closing, partner, storehouse, outStorehouse, handler, total, due, owed
);
CREATE INDEX bill_kind ON bill (kind);
CREATE INDEX bill_place ON bill (id, storehouse, outStorehouse);
CREATE INDEX bill_draft ON bill (draft) WHERE draft <> '';
CREATE TABLE bill_head (id INTEGER PRIMARY KEY, doc TEXT NOT NULL);
CREATE TABLE bill_lines (id INTEGER PRIMARY KEY, doc TEXT NOT NULL);
CREATE TABLE line (
  kind INTEGER NOT NULL, date TEXT NOT NULL, bill INTEGER NOT NULL, id INTEGER NOT NULL,
  status INTEGER NOT NULL, execution INTEGER NOT NULL, partner TEXT NOT NULL, handler TEXT NOT NULL,
  side TEXT NOT NULL, goods TEXT NOT NULL, storehouse TEXT NOT NULL, subject TEXT NOT NULL,
  number INTEGER NOT NULL, list INTEGER NOT NULL, tax INTEGER NOT NULL, amount INTEGER NOT NULL,
  gift INTEGER NOT NULL, source INTEGER NOT NULL, executed INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (kind, date, bill, id)
) WITHOUT ROWID;
CREATE INDEX line_id ON line (id);
CREATE INDEX line_goods ON line (goods);
CREATE TABLE payment (bill INTEGER NOT NULL, account TEXT NOT NULL, amount INTEGER NOT NULL);
CREATE INDEX payment_bill ON payment (bill);
CREATE INDEX payment_account ON payment (account);
CREATE TABLE invoiced (
  invoice INTEGER NOT NULL, number TEXT NOT NULL, bill INTEGER NOT NULL, line INTEGER, amount INTEGER NOT NULL
);
CREATE INDEX invoiced_invoice ON invoiced (invoice);
CREATE INDEX invoiced_bill ON invoiced (bill, line, amount);
CREATE TABLE reconciled (
record TEXT PRIMARY KEY, time TEXT NOT NULL, user TEXT NOT NULL
) WITHOUT ROWID;
CREATE TABLE named_serial (
  id INTEGER PRIMARY KEY, bill INTEGER NOT NULL, line INTEGER NOT NULL, goods TEXT NOT NULL, storehouse TEXT NOT NULL,
  leaves INTEGER NOT NULL, first TEXT NOT NULL, second TEXT NOT NULL, remark TEXT NOT NULL
);
CREATE INDEX named_serial_bill ON named_serial (bill);
CREATE TABLE invoice (
  id INTEGER PRIMARY KEY, date TEXT NOT NULL, partner TEXT NOT NULL, handler TEXT NOT NULL, type INTEGER NOT NULL,
invoiceType TEXT NOT NULL, voided INTEGER NOT NULL, amount INTEGER NOT NULL, invoiceNumber TEXT NOT NULL, draft TEXT NOT NULL, doc TEXT NOT NULL
);
CREATE INDEX invoice_date ON invoice (type, date);
CREATE INDEX invoice_draft ON invoice (draft);
CREATE TABLE invoice_entry (
  invoice INTEGER NOT NULL, place INTEGER NOT NULL, date TEXT NOT NULL, partner TEXT NOT NULL, handler TEXT NOT NULL, type INTEGER NOT NULL,
invoiceType TEXT NOT NULL, voided INTEGER NOT NULL, amount INTEGER NOT NULL, bill INTEGER NOT NULL, line TEXT NOT NULL,
  whole INTEGER NOT NULL DEFAULT 0, open INTEGER NOT NULL DEFAULT 0, PRIMARY KEY (invoice, place)
);
CREATE INDEX invoice_entry_date ON invoice_entry (date);
CREATE INDEX invoice_entry_bill ON invoice_entry (bill, line);
CREATE INDEX cell_date ON cell (kind, date, goods, storehouse, number);
CREATE INDEX bill_saved ON bill (date) WHERE status = 0;
CREATE INDEX item_party ON item (ledger, live, subject, handler, date, amount, rest);
CREATE TABLE summed_month (month TEXT PRIMARY KEY) WITHOUT ROWID;
CREATE TABLE turnover_month (
  subject TEXT NOT NULL, date TEXT NOT NULL, kind INTEGER NOT NULL, id TEXT NOT NULL, storehouse TEXT NOT NULL,
  number INTEGER NOT NULL,list INTEGER NOT NULL,net INTEGER NOT NULL,tax INTEGER NOT NULL,gross INTEGER NOT NULL,rebate INTEGER NOT NULL,worth INTEGER NOT NULL,cost INTEGER NOT NULL,given INTEGER NOT NULL,giftPrice INTEGER NOT NULL,
  PRIMARY KEY (subject, date, kind, id, storehouse)
) WITHOUT ROWID;
CREATE TRIGGER turnover_insert AFTER insert ON turnover
WHEN substr(new.date, 1, 7) IN summed_month
BEGIN DELETE FROM summed_month WHERE month = substr(new.date, 1, 7); END;
CREATE TRIGGER turnover_update AFTER update ON turnover
WHEN substr(new.date, 1, 7) IN summed_month
BEGIN DELETE FROM summed_month WHERE month = substr(new.date, 1, 7); END;
CREATE TRIGGER turnover_delete AFTER delete ON turnover
WHEN substr(old.date, 1, 7) IN summed_month
BEGIN DELETE FROM summed_month WHERE month = substr(old.date, 1, 7); END;
CREATE INDEX entry_in_time ON entry (
ledger, live, date, reason, amount, subject, kind, partner, handler, posting, bill
);
CREATE INDEX posting_date ON posting (date, id, live, partner, handler, kind, bill);
CREATE INDEX entry_beside_goods ON entry (date, posting) WHERE ledger IN ('receivable', 'payable') AND (reason <> 'bill' OR kind NOT IN (6,7,8,2,3,4));
CREATE INDEX bill_rebated ON bill (id, rebate) WHERE rebate <> 0;
CREATE INDEX turnover_freight ON turnover (goods, kind, date, storehouse, freight) WHERE freight <> 0;
CREATE TABLE shop_visit (id INTEGER PRIMARY KEY, time TEXT NOT NULL, visitor TEXT NOT NULL);
CREATE INDEX "shop_visit:time" ON shop_visit (time);
PRAGMA user_version = 1;
