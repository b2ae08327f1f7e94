/** Gives the tags of the component kit their types. */
import 'vant'
