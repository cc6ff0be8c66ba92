// PostgreSQL's functions as stored procedures, and queries that take long.
#include <chrono>

#include "database/access/database_dialogs.h"
#include "database/access/remembered_parameters.h"
#include "database/access/server/pushed_read.h"
#include "database/access/server/server_services.h"
#include "database/access/server/table_log_on.h"
#include "framework/options/options_store.h"

namespace vr::pushed {
namespace {

// offers shows what each argument does to its rows, and noted leaves a record in calls each time
// it runs. The two twins differ only in the type of their parameter. plain returns a single value
// and shapeless declares no columns, so neither can serve as a table.
constexpr char kFunctions[] = R"(
  CREATE TABLE calls(n int);
  CREATE TABLE items(id int, label text);
  INSERT INTO items VALUES (1, 'one'), (2, 'two'), (7, 'seven');
  CREATE FUNCTION offers(price numeric, who text, first_day date, extra integer)
    RETURNS TABLE(id integer, line text, due date, total numeric) STABLE LANGUAGE sql AS
    $$ SELECT i, who || coalesce(extra::text, ' alone'), first_day + i, price * i FROM generate_series(1, 3) i $$;
  CREATE FUNCTION noted() RETURNS SETOF integer LANGUAGE sql AS
    $$ INSERT INTO calls VALUES (1); SELECT generate_series(1, 2) $$;
  CREATE FUNCTION twin(integer) RETURNS SETOF items LANGUAGE sql AS $$ SELECT * FROM items WHERE id = $1 $$;
  CREATE FUNCTION twin(text) RETURNS SETOF items LANGUAGE sql AS $$ SELECT * FROM items WHERE label = $1 $$;
  CREATE FUNCTION plain(integer) RETURNS integer LANGUAGE sql AS $$ SELECT 1 $$;
  CREATE FUNCTION shapeless() RETURNS SETOF record LANGUAGE sql AS $$ SELECT 1, 2 $$;)";

// The user types these texts into "Enter Parameter Values", and leaves the other parameters null.
struct TypingUser : DatabaseDialogs {
  // The object puts itself in place of the dialogs on construction, through the initializer of
  // "before", and the destructor puts the former ones back. So it must outlive every step that may
  // prompt.
  explicit TypingUser(std::vector<std::string> given = {}) : texts(std::move(given)) {}
  ~TypingUser() override { SetDatabaseDialogs(before); }

  ErrorCode EnterParameterValues(const std::vector<DSPromptingVarValue*>& values) override {
    // The texts are matched to the parameters by position, and there must not be more texts than
    // parameters. Each text is converted to the type of its parameter's field.
    for (size_t i = 0; i < texts.size(); i++)
      values[i]->SetSingleValue(valueOf(values[i]->GetField()->GetValueType(), texts[i]).data());
    return 0;
  }

  std::vector<std::string> texts;
  DatabaseDialogs* const before = SetDatabaseDialogs(this);
};

// Cancels once the query has answered so many times that it is still executing.
struct ImpatientUser : SQLQueryProgress {
  explicit ImpatientUser(int patience) : patience(patience) {}
  bool IsEnabled() const override { return true; }
  uint32_t GetTimeout() const override { return 100; }
  void SetWaiting(bool) override {}
  // With a patience of 2 the first wait answers no and the second one cancels.
  bool WaitForCancel() override { return ++waits >= patience; }

  const int patience;
  int waits = 0;
};

}  // namespace

