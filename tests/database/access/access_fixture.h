// What the tests of tables, the registry and log-ons share.
#pragma once
#include <deque>

#include "database/access/connection_record.h"
#include "database/access/database_dialogs.h"
#include "database/access/registry/driver_registry.h"
#include "database/access/registry/physical_manager.h"
#include "database/drivers/puppet_fixture.h"

// Notes what each dialog was shown, and gives the answers in turn. Without one left, the user cancels.
struct AnsweredDialogs : vr::DatabaseDialogs {
  // Taken from the front, one for each dialog that asks, so a test must list them in the order in
  // which the dialogs will come.
  std::deque<std::string> answers;  // An empty one confirms what is shown.
  std::vector<std::string> shown;

  // Notes the text before it looks for an answer, so a dialog that ends in a cancel is in shown as
  // well. An empty answer leaves text as the caller proposed it, but is still used up.
  vr::ErrorCode ask(std::string& text) {
    shown.push_back(text);
    if (answers.empty()) return vr::error::userCancelled;
    if (!answers.front().empty()) text = answers.front();
    answers.pop_front();
    return 0;
  }
  vr::ErrorCode ConfirmAlias(std::string& name) override { return ask(name); }
  vr::ErrorCode ChooseFile(vr::CWnd*, const std::vector<vr::DBFileFilter>&, std::string& path) override {
    return ask(path);
  }
  vr::ErrorCode ChooseDatabase(vr::CWnd*, const std::vector<vr::DBFileFilter>&, std::string& path,
                               bool&) override {
    return ask(path);
  }
  // Takes no answer and notes nothing. It succeeds, but reports through wasShown that no explorer
  // came up.
  vr::ErrorCode ExploreLogOns(bool& wasShown) override {
    wasShown = false;
    return 0;
  }
  vr::ErrorCode ChooseServer(vr::CWnd*, const std::vector<vr::DBServerChoice>& servers, size_t& chosen,
                             bool&) override {
    std::string text;
    // Shows every server with a ";" behind it, so "A" and "B" are noted as "A;B;". The answer must
    // then be one server's exact name: "B" gives chosen = 1. A text that matches none gives
    // servers.size(), which is no valid index.
    for (const vr::DBServerChoice& server : servers) text += server.server + ";";
    if (auto e = ask(text)) return e;
    chosen = std::ranges::find(servers, text, &vr::DBServerChoice::server) - servers.begin();
    return 0;
  }
};

// Each test begins and ends with an empty registry.
struct AccessTest : DriverTest {
  AnsweredDialogs dialogs;
  AccessTest() { vr::SetDatabaseDialogs(&dialogs); }
  ~AccessTest() {
    // Stops the registry while the dialogs are still set. They are withdrawn next, because the
    // member itself is destroyed only after this body and no pointer to it may stay behind.
    CHECK(vr::DBPhysicalManager::Stop() == 0);
    vr::SetDatabaseDialogs(nullptr);
  }
};

// A puppet that the registry lets go of before it ends.
struct ListedPuppet : PuppetDriver {
  using PuppetDriver::PuppetDriver;
  // Runs before the PuppetDriver part is destroyed, so the registry gives up the driver while it
  // still exists. In an AccessTest the fixture then stops the registry a second time, and that too
  // must return 0.
  ~ListedPuppet() { CHECK(vr::DBPhysicalManager::Stop() == 0); }
};

// What a server puppet has seen.
struct ServerVisits {
  // logOns counts each attempt, also a cancelled or refused one, and gives the session its number.
  // connections counts only log-ons that succeeded and were not logged off. As the first base of
  // ServerPuppet these outlive ListedPuppet, so a log-off while the registry stops can still lower
  // the count.
  int logOns = 0, connections = 0;
  bool mayPrompt = false;
};

// The server driver "XQSTEST.DLL". All users have the same password.
struct ServerPuppet : ServerVisits, ListedPuppet {
  static constexpr char kName[] = "XQSTEST.DLL";
  std::string rightPassword = "secret";

  ServerPuppet() : ListedPuppet("x2stest", {1, 55}) {
    using namespace vr;
    DEFINE_ENTRY(*this, sql_entry, SQLFetchDatabaseNameVer17,
                 [](char** names, uint16_t, uint16_t* count, const char* server, DriverMessage) {
                   *count = 0;
                   // The server "unknown" succeeds with a count of 0 and no text. Any other name
                   // gives one text, which SQLFreeDatabaseNameVer17 below has to free.
                   if (server != std::string("unknown")) names[(*count)++] = newDriverText("Test Server");
                 });
    DEFINE_ENTRY(*this, sql_entry, SQLFreeDatabaseNameVer17, [](char** names, uint16_t count, DriverMessage) {
      // With a count of 0 no text was made, so names is left alone.
      if (count) freeDriverText(names);
    });
    DEFINE_ENTRY(*this, sql_entry, SQLLogOnSQLServerWithExtendableOptions,
                 [this](SQLServerLogOnBlock* block, SQLSession* session, char* password, DriverFlag,
                        SQLLogOnOptions* options, DriverMessage) {
                   *session = ++logOns;
                   mayPrompt = options->mayPrompt;
                   // Comes before the password is looked at, so this user cancels whatever
                   // password is given. The attempt has been counted by then.
                   if (block->user == std::string("cancels")) return DriverCode::UserCancelled;
                   // Plays a user who types "secret" into the prompt, but only if prompting is
                   // allowed and no password came along. The text goes into the caller's buffer,
                   // so the caller can read it afterwards. If a test changes rightPassword, the
                   // typed one is refused as well.
                   const bool typesIt = mayPrompt && !*password;
                   if (typesIt) putDriverText(password, kSQLLogOnTextSize, "secret");
                   if (password != rightPassword) return DriverCode::IncorrectPassword;
                   ++connections;
                   return DriverCode::Ok;
                 });
    DEFINE_ENTRY(*this, sql_entry, SQLLogOffSQLServer, [this](SQLSession, DriverMessage) { --connections; });
  }
};

inline vr::DBServerLogOn logOnOf(std::string database, std::string user, std::string password = "secret") {
  return {{.serverName = "Main", .database = database, .userId = user}, password};
}

inline vr::DBTableRecord serverTableOf(std::string name, vr::DBServerLogOn logOn) {
  vr::DBTableRecord table;
  table.name = table.location = name;
  table.driverName = ServerPuppet::kName;
  table.isServerTable = true;
  table.logOn = logOn;
  return table;
}

// A file table with string fields of 10 bytes, and indexes on these positions.
inline vr::DBTableRecord fileTableOf(std::string name, std::vector<std::string> fields,
                                     std::vector<std::vector<uint16_t>> indexes = {}) {
  vr::DBTableRecord table;
  table.name = name;
  // For "orders" the path is "/data/orders.dbf". No file is made there.
  table.SetFullPath("/data/" + name + ".dbf");
  for (const std::string& field : fields) table.fields.push_back({.name = field, .length = 10});
  for (const auto& keys : indexes) table.indexes.push_back({.keyFields = keys});
  return table;
}
