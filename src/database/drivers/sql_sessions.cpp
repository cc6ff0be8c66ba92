// Logging on through an SQL driver, and what a session tells about its server.
#include "database/access/table_info.h"
#include "database/drivers/sql_log_on_block.h"
#include "framework/app/message.h"
#include "framework/options/options_store.h"
#include "platform/system/names.h"

namespace vr {
namespace {

constexpr std::string_view kOlapServerDriverName = "XQSOLAP.DLL";
// The bounds of SQLLinkPathInfo::status and SQLLinkPath::form.
constexpr uint16_t kFirstFailedLinkStatus = 13, kNewestLinkPathForm = 24;
constexpr int32_t kMostTablesInList = 0xFFFF;

// A password in a buffer that the driver may write to. The buffer is wiped when it goes.
class LentPassword {
 public:
  explicit LentPassword(std::string& password)
      : password_(password), buffer_(std::max(password.size() + 1, kSQLLogOnTextSize)) {
    std::ranges::copy(password, buffer_.begin());
  }
  ~LentPassword() { explicit_bzero(buffer_.data(), buffer_.size()); }
  char* get() { return buffer_.data(); }
  void takeBack() { password_.assign(buffer_.data(), strnlen(buffer_.data(), buffer_.size())); }

 private:
  std::string& password_;
  std::vector<char> buffer_;
};

SQLFetchOptions userFetchOptions() {
  const DatabaseOptionsGroup& user = GetDatabaseOptions();
  SQLFetchOptions options{.includeBaseTable = user.IncludeBaseTable,
                          .includeView = user.IncludeView,
                          .includeSystemTable = user.IncludeSystemTable,
                          .includeSynonym = user.IncludeSynonym,
                          .includeStoredProcedure = user.IncludeStoredProcedure,
                          .includeAlias = user.IncludeAlias,
                          .promptRestrictionDialog = user.PromptRestrictionDialog,
                          .countTablesToReturn = user.CountNTablesToReturn,
                          .tablesThreshold = uint32_t(user.NTablesThreshold),
                          .tablesMax = uint32_t(std::clamp(user.NTablesMax, 0, kMostTablesInList))};
  putDriverText(options.tableNameLike, sizeof options.tableNameLike, user.TableNameLike);
  putDriverText(options.ownerNameLike, sizeof options.ownerNameLike, user.OwnerNameLike);
  return options;
}

// The arrays that a driver fills with a list of tables. They have the most room that a driver can be told
// of, because the oldest entry is not told at all.
struct FetchedTableList {
  std::vector<char*> names = std::vector<char*>(kMostTablesInList), descriptions = names;
  std::vector<TableKind> kinds = std::vector(kMostTablesInList, TableKind::Recurring);
  uint32_t count = 0;
  const SQLFetchOptions options = userFetchOptions();
  const uint16_t most = uint16_t(options.tablesMax);