TEST_CASE("A function with number, text, date and null arguments gives psql's rows, also after saving") {
  const SampleDatabase database(BackEnd::Postgres, kFunctions);
  // The second text holds a quote, a parenthesis and a comment sign, which would break the
  // statement if it were not passed on as plain data. Only three of the four parameters are typed,
  // so "extra" stays null.
  TypingUser user({"1.25", "O'Brien'); --", "2024-02-28"});
  Report report;
  report.add(database, "offers");
  CHECK(report.table("offers").kind == TableKind::StoredProcedure);
  // The procedure alone makes local processing necessary, and the answer turns to no once
  // procedures are left out of account.
  CHECK(DBDefNeedsLocalProcessing(report.database));
  CHECK_FALSE(DBDefNeedsLocalProcessing(report.database, DBProcedures::Skip));

  // Only the arguments are parameters. The columns of RETURNS TABLE must not appear among them.
  std::vector<std::pair<std::string, FieldType>> parameters;
  for (const DBParameterInfo& info : DBDefGetParameters(report.database))
    parameters.emplace_back(info.name, info.type);
  CHECK(parameters == decltype(parameters){{"price", FieldType::Number},
                                           {"who", FieldType::String},
                                           {"first_day", FieldType::Date},
                                           {"extra", FieldType::Number}});

  const auto columns = fields("offers.id offers.line offers.due offers.total");
  // The same call made directly is the witness. trim_scale removes trailing zeros, so that 1.25 *
  // 2 comes as 2.5 and not as 2.50.
  const auto psqlRows = [&](const std::string& arguments) {
    return database.query("SELECT id, line, due, trim_scale(total) FROM offers(" + arguments + ")");
  };
  // The null makes coalesce add " alone" to the text. The first row is due on 2024-02-29, one day
  // after the date typed, and its total is 1.25.
  const TextRows expected = psqlRows("1.25, 'O''Brien''); --', '2024-02-28', NULL");
  report.describe({.fields = columns});
  CHECK(report.readTexts(columns) == expected);
  // The statement shown must run by itself, with the arguments written into it.
  CHECK(database.query(report.statement()).size() == expected.size());

  report.saveAndOpenAgain();
  report.describe({.fields = columns});
  CHECK(report.readTexts(columns) == expected);

  // An empty text is a value and not null. The line then reads "7", while a null would have made
  // the whole concatenation null.
  user.texts = {"2", "", "2000-01-01", "7"};
  REQUIRE(DBDefPromptTableParams(report.database) == 0);
  CHECK(report.readTexts(columns) == psqlRows("2, '', '2000-01-01', 7"));
}

TEST_CASE("Functions that return rows are listed, and namesakes are told apart by their parameters") {
  const SampleDatabase database(BackEnd::Postgres, kFunctions);
  const TypingUser user({"two"});
  Report report;
  // The location carries the parameter's type, without which the two twins could not be told
  // apart.
  report.add(database, "twin", "public.twin(text)");
  report.describe({.fields = fields("twin.id")});
  CHECK(report.readTexts(fields("twin.id")) == TextRows{{"2"}});
  // The parameter has no name in the function, so it goes by its position.
  CHECK(DBDefGetParameters(report.database)[0].name == "$1");

  // The options are global. They are copied here and put back before the REQUIRE below, which
  // would leave the test on a failure and let the change reach other tests.
  const DatabaseOptionsGroup before = GetDatabaseOptions();
  GetDatabaseOptions().IncludeStoredProcedure = true;
  const DBTableLogOnInfo logOn(report.database);
  const DBSession& session = *logOn.GetSessionRecord();
  SQLServerLogOnBlock block = session.state;
  std::vector<SQLTableName> names;
  const ErrorCode listed = session.driver->SQLFetchTableNameList(session.connection, block, names);
  GetDatabaseOptions() = before;
  REQUIRE(listed == 0);
  TextRow procedures;
  for (const SQLTableName& name : names)
    if (name.kind == TableKind::StoredProcedure) procedures.push_back(name.location);
  // A name that occurs once is listed without parameters, and namesakes carry their types. plain
  // and shapeless are absent, because they give no rows or no known columns.
  CHECK(procedures == TextRow{"public.noted", "public.offers", "public.twin(integer)", "public.twin(text)"});
}

