import { ref } from 'vue'

/** Hides the tab bar, while a tab page shows something on the full screen. */
export const tabBarHidden = ref(false)
