// The stored forms of field objects.
#include "report/definition/report_definition.h"
#include "report/fields/field_definition.h"
#include "report/objects/container_ref.h"
#include "report/objects/field_object.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

// This one table serves reading and writing, in records and in archives alike. A change to a
// field, its As or its place changes what is written and how existing reports are read.
constexpr Step<HighlightCondition> kConditionSteps[] = {
    field<&HighlightCondition::comparison>(As::Compact), field<&HighlightCondition::value1>(As::Text),
    field<&HighlightCondition::value2>(As::Text),        field<&HighlightCondition::border>(As::Compact),
    field<&HighlightCondition::fontColour>(As::DWord),   field<&HighlightCondition::backColour>(As::DWord),
};
// Used only where the sink works with records. In archives the same six fields follow each other
// without this frame.
constexpr RecordForm<HighlightCondition> kConditionForm{191, kRecordVersion, 2, kConditionSteps};

// On storing, `count` must not exceed the size of the vector, which is indexed directly. On
// reading, each condition is appended, so the vector has to be empty beforehand if it is to hold
// exactly `count` of them. The first error ends the loop and leaves the conditions read so far,
// including the one that failed.
ErrorCode transferConditions(FieldSink sink, std::vector<HighlightCondition>& conditions, size_t count) {
  for (size_t i = 0; i < count; ++i) {
    HighlightCondition& one = sink.IsStoring() ? conditions[i] : conditions.emplace_back();
    if (auto e = sink.Records() ? Transfer(sink, one, kConditionForm)
                                : TransferFields<HighlightCondition>(sink, one, kConditionSteps))
      return e;
  }
  return 0;
}

// In formatted pages: the field's kind, and when it is evaluated.
uint8_t kindInPage(const RDFieldDefinition& field) {
  // The place in the table is the storage kind, so the entries must keep the order of that
  // enumeration. The assertion below checks their number, not their order.
  constexpr uint8_t kByKind[] = {1, 5, 6, 7, 8, 9, 2, 3, 4, 0, 0};  // The last two kinds have no code.
  static_assert(std::size(kByKind) == kFieldKindCount);
  const auto kind = size_t(field.GetStorageKind());
  // The codes stay below 0x10, so the two marks can be added without touching them. The kind at
  // place 6, evaluated while printing, gives 2 | 0x20 = 0x22. A kind outside the table counts as
  // 0, like the two without a code.
  return (kind < kFieldKindCount ? kByKind[kind] : 0) | (field.IsEvaluatedBeforeReadingRecords() ? 0x10 : 0) |
         (field.IsEvaluatedWhilePrintingRecords() ? 0x20 : 0);
}

}  // namespace

// An object without a field is refused before anything is written.
ErrorCode RDFieldObject::WriteBounds(QMTSLVStream& stream) {
  if (!field_) return QMSetError(error::notSupported);
  return writeBoundsRecord(stream, [&] {
    if (auto e = stream.WriteStringInCharset(field_->GetFormulaName())) return e;
    if (auto e = stream.WriteBool(int(valueType()))) return e;  // WriteBool serves enumerations too.
    if (auto e = stream.WriteByte(kindInPage(*field_))) return e;
    if (auto e = stream.WriteByte(0)) return e;  // It means nothing (see writeBoundsRecord).
    return stream.WriteStringInCharset(GetName());
  });
}

// ---- Records

ErrorCode RDFieldObject::SaveFields(QMTSLVStream& stream) {
  // Only the number of the conditions goes here; they themselves follow in SaveParts.
  // LoadFromStream keeps the number in conditionsToRead_ until LoadParts needs it.
  auto count = int64_t(conditions_.size());
  if (auto e = RDReportObject::SaveFields(stream)) return e;
  if (auto e = field_.Save(stream)) return e;
  return FieldSink(stream, true).Count(As::Compact, count);
}

// Reads in the order in which SaveFields writes: the base object, the field, the compact count.
ErrorCode RDFieldObject::LoadFromStream(QMTSLVStream& stream) {
  if (auto e = RDReportObject::LoadFromStream(stream)) return e;
  if (auto e = field_.Load(stream)) return e;
  return stream.ReadCompactWord(conditionsToRead_);
}

ErrorCode RDFieldObject::SaveParts(QMTSLVStream& stream) {
  if (auto e = RDReportObject::SaveParts(stream)) return e;
  if (auto e = look_.SaveTSLV(stream)) return e;
  if (auto e = format_->WriteTSLV(stream)) return e;
  return transferConditions(FieldSink(stream, true), conditions_, conditions_.size());
}

// Needs LoadFromStream first, for the count of conditions and for the field, whose type readFormat
// asks for. The order of the parts is that of SaveParts.
ErrorCode RDFieldObject::LoadParts(QMTSLVStream& stream, RDSection* section) {
  if (auto e = RDReportObject::LoadParts(stream, section)) return e;
  if (auto e = look_.ReadTSLV(stream)) return e;
  if (auto e = readFormat(stream)) return e;
  if (auto e = transferConditions(FieldSink(stream, false), conditions_, conditionsToRead_)) return e;
  return finishReading();
}

