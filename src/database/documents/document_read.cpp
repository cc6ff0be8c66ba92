/*
 * Runs a read over a document: it chooses between the rows of a query and a join of tables, gives
 * each field a place in the flat or the recurring record, and copies the values there. Prepare
 * must come first, since it makes the reader and, unless only the text is asked for, has
 * layOutRecords size both records. ReadNextRecord lets readRow move the document's fields to the
 * next row and only then copies, so the values are taken from the fields, not from the row itself.
 */
#include "database/documents/document_read.h"

#include <algorithm>
#include <tuple>

#include "database/access/read/read_buffers.h"
#include "database/access/read/read_state.h"
#include "database/access/registry/silent_log_on.h"
#include "database/dictionary/document.h"
#include "database/documents/document_fields.h"
#include "database/documents/info_lib_query.h"
#include "database/documents/join_read.h"
#include "framework/base/text.h"

namespace vr {
namespace {

constexpr std::string_view kParameterOpening = "{?";

class QueryDocumentRead final : public DBDocumentRead {
 public:
  QueryDocumentRead(DictQueryDocument& document, DBRead& read)
      : DBDocumentRead(read.buffers), document_(document), read_(read) {}
  ~QueryDocumentRead() override {
    // Releases only what prepare has counted; a read that failed before that, or asked for the
    // text alone, was not added.
    if (InfoLibQuery* query = document_.GetQuery(); query && isReader_) (void)query->ReleaseReader();
  }

  ErrorCode GetRecordCount(uint32_t& count) override {
    InfoLibQuery* query = document_.GetQuery();
    return query ? query->GetRecordCount(count) : QMSetError(error::databaseFileNotFound);
  }

 private:
  ErrorCode prepare(DBOpenedDatabase& database, const DBReadArguments& arguments) override {
    if (arguments.textOnly) {
      read_.query.fullText = document_.GetSQLText();
      return 0;
    }
    // No computed field gets past here, which is why layOutRecords can be given an empty list at
    // the end.
    if (std::ranges::any_of(read_.wantedFields, DBIsComputedField)) return QMSetError(error::notSupported);
    const InfoLibQuery* query = document_.GetQuery();
    // The run is skipped for a query that is still open, or whose rows are all read while the
    // document uses its saved data.
    if (!query || !(query->HasOpenQuery() || (query->IsAllRead() && document_.UsesSavedData()))) {
      // The columns of a query with parameters are known only when it has run.
      const bool asksForValues = database.modeValue != DBOpenedDatabase::kModeWithoutParameters &&
                                 document_.GetSQLText().find(kParameterOpening) != std::string::npos;
      // The user's cancelling is handed on as it is; any other failure becomes
      // error::serverNotOpened.
      if (auto e = document_.Run(arguments.readRequired || asksForValues))
        return e == error::userCancelled ? e : QMSetError(error::serverNotOpened, e);
    }
    isReader_ = document_.GetQuery() != nullptr;
    if (isReader_) document_.GetQuery()->AddReader();
    std::vector<DictField*> fields;
    if (auto e = DBCollectDocumentFields(database, fields)) return e;
    read_.opened = arguments.readRequired;
    // Answers true without a query, so that nobody waits for a record that cannot come; readRow
    // then reports the missing query.
    read_.isNextThere = [this](uint32_t milliseconds) {
      InfoLibQuery* query = document_.GetQuery();
      return !query || query->IsRecordThere(read_.recordCounter, milliseconds);
    };
    return layOutRecords(fields, {});
  }

  // Also: ReadNextQueryRecord.
  ErrorCode readRow(bool& got) override {
    InfoLibQuery* query = document_.GetQuery();
    if (!query) return QMSetError(error::databaseFileNotFound);
    if (auto e = query->ReadRecord(read_.recordCounter, got)) return e;
    read_.recordCounter += got;
    return 0;
  }

