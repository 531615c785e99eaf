/** Drawing options for tests: half size, and only pictures that are requested. */
export const TEST_DRAWING = { scale: 0.5, isOnDemandOnly: true }
