/** The code for printing that `BillPrinter.vue` loads on first use. */
export { readyToPrint } from './figures'
export { default as PrintManager } from './print-manager.vue'
export { printNavigate } from './routing'
