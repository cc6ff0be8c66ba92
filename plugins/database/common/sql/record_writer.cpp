/*
 * Turns the cells of a row into the fields of a record. Each field gets its conversion once, in
 * addField, and writeFields applies it to row after row. A memo or blob stays in this object and
 * its slot gets only a number, by which newMemo finds the content again.
 */
#include "plugins/database/common/sql/record_writer.h"

#include <algorithm>

#include "platform/base/text.h"
#include "plugins/database/common/cells/failure.h"

namespace vr::sql {

void RecordWriter::addField(std::string name, size_t cell, FieldType type, uint16_t offset, uint16_t length,
                            LongTexts longTexts) {
  const FieldWriter writer =
      longTexts == LongTexts::Fail ? wholeFieldWriter(type, length) : fieldWriter(type, length);
  const bool isMemo = (IsMemoType(type) || IsBinaryType(type)) && length >= sizeof(MemoReference);
  if (!writer && !isMemo) throw Failure(DriverCode::Failed, textId::sqlBadField, {name});
  fields_.push_back({writer, uint32_t(cell), offset, length});
  extras_.push_back({std::move(name), type});
}

// Flags follow the order of addField, values their offsets. The slot of a null keeps its old
// bytes.
void RecordWriter::writeFields(const Cell* row, FieldArea area) {
  DriverFlag* isNull = area.nulls;
  for (const Field& field : fields_) {
    const Cell& cell = row[field.cell];
    Written written = Written::Null;
    if (cell.kind != CellKind::Null) {
      char* slot = reinterpret_cast<char*>(area.values) + field.offset;
      written = field.write ? field.write(cell, slot, field.length) : writeMemo(cell, slot, extraOf(field));
      if (written == Written::Misfit)
        failOnMisfit(extraOf(field).name, cell, extraOf(field).type, field.length);
    }
    *isNull++ = written == Written::Null;
  }
}

Written RecordWriter::writeMemo(const Cell& cell, char* slot, Extra& field) {
  if (cell.kind == CellKind::Bytes && IsMemoType(field.type) && !isValidText(cell.bytes))
    return Written::Misfit;
  CellTextRoom room;
  field.memo = textOf(cell, room);
  // Numbers run on from row to row: two memos get 1 and 2, and in the next row 3 and 4, so an old
  // slot does not find what has replaced its memo.
  field.reference = ++lastReference_;
  std::memcpy(slot, &field.reference, sizeof field.reference);
  return Written::Value;
}

char* RecordWriter::newMemo(const std::byte* slot) const {
  const auto reference = valueAs<MemoReference>(slot);
  const auto field = std::ranges::find(extras_, reference, &Extra::reference);
  // Fields that have had no memo hold 0 too, so a slot with 0 could find one of them.
  return reference == 0 || field == extras_.end() ? nullptr : newDriverMemo(field->memo, field->type);
}

}  // namespace vr::sql
