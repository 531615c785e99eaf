/** How sample shops draw for tests: at half size, and nothing but what is asked for. */
export const TEST_DRAWING = { scale: 0.5, isOnDemandOnly: true }
