/*
 * Gives access to the records saved with a report, held in up to three expanded files. The import
 * first registers columns and early formulas, then ReadBlocks expands the files, and Load works
 * out where the records begin, how long they are and where each column lies. Only then can values
 * be read: ReadRecord serves records from a block in memory, going through the order file if there
 * is one, ValueIn cuts a column's bytes out, and ReadMemo follows the reference found in a memo
 * column.
 */
#include "engine/older/record_reader.h"

#include <algorithm>
#include <functional>

#include "framework/compressed_records.h"
#include "platform/ole/byte_reader.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/saved/spill_storage.h"

namespace vr {
namespace {

constexpr uint64_t kMostBytes = UINT32_MAX;  // Places in the files have 32 bits.
constexpr size_t kMostRecordLength = UINT16_MAX, kMostHeaderLength = UINT16_MAX;
constexpr size_t kBlockBytes = 64512;         // of records, that are read at once
constexpr uint32_t kRunEntries = 16000;       // of the order, that are read at once
constexpr uint16_t kWidenedTextLength = 255;  // the longest text: see findLengths

// Read straight from the file into memory, so the size and the sequence of these two members must
// stay.
struct OrderEntry {
  uint16_t thousands, rest;
};
// Thousands 12 and rest 345 give 12345.
constexpr uint32_t numberOf(OrderEntry entry) {
  return entry.thousands * 1000u + entry.rest;
}

uint64_t lengthOf(QMFileBase* file) {
  uint64_t length = 0;
  return file && !file->GetLength(length) ? length : 0;
}

}  // namespace

// ---- While the report is imported

void SROldFormatRecordReader::AddDatabaseField(RDFieldDefinition& field, uint16_t presenceBit,
                                               uint16_t offset) {
  // The map keeps its key when a field has gone, and a new field may get the same address. The old
  // column's reference is then empty, and the entry is led to a new column; placeColumns skips the
  // old one.
  const auto [known, isNew] = columnOfField_.try_emplace(&field, columns_.size());
  if (!isNew && columns_[known->second].field) return;
  known->second = columns_.size();
  Column& column = columns_.emplace_back();
  column.field.Set(&field);
  column.presenceBit = presenceBit;
  column.offset = offset;
}

// The order of calls counts, because findLengths widens texts from the last one added.
void SROldFormatRecordReader::AddEarlyFormula(RDFieldDefinition& field, FieldType type, uint16_t length) {
  EarlyFormula& formula = earlyFormulas_.emplace_back();
  formula.field.Set(&field);
  formula.type = type;
  formula.length = length;
}

ErrorCode SROldFormatRecordReader::expand(QMTLVFile& stream, uint16_t tag, InputProgress* progress,
                                          std::unique_ptr<QMFileBase>& file) const {
  // A file that cannot be opened leaves failure at 0, which is why the answer tests both.
  file = OpenUnnamedFile();
  const ErrorCode failure =
      file ? DecompressRecordsToFile(stream, tag, *file, {progress, kMostBytes}) : ErrorCode();
  return file && !failure ? ErrorCode() : QMSetError(error::systemResourcesLow, failure);
}

ErrorCode SROldFormatRecordReader::ReadBlocks(QMTLVFile& stream, InputProgress* progress) {
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    if (auto e = stream.SkipToTag(older::kSavedRecords)) return e;
    if (auto e = expand(stream, older::kSavedRecords, progress, records_)) return e;
    if (header_.hasMemos) {
      if (auto e = stream.SkipToTag(older::kSavedMemos)) return e;
      if (auto e = expand(stream, older::kSavedMemos, progress, memos_)) return e;
    }
    if (!header_.orderSize) return 0;
    // If this leaves an empty file, order_ is still set, and Load refuses it as too short for the
    // records.
    static_cast<void>(stream.SkipToTag(older::kSavedOrder));  // Without one there is nothing to expand.
    return expand(stream, older::kSavedOrder, progress, order_);
  });
  // All or nothing: a failure at the order also drops the records and memos already expanded.
  if (failure)
    for (auto* file : {&records_, &memos_, &order_}) *file = nullptr;
  return failure;
}

// ---- Where all lies

