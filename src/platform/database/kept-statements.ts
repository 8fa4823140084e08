// Statements that are prepared already. An app asks the same few questions again and again, and to prepare one takes
// longer than to answer it.

type Statements<Statement> = {
  prepare(sql: string): Statement | Promise<Statement>
  release(statement: Statement): unknown
}

/** More than the app has, apart from those written for a certain number of values. */
const keptAtMost = 150

export class KeptStatements<Statement> {
  readonly #statements: Statements<Statement>
  /** By their text, the one used last at the end. */
  readonly #kept = new Map<string, Statement>()

  constructor(statements: Statements<Statement>) {
    this.#statements = statements
  }

  /** Runs `work` with the statement. One that has failed is not used again. */
  async run<Result>(sql: string, work: (statement: Statement) => Result | Promise<Result>): Promise<Result> {
    const statement = this.#kept.get(sql) ?? (await this.#statements.prepare(sql))
    this.#kept.delete(sql)
    try {
      const result = await work(statement)
      this.#kept.set(sql, statement)
      return result
    } catch (failure) {
      await this.#release(statement)
      throw failure
    } finally {
      const [oldest] = this.#kept
      if (oldest && this.#kept.size > keptAtMost) {
        this.#kept.delete(oldest[0])
        await this.#release(oldest[1])
      }
    }
  }

  async releaseAll() {
    const all = [...this.#kept.values()]
    this.#kept.clear()
    for (const statement of all) await this.#release(statement)
  }

  async #release(statement: Statement) {
    try {
      await this.#statements.release(statement)
    } catch {
      // SQLite repeats the statement's own failure here.
    }
  }
}
