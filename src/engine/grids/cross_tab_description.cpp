/*
 * Turns the working form of a cross-tab, which refers to live fields, into a stored form of plain
 * values and byte strings, and reads single groups and summaries back. ApplyTo drives the storing:
 * it copies the settings, then the groups by axis, then the summaries, and hands over the result
 * only when nothing has failed. Reading needs a section, whose report supplies the fields. Store
 * and Load must take the same parts in the same order, since the bytes do not name them.
 */
#include "engine/grids/cross_tab_description.h"

#include "framework/files/memory_file.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/summary_field.h"

namespace vr {

// ---- Groups

ErrorCode CrossTabGroupDescription::StoreOptions(const RDGroupOptions& from) {
  QMMemFile file;
  if (auto e = from.CopyToMemory(file)) return e;
  options = file.Detach();
  return 0;
}

std::unique_ptr<RDGroupOptions> CrossTabGroupDescription::Load(RDSection& section) const {
  QMMemFile file(options);
  std::unique_ptr<RDGroupOptions> read;
  return RDGroupOptions::CreateFromMemory(file, section, read) ? nullptr : std::move(read);
}

// ---- Summaries

ErrorCode CrossTabSummarizedField::Store(const VCrossTabSummarizedField& from) {
  if (!from.field) return QMSetError(error::notSupported);
  QMMemFile file;
  QMArchive archive(file, CArchive::store, nullptr, /*textInMemory=*/true);
  if (auto e = from.field->WriteEmbeddedDescription(archive)) return e;
  if (auto e = archive.WriteWord(uint16_t(from.operation))) return e;
  if (auto e = archive.WriteWord(from.parameter)) return e;
  if (auto e = archive.WriteBool(bool(from.secondField))) return e;
  if (from.secondField)
    if (auto e = from.secondField->WriteEmbeddedDescription(archive)) return e;
  // The archive is closed before the file gives up its bytes. An error up to here leaves the
  // earlier bytes in place.
  if (auto e = archive.Close()) return e;
  bytes = file.Detach();
  return 0;
}

ErrorCode CrossTabSummarizedField::Load(RDSection& section, VCrossTabSummarizedField& result) const {
  RDFieldManager& fields = section.GetReportDefinition()->GetFieldManager();
  QMMemFile file(bytes);
  QMArchive archive(file, CArchive::load, section.GetDocument(), /*textInMemory=*/true);
  RDFieldDefinition *field = nullptr, *second = nullptr;
  uint16_t operation = 0, hasSecond = 0;
  if (auto e = fields.ReadEmbeddedField(archive, field, &section)) return e;
  // The result is filled as reading goes on, so after an error it may be half changed and is not
  // to be used.
  result.field.Set(field);
  if (auto e = archive.ReadWord(operation)) return e;
  if (auto e = archive.ReadWord(result.parameter)) return e;
  if (auto e = archive.ReadWord(hasSecond)) return e;
  if (auto e = hasSecond ? fields.ReadEmbeddedField(archive, second, &section) : 0) return e;
  result.secondField.Set(second);
  // The number is checked before the cast, so that only a summary operation becomes a
  // VRSummaryType.
  if (!field || !isSummaryOperation(operation)) return QMSetError(error::notSupported);
  result.operation = VRSummaryType(operation);
  return archive.Close();
}

// ---- As a whole

ErrorCode VCrossTabDescription::ApplyTo(CrossTabDescription& target) const {
  return guarded([&]() -> ErrorCode {
    CrossTabDescription stored;
    static_cast<CrossTabSettings&>(stored) = *this;
    for (Axis axis : kAxes)
      for (const VCrossTabGroupDescription& group : groups[axis]) {
        // The reference holds only until the next emplace_back, which may move the elements.
        CrossTabGroupDescription& one = stored.groups[axis].emplace_back();
        one.colour = group.colour;
        one.alias = group.alias;
        if (auto e = one.StoreOptions(group.options)) return e;
      }
    for (const VCrossTabSummarizedField& summary : summaries)
      if (auto e = stored.summaries.emplace_back().Store(summary)) return e;
    target = std::move(stored);
    return 0;
  });
}

}  // namespace vr