// The header's length is not stored. It depends on the texts among its formulas, each of which has its own
// length or the longest one. The first that leaves room for whole records is taken; texts are widened from
// the last.
bool SROldFormatRecordReader::findLengths(uint64_t fileLength) {
  std::vector<const EarlyFormula*> formulas;
  for (const EarlyFormula& formula : earlyFormulas_)
    if (formula.field && formula.field->IsUsed()) formulas.push_back(&formula);
  // Nine formulas take two bytes of presence bits: (9 + 7) / 8.
  size_t shortest = header_.headerLength + (formulas.size() + 7) / 8;  // with a presence bit for each formula
  for (const EarlyFormula* formula : formulas) shortest += formula->length;
  const size_t most = std::min<uint64_t>(fileLength, kMostHeaderLength);
  if (shortest > most) return false;

  // Sets the members while it tests, so those of the first length that fits remain. For 100
  // records in 10100 bytes, a header of 100 leaves 100 for each; one of 150 leaves 9950, which
  // does not divide. Without records any length fits.
  auto fits = [&](size_t header) {
    const uint64_t rest = fileLength - header, count = header_.records;
    firstRecord_ = uint32_t(header);
    recordLength_ = uint32_t(count ? std::min<uint64_t>(rest / count, UINT32_MAX) : 0);
    return !count || (rest % count == 0 && recordLength_ && recordLength_ >= header_.recordLength &&
                      recordLength_ <= kMostRecordLength);
  };
  std::vector<size_t> lengths{shortest};
  // Keeps each length once, which bounds the list by most + 1 instead of letting it double with
  // every text.
  std::vector<bool> isKnown(most + 1);
  isKnown[shortest] = true;
  for (size_t i = formulas.size(); i > 0; --i) {
    const EarlyFormula& text = *formulas[i - 1];
    if (text.type != FieldType::String || text.length >= kWidenedTextLength) continue;
    // Only the lengths known before this text are gone through, so no text is widened twice. From
    // a shortest length of 100 with texts of 30 and 55, the list becomes 100, 300, 325, 525.
    for (size_t known = lengths.size(), next = 0; next < known; ++next) {
      const size_t wider = lengths[next] + kWidenedTextLength - text.length;
      if (wider > most || isKnown[wider]) continue;
      isKnown[wider] = true;
      lengths.push_back(wider);
    }
  }
  return std::ranges::any_of(lengths, fits);
}

// A text may lack its 0, and ends at the latest where the next column begins.
bool SROldFormatRecordReader::placeColumns(bool early) {
  const uint16_t end = early ? header_.headerLength : header_.recordLength;
  std::vector<Column*> columns;
  for (Column& column : columns_)
    if (column.field && column.field->IsEvaluatedBeforeReadingRecords() == early) columns.push_back(&column);
  std::ranges::sort(columns, std::greater(), &Column::offset);
  uint16_t next = end, place = end;
  // Runs from the highest offset down, next being the start of the column behind. It moves only
  // when the offset changes, so columns at the same place get the same length. With end 100 and
  // texts at 60, 40 and 40, the lengths are 40, 20 and 20.
  for (Column* column : columns) {
    if (column->offset != place) next = std::exchange(place, column->offset);
    column->type = column->field->GetValueType();
    const bool isReference = IsMemoType(column->type) || IsBinaryType(column->type);
    const uint16_t fixed = isReference ? sizeof(uint32_t) : FixedSizeOf(column->type);
    if (column->offset >= end || fixed > end - column->offset || column->presenceBit / 8 >= end) return false;
    column->length = fixed ? fixed : uint16_t(next - column->offset);
  }
  return true;
}

ErrorCode SROldFormatRecordReader::Load(const RDReportDefinition& report) {
  const uint64_t orderEntries = lengthOf(order_.get()) / sizeof(OrderEntry);
  const bool isWhole = records_ && (!order_ || orderEntries >= header_.records);
  // The sequence matters: HasColumnsInUse compares types that placeColumns has just set.
  return isWhole && findLengths(lengthOf(records_.get())) && placeColumns(true) && placeColumns(false) &&
                 HasColumnsInUse(report)
             ? ErrorCode()
             : QMSetError(error::notSupported);
}

const SROldFormatRecordReader::Column* SROldFormatRecordReader::FindColumn(
    const RDFieldDefinition& field) const {
  const auto found = columnOfField_.find(&field);
  if (found == columnOfField_.end()) return nullptr;
  const Column& column = columns_[found->second];
  return column.field && column.type == field.GetValueType() ? &column : nullptr;
}

bool SROldFormatRecordReader::HasColumnsInUse(const RDReportDefinition& report) const {
  return std::ranges::all_of(report.GetFieldManager().GetFields(FieldKind::Database),
                             [&](auto* field) { return !field->IsUsed() || FindColumn(*field); });
}

// ---- Records

