/*
 * Checks how a log-on becomes a session: which of several sources supplies each value, which code
 * and reason a failure gives, and how the dialog asks again. DriverSession logs on in its
 * constructor and keeps the outcome in result, so whatever the log-on needs, registry values or
 * dialog scripts, has to be in place before it is made. Scripts run inside the dialog, and what
 * they find wrong is collected in DialogScript::failures.
 */
#include <doctest/doctest.h>

#include <filesystem>

#include "dialogs/sql-log-on.h"
#include "driver_session.h"
#include "framework/base/text.h"
#include "platform/system/registry.h"
#include "platform/window/script.h"
#include "platform/window/standard_dialogs.h"
#include "plugins/database/common/sql/data_source.h"
#include "plugins/database/common/sql/log_on_dialog.h"
#include "support/dialog_look.h"

using namespace vr;

namespace {

// Gives the test an empty registry of the user and of the machine.
struct OwnRegistry {
  // The folder, being a member, exists before this body runs and is removed after the destructor's
  // body, so the registry never points to files of a removed folder.
  OwnRegistry() { useRegistryFiles(folder / "user.txt", folder / "machine.txt"); }
  ~OwnRegistry() { useRegistryFiles("", ""); }
  TestFolder folder;
};

void setDataSourceValue(RegistryRoot root, const std::string& source, const char* name, RegistryValue value) {
  setRegistryValue(root, "Software\\ODBC\\ODBC.INI\\" + source, name, std::move(value));
}

// The check runs later, when the dialog is open, so it holds copies of its arguments. An empty
// part has to be a case of its own: find would discover it in every text, while here it demands
// that the control is empty.
auto showsText(uint16_t control, std::string part) {
  return [=](CDialog& dialog) {
    const std::string text = dialog.GetDlgItem(control)->GetWindowText();
    return part.empty() ? text.empty() : text.find(part) != text.npos;
  };
}

}  // namespace

TEST_CASE("the connect text wins over the log-on's database, and that over the data source") {
  using namespace std::string_literals;
  const OwnRegistry registry;
  // The user's "shop" hides this one as a whole, as letter case does not count: "of the machine"
  // turns up in none of the results below.
  setDataSourceValue(HKEY_LOCAL_MACHINE, "Shop", "Server", "of the machine"s);
  setDataSourceValue(HKEY_LOCAL_MACHINE, "Archive", "Driver", "SQLite"s);
  setDataSourceValue(HKEY_LOCAL_MACHINE, "Archive", "Database", "/old.db"s);
  setDataSourceValue(HKEY_CURRENT_USER, "shop", "Driver", "PostgreSQL"s);
  setDataSourceValue(HKEY_CURRENT_USER, "shop", "Database", "shop"s);
  setDataSourceValue(HKEY_CURRENT_USER, "shop", "Port", 5433u);
  setDataSourceValue(HKEY_CURRENT_USER, "shop", "Password", "never read"s);
  // Expected are driver, database, server, port, SSL mode and password. For "Shop" the registry
  // gives the database shop, the log-on replaces it by test, and "database = x " in the connect
  // text replaces that by x, whatever the letter case and blanks. In braces a semicolon is plain
  // text and }} stands for one brace, so {a;b}}} gives a;b}. "Port Hint" is not Port, so 5433
  // stays. A path means SQLite and drops the database of the log-on.
  const struct {
    sql::LogOn logOn;
    const char* expected;
  } cases[] = {
      {{.server = "SHOP"}, "PostgreSQL|shop||5433||"},
      {{.server = "Archive"}, "SQLite|/old.db||||"},
      {{.server = "Shop", .database = "test"}, "PostgreSQL|test||5433||"},
      {{.server = "Shop", .database = "test", .connectText = "database = x ;SSLMODE=require"},
       "PostgreSQL|x||5433|require|"},
      {{.server = "Shop", .connectText = "Database={a;b}}};;passfile=/x;Server=db"},
       "PostgreSQL|a;b}|db|5433||"},
      {{.server = "Shop", .connectText = "Port Hint=1;Server={open"}, "PostgreSQL|shop|open|5433||"},
      {{.server = "data/shop.db", .database = "left from before"}, "SQLite|data/shop.db||||"},
      {{.server = "unknown", .database = "test", .connectText = "Driver=postgresql;Server=db"},
       "postgresql|test|db|||"},
  };
  for (const auto& c : cases) {
    const sql::DataSource s = sql::resolveDataSource(c.logOn);
    CHECK(s.driver + '|' + s.database + '|' + s.server + '|' + s.port + '|' + s.sslMode + '|' + s.password ==
          c.expected);
  }

  std::vector<std::string> all, ofPath;
  CHECK(sqlDriver().SQLFetchDatabaseName("", all) == 0);
  CHECK(all == TextRow{"ODBC - Archive", "ODBC - shop"});
  CHECK(sqlDriver().SQLFetchDatabaseName("/data/shop.db", ofPath) == 0);
  CHECK(ofPath == TextRow{"ODBC - /data/shop.db"});
}

