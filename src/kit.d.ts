/** Loads the types of the Vant components, which templates use without importing them. */
import 'vant'