std::optional<std::string_view> SROldFormatRecordReader::Column::ValueIn(std::string_view record) const {
  if (size_t(offset) + length > record.size() || presenceBit / 8u >= record.size()) return {};
  // Bits count from the lowest: presence bit 10 is bit 2 of byte 1.
  if (!(uint8_t(record[presenceBit / 8]) >> presenceBit % 8 & 1)) return {};
  return record.substr(offset, length);
}

// Reads the columns only, not the formula values that follow them. It needs the file of records,
// so ReadBlocks must have succeeded.
ErrorCode SROldFormatRecordReader::ReadHeader(std::string& header) {
  header.assign(header_.headerLength, '\0');
  if (auto e = records_->SeekToBegin()) return QMSetError(error::savedRecordsNotRead, e);
  if (auto e = records_->ReadAll(header.data(), header.size()))
    return QMSetError(error::savedRecordsNotRead, e);
  return 0;
}

// Finds the stored records that follow each other in both orders, and shortens the count to them.
ErrorCode SROldFormatRecordReader::findRun(uint32_t number, uint32_t& stored, uint32_t& count) {
  if (number < runStart_ || number - runStart_ >= run_.size()) {
    std::vector<OrderEntry> entries(std::min(header_.records - number, kRunEntries));
    // Emptied before reading, so that after a failure no old entries pass for the new place.
    run_.clear();
    if (auto e = order_->Seek(int64_t(number) * sizeof(OrderEntry))) return e;
    if (auto e = order_->ReadAll(entries.data(), entries.size() * sizeof(OrderEntry))) return e;
    for (const OrderEntry entry : entries) run_.push_back(numberOf(entry));
    runStart_ = number;
  }
  const auto first = run_.begin() + (number - runStart_);
  stored = *first;
  const auto most = std::min<size_t>(count, size_t(run_.end() - first));
  // Entries 7, 8, 9, 3 give stored 7 and count 3. A run also ends with the entries in memory,
  // which merely makes the block smaller.
  for (count = 1; count < most && first[count] == stored + count; ++count) {
  }
  return stored < header_.records && count <= header_.records - stored
             ? ErrorCode()
             : QMSetError(error::fileIntegrityError);
}

// Reads as many records as fit a block, at least one: 645 of 100 bytes each. number must be below
// the record count.
ErrorCode SROldFormatRecordReader::readBlock(uint32_t number) {
  uint32_t stored = number;
  uint32_t count =
      std::min<uint32_t>(std::max<size_t>(kBlockBytes / recordLength_, 1), header_.records - number);
  // block_ is about to be overwritten; with a count of 0, ReadRecord cannot serve from it after a
  // failure.
  blockCount_ = 0;
  if (order_)
    if (auto e = findRun(number, stored, count)) return e;
  block_.resize(size_t(count) * recordLength_);
  if (auto e = records_->Seek(firstRecord_ + int64_t(stored) * recordLength_)) return e;
  if (auto e = records_->ReadAll(block_.data(), block_.size())) return e;
  blockStart_ = number;
  blockCount_ = count;
  return 0;
}

ErrorCode SROldFormatRecordReader::ReadRecord(uint32_t number, std::string_view& record) {
  if (number >= header_.records) return QMSetError(error::savedRecordsNotRead);
  if (number < blockStart_ || number - blockStart_ >= blockCount_) {
    const ErrorCode failure = guarded([&] { return readBlock(number); });
    if (failure) return QMSetError(error::savedRecordsNotRead, failure);
  }
  const size_t start = size_t(number - blockStart_) * recordLength_;
  // Records lie recordLength_ apart, but only their first part, with presence bits and columns, is
  // handed out.
  record = std::string_view(block_).substr(start, header_.recordLength);
  return 0;
}

ErrorCode SROldFormatRecordReader::ReadMemo(std::string_view reference, std::string& value) {
  const auto place = ByteReader(reference).number<uint32_t>();
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    uint32_t length;
    if (!memos_) return QMSetError(error::fileIntegrityError);
    if (auto e = memos_->Seek(place)) return e;
    if (auto e = memos_->ReadAll(&length, sizeof length)) return e;
    // Checked before resizing, so a wrong length does not claim memory for bytes the file lacks.
    if (place + sizeof length + length > lengthOf(memos_.get())) return QMSetError(error::fileIntegrityError);
    value.resize(length);
    return memos_->ReadAll(value.data(), length);
  });
  return withCause(error::savedValueNotRead, failure);
}

}  // namespace vr