// PostgreSQL leaves out the schema of a type that the search path reaches, so the same function
// may be written with "kind" or with "own.kind", depending on the session that stored it.
TEST_CASE("A function is found by its parameters' types, whether the search path reaches them or not") {
  // Two schemas have a type called kind, and each function returns a number of its own, so the
  // number read tells which one was called.
  const SampleDatabase database(BackEnd::Postgres, R"(
    CREATE SCHEMA own; CREATE TYPE own.kind AS ENUM ('x');
    CREATE SCHEMA "a.b"; CREATE TYPE "a.b".kind AS ENUM ('x');
    CREATE FUNCTION twin(own.kind, text) RETURNS TABLE(n integer) LANGUAGE sql AS $$ SELECT 1 $$;
    CREATE FUNCTION twin(integer) RETURNS TABLE(n integer) LANGUAGE sql AS $$ SELECT 2 $$;
    CREATE FUNCTION pair(own.kind, text) RETURNS TABLE(n integer) LANGUAGE sql AS $$ SELECT 3 $$;
    CREATE FUNCTION pair("a.b".kind, text) RETURNS TABLE(n integer) LANGUAGE sql AS $$ SELECT 4 $$;)");
  // "public.twin(kind, text)" has to be found even where the path does not reach own, as only one
  // twin takes a kind. For pair the bare name is used only where the path settles which kind is
  // meant.
  const struct {
    const char *path, *location, *result;
  } cases[] = {
      {"public", "public.twin(own.kind, text)", "1"},
      {"public", "public.twin(kind, text)", "1"},
      {"public, own", "public.twin(own.kind, text)", "1"},
      {"public, own", "public.twin(kind, text)", "1"},
      {"public, own", "public.pair(own.kind, text)", "3"},
      {"public, own", "public.pair(kind, text)", "3"},
      {"public, own", "public.pair(\"a.b\".kind, text)", "4"},
      {"public, \"a.b\"", "public.pair(own.kind, text)", "3"},
      {"public, \"a.b\"", "public.pair(\"a.b\".kind, text)", "4"},
  };
  for (const auto& c : cases) {
    CAPTURE(std::string(c.path));
    CAPTURE(std::string(c.location));
    // A search path set for the database applies to new sessions only, so the open connections are
    // ended before the report logs on.
    database.execute("ALTER DATABASE " + database.postgres().name() + " SET search_path = " + c.path);
    database.postgres().killConnections();
    // Both enumerations have the label x, so the argument is valid whichever pair is called, and
    // only the result can show a wrong choice.
    const TypingUser user({"x", "t"});
    Report report;
    report.add(database, "f", c.location);
    report.describe({.fields = fields("f.n")});
    CHECK(report.readTexts(fields("f.n")) == TextRows{{c.result}});
  }
}

TEST_CASE("A function is joined to a table, and looked up from another database") {
  const SampleDatabase database(BackEnd::Postgres, kFunctions);
  const SampleDatabase file(BackEnd::Sqlite, "CREATE TABLE items(id int); INSERT INTO items VALUES (1), (2)");
  const TypingUser user({"10", "Al"});
  // In the first round both tables lie in one database, in the second the items come from SQLite
  // and the function is looked up in PostgreSQL. The rows must be the same.
  for (const SampleDatabase* items : {&database, &file}) {
    Report report;
    report.add(*items, "items");
    report.add(database, "offers");
    report.link({"items.id", "offers.id"});
    const auto columns = fields("items.id offers.total");
    report.describe({.fields = columns});
    // The function gives the ids 1 to 3 with 10 times the id as total, and 3 falls away because no
    // item has it.
    CHECK(report.readTexts(columns) == TextRows{{"1", "10"}, {"2", "20"}});
  }
}

