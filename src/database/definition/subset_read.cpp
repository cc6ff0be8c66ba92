/*
 * Reads chosen columns through a clone of an opened database, so that preparing and advancing the
 * read act on the clone. Begin describes each column in the source, finds it again in the clone,
 * prepares the read and sizes two buffers. The caller then repeats IsNextThere, ReadNext and
 * GetValue. Values come from flat_, filled once by Begin, or from recurring_, which ReadNext fills
 * for each record. DBBrowseValues runs this loop for one column and passes the values to a
 * visitor.
 */
#include "database/definition/subset_read.h"

#include <algorithm>

#include "database/access/read/field_services.h"
#include "database/access/read/record_turns.h"
#include "database/definition/handle_services.h"
#include "database/definition/stored_document.h"
#include "database/definition/table_drivers.h"

namespace vr {

ErrorCode DBSubsetRead::Begin(const DBOpenedDatabase& database, std::span<const DBFieldHandle> handles,
                              std::unique_ptr<DBSubsetRead>& begun, SQLQueryProgress* progress,
                              const DBReportOptions* options) {
  auto read = std::make_unique<DBSubsetRead>();
  read->copy_ = DBDefClone(database);
  DBOpenedDatabase& copy = *read->copy_;
  if (auto e = DBReadBesideOthers(copy)) return e;
  copy.queryProgress = progress;
  if (options) copy.options = *options;
  // This must follow the caller's options, which would overwrite it, and precede addColumn, which
  // may switch it off. The request takes the final value after the loop.
  copy.options.selectDistinct = copy.options.browseDistinct;
  for (const DBFieldHandle handle : handles)
    if (auto e = read->addColumn(database, handle)) return e;
  copy.serverRequest.distinct = copy.options.selectDistinct;

  if (auto e = DBDefPrepareRead(copy)) return e;
  for (Column& column : read->columns_)
    if (auto e = DBDefGetFieldPosition(copy, column.handle, column.position)) return e;
  // Without any columns this is true as well, and the read then gives a single record.
  read->onlyFlat_ =
      std::ranges::all_of(read->columns_, [](const Column& column) { return column.position.flat; });
  read->recurring_.resize(DBDefGetRecordSize(copy));
  read->flat_.resize(DBDefGetFlatRecordSize(copy));
  if (auto e = DBDefGetFlatRecord(copy, read->flat_)) return e;
  // The caller's pointer is set only on success. After an error it still holds what it held
  // before.
  begun = std::move(read);
  return 0;
}

ErrorCode DBSubsetRead::addColumn(const DBOpenedDatabase& source, DBFieldHandle handle) {
  Column column;
  DBObjectKey key;
  if (auto e = DBDefDescribeField(source, handle, column.info)) return e;
  if (auto e = DBDefGetObjectKindAndDescriptor(source, handle, key)) return e;
  // The handle belongs to the source, so the object is looked up in the clone by its key, and the
  // clone's own handle is kept for all later calls.
  if (auto e = DBDefResolveObject(*copy_, key, column.handle)) return e;
  if (auto e = copy_->fields.AddUse(column.handle)) return e;
  // One column fetched by reference is enough to turn off distinct selection for the whole read.
  if (DBIsFetchedByReference(column.info.type)) copy_->options.selectDistinct = false;
  columns_.push_back(std::move(column));
  return 0;
}

bool DBSubsetRead::IsNextThere(uint32_t milliseconds) const {
  return onlyFlat_ || DBDefIsNextRecordThere(*copy_, milliseconds);
}

ErrorCode DBSubsetRead::ReadNext(bool& got) {
  if (!onlyFlat_) return DBDefReadNextRecord(*copy_, recurring_, got);
  // The first call finds false and answers that there is a record. Each later one finds true and
  // answers that there is none.
  got = !std::exchange(flatDelivered_, true);
  return 0;
}

ErrorCode DBSubsetRead::GetValue(size_t place, ValueBytes& value) {
  value = {};
  if (place >= columns_.size()) return QMSetError(error::notSupported);
  const Column& column = columns_[place];
  const std::vector<std::byte>& record = column.position.flat ? flat_ : recurring_;
  // A null value is no error: the result is 0 and the value stays empty as set above.
  if (!column.position.HasValueIn(record)) return 0;

  const std::byte* slot = &record[column.position.offset];
  const FieldType type = column.info.type;
  if (!DBIsFetchedByReference(type)) {
    value = ValueBytes::Copy(type, slot, column.info.length);
    return 0;
  }
  std::string contents;
  // The record holds only a reference here, so the contents are fetched separately and copied with
  // their full size.
  if (auto e = DBDefGetMemoField(*copy_, column.handle, slot, contents)) return e;
  value = ValueBytes::Copy(type, contents.c_str(), contents.size());
  return 0;
}

// A server may work for minutes before its next record. Null is visited meanwhile, so that the visitor can
// stop it.
ErrorCode DBBrowseValues(DBOpenedDatabase& database, DBFieldHandle handle, uint32_t mostRecords,
                         const std::function<bool(const ValueBytes&)>& visit, bool& sawAll,
                         const DBReportOptions* options) {
  constexpr uint32_t kTurn = 50;  // milliseconds
  struct VisitorsWait final : SQLQueryProgress {
    explicit VisitorsWait(const std::function<bool(const ValueBytes&)>& visit) : visit(visit) {}
    bool IsEnabled() const override { return true; }
    uint32_t GetTimeout() const override { return kTurn; }
    void SetWaiting(bool) override {}
    // The visitor answers false to stop, which is true for a cancel.
    bool WaitForCancel() override { return !visit({}); }
    const std::function<bool(const ValueBytes&)>& visit;
  } wait(visit);

  // This changes the caller's own database, and comes first so that the clone starts out with the
  // resolved drivers.
  DBResolveDrivers(database.Connection());
  sawAll = false;
  std::unique_ptr<DBSubsetRead> read;
  if (auto e = DBSubsetRead::Begin(database, {&handle, 1}, read, &wait, options)) return e;
  for (uint32_t count = 0;; ++count) {
    // A visitor that stops the wait ends the call without an error, and sawAll stays false.
    while (!read->IsNextThere(kTurn))
      if (!visit({})) return 0;
    bool got = false;
    if (auto e = read->ReadNext(got)) return e;
    // One record more is read than is visited, to know whether there are more.
    sawAll = !got;
    // With mostRecords 2 and three records, the third is read at count 2 but not visited, and
    // sawAll is false. With exactly two, that last read finds nothing and sawAll is true.
    if (sawAll || count == mostRecords) break;
    ValueBytes value;
    if (auto e = read->GetValue(0, value)) return e;
    if (!visit(value)) break;
  }
  return 0;
}

}  // namespace vr
