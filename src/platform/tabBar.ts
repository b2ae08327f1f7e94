import { ref } from 'vue'

/** A tab page sets this to hide the tab bar while it shows something on the full screen. */
export const tabBarHidden = ref(false)
