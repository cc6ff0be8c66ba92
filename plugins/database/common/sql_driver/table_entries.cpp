// The entries that open, describe and close a table. sql_api.h tells what the parameters without a name are.
#include "plugins/database/common/sql_driver/handles.h"
#include "plugins/database/common/sql_driver/library.h"

namespace vr::sql {
namespace {

// A request tells the user's choice by its flags. The older entries have only the log-on block for it.
FieldType typeOfTimestamps(const SQLOpenRequest* request, const SQLServerLogOnBlock* block) {
  // By SQLOpenOptions::convertDateTime.
  constexpr FieldType kByOption[] = {FieldType::Date, FieldType::String};
  if (request && request->flags & open_option::kDateTimeAsString) return FieldType::String;
  if (request && request->flags & open_option::kDateTimeAsDate) return FieldType::Date;
  const SQLOpenOptions* options = block && !request ? block->openOptions : nullptr;
  return options && options->convertDateTime < std::size(kByOption) ? kByOption[options->convertDateTime]
                                                                    : FieldType::DateTime;
}

// The handle is 0 when the location names no table. The message then says so.
DriverCode openTable(SQLSession session, const SQLOpenTableDesc& wanted, FieldType timestamps,
                     const SQLTablePrivateInfo* privateInfo, SQLDataFile& handle, DriverMessage message) {
  handle = 0;
  return answer(message, [&] {
    driverPart().refresh(sessionOf(session));
    const Transaction transaction(sessionOf(session));
    auto found = driverPart().find(*transaction, driverText(wanted.location), wanted.kind,
                                   driverText(wanted.name), privateInfo);
    if (!found) {
      putDriverText(message, kDriverMessageSize,
                    formatMessage(textId::sqlNoSuchTable, {driverText(wanted.location)}).value_or(""));
      return;
    }
    handle = reinterpret_cast<SQLDataFile>(
        new OpenTable{sessionOf(session), std::move(found->table), std::move(found->columns), timestamps});
  });
}

// The rows of a view or a query may take long to compute. So all of them are looked at only when a read has
// met a text that was too long.
LookForLongTexts lookFor(const OpenTable& open) {
  if (open.session->hasMetLongText(open.table)) return LookForLongTexts::InAllRows;
  return open.table.isStored() ? LookForLongTexts::Further : LookForLongTexts::InFirstRows;
}

struct ExtendedInfoBlock : SQLExtendedInfo {
  explicit ExtendedInfoBlock(std::string comment) : comment(std::move(comment)) {
    text = this->comment.c_str();
  }
  const std::string comment;
};

}  // namespace

std::optional<DriverPart::FoundTable> DriverPart::find(Connection& connection, const std::string& location,
                                                       TableKind kind, const std::string& knownName,
                                                       const SQLTablePrivateInfo*) const {
  std::optional<Table> table = findTable(connection, location, kind, knownName);
  if (!table) return {};
  std::vector<Column> columns = connection.columns(*table);
  return FoundTable{std::move(*table), std::move(columns)};
}

VR_DRIVER_ENTRY(sql_entry, SQLOpenTableEx)
(SQLSession session, SQLServerLogOnBlock* block, SQLOpenTableDesc* table, DriverFlag* recognized,
 SQLDataFile* file, SQLOpenRequest* request, SQLTablePrivateInfo* privateInfo, DriverMessage message) {
  const DriverCode code =
      openTable(session, *table, typeOfTimestamps(request, block), privateInfo, *file, message);
  *recognized = *file != 0;
  if (*file && request && request->flags & kSQLOpenIgnoreCase)
    tableOf(*file).letterCase = LetterCase::Ignored;
  return code;
}

VR_DRIVER_ENTRY(sql_entry, SQLOpenDataFileIfRecognizedVer19)
(SQLSession session, SQLServerLogOnBlock* block, const char* location, TableKind kind, const char** name,
 DriverFlag* recognized, SQLDataFile* file, DriverMessage message) {
  const DriverCode code =
      openTable(session, {.location = location, .kind = kind, .name = name ? *name : nullptr},
                typeOfTimestamps(nullptr, block), nullptr, *file, message);
  *recognized = *file != 0;
  return code;
}

// The choice of an index counts only in a query, which brings it again.
VR_DRIVER_ENTRY(sql_entry, SQLOpenDataFileAndIndexChoice)
(SQLSession session, SQLServerLogOnBlock* block, const char* location, const DataFileInfo* description,
 const IndexInfo*, SQLDataFile* file, DriverMessage message) {
  const DriverCode code =
      openTable(session, {.location = location, .name = description ? description->name : nullptr},
                typeOfTimestamps(nullptr, block), nullptr, *file, message);
  return code == DriverCode::Ok && *file == 0 ? DriverCode::FileNotFound : code;
}

VR_DRIVER_ENTRY(sql_entry, SQLCloseDataFile)(SQLSession, SQLDataFile* file, DriverMessage) {
  auto* table = reinterpret_cast<OpenTable*>(std::exchange(*file, 0));
  takeBack<OpenTable>(table);
  return DriverCode::Ok;
}

// ---- Descriptions

VR_DRIVER_ENTRY(sql_entry, SQLFetchDataFileInfoVer70Ex)
(SQLDataFile file, DriverFlag given, DataFileInfo** info, SQLParamListB**, DriverMessage message) {
  return answer(message, [&] {
    const OpenTable& open = tableOf(file);
    const Transaction transaction(open.session);
    std::optional<TableDescription> known;
    if (given && *info) known = describeTable(**info, FieldLayout::Current);
    TableDescription description = describeFields(*transaction, open.table, open.columns, open.timestamps,
                                                  lookFor(open), known ? &*known : nullptr);
    driverPart().describe(*open.session, open.table, description);
    *info = new TableBlock(std::move(description), FieldLayout::Current);
  });
}

VR_DRIVER_ENTRY(sql_entry, SQLFreeDataFileInfo)(DataFileInfo** info, DriverMessage) {
  freeDriverBlock(info);
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(sql_entry, SQLFetchDataFileIndexInfo)
(SQLDataFile file, const DataFileInfo* description, IndexInfo** info, DriverMessage message) {
  return answer(message, [&] {
    const OpenTable& open = tableOf(file);
    if (!description) throw Failure(DriverCode::Failed, textId::sqlBadRequest, {open.table.name});
    const Transaction transaction(open.session);
    *info = new IndexBlock(indexesOfFields(*transaction, open.table, open.columns,
                                           describeTable(*description, FieldLayout::Current)));
  });
}

VR_DRIVER_ENTRY(sql_entry, SQLFreeDataFileIndexInfo)(IndexInfo** info, DriverMessage) {
  freeDriverBlock(info);
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(sql_entry, SQLFetchDataFileExtendedInfo)
(SQLDataFile file, uint32_t, SQLExtendedInfo** info, DriverMessage message) {
  return answer(message, [&] { *info = new ExtendedInfoBlock(tableOf(file).table.comment); });
}

VR_DRIVER_ENTRY(sql_entry, SQLFreeDataFileExtendedInfo)(SQLExtendedInfo** info, DriverMessage) {
  takeBack<ExtendedInfoBlock>(*info);
  return DriverCode::Ok;
}

// A procedure's fields do not depend on its values, and are described as a table's are.
VR_DRIVER_ENTRY(sql_entry, SQLFetchStdProcParamInfoEx)
(SQLDataFile file, DataFileInfo** info, SQLParamListB** params, DriverMessage message) {
  return answer(message, [&] {
    const Table& table = tableOf(file).table;
    *params = table.isProcedure() ? new ParamListBlock(table) : nullptr;
    // The engine remembers the values under this name, before it has the fields.
    if (*params && info)
      *info = new TableBlock({TableKind::StoredProcedure, table.name}, FieldLayout::Current);
  });
}

VR_DRIVER_ENTRY(sql_entry, SQLFreeStdProcParamInfoEx)(SQLParamListB** params, DriverMessage) {
  takeBack<ParamListBlock>(*params);
  return DriverCode::Ok;
}

}  // namespace vr::sql
