/*
 * Checks how sessions on database servers are opened, shared, lost, corrected and released, for
 * reports as well as for client programs. A report's table goes through the opening functions,
 * which leave the session's handle in the table, while a client logs on by driver name and stays
 * until it logs off. Most tests run against a puppet server whose counts of log-ons and
 * connections tell a shared session from a new one. Sessions are kept per thread and outlive a
 * single call, so tests with several rounds release or log off before the next.
 */
#include "database/access/access_fixture.h"
#include "database/access/registry/opened_list.h"
#include "database/access/registry/server_choice.h"
#include "database/access/table_driver.h"
#include "dialogs/sql-log-on.h"
#include "platform/system/registry.h"
#include "plugins/database/common/sql/log_on_dialog.h"
#include "support/linked_tables.h"
#include "support/sample_database.h"
#include "text_ids.h"

using namespace vr;

namespace {

// Members are made in the order they stand in, so the report has to come before the table that is
// appended to it. The table is a reference into the report.
struct LogOnTest : AccessTest {
  ServerPuppet server;
  DBConnectionRecord report;
  DBTableRecord& table = report.Append(serverTableOf("Orders", logOnOf("Shop", "Ann")));

  // The log-on is taken by value, so what the server fills in does not reach the caller. The
  // handle is dropped, and tests judge by the result and the puppet's counts.
  static ErrorCode clientLogOn(DBServerLogOn logOn, std::string connectText = {}) {
    DBClientLogOn client = {"xqstest", logOn, connectText, false};
    DBSessionHandle session = kNoSession;
    return DBLogOnServerByName(client, session);
  }
};

// Has one table, which it takes when it is told to.
struct OneTableChooser : DBServerTableChooser {
  // The steps are written down in the order of the calls, so one comparison shows both what was
  // called and when.
  std::string steps;
  bool WantsSwitch() const override { return false; }
  void SetSessions(std::vector<DBSessionChoice> sessions) override {
    for (const DBSessionChoice& session : sessions) steps += session.text + " ";
  }
  ErrorCode FillTableList(size_t& count) override {
    count = 1;
    return 0;
  }
  void TakeOnlyTable() override { steps += "taken "; }
  ErrorCode Run(CWnd*, bool&) override {
    steps += "shown";
    return 0;
  }
};

}  // namespace

TEST_CASE("A log-on record takes what is given") {
  const DBLogOnTexts stored = {"Type", "Main", "Shop", "Ann"};
  // An empty text leaves the stored one alone, while "null" and "vrwnull" clear it. In the last
  // case a second text of "New" becomes empty though nothing was given for it. The password is
  // outside all this.
  const struct {
    DBLogOnTexts before, given, after;
  } cases[] = {
      {stored, {}, stored},
      {stored, {"", "Other", "null", "vrwnull"}, {"Type", "Other", "", ""}},
      {{"New", "New", "Shop"}, {"Type"}, {"Type", "", "Shop"}},
  };
  for (const auto& c : cases) {
    DBServerLogOn logOn = {c.before, "secret"};
    logOn.Update(c.given);
    CHECK(logOn == c.after);
    CHECK(logOn.password == "secret");
  }
  CHECK(DBDescribeLogOn({.databaseIsFile = true})[2].label == "Data File Path:");
}

TEST_CASE_FIXTURE(LogOnTest, "A report shares a session of its database, and never one of another") {
  // The open session is Ann's on Shop, with the password "secret". Bob without a password may
  // share it loosely, unless the request is strict. Blanks around the database name and the letter
  // case of the user do not matter, but the case of the database does.
  const struct {
    const char *database, *user, *connectText;
    bool strict, reused, loosely;
    const char* password = "";
  } cases[] = {
      {" Shop ", "ann", "", true, true, false},
      {"SHOP", "Ann", "", false, false, false},  // A server may have both.
      {"Shop", "Bob", "", false, true, true},
      {"Shop", "Bob", "", true, false, false},
      {"Shop", "Bob", "", false, false, false, "secret"},  // Whoever brings a password comes as himself.
      {"Shop", "Ann", "", false, true, false, "secret"},
      {"Stock", "Ann", "", false, false, false},
      {"", "Ann", "", false, false, false},  // The server's default database may be any.
      {"", "Ann", "Database=Shop", true, true, false},
      {"Shop", "Ann", "Server=elsewhere", false, false, false},
      {"Shop", "Ann", "Port=; Server = elsewhere", false, false, false},
      {"Shop", "Ann", "Database=Stock", false, false, false},  // The connect text wins.
      {"", "Ann", "Database=Shop;Database={Stock}", false, false, false},
  };
  REQUIRE(DBOpenTableSession(report, table) == 0);
  for (const auto& c : cases) {
    CAPTURE(&c - cases);
    DBServerLogOn logOn = logOnOf(c.database, c.user, c.password);
    const auto buffer = std::make_shared<DBGlobalBuffer>(DBGlobalBuffer::OfText(c.connectText));
    DBSessionAnswer answer;
    CHECK(DBRegistryLogOnSession("x2stest", logOn, {.strict = c.strict, .connectBuffer = buffer}, answer) ==
          0);
    CHECK(answer.reused == c.reused);
    CHECK(answer.looselyMatched == c.loosely);
    // The flag alone could be wrong, so the handle is compared with the report's as well.
    CHECK((answer.session->handle == table.session) == c.reused);
    // The report's session is in use and stays. What this round has opened goes, so that later
    // rounds cannot find it and one connection is left at the end.
    CHECK(DBReleaseThreadSessions() == 0);
  }
  CHECK(server.connections == 1);

  // A wrong password has to fail even though a session for the same user is open, and no session
  // may be handed out with the error.
  DBServerLogOn guessed = logOnOf("Shop", "Ann", "guess");
  DBSessionAnswer answer;
  CHECK(DBRegistryLogOnSession("x2stest", guessed, {}, answer) == error::serverNotOpened);
  CHECK_FALSE(answer.session);
}

TEST_CASE_FIXTURE(LogOnTest, "An open session tells its texts, and whose it is") {
  REQUIRE(DBOpenTableSession(report, table) == 0);
  std::array<DBLabelledText, 4> texts;
  REQUIRE(DBDescribeSession(table.session, texts) == 0);
  CHECK(texts[0].text + " " + texts[1].text + " " + texts[2].text + " " + texts[3].text ==
        "Test Server Main Shop Ann");
  CHECK(DBLogOnMatchesSession(logOnOf("shop", "ann"), table.session, DBLogOnMatch::User));
  CHECK_FALSE(DBLogOnMatchesSession(logOnOf("Shop", "Bob"), table.session, DBLogOnMatch::User));
  bool uses = false;
  // The inner parentheses are needed because doctest does not take && in a bare expression. The
  // flag is read after the call has set it, as && works from left to right.
  CHECK((DBSessionUsesTableDriver(table.session, table, uses) == 0 && uses));
  CHECK((DBSessionUsesTableDriver(kNoSession, table, uses) == 0 && !uses));

  // The handle is copied first, since a release takes it out of the table. With "used" even a
  // session that a table still holds is ended, and the old handle then counts as unknown.
  const DBSessionHandle closed = table.session;
  CHECK(DBReleaseThreadSessions({.used = true}) == 0);
  CHECK(DBDescribeSession(closed, texts) == error::notSupported);
  CHECK_FALSE(DBLogOnMatchesSession(logOnOf("Shop", "Ann"), closed, DBLogOnMatch::User));

  std::vector<std::string> types;
  CHECK(DBFetchServerDatabaseName(ServerPuppet::kName, "", types) == 0);
  CHECK(types == std::vector<std::string>{"Test Server"});
  CHECK(DBFetchServerDatabaseName("XQSGONE.DLL", "", types) == error::driverLibraryNotFound);
}