TEST_CASE("a line that cannot be read closes its data source when it may ask for encryption") {
  const OwnRegistry registry;
  const SampleDatabase shop(BackEnd::Sqlite, "CREATE TABLE orders(id int)");
  // Writes the registry file anew and logs on with it. The session is a temporary, so it has ended
  // before the next line is tried.
  const auto logsOnWith = [&](const std::string& line) {
    writeFile(registry.folder / "user.txt",
              "[HKEY_CURRENT_USER\\Software\\ODBC\\ODBC.INI\\Shop]\n"
              "  # by hand\n"
              "\"Driver\" = \"SQLite\"\n"
              "\"Database\" = \"" +
                  shop.server() + "\"\n" + line + '\n');
    return DriverSession({.server = "Shop"}).result;
  };
  // Bare names or values, a missing equals sign and two pairs in one line are all unreadable. As
  // each names the SSL mode in some letter case, ignoring it could mean an unencrypted session, so
  // the log-on is refused and the message quotes the line.
  for (const char* line : {"\"SSLMode\" = verify-full", "sslmode=require", "SSLMode require",
                           "\"Description\" = \"Our shop\" \"SSLMode\" = \"require\""}) {
    CHECK(logsOnWith(line) == error::sessionNotOpened);
    CHECK(sqlDriverMessage().find(line) != std::string::npos);
  }
  for (const char* line : {"Description = Our report server", "; by hand"}) CHECK(logsOnWith(line) == 0);
}

TEST_CASE("a log-on that fails gives its code and its reason, and creates no file") {
  const TestFolder folder;
  writeFile(folder / "letter.txt", std::string(2000, 'x'));
  const SampleDatabase database(BackEnd::Postgres, "SELECT 1");
  const std::string& source = database.server();
  // Some of these names would do more than name something if passed on as they are: libpq expands
  // a database name with an equals sign into connection settings, and SQLite can create a file for
  // a "file:" name with mode=rwc. Both have to be taken literally. The first cases change one
  // value each of a log-on that works otherwise, so the reason points to that value.
  const struct {
    DriverLogOn logOn;
    ErrorCode code;
    const char* reason;
  } cases[] = {
      {{.server = source, .password = "wrong"}, error::incorrectPassword, "password authentication failed"},
      {{.server = source, .password = ""}, error::incorrectPassword, "asks for a password"},
      {{.server = source, .user = "stranger"}, error::incorrectPassword, "stranger"},
      {{.server = source, .database = "missing"}, error::sessionNotOpened, "\"missing\" does not exist"},
      {{.server = source, .database = "dbname=postgres"},
       error::sessionNotOpened,
       "\"dbname=postgres\" does not exist"},
      {{.server = source, .connectText = "Port=1"}, error::sessionNotOpened, "refused"},
      {{.server = source, .connectText = "SSLMode=require"}, error::sessionNotOpened, "SSL"},
      {{.server = source, .connectText = "Driver=/tmp/evil.so"}, error::sessionNotOpened, "is unknown"},
      {{.server = ""}, error::sessionNotOpened, "No data source"},
      {{.server = folder / "missing.db"}, error::databaseFileNotFound, "missing.db"},
      {{.server = "file:" + folder / "new.db?mode=rwc"}, error::databaseFileNotFound, "new.db"},
      {{.server = ":memory:"}, error::databaseFileNotFound, ":memory:"},
      {{.server = folder.path}, error::databaseFileNotFound, "no database file"},
      {{.server = folder / "letter.txt"}, error::fileIntegrityError, "not a database"},
  };
  for (const auto& c : cases) {
    const DriverSession session(c.logOn);
    INFO("case ", &c - cases, ": ", sqlDriverMessage());
    CHECK(session.result == c.code);
    CHECK(sqlDriverMessage().find(c.reason) != std::string::npos);
  }
  // Only letter.txt may be there, so none of the failed log-ons has created its file.
  CHECK(std::distance(std::filesystem::directory_iterator(folder.path), {}) == 1);
}

TEST_CASE("a password may be longer than the other texts of a log-on") {
  const std::string token(600, 't');
  const SampleDatabase database(BackEnd::Postgres, "CREATE USER bearer PASSWORD '" + token + "'");
  const DriverSession session({.server = database.server(), .user = "bearer", .password = token});
  CHECK(session.result == 0);
  CHECK(session.request.password == token);
}

// The next case runs this one in a program of its own.
TEST_CASE("a log-on with nobody to ask" * doctest::skip()) {
  const DriverSession session({.server = "/nowhere/missing.db", .mayPrompt = true});
  CHECK(session.result == error::databaseFileNotFound);
}

TEST_CASE("without a display, a log-on that may prompt tells why it failed") {
  // Starts this same program again with the display variables emptied. -ns makes doctest run
  // skipped cases too, and -tc picks the one above by its name, so the two texts have to stay
  // equal. A comma would split the name into two filters.
  CHECK_NOTHROW(
      outputOf({"/usr/bin/env", "QT_QPA_PLATFORM=", "WAYLAND_DISPLAY=", "DISPLAY=",
                std::filesystem::read_symlink("/proc/self/exe"), "-ns", "-tc=a log-on with nobody to ask"}));
}

