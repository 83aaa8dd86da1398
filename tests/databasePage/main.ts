// A page with nothing but the local database, for tests in a real browser.
import * as localDatabase from '@/data/database'

declare global {
  var database: typeof localDatabase
}
globalThis.database = localDatabase