TEST_CASE_FIXTURE(LogOnTest, "A report's log-on that fails says why") {
  // The result is what the report's caller gets, often the general "server not opened". The cause
  // is what the current error still has to tell, such as the wrong password. A cancelled dialog is
  // passed on as it is.
  const struct {
    DBServerLogOn logOn;
    ErrorCode result, cause;
  } cases[] = {
      {logOnOf("Shop", "Ann", "guess"), error::serverNotOpened, error::incorrectPassword},
      {logOnOf("Shop", "cancels"), error::userCancelled, error::userCancelled},
      {{{.serverName = "unknown"}}, error::serverNotOpened, error::serverNotOpened},
      {logOnOf(std::string(255, 'x'), "Ann"), error::serverNotOpened, error::sessionNotOpened},
  };
  for (const auto& c : cases) {
    table.logOn = c.logOn;
    CHECK(DBOpenTableSession(report, table) == c.result);
    CHECK(QMGetCurrentError()->HasCode(c.cause));
    CHECK_FALSE(DBHasOpenSessions());
  }
  // A driver that is missing gives a report another error than it gives a client, who is told that
  // the library was not found.
  table.driverName = "XQSGONE.DLL";
  std::shared_ptr<DBSession> session;
  CHECK(DBReadyTableSession(report, table, session) == error::physicalDatabaseNotFound);
}

TEST_CASE_FIXTURE(LogOnTest, "After a lost session the table logs on again with what the user typed") {
  // With no password in the table, the one that opens the session has to come from the log-on
  // itself. It must be remembered for the second opening below.
  table.logOn->password.clear();
  std::shared_ptr<DBSession> otherRead, nextRead;
  REQUIRE(DBReadyTableSession(report, table, otherRead) == 0);
  CHECK(table.logOn->serverType == "Test Server");

  // The table loses its handle at once, but the connection lives as long as somebody holds the
  // session. It closes when the other read lets go.
  DBDropLostSession(table.session);
  CHECK(table.session == kNoSession);
  CHECK(server.connections == 1);  // The other read still has it.
  otherRead.reset();
  CHECK(server.connections == 0);

  // From here on the driver may not ask the user, so the log-on can succeed only with what was
  // remembered.
  report.prepareDone = false;
  CHECK(DBReadyTableSession(report, table, nextRead) == 0);
  CHECK_FALSE(server.mayPrompt);
}

TEST_CASE_FIXTURE(LogOnTest, "A client can log off whether its server is there or away") {
  for (const char* connectText : {"", "Database=Archive", "Server=elsewhere"})
    for (const bool isAway : {false, true}) {
      CAPTURE(std::string(connectText));
      CAPTURE(isAway);
      REQUIRE(clientLogOn(logOnOf("Shop", "Ann"), connectText) == 0);
      // Dropping the session makes the server look lost while the client is still logged on. The
      // first log-off has to succeed all the same, and the second finds nothing.
      if (isAway)
        DBDropLostSession(DBRegistry().FindSessionByLogOn("xqstest", logOnOf("Shop", "Ann"))->handle);
      CHECK(DBLogOffServerByName("xqstest", logOnOf("Shop", "Ann")) == 0);
      CHECK(DBLogOffServerByName("xqstest", logOnOf("Shop", "Ann")) == error::serverNotOpened);
      CHECK(server.connections == 0);
    }
}

TEST_CASE_FIXTURE(LogOnTest, "A client's password is always put to the driver") {
  // The four log-ons up to the first count all reach the driver, though a session is open from the
  // first one on. A password in the connect text counts like one in the log-on. The fifth has
  // none, so it shares the session and the count stays at 4.
  CHECK(clientLogOn(logOnOf("Shop", "Ann")) == 0);
  CHECK(clientLogOn(logOnOf("Shop", "Ann", "guess")) == error::incorrectPassword);
  CHECK(clientLogOn(logOnOf("Shop", "Ann", ""), "PWD=guess") == error::incorrectPassword);
  CHECK(clientLogOn(logOnOf("Shop", "Ann")) == 0);
  CHECK(server.logOns == 4);
  CHECK(clientLogOn(logOnOf("Shop", "Ann", "")) == 0);
  CHECK(server.logOns == 4);
  CHECK(server.connections == 1);

  DBSessionHandle session = 0;
  DBClientLogOn unknown = {"xqsgone", logOnOf("Shop", "Bob")};
  CHECK(DBLogOnServerByName(unknown, session) == error::driverLibraryNotFound);
  // The message names the driver by its logical name, not as the client wrote it.
  CHECK(describedDriverError().find("XQSGONE.DLL") != std::string::npos);
}

TEST_CASE_FIXTURE(LogOnTest, "Who logs on with his new password has his tables read with it") {
  REQUIRE(clientLogOn(logOnOf("Shop", "Ann")) == 0);
  std::shared_ptr<DBSession> read, nextRead;
  REQUIRE(DBReadyTableSession(report, table, read) == 0);
  // The server now refuses the old password, but the session that the first read holds was opened
  // before and goes on.
  server.rightPassword = "changed";
  REQUIRE(clientLogOn(logOnOf("Shop", "Ann", "changed")) == 0);
  REQUIRE(DBReadyTableSession(report, table, nextRead) == 0);
  // The table still brings the old password, yet it has to get the session that was opened with
  // the new one.
  CHECK(nextRead->Admits("changed"));
  CHECK(server.connections == 2);  // A read that has begun goes on.
  read.reset();
  CHECK(server.connections == 1);
  // Once the read is over, the connection is held by the client's log-on alone, and releasing the
  // thread's sessions does not touch that.
  nextRead.reset();
  CHECK(DBReleaseThreadSessions() == 0);
  CHECK(server.connections == 1);  // The client has not logged off.
}

TEST_CASE_FIXTURE(LogOnTest, "A client's connection is not given up for one to another host") {
  CHECK(clientLogOn(logOnOf("Shop", "Ann"), "Server=elsewhere") == 0);
  CHECK(clientLogOn(logOnOf("Shop", "Ann")) == 0);
  // The same user and database on two hosts make two connections, and the second log-on must not
  // replace the first.
  CHECK(server.connections == 2);
}

