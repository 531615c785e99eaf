import { availableParallelism } from 'node:os'
import { defineConfig } from '@playwright/test'
import { findChromium } from './scripts/chromium.mjs'

export default defineConfig({
  testDir: 'tests',
  outputDir: 'test-results',
  globalSetup: './tests/setup.ts',
  // These timeouts only end tests that hang. On a slow machine a test can take several minutes.
  timeout: 900_000,
  expect: { timeout: 60_000 },
  workers: Math.max(1, availableParallelism() >> 1),
  fullyParallel: true,
  // If everything fails, the first failures are enough to find the cause.
  maxFailures: 12,
  forbidOnly: !!process.env.CI,
  // Without a GPU, timeouts can occur. Tests that pass at the second attempt are reported as flaky.
  retries: 1,
  reporter: 'list',
  use: {
    viewport: { width: 1280, height: 800 },
    hasTouch: true,
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
    actionTimeout: 60_000,
    trace: 'retain-on-failure',
    launchOptions: {
      executablePath: findChromium(),
      args: [
        '--use-angle=swiftshader',
        '--enable-unsafe-swiftshader',
        '--ignore-gpu-blocklist',
        '--disable-background-networking',
        '--disable-component-update',
        '--disable-sync',
        '--no-first-run',
        '--disable-quic',
      ],
    },
  },
})
