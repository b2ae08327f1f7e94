/** What an editor needs once a bill is printed, loaded together. */
export { readyToPrint } from './figures'
export { default as PrintManager } from './print-manager.vue'
export { printNavigate } from './routing'