TEST_CASE_FIXTURE(LogOnTest, "Who names no connect text gets a log-on without one, if there is any") {
  // Gives the connect text of the session found for a log-on that names none. No session and no
  // text both read as empty.
  const auto textOfFound = [] {
    const auto session = DBRegistry().FindSessionByLogOn("xqstest", logOnOf("Shop", "Ann"));
    return session && session->connectBuffer ? std::string(session->connectBuffer->Text()) : "";
  };
  // In the second round two log-ons with a connect text are open, and the earlier one is still
  // found. The log-on without a text that follows goes before both.
  for (const char* elsewhere : {"Database=Archive", "Server=elsewhere"}) {
    CHECK(clientLogOn(logOnOf("Shop", "Ann"), elsewhere) == 0);
    CHECK(textOfFound() == "Database=Archive");
  }
  CHECK(clientLogOn(logOnOf("Shop", "Ann")) == 0);
  CHECK(textOfFound() == "");
}

TEST_CASE_FIXTURE(LogOnTest,
                  "Who names a connect text without a password shares the log-on that leads there") {
  CHECK(clientLogOn(logOnOf("Shop", "Ann"), "Database=Archive") == 0);
  // Key and value are compared without regard to blanks or the letter case of the key. An
  // additional host makes it another place, and so does another user or database.
  const struct {
    const char *user, *connectText;
    bool shares;
  } cases[] = {{"Ann", "database = Archive", true},
               {"Bob", "Database=Archive", false},
               {"Ann", "Database=Archive;Server=elsewhere", false},
               {"Ann", "Database=Other", false}};
  for (const auto& c : cases) {
    CAPTURE(std::string(c.connectText));
    CHECK((clientLogOn(logOnOf("Shop", c.user, ""), c.connectText) == 0) == c.shares);
  }
  // Naming the database in the log-on leads to the same place as naming it in the connect text.
  CHECK(clientLogOn(logOnOf("Archive", "Ann", "")) == 0);
  // Eve is logged on to Archive, but on another host. Asking for Archive without that host must
  // not give her that session, so the missing password is refused.
  CHECK(clientLogOn(logOnOf("Shop", "Eve"), "Database=Archive;Server=elsewhere") == 0);
  CHECK(clientLogOn(logOnOf("Shop", "Eve", ""), "Database=Archive") == error::incorrectPassword);
}

TEST_CASE_FIXTURE(LogOnTest,
                  "Who names no connect text tries the server itself only where another is open, and once") {
  // A text that leads to the same server and database needs no try. If it leads elsewhere, the
  // server itself is tried once, and the answer then holds for all three tables.
  const struct {
    const char* connectText;
    int tries;
  } cases[] = {
      {"SSLMode=require", 0}, {"Database=Shop", 0}, {"Database=Archive", 1}, {"Server=elsewhere", 1}};
  for (const auto& c : cases) {
    CAPTURE(std::string(c.connectText));
    CHECK(clientLogOn(logOnOf("Shop", "Ann"), c.connectText) == 0);
    const int before = server.logOns;
    for (int table = 0; table < 3; ++table) CHECK(clientLogOn(logOnOf("Shop", "Ann", "")) == 0);
    CHECK(server.logOns - before == c.tries);
    // The try must not leave a connection behind or cost the client the one it has.
    CHECK(server.connections == 1);
    CHECK(DBLogOffServerByName("xqstest", logOnOf("Shop", "Ann")) == 0);
  }
}

TEST_CASE_FIXTURE(LogOnTest, "Who names no password goes on with his log-on when its server is back") {
  for (const std::string connectText : {"", "Server=elsewhere"}) {
    CAPTURE(connectText);
    DBClientLogOn client = {"xqstest", logOnOf("Shop", "Ann"), connectText, false};
    DBSessionHandle first = kNoSession, again = kNoSession;
    REQUIRE(DBLogOnServerByName(client, first) == 0);
    client.logOn.password.clear();
    // Both ways to log on have to behave alike: the client's call, and the registry's call with a
    // request that forbids asking the user. The plus sign turns the lambda into a plain function
    // pointer, so that both entries of the list have one type.
    for (const auto logOn : {&DBLogOnServerByName, +[](DBClientLogOn&report, DBSessionHandle&session) {
                               DBSessionAnswer answer;
                               const DBSessionRequest request{.mayPrompt = false};
                               const ErrorCode result =
                                   DBRegistryLogOnSession(report.driverName, report.logOn, request, answer);
                               session = answer.session ? answer.session->handle : kNoSession;
                               return result;
                             }}) {
      // The session is lost anew for each way. Another user and a wrong password are turned away
      // in between, and neither may spoil what is remembered for Ann.
      DBDropLostSession(first);
      CHECK(clientLogOn(logOnOf("Shop", "Eve", "")) == error::incorrectPassword);
      CHECK(clientLogOn(logOnOf("Shop", "Ann", "wrong")) == error::incorrectPassword);
      CHECK(logOn(client, again) == 0);
      // The handle is the same as before the loss, which is also why the next round can drop
      // "first" again.
      CHECK(again == first);
    }
    CHECK(DBLogOffServerByName("xqstest", logOnOf("Shop", "Ann")) == 0);
  }
}

TEST_CASE_FIXTURE(LogOnTest,
                  "Only who needs a password, and has none, is read on a host to which a log-on has led") {
  const auto textOf = [](const DBTableRecord& read) {
    return std::string(read.connectBuffer ? read.connectBuffer->Text() : "");
  };
  // The driver may not ask the user, so a table without a password depends on log-ons that exist
  // already.
  report.prepareDone = false;
  for (const std::string elsewhere : {"Server=elsewhere", "Port=5433", "Driver=Other"})
    for (const std::string password : {"secret", ""}) {
      CAPTURE(elsewhere);
      CAPTURE(password);
      REQUIRE(clientLogOn(logOnOf("Shop", "Ann"), elsewhere) == 0);
      const int before = server.logOns;
      for (int attempt = 0; attempt < 2; ++attempt) {
        // Opening a table writes the log-on and connect text it has found into the table. Both are
        // set back, or the second attempt would begin with the first one's result.
        table.logOn = logOnOf("Shop", "Ann", password);
        table.connectBuffer = nullptr;
        REQUIRE(DBOpenTableSession(report, table) == 0);
        // With a password the table is read on the data source's own host. Without one it is led
        // to the host where the client is logged on.
        CHECK(textOf(table) == (password.empty() ? elsewhere : ""));
      }
      // With a password the one log-on opens a session that the second attempt shares. Without one
      // it is the failed try on the own host, which is not repeated.
      CHECK(server.logOns - before == 1);  // A server that is away would be waited for each time.

      // It comes back with its server.
      if (password.empty()) {
        DBDropLostSession(table.session);
        table.connectBuffer = nullptr;
        CHECK(DBOpenTableSession(report, table) == 0);
        CHECK(textOf(table) == elsewhere);
      }

      // So is another user, who would share the data source's own as well.
      if (password.empty()) {
        table.logOn = logOnOf("Shop", "Bob", "");
        table.connectBuffer = nullptr;
        CHECK(DBOpenTableSession(report, table) == 0);
        CHECK(textOf(table) == elsewhere);
        table.logOn = logOnOf("Shop", "Ann", "");
      }

      // The same log-on on its own host comes first.
      REQUIRE(clientLogOn(logOnOf("Shop", "Ann")) == 0);
      table.connectBuffer = nullptr;
      CHECK(DBOpenTableSession(report, table) == 0);
      CHECK(textOf(table) == "");
      // The client's sessions are kept ones and the table's are in use, so both flags are needed
      // to begin the next round with nothing open.
      CHECK(DBReleaseThreadSessions({.kept = true, .used = true}) == 0);
    }
}

