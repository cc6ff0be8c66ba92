/*
 * Saves and loads a map's definition in two forms, as tagged records and as an archive. The
 * records hold the field, the base class's part, the style and an end mark, while an archive
 * starts with the base part. Each load has to read in exactly the order of its save, and the first
 * error ends either.
 */
#include "charts/maps/map_definition.h"

#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

constexpr uint16_t kMapTag = 281, kMapDefinitionEnd = 282;

}  // namespace

RDMapDefinition::RDMapDefinition(RDReportDefinition& report, std::unique_ptr<RDValueGridDefinitionBase> grid,
                                 RDFieldDefinition* field, Ref<RDMapStyle> style)
    : RDAnalysisObjectDefinition(&report, std::move(grid)), field_(this, field), style_(std::move(style)) {}

// ---- Records

ErrorCode RDMapDefinition::SaveTSLV(QMTSLVStream& stream) {
  // Tested before the first write, so a map without a style leaves nothing half written in the
  // stream.
  if (!style_) return QMSetError(error::notSupported);
  if (auto e = stream.BeginRecord(kMapTag, kRecordVersion, 4)) return e;
  if (auto e = field_.Save(stream)) return e;
  if (auto e = stream.EndRecord()) return e;
  if (auto e = RDAnalysisObjectDefinition::SaveTSLV(stream)) return e;
  if (auto e = style_->SaveTSLV(stream)) return e;
  return writeEndMark(stream, kMapDefinitionEnd);
}

uint16_t RDMapDefinition::GetFirstTag() const {
  return kMapTag;
}

ErrorCode RDMapDefinition::LoadTSLVBody(QMTSLVStream& stream) {
  // The record with the first tag is already open here, so reading starts with its content and
  // then closes it.
  if (auto e = field_.Load(stream)) return e;
  if (auto e = stream.EndReadRecord()) return e;
  if (auto e = LoadTSLV(stream)) return e;
  if (auto e = RDMapStyle::ReadFromStream(stream, style_)) return e;
  return readEndMark(stream, kMapDefinitionEnd);
}

// ---- Archives

ErrorCode RDMapDefinition::StoreToArchive(QMArchive& archive) {
  if (!style_) return QMSetError(error::notSupported);
  if (auto e = RDAnalysisObjectDefinition::StoreToArchive(archive)) return e;
  if (!HasData(ValueGridKind::Olap)) {  // An archive has no field for a map of an OLAP grid.
    if (auto e = archive.WriteBool(bool(field_))) return e;
    if (field_)
      if (auto e = field_->WriteEmbeddedDescription(archive)) return e;
  }
  return style_->StoreToArchive(archive);
}

ErrorCode RDMapDefinition::LoadFromArchive(QMArchive& archive, RDSection* section) {
  if (!section) return QMSetError(error::notSupported);
  if (auto e = RDAnalysisObjectDefinition::LoadFromArchive(archive, section)) return e;
  // Must be the same test as in StoreToArchive, and come after the base part as there; otherwise
  // the flag would be taken from the style's data.
  if (!HasData(ValueGridKind::Olap)) {
    uint16_t hasField = 0;
    RDFieldDefinition* field = nullptr;
    if (auto e = archive.ReadWord(hasField)) return e;
    if (hasField)
      if (auto e = report_->GetFieldManager().ReadEmbeddedField(archive, field, section)) return e;
    // Without a stored field this sets null, which drops a field set earlier.
    field_.Set(field);
  }
  // Read into a new object, so that a failure leaves the former style in place.
  const auto style = makeRef<RDMapStyle>();
  if (auto e = style->LoadFromArchive(archive)) return e;
  style_ = style;
  return 0;
}

}  // namespace vr