// What the format takes from the system depends on the field.
ErrorCode RDFieldObject::readFormat(QMTSLVStream& stream) {
  constexpr uint32_t kGroupName = 0x10000;
  // The value type fills the lower 16 bits and the mark for a group's name lies above them, so a
  // group name and a plain field of the same type get different variants. Without a field the mark
  // stays off.
  const uint32_t variant = uint32_t(valueType()) | (field_ && field_->IsGroupNameField() ? kGroupName : 0);
  return readSharedFormat(stream, format_, variant, [&] { takeSystemFormats(); });
}

// The type of a group's name or of a formula may not be known yet, so the conditions stay in any case.
ErrorCode RDFieldObject::finishReading() {
  // The conditions are taken out first, so the object has none while its formulas are bound, and
  // the setter gets a list that is not its own member.
  auto read = std::exchange(conditions_, {});
  static_cast<void>(bindFormulas());  // a formula that does not compile keeps nobody from the object
  return SetHighlightingConditions(std::move(read));
}

// ---- Archives

ErrorCode RDFieldObject::SerializeEx(QMArchive& archive) {
  // Look and format are read into locals and taken over only when both reads have succeeded. If
  // one comes back null without an error, the object keeps what it has.
  std::unique_ptr<RDFontColour> look;
  std::unique_ptr<RDFieldFormat> format;
  if (auto e = RDReportObject::SerializeEx(archive)) return e;
  if (auto e = beginOlderForm(archive)) return e;
  if (auto e = readArchivedField(archive, field_)) return e;
  if (auto e = RDFontColour::ReadFromArchive(archive, look)) return e;
  if (auto e = RDFieldFormat::ReadFromArchive(archive, format)) return e;
  if (look) look_ = std::move(*look);
  if (format) format_ = SharedFormat<RDFieldFormat>(std::move(format));
  // Has to follow the exchange of the format, or the system's settings would go into the one just
  // replaced.
  takeSystemFormats();
  return finishReading();
}

ErrorCode RDFieldObject::StoreToArchive(QMArchive& archive) {
  auto count = int64_t(conditions_.size());
  if (!field_) return QMSetError(error::notSupported);
  if (auto e = RDReportObject::StoreToArchive(archive)) return e;
  if (auto e = field_->WriteEmbeddedDescription(archive)) return e;
  if (auto e = look_.WriteArchive(archive)) return e;
  if (auto e = format_->WriteArchive(archive)) return e;
  // Written as a word because LoadFromArchive reads the count with ReadWord into 16 bits. Records
  // use the compact form instead.
  if (auto e = FieldSink(archive).Count(As::Word, count)) return e;
  return transferConditions(FieldSink(archive), conditions_, conditions_.size());
}

ErrorCode RDFieldObject::LoadFromArchive(QMArchive& archive, const DataObject* data, RDSection* section) {
  uint16_t count = 0;
  if (auto e = RDReportObject::LoadFromArchive(archive, data, section)) return e;
  if (auto e = readDescribedField(archive, field_)) return e;
  {
    RDReportDefinition& report = *GetReportDefinition();
    // The scope covers the look and the format and ends with the block, before finishReading binds
    // the formulas.
    const RDReportDefinition::BusyScope untilBound(report);
    if (auto e = look_.ReadArchive(archive, report)) return e;
    if (auto e = format_.own().ReadArchive(archive, report)) return e;
  }
  if (auto e = archive.ReadWord(count)) return e;
  if (auto e = transferConditions(FieldSink(archive), conditions_, count)) return e;
  return finishReading();
}

// ---- In a cell

ErrorCode RDFieldObjectInCrossTab::SaveFields(QMTSLVStream& stream) {
  // The fields of the plain field object go whole into an inner record of their own kind.
  // LoadFromStream has to open the same kind before it hands over to the base class.
  return writeInnerRecord(stream, kFieldObjectKind, [&] { return RDFieldObject::SaveFields(stream); });
}

ErrorCode RDFieldObjectInCrossTab::LoadFromStream(QMTSLVStream& stream) {
  return readInnerRecord(stream, kFieldObjectKind, [&] { return RDFieldObject::LoadFromStream(stream); });
}

// `result` stays null unless every step succeeds; a half-read object is destroyed on the way out.
// The new object refers to `grid` by address.
ErrorCode RDFieldObjectInCrossTab::Create(QMTSLVStream& stream, RDReportObject& grid,
                                          std::unique_ptr<RDFieldObjectInCrossTab>& result) {
  result = nullptr;
  auto object = std::make_unique<RDFieldObjectInCrossTab>();
  if (auto e = enterRecord(stream, kFieldInCrossTabKind.recordTag)) return e;
  if (auto e = object->LoadRecords(stream, grid.GetSection())) return e;
  // The reference that came with the records is replaced by one that names the grid. Its offset is
  // read before the exchange and so carries over.
  object->SetContainerRef(
      std::make_unique<RDGridObjectContainerRef>(&grid, object->GetContainerRef()->GetOffset()));
  // Set after loading, since the records may bring their own value. SerializeEx does the same.
  object->SetCanGrow(false);
  result = std::move(object);
  return 0;
}

ErrorCode RDFieldObjectInCrossTab::SerializeEx(QMArchive& archive) {
  RDReportObject* grid = nullptr;  // its container reference names the same
  if (auto e = RDFieldObject::SerializeEx(archive)) return e;
  SetCanGrow(false);
  if (auto e = beginOlderForm(archive)) return e;
  // The pointer is read to move the archive past it, and then dropped.
  return archive.ReadBorrowedObject(grid);
}

}  // namespace vr