TEST_CASE_FIXTURE(LogOnTest,
                  "A report that names a data source and another host reads each table on its own") {
  report.prepareDone = false;
  table.connectBuffer = std::make_shared<DBGlobalBuffer>(DBGlobalBuffer::OfText("Server=elsewhere"));
  DBTableRecord& own = report.Append(serverTableOf("Items", logOnOf("Shop", "Ann", "")));
  REQUIRE(DBOpenTableSession(report, table) == 0);
  // The first table's session leads to the other host. The second names no host, so it may not
  // borrow that session, and without a password it cannot open one of its own.
  CHECK(DBOpenTableSession(report, own) == error::serverNotOpened);
}

TEST_CASE("Whoever reads from a data source after somebody has changed it reads where it leads now") {
  const SampleDatabase before(BackEnd::Sqlite, "CREATE TABLE t(k text); INSERT INTO t VALUES ('before')"),
      now(BackEnd::Sqlite, "CREATE TABLE t(k text); INSERT INTO t VALUES ('now')");
  // Points the data source at another SQLite file. Its name stays the same, so a change shows only
  // in the registry values.
  const auto lead = [](const SampleDatabase& to) {
    const std::string key = "Software\\ODBC\\ODBC.INI\\Archive";
    setRegistryValue(HKEY_CURRENT_USER, key, "Driver", "SQLite");
    setRegistryValue(HKEY_CURRENT_USER, key, "Database", to.server());
  };
  const DBServerLogOn archive = {{.serverName = "Archive"}};
  const auto clientLogOn = [&](DBSessionHandle& session) {
    DBClientLogOn client = {.driverName = kSqlDriver, .logOn = archive};
    return DBLogOnServerByName(client, session);
  };
  lead(before);
  DBSessionHandle first = kNoSession, second = kNoSession;
  CHECK(clientLogOn(first) == 0);
  {
    // The block ends the tables' use of their sessions before the client logs on again and off.
    LinkedTables open;
    const auto add = [&](LinkedTables& tables) {
      tables.addServerTable("t", archive);
      tables.use("t.k");
    };
    add(open);
    CHECK(open.rows() == std::vector<std::string>{"before"});
    // The table has been read once already and must still notice the change at its next reading.
    lead(now);
    CHECK(open.rows() == std::vector<std::string>{"now"});
    LinkedTables added;
    add(added);
    CHECK(added.rows() == std::vector<std::string>{"now"});
  }
  CHECK(clientLogOn(second) == 0);
  CHECK(second != first);
  // The source is led back to the first file, where the client's first session was opened, before
  // the client logs off.
  lead(before);
  CHECK(DBLogOffServerByName(kSqlDriver, archive) == 0);
  CHECK(DBReleaseThreadSessions({.kept = true, .used = true}) == 0);
}

TEST_CASE_FIXTURE(LogOnTest, "Only tables that are read from the same place move together") {
  const struct {
    const char *user, *connectText;
    bool moves;
  } cases[] = {{"Ann", "", true},
               {"ann", "", true},
               {"Ann", "SSLMode=require", true},
               {"Ann", "Database=Shop", true},
               {"Ann", "Database=Archive", false},
               {"Ann", "Server=elsewhere", false},
               {"Bob", "", false}};
  // The table itself has index 0 and belongs to the result. The first four cases are appended as 1
  // to 4 and move with it, so the result is 0, 1, 2, 3, 4.
  std::vector<size_t> expected = {0}, found;
  for (const auto& c : cases) {
    DBTableRecord& other = report.Append(serverTableOf("Items", logOnOf("Shop", c.user)));
    other.connectBuffer = std::make_shared<DBGlobalBuffer>(DBGlobalBuffer::OfText(c.connectText));
    if (c.moves) expected.push_back(report.Tables().size() - 1);
  }
  CHECK(DBFindTablesOnSameServer(report, table, found) == 0);
  CHECK(found == expected);
}

TEST_CASE_FIXTURE(LogOnTest, "A table without a password shares another user's session") {
  CHECK(clientLogOn(logOnOf("Shop", "Bob")) == 0);
  for (const std::string password : {"", "secret"}) {
    table.logOn = logOnOf("Shop", "Ann", password);
    CHECK(DBOpenTableSession(report, table) == 0);
    // Without a password Ann is read through Bob's session, and the table's log-on then names him.
    // With one she gets her own. The password in the table stays as it was in both cases.
    CHECK(table.logOn->userId == (password.empty() ? "Bob" : "Ann"));
    CHECK(table.logOn->password == password);
  }
}

TEST_CASE_FIXTURE(LogOnTest, "Whose log-on is set aside goes on with it, and not with that of another user") {
  report.prepareDone = false;
  for (const std::string connectText : {"", "Server=elsewhere"}) {  // where a program has logged Ann on
    CAPTURE(connectText);
    REQUIRE(clientLogOn(logOnOf("Shop", "Ann"), connectText) == 0);
    REQUIRE(clientLogOn(logOnOf("Shop", "Bob")) == 0);
    // Bob's session is still open while Ann's is set aside. A table without a password could share
    // his, but it has to get Ann's back.
    for (const char* user : {"Ann", "Bob"}) {
      DBDropLostSession(DBRegistry().FindSessionByLogOn("xqstest", logOnOf("Shop", user))->handle);
      table.logOn = logOnOf("Shop", user, "");
      table.connectBuffer = nullptr;
      CHECK(DBOpenTableSession(report, table) == 0);
      CHECK(table.logOn->userId == user);
    }
    CHECK(DBReleaseThreadSessions({.kept = true, .used = true}) == 0);
  }
}

TEST_CASE_FIXTURE(LogOnTest, "Who logs on to another host while his log-on is set aside is read there") {
  report.prepareDone = false;
  REQUIRE(clientLogOn(logOnOf("Shop", "Ann"), "Server=first") == 0);
  DBDropLostSession(DBRegistry().FindSessionByLogOn("xqstest", logOnOf("Shop", "Ann"))->handle);
  REQUIRE(clientLogOn(logOnOf("Shop", "Ann"), "Server=second") == 0);
  table.logOn = logOnOf("Shop", "Ann", "");
  // Two log-ons of Ann exist by now, one set aside on the first host and one open on the second.
  // The open one has to win, as the connect text shows.
  REQUIRE(DBOpenTableSession(report, table) == 0);
  CHECK(table.connectBuffer->Text() == "Server=second");
}