  void copyTo(std::vector<SQLTableName>& tables) const {
    for (size_t i = 0; i < std::min<size_t>(count, most); ++i)
      tables.push_back({driverText(names[i]), driverText(descriptions[i]), kinds[i]});
  }
};

ErrorCode copyForeignKeys(const SQLLinkPathInfo& info, std::vector<SQLForeignKey>& keys) {
  if (info.status >= kFirstFailedLinkStatus) return QMSetError(error::notSupported);
  for (const SQLLinkPath& path : driverArray(info.paths, info.pathCount)) {
    if (path.form > kNewestLinkPathForm || !path.fromFields != !path.toFields)
      return QMSetError(error::notSupported);
    keys.push_back({driverText(path.fromTable), driverText(path.toTable),
                    driverTexts(path.fromFields, path.fieldCount),
                    driverTexts(path.toFields, path.fieldCount)});
  }
  return 0;
}

DBScalarFunction copyOfFunction(const SQLFunction& function, DBScalarFunction::Group group) {
  const auto arguments = driverArray(function.arguments, function.argumentCount);
  DBScalarFunction copy{.group = group,
                        .identifier = function.identifier,
                        .name = driverText(function.name),
                        .result = function.result,
                        .arguments = {arguments.begin(), arguments.end()},
                        .withoutParentheses = (function.flags & SQLFunction::kWithoutParentheses) != 0,
                        .escaped = (function.flags & SQLFunction::kEscaped) != 0};
  for (const SQLNamedValue& value : driverArray(function.namedValues, function.namedValueCount))
    copy.namedValues.emplace_back(valueText(value.name));
  return copy;
}

}  // namespace

// Makes the call of one log-on entry on the thread that the driver allows for this connection.
ErrorCode PhysSQLDriver::logOnBy(SQLServerLogOnBlock& logOn, SQLSession& session, const LogOnEntry& entry) {
  if (auto e = RequireLoaded()) return e;
  char message[kDriverMessageSize] = {};
  uint16_t mode = 0;  // Not 0: the driver allows this connection on any thread, and is told so afterwards.
  if (checkMode_) checkMode_.Unrouted(&logOn, &mode, message);

  const CallOptions options{.onCallingThread = mode && !IsThreadSafe()};
  LentLogOn lent(*this, logOn);
  return runWith(options, [&]() -> ErrorCode {
    if (auto e = entry(options, lent.get())) return e;
    if (setMode_) setMode_.Unrouted(session, mode, message);
    return 0;
  });
}

ErrorCode PhysSQLDriver::LogOn(SQLServerLogOnBlock& logOn, SQLLogOnRequest& request, DBGlobalBuffer& connect,
                               SQLSession& session) {
  if (auto e = RequireLoaded()) {
    if (DBShowsErrors()) QMShowErrorCode(e);
    return e;
  }
  // This driver alone expects two things while it logs on: the flag `databaseIsFile`, and the server type as
  // its private bytes.
  const bool isOlapServer = equalNames(GetDriverName(), kOlapServerDriverName);
  logOn.serverIsDictionary = 0;
  logOn.databaseIsFile = isOlapServer;
  DBGlobalBuffer buffer = connect;
  if (isOlapServer && buffer.bytes.empty()) buffer = DBGlobalBuffer::OfText(logOn.serverType);

  // The older entries serve a driver that lacks the newest one, or answers notImplemented there.
  ErrorCode e = error::notImplemented;
  if (logOnWithOptions_) e = SQLLogOnSQLServerWithExtendableOptions(logOn, request, buffer, session);
  if (e == error::notImplemented) e = SQLLogOnSQLServer(logOn, request, session);
  if (isOlapServer) logOn.databaseIsFile = 0;
  if (!e) connect = std::move(buffer);
  return e;
}

ErrorCode PhysSQLDriver::SQLLogOnSQLServerWithExtendableOptions(SQLServerLogOnBlock& logOn,
                                                                SQLLogOnRequest& request,
                                                                DBGlobalBuffer& connect,
                                                                SQLSession& session) {
  std::string bytes = connect.bytes;
  SQLLogOnPrivateInfo info{.kind = connect.kind,
                           .data = bytes.empty() ? nullptr : bytes.data(),
                           .dataSize = uint32_t(bytes.size()),
                           .compareText = connect.compareText};
  SQLLogOnOptions logOnOptions{.privateInfo = &info,
                               .mayPrompt = request.mayPrompt.value_or(!request.noPrompt),
                               .asyncQuery = GetDatabaseOptions().DoAsyncQuery,
                               .callerValue = request.callerValue};
  LentPassword password(request.password);
  auto entry = [&](const CallOptions& options, SQLServerLogOnBlock* block) {
    return logOnWithOptions_.With(options, block, &session, password.get(), request.noPrompt, &logOnOptions);
  };
  if (auto e = logOnBy(logOn, session, entry)) return e;

  password.takeBack();
  // The driver may have written into the lent bytes, and cannot have written more than there are.
  if (info.data == bytes.data()) info.dataSize = std::min(info.dataSize, uint32_t(bytes.size()));
  const auto returned = driverArray(info.data, info.dataSize);
  connect = {
      .kind = info.kind, .bytes = {returned.begin(), returned.end()}, .compareText = info.compareText == 1};
  return 0;
}

ErrorCode PhysSQLDriver::SQLLogOnSQLServer(SQLServerLogOnBlock& logOn, SQLLogOnRequest& request,
                                           SQLSession& session) {
  LentPassword password(request.password);
  auto entry = [&](const CallOptions& options, SQLServerLogOnBlock* block) {
    return logOn_ ? logOn_.With(options, block, &session, password.get())
                  : logOn16_.With(options, block, &session, password.get(), request.noPrompt);
  };
  if (auto e = logOnBy(logOn, session, entry)) return e;
  password.takeBack();
  return 0;
}

ErrorCode PhysSQLDriver::SQLLogOnSQLServerWithPrivateInfo(SQLServerLogOnBlock& logOn, void* privateInfo,
                                                          SQLSession& session) {
  return logOnBy(logOn, session, [&](const CallOptions& options, SQLServerLogOnBlock* block) {
    return logOnWithPrivateInfo_.With(options, block, &session, privateInfo);
  });
}

ErrorCode PhysSQLDriver::SQLLogOffSQLServer(SQLSession session) {
  return logOff_.With(ForSession(session), session);
}

ErrorCode PhysSQLDriver::SQLFetchConnectInfo(SQLSession session, SQLConnectInfo& info) {
  return fetchConnectInfo_.With(ForSession(session), session, &info);
}

ErrorCode PhysSQLDriver::SQLChooseSQLTable(SQLSession session, SQLServerLogOnBlock& logOn,
                                           std::string& location) {
  char chosen[kSQLLogOnTextSize] = {};
  LentLogOn lent(*this, logOn);
  if (auto e = chooseTable_.With(ForSession(session), session, lent.get(), chosen)) return e;
  location = bufferText(chosen);
  return 0;
}

ErrorCode PhysSQLDriver::SQLFetchTableNameList(SQLSession session, SQLServerLogOnBlock& logOn,
                                               std::vector<SQLTableName>& tables) {
  // A driver may have only the entry that also tells descriptions.
  if (listDescribed_ && !freeList_) return listWithDescriptions(session, logOn, tables);
  tables.clear();
  FetchedTableList list;
  LentLogOn lent(*this, logOn);
  const CallOptions options = ForSession(session);
  if (auto e = list_ ? list_.With(options, session, lent.get(), list.names.data(), &list.count)
                     : list19_.With(options, session, lent.get(), list.names.data(), list.kinds.data(),
                                    list.most, &list.count, &list.options))
    return e;
  return copyAndFree([&] { list.copyTo(tables); }, [&] { return freeList_(list.names.data(), list.count); });
}

ErrorCode PhysSQLDriver::SQLFetchTableNameListWithDescriptions(SQLSession session, SQLServerLogOnBlock& logOn,
                                                               std::vector<SQLTableName>& tables) {
  const ErrorCode e = listWithDescriptions(session, logOn, tables);
  return e == error::notImplemented && freeList_ ? SQLFetchTableNameList(session, logOn, tables) : e;
}

ErrorCode PhysSQLDriver::listWithDescriptions(SQLSession session, SQLServerLogOnBlock& logOn,
                                              std::vector<SQLTableName>& tables) {
  tables.clear();
  FetchedTableList list;
  if (auto e = listDescribed_.With(ForSession(session), session, &logOn, list.names.data(),
                                   list.descriptions.data(), list.kinds.data(), list.most, &list.count,
                                   &list.options))
    return e;
  return copyAndFree([&] { list.copyTo(tables); },
                     [&] { return freeDescribed_(list.names.data(), list.descriptions.data(), list.count); });
}

ErrorCode PhysSQLDriver::SQLGetTableLinkPathInfo(SQLSession session, const std::string& from,
                                                 const std::string& to, std::vector<SQLForeignKey>& keys) {
  keys.clear();
  const SQLLinkPathOptions options;
  SQLLinkPathInfo* info = nullptr;
  if (auto e = getLinkPaths_.With(ForSession(session), session, from.c_str(), to.c_str(), uint16_t(0),
                                  &options, &info))
    return e;
  if (!info) return 0;
  return copyAndFree([&] { return copyForeignKeys(*info, keys); }, [&] { return freeLinkPaths_(info); });
}

ErrorCode PhysSQLDriver::SQLGetQuoteCharInfoFromServer(SQLSession session, std::string& characters) {
  return takeDriverText(
      characters, [&](char** fetched) { return getQuotes_.With(ForSession(session), session, fetched); },
      [&](char** fetched) { return freeQuotes_ ? freeQuotes_(*fetched) : ErrorCode{}; });
}

ErrorCode PhysSQLDriver::SQLGetFunctionInfoFromServer(SQLSession session,
                                                      std::vector<DBScalarFunction>& functions, bool flag) {
  functions.clear();
  SQLFunctionInfo* info = nullptr;
  if (auto e = getFunctions_.With(ForSession(session), session, &info, flag)) return e;
  if (!info) return 0;
  return copyAndFree(
      [&] {
        for (size_t group = 0; group < std::size(info->lists); ++group)
          for (const SQLFunction& function :
               driverArray(info->lists[group].functions, info->lists[group].count))
            functions.push_back(copyOfFunction(function, DBScalarFunction::Group(group)));
      },
      [&] { return freeFunctions_ ? freeFunctions_(info) : ErrorCode{}; });
}

ErrorCode PhysSQLDriver::SQLParseSQLExpressionOnServer(SQLSession session, const std::string& text,
                                                       std::span<const SQLExpressionTable> tables,
                                                       FieldType& type, uint16_t& length) {
  std::vector<const char*> locations, aliases;
  for (const SQLExpressionTable& table : tables) {
    locations.push_back(table.location.c_str());
    aliases.push_back(table.alias.c_str());
  }
  return parseExpression_.With(ForSession(session), session, text.c_str(), uint16_t(tables.size()),
                               locations.data(), aliases.data(), &type, &length);
}

}  // namespace vr
