#include "database/access/read/read.h"

#include <algorithm>
#include <set>

#include "database/access/read/driver_ranges.h"
#include "database/access/read/read_state.h"
#include "database/access/read/record_turns.h"
#include "database/access/registry/driver_names.h"
#include "database/access/table_driver.h"
#include "database/dictionary/document.h"
#include "database/documents/document_fields.h"
#include "framework/base/switch_scope.h"
#include "framework/options/options_store.h"
#include "framework/options/process_options.h"

namespace vr {
namespace {

bool canBeRewound(const std::unique_ptr<DBTableRecord>& table) {
  std::shared_ptr<PhysSQLDriver> driver;
  return table->isServerTable && !DBGetTableServerDriver(*table, driver) &&
         driver->OffersResetRecurringRecord();
}

// Where tables of one server name several users, only their sessions tell whether somebody has logged on for
// all of them. Then one query can read them.
ErrorCode readySeveralUsers(DBConnectionRecord& connection, const DBReadPlan& plan, bool& areReadied) {
  // Mostly there is one, and a subreport is read for each record: then no two tables are compared.
  std::set<std::string_view> users;
  for (const auto& table : plan.tables)
    if (table->record->logOn) users.insert(table->record->logOn->userId);
  if (users.size() < 2) return 0;

  std::vector<DBTableRecord*> undecided;
  for (const auto& table : plan.tables)
    if (std::ranges::any_of(plan.tables, [&](const auto& other) {
          return DBTablesOnSameServer(*table->record, *other->record) &&
                 table->record->logOn->userId != other->record->logOn->userId;
        }))
      undecided.push_back(table->record);
  for (DBTableRecord* table : undecided) {
    std::shared_ptr<DBSession> session;
    if (auto e = DBReadyTableSession(connection, *table, session)) return e;
  }
  areReadied = !undecided.empty();
  return 0;
}

ErrorCode planRead(DBOpenedDatabase& database, DBRead& read, const DBReadArguments& arguments) {
  if (auto e = DBDefPlanTables(database, read.plan)) return e;
  if (arguments.readRequired || arguments.textOnly) {
    bool areReadied = false;
    if (auto e = readySeveralUsers(database.Connection(), read.plan, areReadied)) return e;
    if (areReadied)
      if (auto e = DBDefPlanTables(database, read.plan)) return e;
  }

  // In a cross product a table is read again and again, which only some servers offer. The report keeps its
  // wish: the table that stands in its way may go.
  if (database.options.cartesianProduct && std::ranges::all_of(database.Connection().Tables(), canBeRewound))
    if (auto e = DBNestUnlinkedTables(database.Connection().links, read.plan)) return e;
  return DBLayoutReadBuffers(database, read.plan, read.buffers);
}

ErrorCode makeTableReaders(DBRead& read) {
  std::vector<DBReadTable*> joined = read.plan.driving;
  for (const auto& table : read.plan.tables)
    if (table->level > kDrivingLevel) joined.push_back(table.get());
  if (joined.empty()) return 0;

  std::vector<DBJoinNode*> nodes;
  for (DBReadTable* table : joined)
    nodes.push_back(&read.readers.try_emplace(table, *table, read.buffers).first->second);
  for (const DBReadTable* table : joined) {
    DBTableReader& reader = read.readers.at(table);
    if (!table->parent) reader.CountInto(read.recordCounter);
    if (table->IsLookedUp())
      if (auto e = reader.LookUpFrom(read.readers.at(table->parent))) return e;
  }
  // The driver delivers the computed fields together with the last table of its query.
  const DBReadTable* lastOfQuery = read.plan.driving.back();
  if (auto* file = dynamic_cast<DBServerFile*>(lastOfQuery->file.get()))
    read.readers.at(lastOfQuery).TakeComputedFields(*file, read.buffers);
  read.stepper = DBLevelStepper(nodes);
  return 0;
}

ErrorCode openPlannedTables(DBOpenedDatabase& database, DBRead& read, const DBReadArguments& arguments) {
  if (arguments.textOnly) return DBOpenLinkedTablesForReading(database, read, arguments);
  if (!arguments.readRequired) return 0;
  if (auto e = DBOpenUnlinkedTablesForReading(database, read)) return e;
  if (auto e = DBOpenLinkedTablesForReading(database, read, arguments)) return e;
  read.opened = true;
  const auto isCube = [](const std::unique_ptr<DBReadTable>& table) {
    return DBDriverFamilyOf(table->record->driverName) == DBDriverFamily::Olap;
  };
  if (std::ranges::any_of(read.plan.tables, isCube)) read.cube.emplace(database);
  return makeTableReaders(read);
}

// Prepares a read of the report's own tables, or one through its dictionary or query.
ErrorCode prepareEitherRoute(DBOpenedDatabase& database, DBRead& read, const DBReadArguments& arguments) {
  if (!database.options.useIndexForSpeed && !DBDefHasServerTable(database)) {
    database.sortOrder = {};
    database.rangeFields.clear();
  }
  // DBDefCheckIndexUse notes in `database.sortOrder` whether an index sorts. The opening of the tables goes
  // by that, and not by the answer here.
  bool ordersByIndex = false;
  if (auto e = DBDefCheckIndexUse(database, DBSortDemand::AllFields, ordersByIndex)) return e;
  read.wantedFields = database.serverRequest.wantedFields;
  if (database.HasDocument()) return DBDocumentRead::Prepare(database, arguments, read);
  if (!database.infoFieldRefs.empty()) return QMSetError(error::databaseFileNotFound);
  if (auto e = planRead(database, read, arguments)) return e;
  return openPlannedTables(database, read, arguments);
}

// The table and the description of a field that the read delivers; nulls for any other.
std::pair<DBReadTable*, const FieldDescription*> findReadField(const DBOpenedDatabase& database,
                                                               DBFieldHandle handle) {
  const auto field = database.fields.Resolve(handle);
  DBReadTable* table = field && database.read ? DBFindReadTable(database.read->plan, *field->table) : nullptr;
  if (!table || !table->description.fields[field->number].inRecord) return {};
  return {table, &table->description.fields[field->number]};
}

}  // namespace

ErrorCode DBDefPrepareRead(DBOpenedDatabase& database, const DBReadArguments& arguments) {
  if (database.read) return QMSetError(error::databaseAlreadyRead);
  // An OLAP driver reads this from the user's options, and DBOptionsScope does not set it.
  GetDatabaseOptions().olapGenerationCount = database.options.olapGenerationCount;
  const DBOptionsScope options(database.options);
  // A driver is told at the log-on whether its queries may run while we wait for them.
  GetDatabaseOptions().DoAsyncQuery |= database.queryProgress != nullptr;
  const SwitchScope withoutPrompts(database.Connection().prepareDone, false);
  return guarded([&]() -> ErrorCode {
    auto read = std::make_unique<DBRead>();
    ErrorCode result = prepareEitherRoute(database, *read, arguments);
    // Windows may have begun another one while the server was working.
    if (!result && database.read) result = QMSetError(error::databaseAlreadyRead);
    if (!result) {
      database.read = std::move(read);
      return 0;
    }
    // What closing has to say must not replace the reason for the failure.
    const QMErrorInfoPtr reason = QMMakeCurrentError(result);
    read.reset();
    return QMSetCurrentError(reason);
  });
}

void DBDefEndRead(DBOpenedDatabase& database) {
  if (!database.read) return;
  const DBOptionsScope options(database.options);
  const QMErrorInfoPtr earlier = QMGetCurrentError();
  database.read.reset();
  (void)QMSetCurrentError(earlier);
}

ErrorCode DBDefRunRead(DBOpenedDatabase& database, SQLGeneratedParts& statement, bool showQuery) {
  if (auto e = DBDefPrepareRead(database, {.textOnly = true, .showQuery = showQuery})) return e;
  statement = std::move(database.read->query);  // which needs no memory: nothing else would end the read
  DBDefEndRead(database);
  return 0;
}

uint16_t DBDefGetFlatRecordSize(const DBOpenedDatabase& database) {
  return database.read ? uint16_t(database.read->buffers.flat.size()) : 0;
}

uint16_t DBDefGetRecordSize(const DBOpenedDatabase& database) {
  return database.read ? uint16_t(database.read->buffers.recurring.size()) : 0;
}

ErrorCode DBDefGetFieldPosition(const DBOpenedDatabase& database, DBFieldHandle handle,
                                DBFieldPosition& position) {
  if (database.read && database.read->document)
    return database.read->document->GetFieldPosition(DBDocumentFieldOf(database, handle), position);
  const auto [table, field] = findReadField(database, handle);
  if (!table) return QMSetError(error::notSupported);
  const FieldDescription* first = table->description.fields.data();
  position = {uint16_t(table->firstField + std::ranges::count_if(first, field, &FieldDescription::inRecord)),
              uint16_t(table->dataStart + field->recordOffset), !table->IsRecurring()};
  return 0;
}

ErrorCode DBDefGetComputedPosition(const DBOpenedDatabase& database, size_t wantedField,
                                   DBFieldPosition& position) {
  const DBRead* read = database.read.get();
  if (!read || wantedField >= read->wantedFields.size() ||
      !DBIsComputedField(read->wantedFields[wantedField]))
    return QMSetError(error::notSupported);
  const auto before = std::span(read->wantedFields).first(wantedField);
  const DBSlot& slot = read->buffers.computed[std::ranges::count_if(before, DBIsComputedField)];
  position = {slot.number, slot.offset};
  return 0;
}

ErrorCode DBDefGetFlatRecord(const DBOpenedDatabase& database, std::span<std::byte> buffer) {
  if (buffer.size() < DBDefGetFlatRecordSize(database)) return QMSetError(error::notSupported);
  if (!database.read) return 0;
  if (database.read->document)
    if (auto e = database.read->document->FetchRecordFields()) return e;
  std::ranges::copy(database.read->buffers.flat, buffer.begin());
  return 0;
}

ErrorCode DBDefReadNextRecord(DBOpenedDatabase& database, std::span<std::byte> buffer, bool& got) {
  got = false;
  DBRead* read = database.read.get();
  if (!read || (!read->document && read->plan.tables.empty())) return 0;
  const std::vector<std::byte>& record = read->buffers.recurring;
  const bool canStep = read->document ? read->opened : read->stepper.HasLevels();
  if (!canStep || buffer.size() < record.size()) return QMSetError(error::notSupported);

  // The drivers have had the other options when the tables were opened.
  const SwitchScope messages(GetDatabaseOptions().morePrintEngineErrorMessages,
                             database.options.morePrintEngineErrorMessages);
  const DatabaseErrorsHold hold;
  if (auto e = read->document ? read->document->ReadNextRecord(got) : read->stepper.ReadNext(got)) return e;
  if (got) std::memcpy(buffer.data(), record.data(), record.size());
  return 0;
}

bool DBDefIsNextRecordThere(const DBOpenedDatabase& database, uint32_t milliseconds) {
  const DBRead* read = database.read.get();
  return !read || !read->isNextThere || read->isNextThere(milliseconds);
}

ErrorCode DBDefKeepForLater(DBOpenedDatabase& database) {
  return database.read ? database.read->stepper.KeepForLater() : ErrorCode();
}

uint32_t DBDefGetRecordCounter(const DBOpenedDatabase& database) {
  return database.read ? database.read->recordCounter : 0;
}

ErrorCode DBDefGetRecordCount(DBOpenedDatabase& database, uint32_t& count) {
  count = 0;
  if (!database.read || !database.read->opened) return QMSetError(error::notSupported);
  const DBRead& read = *database.read;
  if (!read.document && read.plan.driving.empty()) return 0;
  const DBOptionsScope options(database.options);
  const ErrorCode result = read.document ? read.document->GetRecordCount(count)
                                         : read.plan.driving.front()->file->CountRecords(count);
  return result == error::notImplemented ? 0 : result;
}

ErrorCode DBDefGetMemoField(DBOpenedDatabase& database, DBFieldHandle handle, const std::byte* slot,
                            std::string& contents) {
  if (!database.read || !database.read->opened) return QMSetError(error::notSupported);
  const DBOptionsScope options(database.options);
  if (DictField* shown = DBDocumentFieldOf(database, handle);
      shown && DBIsFetchedByReference(shown->GetValueType()))
    return shown->GetMemoValue(slot, contents);
  const auto [table, field] = findReadField(database, handle);
  if (!table || !DBIsFetchedByReference(field->type)) return QMSetError(error::notSupported);
  return table->file->FetchMemo(slot, field->type, contents);
}

}  // namespace vr