TEST_CASE_FIXTURE(LogOnTest, "A client keeps a table's log-on that it takes up when its server is back") {
  REQUIRE(DBOpenTableSession(report, table) == 0);
  DBClientLogOn added = {"xqstest", logOnOf("Shop", "Ann", ""), {}, false, true};
  DBSessionHandle session = kNoSession;
  REQUIRE(DBLogOnServerByName(added, session) == 0);
  DBDropLostSession(session);
  CHECK(clientLogOn(logOnOf("Shop", "Ann", "")) == 0);
  // The report lets go before the log-off. If the session had stayed the report's, it would end
  // here and the log-off would find none.
  CHECK(DBReleaseDefinitionSessions(report) == 0);
  CHECK(DBLogOffServerByName("xqstest", logOnOf("Shop", "Ann")) == 0);
}

TEST_CASE_FIXTURE(LogOnTest, "Where a report names several users of a database, each table has its own") {
  std::string typed;
  // This server takes anyone and acts as the dialog does. If a name has been typed, it replaces
  // the user that was asked for.
  DEFINE_ENTRY(server, sql_entry, SQLLogOnSQLServerWithExtendableOptions,
               [&](SQLServerLogOnBlock* block, SQLSession* session, char* password, DriverFlag,
                   SQLLogOnOptions*, DriverMessage) {
                 if (!typed.empty()) putDriverText(block->user, sizeof block->user, typed);
                 putDriverText(password, kSQLLogOnTextSize, "secret");
                 *session = ++server.connections;
               });
  const struct {
    const char *open, *typed;  // who is logged on already, and who logs on in place of all that are asked for
    const char* users;
  } cases[] = {
      {"", "", "Ann Bob Ann"},    {"Ann", "", "Ann Bob Ann"}, {"Bob", "", "Ann Bob Ann"},
      {"", "Eve", "Eve Eve Eve"}, {"Eve", "", "Eve Eve Eve"},
  };
  // Ann's open session must not draw Bob's table to it, although he brings no password. If Eve is
  // typed, she stands for both users, so all three tables are hers.
  for (const auto& c : cases)
    for (const bool propagate : {false, true}) {
      CAPTURE(&c - cases);
      CAPTURE(propagate);
      // The log-on that comes first in a round must keep its own user, so what is typed is set
      // after it.
      typed.clear();
      if (*c.open) REQUIRE(clientLogOn(logOnOf("Shop", c.open)) == 0);
      typed = c.typed;
      DBConnectionRecord several;
      for (const char* user : {"Ann", "Bob", "Ann"})
        several.Append(serverTableOf("Orders", logOnOf("Shop", user, "")));
      std::string users;
      // Opening one table may have given others their session too, and those are not opened again.
      for (const auto& each : several.Tables())
        if (each->session == kNoSession)
          REQUIRE(DBOpenTableSession(several, *each, {.propagate = propagate}) == 0);
      for (const auto& each : several.Tables())
        users += (users.empty() ? "" : " ") + DBRegistry().LookupSession(each->session)->logOn.userId;
      CHECK(users == c.users);
      CHECK(DBReleaseThreadSessions({.kept = true, .used = true}) == 0);
    }
}

TEST_CASE_FIXTURE(LogOnTest, "The user corrects a password once for all tables that have it") {
  int corrections = 0;
  DEFINE_ENTRY(server, sql_entry, SQLLogOnSQLServerWithExtendableOptions,
               [&](SQLServerLogOnBlock*, SQLSession* session, char* password, DriverFlag, SQLLogOnOptions*,
                   DriverMessage) {
                 // Each time the driver is given the wrong password counts as one correction by
                 // the user.
                 corrections += password == std::string("guess");
                 putDriverText(password, kSQLLogOnTextSize, "secret");
                 *session = ++server.connections;
               });
  // The second table copies this log-on, so the wrong password has to be set before it is
  // appended.
  table.logOn->password = "guess";
  DBTableRecord &items = report.Append(serverTableOf("Items", *table.logOn)),
                &wages = report.Append(serverTableOf("Wages", logOnOf("Shop", "Bob")));
  for (const bool propagate : {false, true}) {
    CHECK(DBOpenTableSession(report, table, {.propagate = propagate}) == 0);
    std::shared_ptr<DBSession> session;
    for (DBTableRecord* other : {&items, &wages}) CHECK(DBReadyTableSession(report, *other, session) == 0);
    // The count is not set back between the rounds. In the second one the tables therefore have to
    // log on with the corrected password from the start.
    CHECK(corrections == 1);
    CHECK(items.session == table.session);
    CHECK(wages.logOn->userId == "Bob");  // Whoever brings a password comes as himself.
    CHECK(DBReleaseThreadSessions({.used = true}) == 0);
  }
}

TEST_CASE_FIXTURE(LogOnTest, "The user leads all tables of a file to its new place at once") {
  int asked = 0;
  DEFINE_ENTRY(server, sql_entry, SQLLogOnSQLServerWithExtendableOptions,
               [&](SQLServerLogOnBlock* block, SQLSession* session, char*, DriverFlag, SQLLogOnOptions*,
                   DriverMessage) {
                 ++asked;
                 // The new place is written into the block that the driver was given, as a dialog
                 // would do it.
                 putDriverText(block->server, sizeof block->server, "/new/shop.db");
                 *session = ++server.connections;
               });
  const DBServerLogOn former = logOnOf("/old/shop.db", "", "");
  table.logOn = former;
  DBTableRecord& items = report.Append(serverTableOf("Items", former));
  std::shared_ptr<DBSession> session;
  for (DBTableRecord* each : {&table, &items}) CHECK(DBReadyTableSession(report, *each, session) == 0);
  // The second table brings the old path, but gets the new one without the user being asked again.
  CHECK(asked == 1);
  CHECK(items.logOn->serverName == "/new/shop.db");
}

TEST_CASE_FIXTURE(LogOnTest, "A password that is typed for another server is not taken to the former host") {
  DEFINE_ENTRY(server, sql_entry, SQLLogOnSQLServerWithExtendableOptions,
               [&](SQLServerLogOnBlock* block, SQLSession* session, char* password, DriverFlag,
                   SQLLogOnOptions* options, DriverMessage) {
                 if (block->server == std::string("Former")) {
                   putDriverText(block->server, sizeof block->server, "Main");
                   putDriverText(password, kSQLLogOnTextSize, "typed");
                   // The driver's private data is blanked along with the new server. The table's
                   // connect text has to be gone afterwards, or the typed password would go to the
                   // former host.
                   std::fill_n(options->privateInfo->data, options->privateInfo->dataSize, 0);
                 }
                 *session = ++server.connections;
               });
  // The second round has Ann logged on to the new server already, which must not change where the
  // table ends up.
  for (const bool isOpenAlready : {false, true}) {
    if (isOpenAlready) REQUIRE(clientLogOn(logOnOf("Shop", "Ann")) == 0);
    table.logOn = logOnOf("Shop", "Ann", "");
    table.logOn->serverName = "Former";
    table.connectBuffer = std::make_shared<DBGlobalBuffer>(DBGlobalBuffer::OfText("Server=former.host"));
    REQUIRE(DBOpenTableSession(report, table) == 0);
    CHECK(table.logOn->serverName == "Main");
    CHECK(table.logOn->password == "typed");
    // Having no buffer and having an empty one both mean that no connect text is left.
    CHECK((!table.connectBuffer || table.connectBuffer->Text() == ""));
    CHECK(DBReleaseThreadSessions({.kept = true, .used = true}) == 0);
  }
}

