// Opening and describing the tables of an SQL driver, and the parameters of its stored procedures.
#include "database/drivers/lent_blocks.h"
#include "database/drivers/sql_log_on_block.h"
#include "framework/base/thread_data.h"
#include "framework/options/options_store.h"

namespace vr {
namespace {

// Lies in the message buffer when a table is opened for a cross-tab report.
constexpr std::string_view kCrossTabNotice = "XTabReport";

uint32_t sqlOpenFlags() {
  const DatabaseOptionsGroup& user = GetDatabaseOptions();
  uint32_t flags = DBOpenOptionBits();
  if (!user.CaseSensitiveSQLData) flags |= kSQLOpenIgnoreCase;
  if (!user.ConvertNullToDefault) flags |= kSQLOpenKeepNulls;
  if (engineThreadSafe) flags |= kSQLOpenThreadSafeMode;
  return flags;
}

// The address of a list in one layout, or null for a table without parameters.
template <class List>
List* paramsAs(std::optional<DriverParamList>& params) {
  return params ? params->as<List>() : nullptr;
}

}  // namespace

ErrorCode PhysSQLDriver::SQLOpenDataFileIfRecognized(SQLSession session, SQLServerLogOnBlock& logOn,
                                                     const SQLTableToOpen& table, OpenedDataFile& opened) {
  opened = {};
  CallOptions options = ForSession(session);
  if (GetDatabaseOptions().crossTabReport) options.message = kCrossTabNotice;
  LentLogOn lent(*this, logOn);
  SQLOpenTableDesc desc{.location = table.location.c_str(), .kind = table.kind, .name = table.name.c_str()};
  SQLOpenRequest request{.flags = sqlOpenFlags()};
  DBTablePrivateData lentData = table.privateData ? *table.privateData : DBTablePrivateData{};
  SQLTablePrivateInfo info{.dataSize = uint16_t(lentData.bytes.size()),
                           .kind = lentData.kind,
                           .data = lentData.bytes.empty() ? nullptr : lentData.bytes.data()};
  DriverFlag recognized = 0;
  SQLDataFile file = 0;

  ErrorCode e = 0;
  if (openEx_)
    e = openEx_.With(options, session, lent.get(), &desc, &recognized, &file, &request,
                     table.privateData ? &info : nullptr);
  else if (open19_)
    e = open19_.With(options, session, lent.get(), desc.location, desc.kind, &desc.name, &recognized, &file);
  else
    // Both zeros are reserved.
    e = open_.With(options, session, lent.get(), desc.location, uint16_t(0), &recognized, &file, uint16_t(0),
                   &desc.name);
  if (e || !recognized) return e;

  e = guarded([&]() -> ErrorCode {
    opened = {.handle = file, .recognized = true, .name = driverText(desc.name)};
    return table.privateData ? takePrivateData(info, lentData, *table.privateData) : ErrorCode{};
  });
  if (e) {
    const QMErrorInfoPtr failure = QMGetCurrentError();
    static_cast<void>(SQLCloseDataFile(session, file));  // The first failure is the one that is told.
    opened = {};
    return QMSetCurrentError(failure);
  }
  return 0;
}

// The driver has emptied the data, changed them where they were lent, or points to a block of its own, which
// it gets back.
ErrorCode PhysSQLDriver::takePrivateData(SQLTablePrivateInfo& info, const DBTablePrivateData& lent,
                                         DBTablePrivateData& kept) {
  if (!info.data || !info.dataSize) {
    kept = {};
    return 0;
  }
  if (info.data == lent.bytes.data()) {
    kept = {info.kind, lent.bytes.substr(0, info.dataSize)};
    return 0;
  }
  return copyAndFree(
      [&] {
        kept = {info.kind, {static_cast<const char*>(info.data), info.dataSize}};
      },
      [&] { return freePrivateInfo_(&info); });
}

ErrorCode PhysSQLDriver::SQLOpenDataAndIndexFileIfRecog(SQLSession session, SQLServerLogOnBlock& logOn,
                                                        const std::string& location, const std::string& index,
                                                        OpenedDataFile& opened) {
  opened = {};
  LentLogOn lent(*this, logOn);
  DriverFlag recognized = 0;
  SQLDataFile file = 0;
  const char* name = "";
  if (auto e = openWithIndex_.With(ForSession(session), session, lent.get(), location.c_str(), index.c_str(),
                                   &recognized, &file, &name))
    return e;
  if (recognized) opened = {.handle = file, .recognized = true};
  return 0;
}

ErrorCode PhysSQLDriver::SQLOpenDataFileAndIndexChoice(SQLSession session, SQLServerLogOnBlock& logOn,
                                                       const std::string& location,
                                                       const TableDescription* table,
                                                       const TableIndexes* indexes, SQLDataFile& file) {
  file = 0;
  return guarded([&] {
    LentBlocks blocks(GetFieldLayout());
    LentLogOn lent(*this, logOn);
    return openChoice_.With(ForSession(session), session, lent.get(), location.c_str(), blocks.lend(table),
                            blocks.lend(indexes), &file);
  });
}

ErrorCode PhysSQLDriver::SQLCloseDataFile(SQLSession session, SQLDataFile& file) {
  const ErrorCode e = close_.With(ForSession(session), session, &file);
  file = 0;
  return e;
}

ErrorCode PhysSQLDriver::SQLUseRecordLocking(SQLDataFile file) {
  return lockRecords_.With(ForFile(file), file);
}

ErrorCode PhysSQLDriver::SQLUseFileLocking(SQLDataFile file) {
  return lockFiles_.With(ForFile(file), file);
}

// Calls an entry that hands out a description, copies that and gives it back.
ErrorCode PhysSQLDriver::fetchDescription(TableDescription& table, const TableDescription* given,
                                          const DescriptionEntry& entry) {
  return guarded([&]() -> ErrorCode {
    LentBlocks blocks(GetFieldLayout());
    DataFileInfo* const lent = blocks.lend(given);
    DataFileInfo* info = lent;
    const ErrorCode fetched = entry(given != nullptr, &info);
    return copyAndFree(
        [&] {
          if (!fetched) table = info ? describeTable(*info, GetFieldLayout()) : TableDescription{};
          return fetched;
        },
        [&] { return info && info != lent ? freeInfo_(&info) : ErrorCode{}; });
  });
}

ErrorCode PhysSQLDriver::SQLFetchDataFileInfo(SQLDataFile file, TableDescription& table,
                                              const DBParamList* params, const TableDescription* given) {
  return fetchDescription(table, given, [&](DriverFlag isGiven, DataFileInfo** info) {
    std::optional<DriverParamList> lists;
    if (params) lists.emplace(*params);
    auto call = [&](const auto& entry, auto* list) {
      return entry.With(ForFile(file), file, isGiven, info, &list);
    };
    switch (GetDataFileInfoLevel()) {
      case 4: return call(fetchInfo4_, paramsAs<SQLParamListB>(lists));
      case 3: return call(fetchInfo3_, paramsAs<SQLParamListA>(lists));
      case 2: return call(fetchInfo2_, paramsAs<SQLParamList>(lists));
      default: return fetchInfo1_.With(ForFile(file), file, isGiven, info);
    }
  });
}

ErrorCode PhysSQLDriver::FetchDataFileInfoWithParams(SQLDataFile file, TableDescription& table,
                                                     std::optional<DBParamList>& params,
                                                     const TableDescription* given) {
  params.reset();
  if (auto e = RequireLoaded()) return e;
  auto fetchBoth = [&](const auto& fetch, const auto& free, auto* list) {
    return fetchDescription(table, given, [&](DriverFlag, DataFileInfo** info) -> ErrorCode {
      if (auto e = fetch.With(ForFile(file), file, info, &list)) return e;
      if (!list) return 0;
      return copyAndFree([&] { params = DBParamList::CopyFrom(*list); }, [&] { return free(&list); });
    });
  };
  switch (GetDataFileInfoLevel()) {
    case 4: return fetchBoth(fetchParams4_, freeParams4_, static_cast<SQLParamListB*>(nullptr));
    case 3: return fetchBoth(fetchParams3_, freeParams3_, static_cast<SQLParamListA*>(nullptr));
    case 2:
      if (auto e = SQLFetchDataFileInfo(file, table, nullptr, given)) return e;
      return SQLFetchTableParamInfo(file, table.kind, params);
    default: return guarded([&] { table = given ? *given : TableDescription{}; });
  }
}

ErrorCode PhysSQLDriver::SQLFetchDataFileExtendedInfo(SQLDataFile file, SQLTableComment& comment) {
  comment = {};
  SQLExtendedInfo* info = nullptr;
  if (auto e = fetchExtended_.With(ForFile(file), file, kSQLExtendedInfoKind, &info)) return e;
  if (!info) return QMSetError(error::memoryFull);  // A success without a block means that memory ran out.
  return copyAndFree(
      [&] {
        const bool hasFlag = info->form == SQLExtendedInfo::TextAndFlag;
        if (hasFlag || info->form == SQLExtendedInfo::Text) comment.text = valueText(info->text);
        comment.flag = hasFlag && info->flag;
      },
      [&] { return freeExtended_(&info); });
}

ErrorCode PhysSQLDriver::SQLFetchDataFileIndexInfo(SQLDataFile file, const TableDescription* table,
                                                   TableIndexes& indexes) {
  indexes = {};
  return guarded([&]() -> ErrorCode {
    LentBlocks blocks(GetFieldLayout());
    IndexInfo* info = nullptr;
    if (auto e = fetchIndexes_.With(ForFile(file), file, blocks.lend(table), &info)) return e;
    if (!info) return 0;
    TableIndexes fetched;
    auto copy = [&] {
      fetched.indexes = describeIndexes(*info).indexes;
    };
    if (auto e = copyAndFree(copy, [&] { return freeIndexes_(&info); })) return e;
    if (table && !keysLieIn(fetched, *table)) return QMSetError(error::fileIntegrityError);
    indexes = std::move(fetched);
    return 0;
  });
}

ErrorCode PhysSQLDriver::SQLFetchTableParamInfo(SQLDataFile file, TableKind kind,
                                                std::optional<DBParamList>& params) {
  if (auto e = RequireLoaded()) return e;
  if (kind != TableKind::StoredProcedure) return 0;
  if (GetDataFileInfoLevel() > 2) return QMSetError(error::notSupported);
  SQLParamList* list = nullptr;
  const ErrorCode fetched = fetchParams_.With(ForFile(file), file, &list);
  if (!list) return fetched ? fetched : QMSetError(error::memoryFull);
  return copyAndFree(
      [&] {
        if (!fetched) params = DBParamList::CopyFrom(*list);
        return fetched;
      },
      [&] { return freeParams_(&list); });
}

ErrorCode PhysSQLDriver::SQLPromptForTableParams(DBParamList& params) {
  return guarded([&]() -> ErrorCode {
    SQLParamList* answer = nullptr;
    DriverParamList lent(params);
    const ErrorCode asked = promptForParams_(lent.as<SQLParamList>(), &answer);
    if (!answer) return asked;
    // The answer may point into the present list, so that one stays until the driver has its answer back.
    DBParamList answered;
    if (auto e = copyAndFree(
            [&] {
              if (!asked) answered = DBParamList::CopyFrom(*answer);
              return asked;
            },
            [&] { return freeParams_(&answer); }))
      return e;
    params = std::move(answered);
    return 0;
  });
}

}  // namespace vr
