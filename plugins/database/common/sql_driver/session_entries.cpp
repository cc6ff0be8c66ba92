// The entries for data sources, logging on and off, and what a database holds. sql_api.h tells what the
// parameters without a name are.
#include "plugins/database/common/sql_driver/handles.h"
#include "plugins/database/common/sql_driver/library.h"

namespace vr::sql {
namespace {

std::string boundedText(const char* text, size_t size = kSQLLogOnTextSize) {
  return text ? std::string(text, strnlen(text, size)) : "";
}

// Hands back what the user has changed in the dialog. What a data source adds is not among it: the engine
// finds sessions by the texts that it gave.
void returnLogOn(const LogOn& logOn, SQLServerLogOnBlock& block, char* password,
                 SQLLogOnPrivateInfo* connectBuffer) {
  if (logOn.server != boundedText(block.server)) {
    putDriverText(block.serverType, kSQLLogOnTextSize, driverPart().serverTypes(logOn.server).at(0));
    putDriverText(block.server, kSQLLogOnTextSize, logOn.server);
  }
  putDriverText(block.database, kSQLLogOnTextSize, logOn.database);
  putDriverText(block.user, kSQLLogOnTextSize, logOn.user);
  if (password && logOn.password != password) putDriverText(password, kSQLLogOnTextSize, logOn.password);
  // The dialog changes a connect text only by dropping it.
  if (connectBuffer && logOn.connectText != boundedText(connectBuffer->data, connectBuffer->dataSize))
    std::fill_n(connectBuffer->data, connectBuffer->dataSize, 0);
}

void freeDriverTexts(char** texts, size_t count) {
  for (char*& text : std::span(texts, texts ? count : 0)) freeDriverText(&text);
}

// The descriptions may be null.
void fillTableList(SQLSession session, const SQLFetchOptions* options, char** names, char** descriptions,
                   TableKind* kinds, uint16_t most, uint32_t& count) {
  count = 0;
  driverPart().refresh(sessionOf(session));
  const Transaction transaction(sessionOf(session));
  for (const Table& table : listTables(*transaction, options ? *options : SQLFetchOptions())) {
    if (count == most) break;
    names[count] = newDriverText(locationOf(*transaction, table));
    if (descriptions) descriptions[count] = newDriverText(table.comment);
    kinds[count++] = table.isProcedure() ? TableKind::StoredProcedure : TableKind::Recurring;
  }
}

class LinkPathBlock : public SQLLinkPathInfo {
 public:
  explicit LinkPathBlock(std::vector<ForeignKey> keys) : keys_(std::move(keys)) {
    if (keys_.size() > UINT16_MAX) throw Failure(DriverCode::Failed, textId::sqlBadRequest);
    for (const ForeignKey& key : keys_) {
      paths_.push_back({.fromTable = key.fromTable.c_str(),
                        .toTable = key.toTable.c_str(),
                        .fromFields = lend(key.from),
                        .toFields = lend(key.to),
                        .fieldCount = uint16_t(key.from.size())});
    }
    paths = paths_.data();
    pathCount = uint16_t(paths_.size());
  }

 private:
  const char* const* lend(const std::vector<std::string>& names) {
    std::vector<const char*>& list = lists_.emplace_back();
    for (const std::string& name : names) list.push_back(name.c_str());
    return list.data();
  }