TEST_CASE_FIXTURE(LogOnTest, "The user corrects a log-on once for all reports that bring it") {
  const DBServerLogOn wrong = logOnOf("Shop", "Anne", "guess");
  std::string asked, typedUser;
  DEFINE_ENTRY(server, sql_entry, SQLLogOnSQLServerWithExtendableOptions,
               [&](SQLServerLogOnBlock* block, SQLSession* session, char* password, DriverFlag,
                   SQLLogOnOptions*, DriverMessage) {
                 // The log shows who was put to the driver, with which password and in what order.
                 // "Anne:guess " means one question with the wrong log-on.
                 asked += std::string(block->user) + ":" + password + " ";
                 if (password == wrong.password) {
                   putDriverText(block->user, sizeof block->user, typedUser);
                   putDriverText(password, kSQLLogOnTextSize, "secret");
                 }
                 *session = ++server.connections;
                 return DriverCode::Ok;
               });
  const struct {
    // In the first two cases the main report brings the wrong log-on and is corrected. In the
    // third it is right, and the first subreport is corrected to the user whose session is open,
    // so both share it.
    const char *typedUser, *mainUser, *mainPassword, *asked;
  } cases[] = {
      {"Anne", "Anne", "guess", "Anne:guess "},
      {"Ann", "Anne", "guess", "Anne:guess "},
      {"Ann", "Ann", "secret", "Ann:secret Anne:guess "},  // The main report's session was there before.
  };
  for (const auto& c : cases) {
    CAPTURE(&c - cases);
    typedUser = c.typedUser;
    table.logOn = logOnOf("Shop", c.mainUser, c.mainPassword);
    REQUIRE(DBOpenTableSession(report, table) == 0);
    // The second subreport brings the same wrong log-on again, but nothing is added to the log, as
    // the correction is known by then.
    for (int i = 0; i < 2; ++i) {
      DBConnectionRecord subreport;
      DBTableRecord& items = subreport.Append(serverTableOf("Items", wrong));
      REQUIRE(DBOpenTableSession(subreport, items) == 0);
      CHECK(items.session == table.session);
      CHECK(items.logOn->userId == c.typedUser);
    }
    CHECK(asked == c.asked);
    // A lost connection is made anew with the password that was right.
    DBConnectionRecord subreport;
    DBTableRecord& items = subreport.Append(serverTableOf("Items", wrong));
    REQUIRE(DBOpenTableSession(subreport, items) == 0);
    // Both reports lose their session here. The next opening asks the driver once, at once with
    // the right password, and the subreport shares the result.
    CHECK(DBReleaseThreadSessions({.used = true}) == 0);
    REQUIRE(DBOpenTableSession(report, table) == 0);
    REQUIRE(DBOpenTableSession(subreport, items) == 0);
    CHECK(items.session == table.session);
    CHECK(asked == c.asked + std::string(c.typedUser) + ":secret ");
    asked = c.asked;

    // The same user with another password is not what was corrected, so it goes to the driver
    // unchanged.
    DBServerLogOn other = logOnOf("Shop", "Anne", "another");
    DBSessionAnswer answer;
    REQUIRE(DBRegistryLogOnSession(ServerPuppet::kName, other, {}, answer) == 0);
    CHECK(asked == c.asked + std::string("Anne:another "));  // Others are still put to the driver.
    DBServerLogOn again = wrong;
    // A request may refuse corrections. The wrong password then reaches the driver as given, even
    // though a better one is known.
    const DBSessionRequest asGiven = {.mayPrompt = false, .mayCorrect = false};
    REQUIRE(DBRegistryLogOnSession(ServerPuppet::kName, again, asGiven, answer) == 0);
    CHECK(asked == c.asked + std::string("Anne:another Anne:guess "));
    // The answer still holds a session, so it lets go before the release.
    answer.session.reset();
    CHECK(DBReleaseThreadSessions({.used = true}) == 0);
    asked.clear();
  }
}

TEST_CASE_FIXTURE(LogOnTest,
                  "While a report is open, its subreports have the log-on that the user has corrected") {
  DEFINE_ENTRY(server, sql_entry, SQLLogOnSQLServerWithExtendableOptions,
               [&](SQLServerLogOnBlock* block, SQLSession* session, char* password, DriverFlag,
                   SQLLogOnOptions* options, DriverMessage) {
                 // The correction happens only where the user may be asked. Elsewhere "guess" is
                 // refused, so a later success proves that the correction was remembered.
                 if (options->mayPrompt && password == std::string("guess")) {
                   putDriverText(block->user, sizeof block->user, "Ann");
                   putDriverText(password, kSQLLogOnTextSize, "secret");
                 }
                 if (password != std::string("secret")) return DriverCode::IncorrectPassword;
                 *session = ++server.connections;
                 return DriverCode::Ok;
               });
  const DBServerLogOn wrong = logOnOf("Shop", "Anne", "guess");
  // Opens a subreport's table while asking is forbidden. The result is the user it was logged on
  // as, or "refused".
  const auto userOfRun = [](const DBServerLogOn& logOn) {
    DBConnectionRecord subreport;
    DBTableRecord& items = subreport.Append(serverTableOf("Items", logOn));
    subreport.prepareDone = false;
    return DBOpenTableSession(subreport, items) ? "refused" : items.logOn->userId;
  };
  table.logOn = wrong;
  REQUIRE(DBOpenTableSession(report, table) == 0);
  // The session ends, so the correction has to be remembered apart from it.
  CHECK(DBReleaseThreadSessions({.used = true}) == 0);
  DBConnectionRecord another;
  REQUIRE(DBOpenTableSession(another, another.Append(serverTableOf("Wages", logOnOf("Shop", "Bob")))) == 0);

  // A correction holds for exactly the log-on that was corrected. Another password, user or
  // database makes it a different one, even if the other parts agree.
  const struct {
    DBServerLogOn logOn;
    std::string user;
  } cases[] = {
      {logOnOf("Shop", "Anne", "other"), "refused"},
      {logOnOf("Shop", "Bob", "guess"), "refused"},
      {logOnOf("Stock", "Anne", "guess"), "refused"},
      {wrong, "Ann"},
  };
  const auto subreportsLogOn = [&] {
    for (const auto& c : cases) CHECK(userOfRun(c.logOn) == c.user);
  };
  // The new thread runs first and has no sessions of its own, so what it knows comes from what the
  // threads share. Then the same cases run on the thread of the report.
  std::thread(subreportsLogOn).join();
  subreportsLogOn();
  // It is forgotten when the report is logged on otherwise, or closed.
  REQUIRE(DBMoveTableToSession(table, "Orders", table.kind, another.Tables()[0]->session) == 0);
  CHECK(userOfRun(wrong) == "refused");
  // Bringing the wrong log-on again has it corrected anew, which makes the correction known until
  // the table's log-on is taken away.
  table.logOn = wrong;
  REQUIRE(DBOpenTableSession(report, table) == 0);
  CHECK(DBReleaseThreadSessions({.used = true}) == 0);
  CHECK(userOfRun(wrong) == "Ann");
  table.logOn.reset();
  CHECK(userOfRun(wrong) == "refused");
}

