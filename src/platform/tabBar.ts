import { ref } from 'vue'

/** A tab page may hide the tab bar while something covers the whole screen. */
export const tabBarHidden = ref(false)