// The table calls counts the runs of noted, so a run that was not asked for, or a write that got
// through, would show in the count.
TEST_CASE("A function runs only when it is read, and only it may write") {
  const SampleDatabase database(BackEnd::Postgres, kFunctions);
  const auto calls = [&] {
    return database.query("SELECT count(*) FROM calls")[0][0];
  };
  Report report;
  report.add(database, "n", "noted");
  report.describe({.fields = fields("n.noted")});
  // Describing the read and making its statement must not call the function yet.
  CHECK_FALSE(report.statement().empty());
  CHECK(calls() == "0");
  // The two rows come from one single run.
  CHECK(report.read(fields("n.noted")).size() == 2);
  CHECK(calls() == "1");

  // The refusal may come when the query is prepared or only with the first record, so both steps
  // are tried. The message has to name the read-only transaction, or another error could pass for
  // it.
  const auto readingFails = [](Report& one) {
    std::string row;
    bool got = false;
    const bool fails = DBDefPrepareRead(one.database) || one.next(row, got);
    return fails && rootMessage().find("read-only") != std::string::npos;
  };
  // The report reads noted as its table, yet a second call within a condition may not write.
  report.database.serverRequest.userParts.where = {true, "EXISTS (SELECT * FROM noted())"};
  CHECK(readingFails(report));
  Report ofTable;
  ofTable.add(database, "items");
  ofTable.describe({.fields = fields("items.id"),
                    .expressions = {{"e", "(SELECT max(n) FROM noted() n)", FieldType::Number, 8}}});
  CHECK(readingFails(ofTable));

  // Looking up the function for records of another database is refused too.
  const SampleDatabase file(BackEnd::Sqlite, "CREATE TABLE items(id int); INSERT INTO items VALUES (1), (2)");
  Report lookedUp;
  lookedUp.add(file, "items");
  lookedUp.add(database, "n", "noted");
  lookedUp.link({"items.id", "n.noted"});
  lookedUp.describe({.fields = fields("items.id n.noted")});
  CHECK(readingFails(lookedUp));
  // The failed reads have left nothing behind, and the only record is that of the permitted run.
  CHECK(calls() == "1");
}

TEST_CASE("A query that takes long is cancelled within two seconds, and the next one works") {
  // The recursion has no end, so the count never comes. SQLite needs such a query because it has
  // no function that sleeps.
  constexpr char kEndless[] =
      "(WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) SELECT count(*) FROM n) > 0";
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, "CREATE TABLE t(id int); INSERT INTO t VALUES (1), (2)");
    Report report;
    report.add(database, "t");
    report.use("t.id");
    // The query is cancelled at the second wait.
    ImpatientUser user(2);
    report.database.queryProgress = &user;
    report.database.serverRequest.userParts.where = {
        true, database.isSqlite() ? kEndless : "pg_sleep(60) IS NOT NULL"};

    const auto start = std::chrono::steady_clock::now();
    CHECK(DBDefPrepareRead(report.database) == error::userCancelled);
    CHECK(std::chrono::steady_clock::now() - start < std::chrono::seconds(2));
    CHECK(user.waits == 2);
    // Returning early is not enough: the server must have stopped as well, and no session may
    // still be asleep.
    if (!database.isSqlite())
      CHECK(database.query("SELECT count(*) FROM pg_stat_activity WHERE wait_event = 'PgSleep'") ==
            TextRows{{"0"}});

    report.database.serverRequest.userParts = {};
    // The same object goes on serving the next query. Counting from -1000, it would take 1002
    // waits before it cancelled again.
    user.waits = -1000;
    CHECK(report.rows() == TextRow{"1", "2"});
  }
}

TEST_CASE("A slow query that nobody cancels gives its rows or its failure") {
  const SampleDatabase database(BackEnd::Postgres, "CREATE TABLE t(id int); INSERT INTO t VALUES (1), (2)");
  Report report;
  report.add(database, "t");
  report.use("t.id");
  ImpatientUser user(1000);
  report.database.queryProgress = &user;
  // The condition is evaluated for each of the two records, about 0.3 seconds in all, which is
  // long enough for at least one wait.
  report.database.serverRequest.userParts.where = {true, "pg_sleep(0.15) IS NOT NULL"};
  CHECK(report.rows() == TextRow{"1", "2"});
  CHECK(user.waits > 0);
  // The record 1 gives 1 / -1, which is below 0, and the record 2 divides by zero. The failure
  // must come out of the preparation although another record is fine.
  report.database.serverRequest.userParts.where = {true, "1 / (id - 2) < 0"};
  CHECK(DBDefPrepareRead(report.database) == error::sqlServerError);
}

}  // namespace vr::pushed