TEST_CASE_FIXTURE(LogOnTest, "Who names the host of the data source is where he is who names none") {
  const std::string dataSource = "Software\\ODBC\\ODBC.INI\\Main";
  setRegistryValue(HKEY_CURRENT_USER, dataSource, "Server", std::string("db.example.org"));
  // Host names are compared without regard to letter case. The data source leads to
  // db.example.org, so naming that host is like naming none, while the other host is another
  // place.
  for (const auto& [host, isSame] : {std::pair("DB.example.org", true), {"test.example.org", false}}) {
    REQUIRE(clientLogOn(logOnOf("Shop", "Ann"), "Server=" + std::string(host)) == 0);
    const auto open = DBRegistry().FindSession("xqstest", logOnOf("Shop", "Ann"), DBLogOnMatch::User);
    CHECK((open != nullptr) == isSame);
    CHECK(DBLogOffServerByName("xqstest", logOnOf("Shop", "Ann")) == 0);
  }
  removeRegistryKey(HKEY_CURRENT_USER, dataSource);
}

TEST_CASE_FIXTURE(LogOnTest, "A session without encryption never serves who demands it") {
  const std::string dataSource = "Software\\ODBC\\ODBC.INI\\Main";
  // "Open" and "wanted" are connect texts, and the data source fills in the mode where they name
  // none. With verify-full in the data source, a session opened without a text therefore serves
  // who demands require. A stronger mode serves a weaker demand but not the reverse, and a
  // misspelled mode is served by none.
  const struct {
    const char *open, *wanted, *dataSource;
    bool reused;
  } cases[] = {
      {"", "", "require", true},
      {"", "SSLMode=require", "", false},
      {"", "SSLMode=require", "verify-full", true},
      {"SSLMode=prefer", "SSLMode=require", "", false},
      {"SSLMode=require", "sslmode = {Require}; Port=", "", true},
      {"SSLMode=require", "SSLMode=verify-full", "", false},
      {"SSLMode=verify-full", "SSLMode=require", "", true},
      {"SSLMode=verify-full", "SSLMode=requier", "", false},
      {"SSLMode=disable", "", "prefer", true},
      {"SSLMode=disable", "", "require", false},
  };
  // The user's data source hides the machine's with the same name.
  setRegistryValue(HKEY_LOCAL_MACHINE, dataSource, "SSLMode", std::string("verify-full"));
  // The driver's name keeps the user's data source in existence when it has no mode. Otherwise the
  // machine's verify-full would show through in the cases that expect no encryption.
  setRegistryValue(HKEY_CURRENT_USER, dataSource, "Driver", std::string("PostgreSQL"));
  for (const auto& c : cases) {
    CAPTURE(&c - cases);
    // The value of the round before has to go, since a case without a mode writes nothing.
    removeRegistryValue(HKEY_CURRENT_USER, dataSource, "SSLMode");
    if (*c.dataSource) setRegistryValue(HKEY_CURRENT_USER, dataSource, "SSLMode", std::string(c.dataSource));
    REQUIRE(clientLogOn(logOnOf("Shop", "Ann"), c.open) == 0);
    DBServerLogOn logOn = logOnOf("Shop", "Ann");
    const auto buffer = std::make_shared<DBGlobalBuffer>(DBGlobalBuffer::OfText(c.wanted));
    DBSessionAnswer answer;
    REQUIRE(DBRegistryLogOnSession(ServerPuppet::kName, logOn, {.connectBuffer = buffer}, answer) == 0);
    CHECK(answer.reused == c.reused);
    answer.session.reset();
    CHECK(DBReleaseThreadSessions({.kept = true}) == 0);
  }
  for (const RegistryRoot root : {HKEY_CURRENT_USER, HKEY_LOCAL_MACHINE}) removeRegistryKey(root, dataSource);
}

TEST_CASE_FIXTURE(AccessTest, "Without a server or any data source, the driver's dialog asks for one") {
  const TestFolder folder;
  useRegistryFiles(folder / "user.txt", folder / "machine.txt");
  const SampleDatabase sample(BackEnd::Sqlite, "CREATE TABLE t(n integer)");
  // Queues the answers for one dialog. It has to run before the call that shows the dialog, and
  // again for each further one.
  auto userNamesTheFile = [&] {
    DialogScript(logOnDialog::kTemplate).setText(logOnDialog::kServer, sample.server()).press(IDOK).queue();
  };

  DBServerLogOn logOn;
  DBSessionAnswer answer;
  // Where the user may not be asked, nothing names a server and the log-on fails without a dialog.
  CHECK(DBRegistryLogOnSession("xqsodbc", logOn, {.mayPrompt = false}, answer) == error::serverNotOpened);
  userNamesTheFile();
  CHECK(DBRegistryLogOnSession("xqsodbc", logOn, {}, answer) == 0);
  CHECK((answer.session && answer.session->logOn.serverName == sample.server()));

  DBClientLogOn client = {"xqsodbc"};
  DBSessionHandle session = kNoSession;
  userNamesTheFile();
  CHECK(DBLogOnServerByName(client, session) == 0);
  useRegistryFiles("", "");
}

TEST_CASE_FIXTURE(AccessTest, "A connect text names a server where there is no data source") {
  const TestFolder folder;
  useRegistryFiles(folder / "user.txt", folder / "machine.txt");
  const PostgresDatabase shop;
  const std::string text = std::string("Driver=PostgreSQL;Server=") + kPostgresHost +
                           ";Port=" + std::to_string(postgresPort()) + ";Database=" + shop.name();
  // The log-on brings a user and a password but no server, so the driver, host, port and database
  // can come from the connect text alone.
  DBServerLogOn logOn = {{.userId = kPostgresUser}, kPostgresPassword};
  DBSessionAnswer answer;  // of a report that is read
  const auto buffer = std::make_shared<DBGlobalBuffer>(DBGlobalBuffer::OfText(text));
  CHECK(DBRegistryLogOnSession("xqsodbc", logOn, {.mayPrompt = false, .connectBuffer = buffer}, answer) == 0);
  // The report's session is given up first, so that the client has to find its way by the text
  // too.
  answer.session.reset();
  CHECK(DBReleaseThreadSessions({.kept = true}) == 0);

  DBClientLogOn client = {"xqsodbc", logOn, text, false};
  DBSessionHandle session = kNoSession;
  CHECK(DBLogOnServerByName(client, session) == 0);
  useRegistryFiles("", "");
}

TEST_CASE_FIXTURE(AccessTest, "A session of an OLAP driver learns its server's type from the first table") {
  ListedPuppet puppet("x2otest", {1, 55});
  DBClientLogOn client = {"xqotest", {{resourceText(textId::essbaseServer), "Main"}}};
  DBSessionHandle session = kNoSession;
  REQUIRE(DBLogOnAnew(client, session) == 0);
  // The order counts: the first type that is asked for becomes the session's own. "Others" still
  // finds the session afterwards, but no longer changes its type.
  for (const char* type : {"Cubes", "Others"})
    CHECK(DBRegistry().FindSession("xqotest", {type, "Main"}, DBLogOnMatch::User) != nullptr);
  CHECK(DBRegistry().LookupSession(session)->logOn.serverType == "Cubes");
}