  const std::vector<ForeignKey> keys_;
  std::vector<std::vector<const char*>> lists_;
  std::vector<SQLLinkPath> paths_;
};

}  // namespace

VR_DRIVER_ENTRY(sql_entry, SQLFetchDatabaseNameVer17)
(char** names, uint16_t most, uint16_t* count, const char* server, DriverMessage message) {
  *count = 0;
  return answer(message, [&] {
    for (const std::string& name : driverPart().serverTypes(driverText(server)))
      if (*count < most) names[(*count)++] = newDriverText(name);
  });
}

VR_DRIVER_ENTRY(sql_entry, SQLFreeDatabaseNameVer17)(char** names, uint16_t count, DriverMessage) {
  freeDriverTexts(names, count);
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(sql_entry, SQLLogOnSQLServerWithExtendableOptions)
(SQLServerLogOnBlock* block, SQLSession* handle, char* password, DriverFlag noPrompt,
 SQLLogOnOptions* options, DriverMessage message) {
  return answer(message, [&] {
    SQLLogOnPrivateInfo* connectBuffer = options ? options->privateInfo : nullptr;
    LogOn logOn{
        .server = boundedText(block->server),
        .database = boundedText(block->database),
        .user = boundedText(block->user),
        .password = driverText(password),  // A token may be longer than the other texts.
        .connectText = connectBuffer ? boundedText(connectBuffer->data, connectBuffer->dataSize) : ""};
    const bool mayPrompt = !noPrompt && (!options || options->mayPrompt);
    auto session = driverPart().logOn(logOn, boundedText(block->serverType), mayPrompt);
    returnLogOn(logOn, *block, password, connectBuffer);
    *handle = reinterpret_cast<SQLSession>(new std::shared_ptr(std::move(session)));
  });
}

VR_DRIVER_ENTRY(sql_entry, SQLLogOffSQLServer)(SQLSession session, DriverMessage) {
  auto* owned = reinterpret_cast<std::shared_ptr<Session>*>(session);
  takeBack<std::shared_ptr<Session>>(owned);
  return DriverCode::Ok;
}

// ---- Lists of tables

VR_DRIVER_ENTRY(sql_entry, SQLFetchTableNameListWithDescriptions)
(SQLSession session, SQLServerLogOnBlock*, char** names, char** descriptions, TableKind* kinds, uint16_t most,
 uint32_t* count, const SQLFetchOptions* options, DriverMessage message) {
  return answer(message, [&] { fillTableList(session, options, names, descriptions, kinds, most, *count); });
}

VR_DRIVER_ENTRY(sql_entry, SQLFreeTableNameListWithDescriptions)
(char** names, char** descriptions, uint32_t count, DriverMessage) {
  freeDriverTexts(names, count);
  freeDriverTexts(descriptions, count);
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(sql_entry, SQLFetchTableNameListVer19)
(SQLSession session, SQLServerLogOnBlock*, char** names, TableKind* kinds, uint16_t most, uint32_t* count,
 const SQLFetchOptions* options, DriverMessage message) {
  return answer(message, [&] { fillTableList(session, options, names, nullptr, kinds, most, *count); });
}

VR_DRIVER_ENTRY(sql_entry, SQLFreeTableNameList)(char** names, uint32_t count, DriverMessage) {
  freeDriverTexts(names, count);
  return DriverCode::Ok;
}

// ---- Foreign keys

VR_DRIVER_ENTRY(sql_entry, SQLGetTableLinkPathInfo)
(SQLSession session, const char* from, const char* to, uint16_t, const SQLLinkPathOptions*,
 SQLLinkPathInfo** info, DriverMessage message) {
  return answer(message, [&] {
    const Transaction transaction(sessionOf(session));
    // Without tables, all foreign keys of the database are wanted.
    if (!*from && !*to) {
      *info = new LinkPathBlock(allForeignKeys(*transaction));
      return;
    }
    const auto fromTable = findTable(*transaction, from), toTable = findTable(*transaction, to);
    if (!fromTable || !toTable)
      throw Failure(DriverCode::FileNotFound, textId::sqlNoSuchTable, {fromTable ? to : from});
    std::vector<ForeignKey> keys = foreignKeys(*transaction, *fromTable, *toTable);
    // The engine knows the tables by the locations that it gave.
    for (ForeignKey& key : keys) {
      key.fromTable = from;
      key.toTable = to;
    }
    *info = new LinkPathBlock(std::move(keys));
  });
}

VR_DRIVER_ENTRY(sql_entry, SQLFreeTableLinkPathInfo)(SQLLinkPathInfo* info, DriverMessage) {
  takeBack<LinkPathBlock>(info);
  return DriverCode::Ok;
}

}  // namespace vr::sql
