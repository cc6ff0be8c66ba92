// A database with real tables, and a user who answers its dialogs.
#pragma once
#include "database/access/access_fixture.h"
#include "database/access/read/field_services.h"
#include "database/access/read/read.h"
#include "database/access/tables/choose_tables.h"
#include "database/access/tables/verify.h"
#include "support/sample_database.h"
#include "support/xbase_tables.h"

// Plays the user in the column mapping dialog by looking each old name up in a prepared table of
// new names. Pairs that are absent and pairs that are empty mean different things: the first
// cancels, the second confirms while leaving the columns without a counterpart.
struct MappingDialogs : AnsweredDialogs {
  using Pairs = std::map<std::string, std::string>;
  std::optional<Pairs> pairs;  // Without them the user cancels.
  std::string unmapped;        // What the user was last asked for.

  vr::ErrorCode MapFields(std::vector<vr::DBFieldMapItem>& items, const vr::DBTableRecord& current) override {
    unmapped.clear();
    for (vr::DBFieldMapItem& item : items) {
      // The caller has already matched these itself, so unmapped lists just the columns that
      // needed an answer. A name that pairs lacks keeps its null mappedTo, and the call still
      // succeeds.
      if (item.mappedTo) continue;
      unmapped += item.name + ";";
      if (pairs && pairs->contains(item.name)) item.mappedTo = vr::DBFindField(current, pairs->at(item.name));
    }
    return pairs ? vr::ErrorCode{} : vr::error::userCancelled;
  }
  vr::ErrorCode ChooseIndexFile(vr::CWnd*, const std::string&, const std::vector<vr::DBFileFilter>&,
                                std::string& path) override {
    return ask(path);
  }
};

struct TablesTest : AccessTest, vr::DBChangeListener {
  MappingDialogs user;
  TestFolder folder;
  vr::DBOpenedDatabase database;
  std::string heard;  // "old>new;" for each column, and "." at the end of a table.
  bool changed = false;

  // Both registrations hand out addresses inside this object, the dialogs and the listener, so a
  // test has to keep the fixture alive while it works with the database.
  TablesTest() {
    vr::SetDatabaseDialogs(&user);
    database.listener = this;
  }
  bool OnColumnChanged(vr::DBFieldHandle, const vr::DBColumnInfo* before,
                       const vr::DBColumnInfo* now) override {
    // A null before marks the end of a table, and a null now a column without a successor.
    // Dropping note gives "note>;", renaming name to title gives "name>title;".
    heard += before ? before->name + ">" + (now ? now->name : "") + ";" : ".";
    return true;
  }
  void OnTableRenamed(std::string_view, std::string_view) override {}

  vr::DBTableRecord& table(size_t place) { return *database.Connection().Tables().at(place); }
  vr::ErrorCode verify(vr::DBVerifyOptions options = {}) {
    return vr::DBVerifyDatabase(database, options, changed);
  }

  static vr::DBSessionHandle logOn(const vr::SampleDatabase& sample) {
    vr::DBClientLogOn client = {"xqsodbc", {{.serverName = sample.server()}}};
    if (!sample.isSqlite()) {
      client.logOn.userId = vr::kPostgresUser;
      client.logOn.password = vr::kPostgresPassword;
    }
    vr::DBSessionHandle session = vr::kNoSession;
    REQUIRE(vr::DBPhysicalManager::LogOnServer(client, session) == 0);
    return session;
  }
  // The table is known by its alias in later field names, and by its own name when no alias is
  // given. A test that passes "public.T" with the alias "one" therefore asks for "one.k".
  void addTable(const vr::SampleDatabase& sample, const std::string& name, const std::string& alias = "") {
    REQUIRE(vr::DBChooseTableEx(database, {.session = logOn(sample),
                                           .location = name,
                                           .alias = alias.empty() ? name : alias,
                                           .password = sample.isSqlite() ? "" : vr::kPostgresPassword}) == 0);
  }
  // Writes the column line without any rows. A second call with the same name puts a file with
  // other columns in the same place, which is how a test changes a table.
  std::string writeFileTable(const std::string& name, const std::string& columns = "ID N(4,0); NAME C(20)") {
    writeXBaseTable(folder / name, {columns});
    return folder / name;
  }
  vr::DBFieldHandle use(std::string_view name) {
    vr::DBFieldHandle handle = vr::kNoFieldHandle;
    REQUIRE(vr::DBDefFindQualifiedField(database, name, handle) == 0);
    // Finding a field only yields its handle. The added use makes it one that the report needs, so
    // it is read, and the user is asked about it when its column goes.
    REQUIRE(database.fields.AddUse(handle) == 0);
    return handle;
  }
  // The values of a string field, each followed by ";".
  std::string readTexts(vr::DBFieldHandle field) {
    // The position and the record size are asked for after the read has been prepared, as they
    // describe the record of that read.
    REQUIRE(vr::DBDefPrepareRead(database) == 0);
    vr::DBFieldPosition position;
    REQUIRE(vr::DBDefGetFieldPosition(database, field, position) == 0);
    std::vector<std::byte> record(vr::DBDefGetRecordSize(database));
    std::string texts;
    // Starts as true to enter the loop. The end of the rows is no error: the call returns 0 and
    // clears got, and that round adds no text.
    for (bool got = true; got;) {
      REQUIRE(vr::DBDefReadNextRecord(database, record, got) == 0);
      // Takes the text up to its terminating zero, so the field must be a string. A number in the
      // record would be misread here.
      if (got) texts += std::string(reinterpret_cast<const char*>(&record[position.offset])) + ";";
    }
    vr::DBDefEndRead(database);
    return texts;
  }
};