  DictQueryDocument& document_;
  DBRead& read_;
  bool isReader_ = false;  // The query counts this read among its readers.
};

// The fields come in the order of their uses, which may come and go between laying out and reading. So they
// are sorted by what does not change. Names count too, since all columns of a query's result have the same
// id.
std::vector<DictField*> inLastingOrder(std::span<DictField* const> fields) {
  std::vector<DictField*> ordered(fields.begin(), fields.end());
  std::ranges::stable_sort(ordered, {}, [](const DictField* field) {
    const DictTable* table = field->GetTable();
    return std::tuple(table ? table->GetID() : 0, field->GetID(), field->GetName());
  });
  return ordered;
}

// The size that read_buffers.h fixes.
size_t bitMapBytes(size_t fieldCount) {
  return fieldCount / 8 + 1;
}

}  // namespace

ErrorCode DBDocumentRead::Prepare(DBOpenedDatabase& database, const DBReadArguments& arguments,
                                  DBRead& read) {
  const DBSilentLogOn withoutPrompts;
  if (DictQueryDocument* query = database.document->AsQuery())
    read.document = std::make_unique<QueryDocumentRead>(*query, read);
  else
    read.document = std::make_unique<DBJoinRead>(*database.document, read);
  return read.document->prepare(database, arguments);
}

ErrorCode DBDocumentRead::layOutRecords(std::span<DictField* const> fields,
                                        const std::vector<SQLQueryField>& wanted) {
  for (DictField* field : inLastingOrder(fields))
    (field->IsWhileReadingRecords() ? recurringColumns_ : flatColumns_).push_back({field});

  size_t computedBytes = 0;
  // The computed values share the recurring record, so their bytes are taken off the room for its
  // texts beforehand.
  for (const SQLQueryField& field : wanted) computedBytes += DBIsComputedField(field) ? field.length : 0;
  shareTextRoom(flatColumns_, 0);
  shareTextRoom(recurringColumns_, computedBytes);

  size_t number = 0, end = 0;
  bool allFit = true;
  const auto nextSlot = [&](FieldType type, uint16_t length) {
    allFit &= DBSlotFitsType(type, length);
    // The offset is the old end, and the end moves on by the length. Two columns of 4 and 20 bytes
    // behind a bit map of 2 / 8 + 1 = 1 byte get the offsets 1 and 5, and the end becomes 25.
    return DBSlot{uint16_t(number++), uint16_t(std::exchange(end, end + length)), length};
  };
  const auto place = [&](std::vector<Column>& columns, size_t furtherFields) {
    number = 0;
    end = bitMapBytes(columns.size() + furtherFields);
    for (Column& column : columns) column.slot = nextSlot(column.field->GetValueType(), column.slot.length);
  };

  place(flatColumns_, 0);
  const size_t flatBytes = end;
  // Number and end run on from here, so the computed fields follow the last recurring column and
  // the spare byte. The bit map already counts them.
  place(recurringColumns_, std::ranges::count_if(wanted, DBIsComputedField));
  ++end;  // the spare byte behind the fields (read_buffers.h)
  for (const SQLQueryField& field : wanted)
    if (DBIsComputedField(field)) buffers_.computed.push_back(nextSlot(field.type, field.length));

  if (!allFit) return QMSetError(error::fileIntegrityError);
  // Offsets were cut to 16 bits while placing, so a record beyond 65535 bytes is refused here,
  // before either buffer is sized.
  if (std::max(flatBytes, end) > UINT16_MAX) return QMSetError(error::fieldNotInRecord);
  buffers_.flat.resize(flatBytes);
  buffers_.recurring.resize(end);
  return 0;
}

// Only texts give way when a record gets too long. DBShareTextRoom is handed pointers to their
// lengths, while every other type keeps the length of its field.
void DBDocumentRead::shareTextRoom(std::vector<Column>& columns, size_t otherBytes) {
  std::vector<uint16_t*> texts;
  otherBytes += bitMapBytes(columns.size());
  for (Column& column : columns) {
    column.slot.length = column.field->GetLength();
    if (column.field->GetValueType() == FieldType::String)
      texts.push_back(&column.slot.length);
    else
      otherBytes += column.slot.length;
  }
  // The minimum keeps the subtraction from wrapping: when the other bytes exceed kMostTableBytes,
  // the room for texts is 0.
  DBShareTextRoom(std::move(texts), kMostTableBytes - std::min(otherBytes, kMostTableBytes));
}

ErrorCode DBDocumentRead::GetFieldPosition(const DictField* field, DBFieldPosition& position) const {
  for (const std::vector<Column>* columns : {&flatColumns_, &recurringColumns_}) {
    const auto found = std::ranges::find(*columns, field, &Column::field);
    if (found == columns->end()) continue;
    position = {found->slot.number, found->slot.offset, columns == &flatColumns_};
    return 0;
  }
  return QMSetError(error::notSupported);
}

ErrorCode DBDocumentRead::ReadNextRecord(bool& got) {
  got = false;
  if (!failure_) failure_ = readRow(got);
  if (!failure_ && got) failure_ = fill(recurringColumns_, buffers_.recurring);
  // A row may have been read although its values could not be copied; it then counts as not
  // delivered.
  if (failure_) got = false;
  return failure_;
}

void DBDocumentRead::notePresence(std::vector<std::byte>& record, const DBSlot& slot, bool hasValue) {
  std::byte& bits = record[slot.number / 8];
  bits = hasValue ? bits | DBPresenceBit(slot.number) : bits & ~DBPresenceBit(slot.number);
}

ErrorCode DBDocumentRead::fill(const std::vector<Column>& columns, std::vector<std::byte>& record) {
  std::vector<std::byte> whole;
  for (const auto& [field, slot] : columns) {
    const std::span place = std::span(record).subspan(slot.offset, slot.length);
    // A text may have less room than its field asks for (shareTextRoom). It is then fetched whole, and cut.
    const bool isShared = slot.length < field->GetLength();
    if (isShared)
      whole.assign(field->GetLength() + 1, std::byte());  // with an end behind a text that fills it
    uint16_t length = 0;
    if (auto e = field->CopyValue(isShared ? std::span(whole).first(whole.size() - 1) : place, length))
      return e;
    if (isShared) {
      // A field of 300 bytes with a slot of 100 is fetched into 301 zeroed bytes and cut to at
      // most 99. Zeros fill the rest, so the text keeps its end and nothing of an earlier row
      // stays behind it.
      const auto text = std::as_bytes(std::span(cutText(valueText(whole.data()), place.size() - 1)));
      std::ranges::fill(std::ranges::copy(text, place.begin()).out, place.end(), std::byte());
    }
    // A length of 0 marks the value as absent, whatever bytes lie in its place.
    notePresence(record, slot, length != 0);
  }
  return 0;
}

}  // namespace vr
