/*
 * Keeps a field and a direction together as one sort key, and carries them through several stored
 * forms. A reader must take the parts in the order of its writer: the tagged records and
 * SerializeByReference put the field first, Write and Read the direction. Each step returns at the
 * first error, so what follows it in the stream is then left unread or unwritten.
 */
#include "report/definition/sort_field.h"

#include "report/fields/field_manager.h"
#include "report/needs/automation.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

constexpr uint16_t kTag = 41, kVersion = 0x701, kStopTag = 2;  // Reading searches as far as the stop tag.

}  // namespace

QMDocBase* RDSortField::GetDocument() const {
  return field_ ? field_->GetDocument() : nullptr;
}

Kept<QMProxy> RDSortField::CreateProxy() {
  return createAutomationProxy(*this);
}

// Compares fields by identity, so two fields with the same name still make different keys. Null or
// an object of another class is unequal, as the cast gives null.
bool RDSortField::IsEqual(const QMObject* object) const {
  auto* other = dynamic_cast<const RDSortField*>(object);
  return other && other->GetField() == GetField() && other->direction_ == direction_;
}

void RDSortField::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  // Other hints, and deletions of anything but this key's own field, are ignored.
  if (hint != HintDeleted || !field_.Is(source)) return;
  // Cleared before the dependents are told, so one that asks for the field meanwhile gets null and
  // no dying object.
  field_.Set(nullptr);
  NotifyDependents(HintDeleted);
}

ErrorCode RDSortField::SaveTSLV(QMTSLVStream& stream) {
  if (auto e = stream.BeginRecord(kTag, kVersion, 1)) return e;
  if (auto e = field_.Save(stream)) return e;
  if (auto e = stream.WriteBool(direction_)) return e;
  return stream.EndRecord();
}

ErrorCode RDSortField::ReadTSLV(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  sink.stopTag = kStopTag;
  if (auto e = sink.Begin(kTag, kVersion, 1)) return e;
  if (auto e = field_.Load(stream)) return e;
  if (auto e = TransferValue(sink, direction_, As::Compact)) return e;
  return sink.End();
}

ErrorCode RDSortField::LoadTSLV(QMTSLVStream& stream, std::unique_ptr<RDSortField>& result) {
  return loadNewFormat(stream, result);
}

ErrorCode RDSortField::SerializeEx(QMArchive& archive) {
  FieldSink sink(archive);
  if (auto e = beginOlderForm(archive)) return e;
  if (auto e = readArchivedField(archive, field_)) return e;
  return TransferValue(sink, direction_, As::Word);
}

ErrorCode RDSortField::SerializeByReference(QMArchive& archive) {
  FieldSink sink(archive);
  if (auto e = archive.TransferVersion(kArchiveVersion)) return e;
  if (auto e = transferFieldReference(sink, field_)) return e;
  return TransferValue(sink, direction_, As::Word);
}

ErrorCode RDSortField::Write(QMArchive& archive) const {
  if (auto e = archive.WriteBool(direction_)) return e;
  return writeFieldOrNone(archive, field_.get());
}

ErrorCode RDSortField::Read(QMArchive& archive, RDFieldManager& fields,
                            std::unique_ptr<RDSortField>& result) {
  // The result stays null until both parts are read, so a failure leaves the caller no half-read
  // key.
  result = nullptr;
  auto key = std::make_unique<RDSortField>();
  FieldSink sink(archive);
  if (auto e = TransferValue(sink, key->direction_, As::Word)) return e;
  if (auto e = readFieldOrNone(archive, fields, nullptr, key->field_)) return e;
  result = std::move(key);
  return 0;
}

}  // namespace vr