TEST_CASE_FIXTURE(LogOnTest, "A client's session outlives reports, and ends only when none uses it") {
  const DBServerLogOn logOn = logOnOf("Shop", "Ann");
  CHECK(DBLogOffServerByName("xqstest", logOn) == error::serverNotOpened);
  REQUIRE(clientLogOn(logOn) == 0);
  REQUIRE(DBOpenTableSession(report, table) == 0);
  // The refused log-off must leave the client logged on. The report's release and the thread's
  // then end their own use, and the connection remains until the second log-off.
  CHECK(DBLogOffServerByName("xqstest", logOn) == error::serverInUse);
  CHECK(DBReleaseDefinitionSessions(report) == 0);
  CHECK(DBReleaseThreadSessions() == 0);
  CHECK(server.connections == 1);
  // The driver's name may be written in another form than at the log-on.
  CHECK(DBLogOffServerByName("XQSTEST.dll", logOn) == 0);
  CHECK(server.connections == 0);
}

TEST_CASE_FIXTURE(LogOnTest, "A report leaves the sessions open that another one uses") {
  DBConnectionRecord other;
  REQUIRE(DBOpenTableSession(report, table) == 0);
  REQUIRE(DBOpenTableSession(other, other.Append(serverTableOf("Items", logOnOf("Shop", "Ann")))) == 0);
  // The two reports share one connection. The first release must leave it to the other report, and
  // the second one closes it.
  CHECK(DBReleaseDefinitionSessions(report) == 0);
  CHECK(server.connections == 1);
  CHECK(DBReleaseDefinitionSessions(other) == 0);
  CHECK(server.connections == 0);
}

TEST_CASE_FIXTURE(LogOnTest, "A capability is asked with a session only when that is wanted") {
  // The driver says yes if it is given a session and no if it is not, so the answer shows how it
  // was asked.
  DEFINE_ENTRY(server, sql_entry, SQLGetCapability,
               [](const SQLServerLogOnBlock*, SQLSession session, SQLCapability, SQLAnswer* answer,
                  DriverMessage) { *answer = session ? SQLAnswer::Yes : SQLAnswer::No; });
  // The start value differs from both answers expected below, so a call that leaves it alone would
  // be noticed.
  SQLAnswer answer = SQLAnswer::Yes;
  table.logOn->password = "guess";
  CHECK(DBGetServerCapability(report, table, SQLCapability::Sorts, answer, DBOpenServer::Always) ==
        error::serverNotOpened);
  CHECK(answer == SQLAnswer::Unknown);
  table.logOn->password = "secret";
  CHECK(DBGetServerCapability(report, table, SQLCapability::Sorts, answer, DBOpenServer::Never) == 0);
  CHECK(answer == SQLAnswer::No);
  // The answer is yes here, so this question is put with a session.
  CHECK(DBSessionCanReadSortedOrder(report, table));
}

TEST_CASE_FIXTURE(LogOnTest, "The user chooses a server, logs on and chooses a table") {
  // With the other server driver left out, the puppet is the one entry in the list.
  const DBServerChoiceOptions onlyThePuppet = {.excludedDrivers = {"xqsodbc.dll"}};
  DBServerChoice chosen;
  bool switchWanted = false;
  CHECK(DBLogOnServerChoice(nullptr, onlyThePuppet, chosen, switchWanted) == error::userCancelled);
  CHECK(dialogs.shown == std::vector<std::string>{"Test Server;"});

  DatabaseOptionsGroup& options = GetDatabaseOptions();
  // The options take the dialog's place, and the server type is matched in any letter case. The
  // number of dialogs shown stays at one from here on.
  options.ServerType = "TEST SERVER";
  options.ServerName = "Main";
  options.UserID = "Ann";
  options.SkipServerTypeDialog = true;
  expectBox("Log on Test Server server succeeded.");
  OneTableChooser chooser;
  CHECK(DBChooseServerTable(nullptr, chooser, switchWanted) == 0);
  CHECK(DBChooseServerTable(nullptr, chooser, switchWanted) == 0);
  // The single table is taken without the list at the first choice. At the second choice the list
  // is shown.
  CHECK(chooser.steps == "Ann(Main) taken Ann(Main) shown");
  CHECK(dialogs.shown.size() == 1);
}

TEST_CASE_FIXTURE(LogOnTest, "What a thread leaves behind is logged off when a driver is next asked for") {
  REQUIRE(DBOpenTableSession(report, table) == 0);
  std::thread([&] {
    CHECK(clientLogOn(logOnOf("Shop", "Ann")) == 0);
    // The table is opened again on the new thread, so its handle now belongs to a session of that
    // thread.
    CHECK(DBOpenTableSession(report, table) == 0);
  }).join();
  CHECK(server.connections == 2);
  // The thread has ended, but nobody has cleaned up after it yet, so both the connection and the
  // handle are still there.
  CHECK(table.session != kNoSession);

  std::shared_ptr<PhysSQLDriver> driver;
  // Asking for a driver is what clears the sessions of ended threads. The table loses its handle
  // with them, and the main thread's connection stays.
  CHECK(DBRegistry().GetDriver(ServerPuppet::kName, driver) == 0);
  CHECK(server.connections == 1);
  CHECK(table.session == kNoSession);
}

TEST_CASE_FIXTURE(ThreadSafeDriverTest, "Threads log on at once, and each has a session of its own") {
  ServerPuppet server;
  DBConnectionRecord mainReport;
  DBTableRecord& mainTable = mainReport.Append(serverTableOf("Orders", logOnOf("Shop", "Ann")));
  REQUIRE(DBOpenTableSession(mainReport, mainTable) == 0);

  // The four threads add to this count at the same time, and checks are left to the main thread.
  std::atomic<int> failures = 0;
  auto work = [&] {
    for (int round = 0; round < 25; ++round) {
      DBConnectionRecord report;
      std::shared_ptr<DBSession> session;
      // The new table is made from the main one and brings its handle along. The thread must still
      // get a session of its own, as a session belongs to the thread that opened it.
      failures += DBReadyTableSession(report, report.Append(mainTable), session) != 0;
      failures += !session || session->threadId != currentThreadId();
      // The session is let go first, so that the release can end it. The rounds take turns between
      // releasing the report and ending the thread's use of the layer.
      session.reset();
      failures += (round % 2 ? DBReleaseDefinitionSessions(report) : DBPhysicalManager::ThreadEnd()) != 0;
    }
  };
  {
    // The threads are joined at the end of this block, so the counts below are final.
    const std::jthread threads[] = {std::jthread(work), std::jthread(work), std::jthread(work),
                                    std::jthread(work)};
  }
  CHECK(failures == 0);
  // Four threads with 25 rounds make 100 log-ons, and the main report's is one more. Its
  // connection is the one that remains.
  CHECK(server.logOns == 101);
  CHECK(server.connections == 1);
}