// doctest runs the case from the top for each subcase, so each has a fresh registry and database,
// and the check of the scripts at the end applies to every one of them.
TEST_CASE("the dialog asks until the log-on succeeds") {
  using enum logOnDialog::Id;
  const OwnRegistry registry;
  const SampleDatabase database(BackEnd::Postgres, "CREATE TABLE t(n int)");

  SUBCASE("a complete log-on shows none") {
    CHECK(DriverSession({.server = database.server(), .mayPrompt = true}).result == 0);
  }
  SUBCASE("a missing password is asked for, and a wrong one again") {
    // The typed password has to replace the wrong one that is still in the field, or the second
    // try would fail as well.
    DialogScript(kTemplate)
        .expect(showsText(kServer, database.server()))
        .expect(showsText(kReason, ""))
        .keys("wrong{Enter}")
        .expect(showsText(kReason, "password authentication failed"))
        .step("look", looksRight())
        .keys(kPostgresPassword + std::string("{Enter}"))  // in its place
        .queue();
    DriverSession session({.server = database.server(), .password = "", .mayPrompt = true});
    REQUIRE(session.result == 0);
    CHECK(session.request.password == kPostgresPassword);
    CHECK(std::string(session.block.database) == "");  // It is still the log-on that was asked for.
    CHECK(session.describe("t").fields.size() == 1);
  }
  SUBCASE("another data source is chosen, and the connect text stays behind") {
    DialogScript(kTemplate)
        .expect(showsText(kReason, "moved.db"))
        .select(kServer, database.server())
        .setText(kDatabase, "postgres")
        .setText(kUser, kPostgresUser)
        .press(IDOK)
        .queue();
    // Port=1 suits the data source it was given with. Carried over to the chosen one, it would
    // make the connection fail, so the success shows that it was dropped.
    const DriverSession session(
        {.server = "/moved.db", .user = "", .connectText = "Port=1", .mayPrompt = true});
    REQUIRE(session.result == 0);
    CHECK(session.block.serverType == "ODBC - " + database.server());
    CHECK(session.block.server == database.server());
    CHECK(std::string(session.block.database) == "postgres");
    CHECK(std::string(session.block.user) == kPostgresUser);
    CHECK(session.connect.Text() == "");
  }
  SUBCASE("the first data source keeps its demand for encryption after another one was tried") {
    DialogScript(kTemplate)
        .expect(showsText(kReason, "SSL"))
        .setText(kServer, "/missing.db")
        .press(IDOK)
        .expect(showsText(kReason, "missing.db"))
        .setText(kServer, upperText(database.server()))  // It is known in any letter case.
        .press(IDOK)
        .expect(showsText(kReason, "SSL"))
        .press(IDCANCEL)
        .queue();
    // The demand comes from the connect text alone. The server has no encryption, so the reason
    // "SSL" after the return shows that the demand is back in force.
    const DriverSession session(
        {.server = database.server(), .connectText = "SSLMode=require", .mayPrompt = true});
    CHECK(session.result == error::userCancelled);
  }
  SUBCASE("the database is that of the data source, until another one is typed") {
    setDataSourceValue(HKEY_CURRENT_USER, "Closed", "Driver", std::string("PostgreSQL"));
    setDataSourceValue(HKEY_CURRENT_USER, "Closed", "Database", std::string("its own"));
    // A database that came from the data source changes with it: "its own", nothing for the file,
    // "its own" again. Once typed, it survives the choice of another source. Clearing it gives the
    // choice back to the data source, whose database then lets the log-on succeed.
    DialogScript(kTemplate)
        .expect(showsText(kDatabase, "its own"))
        .setText(kServer, "/missing.db")
        .expect(showsText(kDatabase, ""))
        .select(kServer, "Closed")
        .expect(showsText(kDatabase, "its own"))
        .setText(kDatabase, "typed")
        .select(kServer, database.server())
        .expect(showsText(kDatabase, "typed"))
        .setText(kDatabase, "")
        .setText(kUser, kPostgresUser)
        .press(IDOK)
        .queue();
    const DriverSession session({.server = "Closed", .user = "", .connectText = "Port=1", .mayPrompt = true});
    CHECK(session.result == 0);
  }
  SUBCASE("a file is browsed for") {
    const SampleDatabase file(BackEnd::Sqlite, "CREATE TABLE t(n int)");
    DialogScript(kTemplate)
        .expect(showsText(kReason, "gone.db"))
        .press(kBrowse)
        .expect(showsText(kReason, ""))
        .press(IDOK)
        .queue();
    // The browse button opens this dialog from within the other, so both scripts are queued before
    // the log-on starts.
    DialogScript(kFileDialog).setText(fileDialog::kName, file.server()).press(IDOK).queue();
    const DriverSession session(DriverLogOn{.server = "/nowhere/gone.db", .mayPrompt = true});
    CHECK(session.result == 0);
    CHECK(session.block.server == file.server());
  }
  SUBCASE("the user cancels") {
    DialogScript(kTemplate).press(IDCANCEL).queue();
    CHECK(DriverSession(DriverLogOn{.mayPrompt = true}).result == error::userCancelled);
  }
  CHECK(DialogScript::failures() == "");
}
